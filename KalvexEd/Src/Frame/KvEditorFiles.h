#pragma once
// Names of files: as people read them, and on their way to the back-end.

#include "Main/KvEditorGlobals.h"

// Maps and brushes as text
constexpr FFileKind TextKinds[] = {{TEXT("Kalvex Text"), TEXT("*.t3d")}, AllFiles};

FString ToReadableFile(const FString& File); // in the system's form
FString ToFullFile(const FString& File);     // the same for all names of a file
FString ToMenuText(const FString& Text);     // in which "&" would mark the next letter

// Whether the name can stand in a command. If it can't, a message says so.
UBOOL CheckFileName(const FString& File);

// Sends COMMAND FILE="..." and what follows. The first one returns why it failed, the second one tells the user, as
// SendToEditor does.
FString ExecFile(const TCHAR* Command, const FString& File, const FString& More = FString());
UBOOL SendFile(const TCHAR* Command, const FString& File, const FString& More = FString());

// Where file dialogs begin: the next one of that kind where this file lies. Some folders outlive the run.
void RememberFolder(ELastDir Dir, const FString& File);
void ReadFolders();
void WriteFolders();

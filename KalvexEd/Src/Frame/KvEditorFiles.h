#pragma once
// Converts file names for display and for commands, and remembers the folders of file dialogs.

#include "Main/KvEditorGlobals.h"

// The kinds of files in which maps and brushes are stored as text, for file dialogs
constexpr FFileKind TextKinds[] = {{TEXT("Kalvex Text"), TEXT("*.t3d")}, AllFiles};

FString ToDisplayPath(const FString& File);  // converts the name to the host system's form, for display
FString ToAbsolutePath(const FString& File); // returns the absolute path, so that each file has only one name
FString ToMenuText(const FString& Text); // doubles each "&", which otherwise marks a menu's shortcut letter

// Returns whether a command to the back-end can contain this file name. If not, shows a message.
UBOOL CheckFileName(const FString& File);

// Both functions send the back-end the command COMMAND FILE="..." followed by Options. ExecFile returns the
// error message, or an empty text. SendFile shows the error message, and returns whether the command
// succeeded.
FString ExecFile(const TCHAR* Command, const FString& File, const FString& Options = FString());
UBOOL SendFile(const TCHAR* Command, const FString& File, const FString& Options = FString());

// Makes the file's folder the start folder of the next dialog for this kind of files. WriteFolders saves only
// some of these folders.
void RememberFolder(ELastDir Dir, const FString& File);
void ReadFolders();
void WriteFolders();

#pragma once
// Names of files: as people read them, and on their way to the back-end.

#include "Main/KvEditorGlobals.h"

FString ToReadableFile(const FString& File); // in the system's form
FString ToMenuText(const FString& Text);     // in which "&" would mark the next letter

// Whether the name can stand in a command. If it can't, a message says so.
UBOOL CheckFileName(const FString& File);

// Sends COMMAND FILE="...", as SendToEditor does.
UBOOL SendFile(const TCHAR* Command, const FString& File);

// The next file dialog of that kind begins where this file lies.
void RememberFolder(ELastDir Dir, const FString& File);

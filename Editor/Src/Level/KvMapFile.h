#pragma once
// Reads and writes levels as map files.

#include "KvEditorEngine.h"

// Writes the level without the selection, which isn't part of a map. On failure, throws a message and leaves
// an existing file as it is.
void WriteMap(ULevel* Level, const FString& File);

// Loads a level from a map file, which is closed afterwards. If Package is given, the level goes into the
// package of that name. Returns null if the file can't be read.
ULevel* ReadMap(const FString& File, const FString& Package = FString());

// Returns the path for a copy of the map: the map's name with a suffix, in this subfolder of the user's
// folder.
FString GetCopyFile(const UEditorEngine& Editor, const TCHAR* Folder, const FString& Suffix);

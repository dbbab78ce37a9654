#pragma once
// The level in files.

#include "KvEditorEngine.h"

// Writes the level without the selection, which is no part of a map. A failure throws its text, and leaves an old file as it is.
void WriteMap(ULevel* Level, const FString& File);

// Throws a text if the file holds no such object, or can't be read. Loading would bring in whatever else there is.
void CheckFileHolds(const FString& File, UClass* Class, const TCHAR* Name);

// Reads the level, into the package of that name if there is one. Nothing leads back to the file afterwards. Null: it couldn't
// be read.
ULevel* ReadMap(const FString& File, const FString& Package = FString());

// A file for a copy of the map, in a folder of the user's. It is named after the map.
FString GetCopyFile(const UEditorEngine& Editor, const TCHAR* Folder, const FString& Suffix);

#pragma once
// Checks package files before they are loaded. Asks whether to open a file of an older version, so load the file
// with LOAD_AnyVersion afterwards.

#include "KvEditorEngine.h"

// Throws a message if a package file can't be read. Reads only the file's tables and loads no objects.
void CheckPackageFile(const FString& File);

// Checks whether a package file contains an object of this class and name. Throws a message if it doesn't, or
// if the file can't be read. Reads only the file's tables and loads no objects.
void CheckFileContains(const FString& File, UClass* Class, const TCHAR* Name);

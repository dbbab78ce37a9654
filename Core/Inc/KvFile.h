#pragma once
// Whole files, and the search for a package's file.

#include "KvHost.h"

struct FGuid;

CORE_API UBOOL appLoadFileToArray(TArray<BYTE>& Result, const TCHAR* Filename,
                                  FFileManager* FileManager = GFileManager);
// Text without a mark is UTF-8 if it can be, else each byte is a character.
CORE_API UBOOL appLoadFileToString(FString& Result, const TCHAR* Filename,
                                   FFileManager* FileManager = GFileManager);
CORE_API UBOOL appFileExists(const TCHAR* Filename); // also one that can't be read

// Saving replaces a file only when all was written; until then the old one stays as it is.
CORE_API UBOOL appSaveArrayToFile(const TArray<BYTE>& Array, const TCHAR* Filename,
                                  FFileManager* FileManager = GFileManager);
CORE_API UBOOL appSaveStringToFile(const FString& String, const TCHAR* Filename,
                                   FFileManager* FileManager = GFileManager);

// The name, beside Filename, of a file that is to take its place once it is complete. Other processes use
// other names; files of those that were killed are deleted.
CORE_API FString appReplacementName(const TCHAR* Filename);
// Puts such a file in its place, or deletes it when the old one may not be written to.
CORE_API UBOOL appReplaceFile(const TCHAR* Filename, const TCHAR* NewFile,
                              FFileManager* FileManager = GFileManager);

CORE_API UBOOL appUpdateFileModTime(const TCHAR* Filename);
CORE_API void appCreateTempFilename(const TCHAR* Path, TCHAR (&Result)[256]);

// Finds the file of a package by name, with or without extension, on the search paths, in the download
// cache (by Guid, when one is given) and on the disc. A path too long for Out is not found.
CORE_API UBOOL appFindPackageFile(const TCHAR* In, const FGuid* Guid, TCHAR (&Out)[256]);

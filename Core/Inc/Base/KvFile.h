#pragma once
// Loads and saves whole files, and searches for the files of packages.

#include "Base/KvHost.h"
#include "Base/KvString.h"

struct FGuid;

CORE_API UBOOL appLoadFileToArray(TArray<BYTE>& Result, const TCHAR* Filename,
                                  FFileManager* FileManager = GFileManager);
// Loads a text file. Text without a byte order mark is read as UTF-8 if it is valid UTF-8, else as one
// character for each byte.
CORE_API UBOOL appLoadFileToString(FString& Result, const TCHAR* Filename,
                                   FFileManager* FileManager = GFileManager);
CORE_API UBOOL appFileExists(const TCHAR* Filename); // whether the file exists, even if it can't be read

// Save a file. An existing file is replaced only after all data was written, and stays unchanged if this
// fails.
CORE_API UBOOL appSaveArrayToFile(const TArray<BYTE>& Array, const TCHAR* Filename,
                                  FFileManager* FileManager = GFileManager);
CORE_API UBOOL appSaveStringToFile(const FString& String, const TCHAR* Filename,
                                   FFileManager* FileManager = GFileManager);

// Returns the name of a temporary file in the same folder as Filename. To replace a file, write its new
// content to the temporary file, and then call appReplaceFile. Each process gets a temporary name of its own.
// This function also deletes temporary files of Filename that were left behind by killed processes.
CORE_API FString appReplacementName(const TCHAR* Filename);
// Renames the new file over the old one. If the old one is write-protected, deletes the new file and fails.
CORE_API UBOOL appReplaceFile(const TCHAR* Filename, const TCHAR* NewFile,
                              FFileManager* FileManager = GFileManager);

CORE_API UBOOL appUpdateFileModTime(const TCHAR* Filename);
CORE_API void appCreateTempFilename(const TCHAR* Path, TCHAR (&Result)[256]);

// Finds a package's file by name, with or without extension: on the search paths, in the download cache and
// on the CD. If Guid isn't null, finds only the version of the package with this GUID. Fails if the path is
// too long for Out.
CORE_API UBOOL appFindPackageFile(const TCHAR* In, const FGuid* Guid, TCHAR (&Out)[256]);

// Returns a file on the search paths, other than Except, whose package has this name, or an empty string.
// Packages are found by name, whatever their folder and extension, so two of them can't have the same name.
CORE_API FString appFindNamesake(const FString& Name, const FString& Except = FString());
CORE_API UBOOL appIsSameFile(const FString& A, const FString& B); // whether both paths lead to the same file

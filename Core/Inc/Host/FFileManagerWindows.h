#pragma once

#include "Host/FFileManagerGeneric.h"

// The operating system's files. A file without write permission counts as read-only, even for the superuser.
// When a file is replaced, the old file stays until the new one is complete.
class FFileManagerWindows : public FFileManagerGeneric
{
public:
    FArchive* CreateFileReader(const TCHAR* Filename, DWORD ReadFlags, FOutputDevice* Error) override;
    FArchive* CreateFileWriter(const TCHAR* Filename, DWORD WriteFlags, FOutputDevice* Error) override;
    INT FileSize(const TCHAR* Filename) override;
    UBOOL Delete(const TCHAR* Filename, UBOOL RequireExists, UBOOL EvenReadOnly) override;
    UBOOL Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly, UBOOL Attributes,
               FCopyProgress* Progress) override;
    UBOOL Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
               UBOOL Attributes) override;
    UBOOL MakeDirectory(const TCHAR* Path, UBOOL Tree) override;
    UBOOL DeleteDirectory(const TCHAR* Path, UBOOL RequireExists, UBOOL Tree) override;
    TArray<FString> FindFiles(const TCHAR* Wildcard, UBOOL Files, UBOOL Directories) override;
    UBOOL SetDefaultDirectory(const TCHAR* Path) override;
    FString GetDefaultDirectory() override;
};

#pragma once

#include "Core.h"

// Implements the file operations that need only other operations of the same file manager.
class FFileManagerGeneric : public FFileManager
{
public:
    INT FileSize(const TCHAR* Filename) override;
    UBOOL Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly, UBOOL Attributes,
               FCopyProgress* Progress) override;
    UBOOL Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
               UBOOL Attributes) override;
    // Returns the time of a file's last change, in seconds since 1970, or 0 if it is unknown.
    SQWORD GetGlobalTime(const TCHAR* Filename) override;
    UBOOL SetGlobalTime(const TCHAR* Filename) override;
    UBOOL MakeDirectory(const TCHAR* Path, UBOOL Tree) override;
    UBOOL DeleteDirectory(const TCHAR* Path, UBOOL RequireExists, UBOOL Tree) override;

    // Returns whether a path names a whole drive or network share, which can't be created.
    UBOOL IsDrive(const TCHAR* Path);
};

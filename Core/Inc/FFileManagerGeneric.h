#pragma once

#include "Core.h"

// Operations that can be built from a file manager's others.
class FFileManagerGeneric : public FFileManager
{
public:
    INT FileSize(const TCHAR* Filename) override;
    UBOOL Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly, UBOOL Attributes,
               FCopyProgress* Progress) override;
    UBOOL Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
               UBOOL Attributes) override;
    SQWORD GetGlobalTime(const TCHAR* Filename) override; // last change, in seconds since 1970; 0 if unknown
    UBOOL SetGlobalTime(const TCHAR* Filename) override;
    UBOOL MakeDirectory(const TCHAR* Path, UBOOL Tree) override;
    UBOOL DeleteDirectory(const TCHAR* Path, UBOOL RequireExists, UBOOL Tree) override;

    // Whether a path names a drive or a share as a whole, so that nobody can make it.
    UBOOL IsDrive(const TCHAR* Path);
};

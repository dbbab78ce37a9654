#pragma once
// Reads the files of paint programs.

#include "KvEngineTypes.h"

// A picture as textures hold it: top row first, with palette indices or with texels of blue, green, red and alpha
struct FPictureData
{
    INT USize = 0, VSize = 0;
    ETextureFormat Format = TEXFMT_Palette8;
    TArray<BYTE> Texels;
    TArray<FColor> Colors; // 256 of a picture with palette
};

// The fields of a BMP file's header that matter
struct FBmpHeader
{
    DWORD DataOffset, TableOffset, Compression, ColorCount;
    INT USize, VSize;
    INT Planes, Bits;

    static UBOOL IsBmp(const BYTE* Data, INT Size);
    explicit FBmpHeader(const BYTE* Data); // of a BMP file

    INT GetRowBytes() const { return Align(USize * Bits / 8, 4); }
    UBOOL HasRows(INT FileSize) const;                 // whether they all lie in the file
    const BYTE* GetRow(const BYTE* Data, INT V) const; // from the top
};

// Each throws what is wrong with the file. ReadPcx moves the cursor behind what it used.
FPictureData ReadBmp(const BYTE* Data, INT Size);
FPictureData ReadPcx(const BYTE*& Data, const BYTE* End);

#pragma once
// Reads picture files.

#include "KvEngineTypes.h"

// A picture in the form of textures: top row first, with palette indices, or with blue, green, red and alpha
struct FPictureData
{
    INT USize = 0, VSize = 0;
    ETextureFormat Format = TEXFMT_Palette8;
    TArray<BYTE> Texels;
    TArray<FColor> Colors; // 256 colours, if it has a palette
};

// The relevant fields of a BMP file's header
struct FBmpHeader
{
    DWORD DataOffset, TableOffset, Compression, ColorCount;
    INT USize, VSize;
    INT Planes, Bits;

    static UBOOL IsBmp(const BYTE* Data, INT Size);
    explicit FBmpHeader(const BYTE* Data); // Data is the whole file

    INT GetRowBytes() const { return Align(USize * Bits / 8, 4); }
    UBOOL HasRows(INT FileSize) const;                 // whether the file contains all rows
    const BYTE* GetRow(const BYTE* Data, INT V) const; // V counts from the top
};

// Both throw a message if the file is invalid. ReadPcx advances Data behind the picture.
FPictureData ReadBmp(const BYTE* Data, INT Size);
FPictureData ReadPcx(const BYTE*& Data, const BYTE* End);

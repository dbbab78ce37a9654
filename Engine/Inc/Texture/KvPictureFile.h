#pragma once
// Reads BMP and PCX files, and writes BMP files.

#include <functional>
#include "KvEngineTypes.h"

// A picture as textures store it: top row first. A texel is either a palette index, or blue, green, red and
// alpha.
struct FPictureData
{
    INT USize = 0, VSize = 0;
    ETextureFormat Format = TEXFMT_Palette8;
    TArray<BYTE> Texels;
    TArray<FColor> Colors; // the picture's palette of 256 colours; empty if there is none
};

// The relevant fields of a BMP file's header
struct FBmpHeader
{
    DWORD DataOffset, TableOffset, Compression, ColorCount;
    INT USize, VSize;
    INT Planes, Bits;

    static UBOOL IsBmp(const BYTE* Data, INT Size);
    explicit FBmpHeader(const BYTE* Data); // Data is the content of the whole BMP file

    INT GetRowBytes() const { return Align(USize * Bits / 8, 4); }
    UBOOL HasRows(INT FileSize) const;                 // whether the BMP file contains all rows
    const BYTE* GetRow(const BYTE* Data, INT V) const; // returns row V of the picture, counted from the top
};

// ReadBmp and ReadPcx return the picture from a file's content, which begins at Data. They throw an error
// message if the file is invalid. ReadPcx also sets the caller's pointer Data to the end of the compressed
// texels.
FPictureData ReadBmp(const BYTE* Data, INT Size);
FPictureData ReadPcx(const BYTE*& Data, const BYTE* End);

// Returns the content of a BMP file with 24 bits per pixel. GetPixel returns the colour at column X of row Y, with
// blue first, as ReadPixels does. Row 0 is the top row.
ENGINE_API TArray<BYTE> MakeBmp(INT SizeX, INT SizeY, const std::function<FColor(INT X, INT Y)>& GetPixel);

#pragma once
// Colour quantisation: reduces a picture to the colours of a palette.

#include "KvEngineTypes.h"
#include "Texture/KvPalette.h"

// Pixel formats of the pictures that can be reduced to a palette
enum EQuantizerInput : INT
{
    QUANTIZE_ARGB,  // each pixel is a 32-bit word with alpha in the top byte
    QUANTIZE_RGB32, // each pixel is a 32-bit word whose top byte is ignored
    QUANTIZE_RGB24, // each pixel has three bytes, red first
    QUANTIZE_565,   // in this format and the next two, each pixel is a 16-bit word
    QUANTIZE_1555,
    QUANTIZE_4444
};

// Computes a palette of at most MaxColors colours for the picture Src, and writes the palette index of each
// pixel to Dest. Returns the number of colours, or 0 on failure.
//
// Palette entries are 16-bit words. For 16-bit pixels, they have the format of the pixels. For QUANTIZE_ARGB,
// they have four bits for each channel. For the other formats, they have five bits for red, six for green and
// five for blue. If Transparent is set, entry 0 is reserved for the pixels that equal TransparentValue;
// formats with alpha don't need this. If Mips is set, the smaller mip levels follow in Dest and use the same
// palette.
ENGINE_API INT HeckbertQuantize(const void* Src, BYTE* Dest, _WORD* Palette, INT Type, INT MaxColors,
                                INT Width, INT Height, UBOOL Transparent, DWORD TransparentValue, UBOOL Mips);

// Reduces a picture to a palette of its own, and stores both in a texture of the same size. Magenta texels become
// transparent, and the texture masked.
ENGINE_API void SetPaletteTexels(UTexture* Texture, const TArray<FColor>& Texels,
                                 FName PaletteName = NAME_None);

#pragma once
// Colour quantisation.

#include "KvEngineTypes.h"

// Pixel formats
enum EQuantizerInput : INT
{
    QUANTIZE_ARGB,  // a 32-bit word, alpha in the top byte
    QUANTIZE_RGB32, // the same, but the alpha is ignored
    QUANTIZE_RGB24, // three bytes, red first
    QUANTIZE_565,   // a 16-bit word, as are the next two
    QUANTIZE_1555,
    QUANTIZE_4444
};

// Makes a palette of at most MaxColors 16-bit words, and the palette index of each pixel. Palette entries are
// 565 words for three-channel pixels, and 4444 words for 32-bit pixels with alpha; 16-bit pixels keep their
// format. With Transparent set, entry 0 is reserved for pixels equal to TransparentValue; pixels with alpha
// don't need that. With Mips set, the smaller mip levels follow in Dest, using the same palette. Returns the
// number of entries, or 0 on failure.
ENGINE_API INT HeckbertQuantize(const void* Src, BYTE* Dest, _WORD* Palette, INT Type, INT MaxColors,
                                INT Width, INT Height, UBOOL Transparent, DWORD TransparentValue, UBOOL Mips);

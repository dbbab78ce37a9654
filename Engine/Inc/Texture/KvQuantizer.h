#pragma once
// Reduces pictures to palettes.

#include "KvEngineTypes.h"

// Forms of a pixel
enum EQuantizerInput : INT
{
    QUANTIZE_ARGB,  // a 32-bit word, alpha on top
    QUANTIZE_RGB32, // the same; the alpha doesn't count
    QUANTIZE_RGB24, // three bytes, red first
    QUANTIZE_565,   // a 16-bit word, as are the next two
    QUANTIZE_1555,
    QUANTIZE_4444
};

// Makes a palette of at most MaxColors 16-bit words, and for each pixel the index of its colour. Three-channel pixels
// get words of 565 bits, of the others those that are no such word themselves get 4444. With Transparent set, entry 0
// is kept for the pixels that have TransparentValue; four-channel pixels need no such entry. With Mips set, the
// smaller levels follow in Dest, made of the first one's colours. Gives the number of entries, 0 when it can't be done.
ENGINE_API INT HeckbertQuantize(const void* Src, BYTE* Dest, _WORD* Palette, INT Type, INT MaxColors,
                                INT Width, INT Height, UBOOL Transparent, DWORD TransparentValue, UBOOL Mips);

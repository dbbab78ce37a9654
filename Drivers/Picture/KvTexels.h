#pragma once
// A texture as the filler reads it: 32-bit texels, blue first, and a level for each halving of its size.

#include "KvTypes.h"
#include <memory>
#include <vector>

class FTexels
{
public:
    // Each row has one texel more than the level is wide, and there is one row more: they repeat the first ones, so that
    // the four texels around any place always lie side by side. Masks and factors are ready for four pixels at once.
    struct alignas(16) FLevel
    {
        INT UMask[4], VMask[4]; // the latter for the upper half of a word
        INT Pitch[4];           // one texel to the right, one row down: factors for the two halves of a word
        FLOAT ToFixed[4];       // from texels of the first level to 128ths of this one's
        const DWORD* Texels;
        INT RowTexels;
    };
    static constexpr INT MaxLevels = 12;

    // Sides are powers of two, unless the texture is only ever sampled inside, as light maps are.
    void Init(INT USize, INT VSize, INT NumLevels);
    // A level's texels, row by row; Finish repeats the edges once all rows are there.
    DWORD* GetRow(INT Level, INT Row)
    {
        return &Data[Levels[Level].Texels - Data.data()] + Row * Levels[Level].RowTexels;
    }
    void Finish();

    const FLevel& GetLevel(INT Level) const { return Levels[Level]; }
    INT GetNumLevels() const { return NumLevels; }
    INT GetUSize() const { return USize; }
    INT GetVSize() const { return VSize; }
    INT GetBytes() const { return INT(Data.size() * sizeof(DWORD)); }

    mutable std::shared_ptr<void> CardCopy; // what a graphics card keeps of them: it goes with them

private:
    FLevel Levels[MaxLevels];
    std::vector<DWORD> Data;
    INT USize = 0, VSize = 0, NumLevels = 0;
};

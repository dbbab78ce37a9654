#pragma once
// A texture in the format of the software renderer: 32-bit texels, blue first, with mip levels.

#include "KvTypes.h"
#include <memory>
#include <vector>

class FTexels
{
public:
    // A mip level. It has one additional column and row, which repeat the first ones, so that the four
    // neighbours of any position are adjacent in memory. Masks and factors are stored four times, for SSE
    // registers.
    struct alignas(16) FLevel
    {
        INT UMask[4], VMask[4]; // make the texture repeat; VMask is for the upper half of each element
        INT Pitch[4];           // lower half: offset to the next texel; upper half: offset to the next row
        FLOAT ToFixed[4];       // converts texels of the first level to 128ths of this level's texels
        const DWORD* Texels;
        INT RowTexels;
    };
    static constexpr INT MaxLevels = 12;

    // Allocates the texture's mip levels. Sizes are powers of two, except for textures that are never
    // repeated, such as light maps.
    void Init(INT USize, INT VSize, INT NumLevels);
    // Returns a row of texels to fill. Call Finish afterwards, which repeats the edges.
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

    // the texture's copy on a graphics card, which is destroyed with this object
    mutable std::shared_ptr<void> CardCopy;

private:
    FLevel Levels[MaxLevels];
    std::vector<DWORD> Data;
    INT USize = 0, VSize = 0, NumLevels = 0;
};

#pragma once
// A texture in the format of the software renderer: 32-bit texels, blue first, with mip levels.

#include "Base/KvTypes.h"
#include <memory>
#include <vector>

class FTexels
{
public:
    // A mip level of the texture. Bilinear filtering mixes each texel with its neighbours to the right and
    // below. As the texture repeats, the neighbours of the last column and row are the first ones. So the
    // stored level has an additional column and row, which are copies of the first ones. Each array in this
    // struct contains the same number four times, because SSE instructions process four pixels at once.
    struct alignas(16) FLevel
    {
        // Bit masks that wrap column and row numbers at the edges of the mip level, which makes the texture
        // repeat. VMask is shifted left by 16 bits, because SampleTexture keeps the row number in the upper
        // half of a 32-bit number.
        INT UMask[4], VMask[4];
        INT Pitch[4]; // lower half: offset to the next texel; upper half: offset to the next row
        // Factor that converts texture coordinates to 128ths of a texel of this mip level. Texture
        // coordinates count the texels of the largest mip level.
        FLOAT ToFixed[4];
        const DWORD* Texels;
        INT RowTexels;
    };
    static constexpr INT MaxLevels = 12;

    // Allocates the texture's mip levels. Sizes are powers of two, except for textures that are never
    // repeated, such as light maps.
    void Init(INT USize, INT VSize, INT NumLevels);
    // Returns a row of texels, which the caller fills. When all rows are filled, call Finish. It copies the
    // first column behind the last one, and the first row below the last one, because bilinear filtering
    // reads beyond the edges.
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

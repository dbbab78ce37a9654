/*
 * Keeps all mip levels of a texture in one block of memory: Init lays them out, and Finish
 * completes their edges.
 */
#include "KvTexels.h"
#include <algorithm>

void FTexels::Init(INT InUSize, INT InVSize, INT InNumLevels)
{
    USize = InUSize;
    VSize = InVSize;
    NumLevels = Clamp(InNumLevels, 1, MaxLevels);
    const auto Side = [](INT Size, INT Level) { return Max(Size >> Level, 1); };

    size_t Total = 0;
    for (INT i = 0; i < NumLevels; i++)
        Total += size_t(Side(USize, i) + 1) * (Side(VSize, i) + 1);
    // The levels store pointers into this block, so it gets its full size first.
    Data.assign(Total, 0);

    const DWORD* Next = Data.data();
    for (INT i = 0; i < NumLevels; i++)
    {
        const INT Columns = Side(USize, i), Rows = Side(VSize, i);
        FLevel& Level = Levels[i];
        std::fill_n(Level.UMask, 4, Columns - 1);
        std::fill_n(Level.VMask, 4, (Rows - 1) << 16);
        std::fill_n(Level.Pitch, 4, 1 | (Columns + 1) << 16);
        // At level 2, a texel spans four of the largest level, so the factor is 32.
        std::fill_n(Level.ToFixed, 4, 128.f / FLOAT(1 << i));
        Level.Texels = Next;
        Level.RowTexels = Columns + 1;
        Next += size_t(Columns + 1) * (Rows + 1);
    }
}

void FTexels::Finish()
{
    for (INT i = 0; i < NumLevels; i++)
    {
        const INT Columns = Max(USize >> i, 1), Rows = Max(VSize >> i, 1);
        for (INT Row = 0; Row < Rows; Row++)
            GetRow(i, Row)[Columns] = GetRow(i, Row)[0];
        // Includes the added column, so the corner gets the level's first texel. The loop above
        // must run before this.
        std::copy_n(GetRow(i, 0), Columns + 1, GetRow(i, Rows));
    }
}

/*
 * Collects pictures of a viewport in memory through Add and, in Save, lays them out in rows of a
 * grid and writes that grid as one bitmap file.
 */
#include "KvSheet.h"

#include <fstream>

void FPictureSheet::Add(UViewport* Viewport)
{
    ASSERT_TRUE(Viewport->SizeX == SizeX && Viewport->SizeY == SizeY);
    Pictures.emplace_back(SizeX * SizeY, FColor(0, 0, 0, 0));
    Viewport->RenDev->ReadPixels(Pictures.back().data());
}

UBOOL FPictureSheet::Save(const std::string& Name) const
{
    constexpr INT HeaderSize = 54, InfoSize = 40, PlanesAndBits = 1 | 24 << 16;
    // Rounds up, so a partly filled row still gets its full height: 5 pictures in 3 columns give
    // (5 + 2) / 3 = 2 rows. Save fills the empty cell with black.
    const INT Rows = (INT(Pictures.size()) + Columns - 1) / Columns, Width = Columns * SizeX,
              Height = Rows * SizeY;
    std::ofstream File(Name, std::ios::binary);
    File << "BM";
    // These 13 values of 4 bytes and the 2 bytes of "BM" make up the 54 of HeaderSize.
    for (const INT Value : {HeaderSize + Width * Height * 3, 0, HeaderSize, InfoSize, Width, Height,
                            PlanesAndBits, 0, 0, 0, 0, 0, 0})
        File.write(reinterpret_cast<const char*>(&Value), sizeof(Value));
    for (INT Y = Height - 1; Y >= 0; Y--) // the lowest row comes first
        for (INT X = 0; X < Width; X++)
        {
            const size_t iPicture = size_t(Y / SizeY * Columns + X / SizeX);
            const FColor Color = iPicture < Pictures.size()
                                     ? Pictures[iPicture][Y % SizeY * SizeX + X % SizeX]
                                     : FColor(0, 0, 0, 0);
            for (const BYTE Part : {Color.R, Color.G, Color.B}) // pixels have blue in the place of red
                File.put(char(Part));
        }
    return File.good();
}

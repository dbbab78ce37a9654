// Screenshots and thumbnails.

#include <bit>
#include "Engine.h"
#include "Texture/KvPictureFile.h"

// ---- Screenshots -------------------------------------------------------------------------------------------

// Returns the pixels of the viewport's last frame
static TArray<FColor> ReadFrame(UViewport* Viewport)
{
    TArray<FColor> Pixels;
    Pixels.AddZeroed(Viewport->SizeX * Viewport->SizeY);
    if (Viewport->RenDev && Pixels.Num())
        Viewport->RenDev->ReadPixels(Pixels.GetData());
    return Pixels;
}

UBOOL UViewport::ScreenShot(const TCHAR* FileName)
{
    guard(UViewport::ScreenShot);
    const TArray<FColor> Pixels = ReadFrame(this);
    return appSaveArrayToFile(MakeBmp(SizeX, SizeY, [&](INT X, INT Y) { return Pixels(Y * SizeX + X); }),
                              FileName);
    unguard;
}

// ---- Thumbnails --------------------------------------------------------------------------------------------

// Makes a thumbnail of the last frame. Each of its pixels is the average of Factor x Factor pixels.
UBOOL UViewport::MakeThumbnail(INT NewX, INT NewY, INT Factor)
{
    guard(UViewport::MakeThumbnail);
    const auto Fits = [&](INT New, INT Old) { return New > 0 && New <= Old / Factor; };
    if (Factor < 1 || !Fits(NewX, SizeX) || !Fits(NewY, SizeY))
        return 0;
    const FMallocTag Tag(TEXT("Snap"));
    const TArray<FColor> Pixels = ReadFrame(this);
    // If the frame is wider than the thumbnail, leaves out the same width on both sides.
    const INT Left = SizeX / NewX > Factor ? (SizeX - NewX * Factor) / 2 : 0;
    Thumbnail.Empty(NewX * NewY);
    for (INT Y = 0; Y < NewY; Y++)
        for (INT X = 0; X < NewX; X++)
        {
            DWORD Sums[4] = {};
            for (INT i = 0; i < Factor * Factor; i++)
            {
                const FColor& Pixel =
                    Pixels((Y * Factor + i / Factor) * SizeX + Left + X * Factor + i % Factor);
                for (INT Byte = 0; Byte < 4; Byte++)
                    Sums[Byte] += (&Pixel.R)[Byte];
            }
            for (DWORD& Sum : Sums)
                Sum /= Factor * Factor;
            Thumbnail.AddItem(FColor(Sums[0], Sums[1], Sums[2], Sums[3]));
        }
    ThumbnailX = NewX;
    ThumbnailY = NewY;
    return 1;
    unguard;
}

// Saves the thumbnail. With bPowerOfTwo, extends its sides to powers of two, and fills the new area with the
// colour of the first pixel.
UBOOL UViewport::SaveThumbnail(const TCHAR* FileName, UBOOL bPowerOfTwo)
{
    guard(UViewport::SaveThumbnail);
    const INT FileX = bPowerOfTwo ? 1 << std::bit_width(DWORD(ThumbnailX)) : ThumbnailX;
    const INT FileY = bPowerOfTwo ? 1 << std::bit_width(DWORD(ThumbnailY)) : ThumbnailY;
    const auto GetPixel = [&](INT X, INT Y)
    { return Thumbnail(X < ThumbnailX && Y < ThumbnailY ? Y * ThumbnailX + X : 0); };
    return appSaveArrayToFile(MakeBmp(FileX, FileY, GetPixel), FileName);
    unguard;
}

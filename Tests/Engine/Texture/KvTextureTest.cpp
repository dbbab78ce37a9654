/*
 * Follows ordinary textures through their life: conversion of colours, search in palettes, saving
 * and loading, mipmaps, locking, animation and compression. Most tests start with a small texture
 * whose palette maps index n to the grey shade n, so indices can be averaged and compared like
 * brightness. Saving and loading run in two child processes one after the other, so that the
 * second one gets its objects from the file. Textures keep state between calls, above all the
 * current frame and its time, so the order of expectations within a test matters.
 */
#include "KvResourceFixture.h"

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;

class FTextureTest : public FResourceTest
{
protected:
    // The format must be set before Init, which makes the data for it: 4 x 4 texels take 16 bytes
    // with a palette, but 64 in TEXFMT_BGRA8.
    static UTexture* NewTexture(UObject* Outer, INT USize, INT VSize, ETextureFormat Format = TEXFMT_Palette8,
                                const TCHAR* Name = TEXT("Picture"))
    {
        UTexture* Texture = new (Outer, Name, RF_Public | RF_KeepUnref) UTexture;
        Texture->Format = Format;
        Texture->Init(USize, VSize);
        Texture->PostLoad();
        return Texture;
    }
    // Copies without a check, so the list must not be longer than the data of the first level.
    static void Fill(UTexture* Texture, std::initializer_list<BYTE> Texels)
    {
        std::copy(Texels.begin(), Texels.end(), Texture->Mips(0).DataArray.GetData());
    }
    // Returns raw bytes: one index for each texel of a palette texture, four bytes for each texel
    // in TEXFMT_BGRA8.
    static std::vector<BYTE> TexelsOf(UTexture* Texture, INT Level)
    {
        return ItemsOf(Texture->Mips(Level).DataArray);
    }
};

TEST_F(FTextureTest, ColoursConvert)
{
    // Values outside 0 to 1 are clamped: -1 becomes 0 and 2 becomes 255.
    EXPECT_EQ(FColor(FPlane(1, 0.5f, -1, 2)), FColor(255, 128, 0, 255));
    const FColor Color(0x12, 0x34, 0x56, 0x78);
    EXPECT_EQ(Color.IntValue(), 0x78563412u);
    EXPECT_EQ(Color.TrueColor(), 0x123456u);
    // 5, 6 and 5 bits remain: 0x12 >> 3 = 2, 0x34 >> 2 = 13 and 0x56 >> 3 = 10, together 0x1000 +
    // 0x1A0 + 0xA. With five bits for green, it is 6 instead of 13.
    EXPECT_EQ(Color.HiColor565(), 0x11AA);
    EXPECT_EQ(Color.HiColor555(), 0x08CA);
    EXPECT_EQ(Color.Brightness(), (2 * 0x12 + 3 * 0x34 + 0x56) >> 3);
    // A positive amount darkens. These values fit the factor 1 - Amount / 24, which is 0 for 24
    // and 1.5 for -12. Alpha becomes 0 in both cases.
    EXPECT_EQ(Color.Brighten(24), FColor(0, 0, 0, 0));
    EXPECT_EQ(FColor(100, 100, 100, 9).Brighten(-12), FColor(150, 150, 150, 0));

    // The arguments are hue, saturation and brightness. Saturation 0 is the pure colour and 255 is
    // white. Full brightness gives 210, not 255.
    EXPECT_EQ(FColor(FGetHSV(0, 0, 255)), FColor(210, 0, 0, 0));
    EXPECT_EQ(FColor(FGetHSV(170, 255, 255)), FColor(210, 210, 210, 0));
    EXPECT_EQ(FColor(FGetHSV(85, 0, 0)), FColor(0, 0, 0, 0));
}

TEST_F(FTextureTest, PalettesAreSearchedAndShared)
{
    UPalette* First = NewTexture(Package, 4, 4)->Palette; // a palette of grey shades
    EXPECT_EQ(First->BestMatch(FColor(7, 7, 7), 0), 7);
    // The second argument is the first index that is searched. Black is at 0, so a search from 1
    // finds the next darkest shade. With 256 nothing is left to search, and the result is 0.
    EXPECT_EQ(First->BestMatch(FColor(0, 0, 0), 1), 1);
    EXPECT_EQ(First->BestMatch(FColor(0, 0, 0), 256), 0);
    // Of two equal colours, the one with the lower index is found.
    First->Colors(9) = First->Colors(7);
    EXPECT_EQ(First->BestMatch(FColor(7, 7, 7), 0), 7);

    const auto Copy = [&](UObject* Outer)
    {
        UPalette* Palette = new (Outer) UPalette;
        Palette->Colors = First->Colors;
        return Palette;
    };
    // Only a palette in the same package can take the place of another. The copy in the other
    // package has equal colours too, but must keep its own.
    EXPECT_EQ(Copy(Package)->ReplaceWithExisting(), First);
    UPalette* Elsewhere = Copy(NewPackage(TEXT("Other")));
    EXPECT_EQ(Elsewhere->ReplaceWithExisting(), Elsewhere);
}

TEST_F(FTextureTest, TexturesAreSavedAndLoaded)
{
    RunInChildProcess(
        []
        {
            UPackage* Out = NewPackage(TEXT("Pictures"));
            UTexture* Texture = NewTexture(Out, 4, 2);
            Fill(Texture, {1, 2, 3, 4, 5, 6, 7, 8});
            Texture->CreateMips(1, 1);
            // These three numbers are out of range on purpose. Loading must turn them into 0, 0
            // and the width of 4.
            Texture->DetailSet = 9;
            Texture->VClamp = -5;
            Texture->UClamp = 99;
            UTexture* Generated = NewTexture(Out, 4, 4, TEXFMT_BGRA8, TEXT("Generated"));
            // The content of a generated texture isn't saved. Saving clears it in memory as well,
            // which the last expectation of this process checks.
            Generated->Mips(0).DataArray(5) = 5;
            Generated->bGenerated = 1;
            UTexture* TrueColor = NewTexture(Out, 8, 8, TEXFMT_BGRA8, TEXT("TrueColor"));
            TrueColor->CreateMips(1, 1);
            EXPECT_TRUE(Save(Out));
            EXPECT_THAT(TexelsOf(Generated, 0), ElementsAreArray(std::vector<BYTE>(64, 0)));
        });
    RunInChildProcess(
        []
        {
            // Must be set before the package is loaded, or the test of empty texel data below has
            // no meaning.
            GLazyLoad = 1;
            UTexture* Texture = LoadObject<UTexture>(nullptr, TEXT("Pictures.Picture"));
            EXPECT_EQ(Texture->GetNumMips(), 3);
            EXPECT_EQ(Texture->Mips(0).DataArray.Num(), 0); // texels are only loaded when they are locked
            EXPECT_EQ(Texture->DetailSet, 0);
            EXPECT_EQ(Texture->UClamp, 4);
            EXPECT_EQ(Texture->VClamp, 0);
            EXPECT_EQ(Texture->Palette->Colors(200), FColor(200, 200, 200, 0));

            FTextureInfo Info;
            Texture->Lock(Info, FTime(), 0, nullptr);
            EXPECT_THAT(std::vector<BYTE>(Info.Mips[0]->DataPtr, Info.Mips[0]->DataPtr + 8),
                        ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
            // The averages are rounded down: (1 + 2 + 5 + 6) / 4 = 3.5 becomes 3, and (3 + 4 + 7 +
            // 8) / 4 = 5.5 becomes 5.
            EXPECT_THAT(std::vector<BYTE>(Info.Mips[1]->DataPtr, Info.Mips[1]->DataPtr + 2),
                        ElementsAre(3, 5));
            // Unload drops the texels of the texture, and Load must fetch them from the file once
            // more, through the same Info.
            Info.Unload();
            EXPECT_EQ(Texture->Mips(0).DataArray.Num(), 0);
            Info.Load();
            EXPECT_EQ(Info.Mips[0]->DataPtr[7], 8);

            UTexture* Generated = LoadObject<UTexture>(nullptr, TEXT("Pictures.Generated"));
            EXPECT_THAT(TexelsOf(Generated, 0), ElementsAreArray(std::vector<BYTE>(64, 0)));
            UTexture* TrueColor = LoadObject<UTexture>(nullptr, TEXT("Pictures.TrueColor"));
            // 8 x 8, 4 x 4, 2 x 2 and 1 x 1.
            EXPECT_EQ(TrueColor->CompressedMips.Num(), 4);
            EXPECT_EQ(TrueColor->CompressedFormat, TEXFMT_DXT1);
        });
}

TEST_F(FTextureTest, PalettesOfOldFilesAreOpaque)
{
    // Pretends that the bytes come from a file of the given version, since ArVer decides how the
    // palette is read.
    struct FReader : FBufferReader
    {
        FReader(const TArray<BYTE>& Bytes, INT Version) : FBufferReader(Bytes) { ArVer = Version; }
    };
    UPalette* Palette = NewTexture(Package, 1, 1)->Palette;
    Palette->Colors.Remove(200, 56);
    TArray<BYTE> Bytes;
    FByteArrayWriter Writer(Bytes);
    Palette->Serialize(Writer);
    // The bytes are the same for both versions and contain an alpha of 0. Up to version 65 it is
    // replaced by 255, from 66 on it is kept.
    for (const auto& [Version, Alpha] : {std::pair(65, 255), std::pair(66, 0)})
    {
        FReader Reader(Bytes, Version);
        Palette->Serialize(Reader);
        // Colour 199 is the last one that was stored. Those after it are added by loading.
        EXPECT_EQ(Palette->Colors(199), FColor(199, 199, 199, BYTE(Alpha)));
        EXPECT_EQ(Palette->Colors.Num(), 256); // loading pads the palette, as texels may have any index
    }
}

TEST_F(FTextureTest, LevelsAreFilteredAndMaskedTexelsStayClear)
{
    UTexture* Texture = NewTexture(Package, 4, 4);
    Fill(Texture, {10, 20, 0, 0, 30, 40, 0, 90, 0, 0, 8, 8, 50, 60, 8, 8});
    Texture->CreateMips(1, 1);
    EXPECT_EQ(Texture->GetNumMips(), 3);
    // Each texel is the average of 2 x 2 texels, rounded down. The upper right one, for example,
    // is (0 + 0 + 0 + 90) / 4 = 22, and the last level is (25 + 22 + 27 + 8) / 4 = 20.
    EXPECT_THAT(TexelsOf(Texture, 1), ElementsAre(25, 22, 27, 8));
    EXPECT_THAT(TexelsOf(Texture, 2), ElementsAre(20));
    EXPECT_EQ(Texture->AverageColor, FColor(20, 20, 20, 0));

    Texture->PolyFlags = PF_Masked;
    Texture->CreateMips(1, 1);
    // Index 0 is clear now and doesn't count in the average. Three clear texels of four give a
    // clear one (0, 0, 0, 90), but two don't: 50 and 60 become 55.
    EXPECT_THAT(TexelsOf(Texture, 1), ElementsAre(25, 0, 55, 8));

    UTexture* Long = NewTexture(Package, 256, 64, TEXFMT_Palette8, TEXT("Long"));
    Long->CreateMips(1, 0);
    // The height reaches 1 at level 6 and stays there while the width is still halved, down to 1 x
    // 1 at level 8.
    EXPECT_EQ(Long->GetNumMips(), 9);
    EXPECT_EQ(Long->Mips(7).USize, 2);
    EXPECT_EQ(Long->Mips(7).VSize, 1);
    EXPECT_THAT(TexelsOf(Long, 1), Each(0));
}

TEST_F(FTextureTest, LockingHandsOutTheLevelsFromTheWantedOneOn)
{
    UTexture* Texture = NewTexture(Package, 8, 4);
    Texture->CreateMips(1, 1);
    Texture->Scale = 2;
    Texture->bContentChanged = 1;
    FTextureInfo Info;
    // The four levels are 8 x 4, 4 x 2, 2 x 1 and 1 x 1. From level 1 on three remain, and the
    // scale doubles from 2 to 4 because each texel covers twice the length.
    Texture->Lock(Info, FTime(), 1, nullptr);
    EXPECT_EQ(Info.USize, 4);
    EXPECT_EQ(Info.VSize, 2);
    EXPECT_EQ(Info.NumMips, 3);
    EXPECT_EQ(Info.UScale, 4);
    // The index is widened before the multiplication, so that a large one can't overflow an INT.
    EXPECT_EQ(Info.CacheID, QWORD(Texture->GetIndex()) * 256 + 225);
    EXPECT_EQ(Info.Palette, &Texture->Palette->Colors(0));
    EXPECT_TRUE(Info.bContentChanged);
    // The wanted level is limited to the last one, number 3. The first lock has reported the
    // change and reset the flag, so the second one must not report it again.
    Texture->Lock(Info, FTime(), 99, nullptr);
    EXPECT_EQ(Info.LOD, 3);
    EXPECT_FALSE(Info.bContentChanged);

    // Locking a texture without mipmaps gives it an empty mipmap.
    UTexture* Ripped = NewTexture(Package, 2, 2, TEXFMT_Palette8, TEXT("Ripped"));
    Ripped->Mips.Empty();
    Ripped->Lock(Info, FTime(), INDEX_NONE, nullptr);
    EXPECT_EQ(Info.Mips[0]->DataPtr[3], 0);
}

TEST_F(FTextureTest, AnimationsStepAtTheirRate)
{
    UTexture* Frames[3];
    for (INT i = 0; i < 3; i++)
        Frames[i] = NewTexture(Package, 1, 1, TEXFMT_Palette8, *FString::Printf(TEXT("Frame%i"), i));
    // The last frame has no successor, so the animation starts again with the first. Frames[0] is
    // the one that is asked and that keeps the current position.
    Frames[0]->NextFrame = Frames[1];
    Frames[1]->NextFrame = Frames[2];
    const FTime Start = Frames[0]->GetLastUpdateTime();
    const auto Shown = [&](DOUBLE Seconds)
    { return INT(std::find(Frames, Frames + 3, Frames[0]->Get(Start + Seconds)) - Frames); };

    // Shown returns the number of the frame that the texture shows at a time in seconds. Without a rate, the
    // animation advances by one frame when the time has changed since the last call. If the time is the same, the
    // frame stays the same.
    Frames[0]->MaxFrameRate = 0;
    // The braces guarantee that the calls are made from left to right. This matters, as each call
    // moves the animation on from the state that the previous one left.
    EXPECT_THAT((std::vector{Shown(1), Shown(1), Shown(2), Shown(3), Shown(4)}), ElementsAre(1, 1, 2, 0, 1));

    Frames[0]->MinFrameRate = 10;
    Frames[0]->MaxFrameRate = 30;
    // A frame lasts 1 / 30 = 0.033 seconds. Counted from 4, the changes are due at 0.033 and
    // 0.067, so they show at 0.04 and 0.08.
    EXPECT_THAT((std::vector{Shown(4.02), Shown(4.04), Shown(4.06), Shown(4.08)}), ElementsAre(1, 2, 2, 0));
    // After a long pause, a texture's animation runs faster, but only for a moment.
    EXPECT_THAT((std::vector{Shown(9), Shown(9.001), Shown(9.002), Shown(9.003)}), ElementsAre(1, 2, 2, 2));
    // The clock can go back, when the computer has slept.
    EXPECT_THAT((std::vector{Shown(-3600), Shown(-3599)}), ElementsAre(2, 0));
    // The smaller one of the two rates counts.
    Frames[0]->MaxFrameRate = 5;
    INT NumChanges = 0;
    // 400 steps of 0.01 seconds are 4 seconds, which gives 20 changes at 5 frames per second. One
    // more or less depends on where the first frame began.
    for (INT i = 0, Last = Shown(0); i < 400; i++)
    {
        const INT Frame = Shown(i * 0.01);
        NumChanges += Frame != std::exchange(Last, Frame);
    }
    EXPECT_NEAR(NumChanges, 20, 1);

    UTexture* Primed = NewTexture(Package, 1, 1, TEXFMT_Palette8, TEXT("Primed"));
    Primed->NextFrame = Frames[1];
    Primed->PrimeFrames = 1;
    Primed->MaxFrameRate = 1;
    // Half a second is too short for a change at one frame per second. The primed frame comes at
    // once, without waiting for the rate.
    EXPECT_EQ(Primed->Get(Primed->GetLastUpdateTime() + 0.5), Frames[1]);
}

// ---- Compression -------------------------------------------------------------------------------------------

TEST_F(FTextureTest, TrueColourTexturesGetBlocksAndAPalette)
{
    UTexture* Texture = NewTexture(Package, 16, 4, TEXFMT_BGRA8);
    // Kept to check that compression gives the texture a palette of its own.
    UPalette* Shared = Texture->Palette;
    for (INT i = 0; i < 16 * 4; i++)
    {
        const DWORD Color = i % 16 < 8 ? 0x00FF0000 : 0xFF0000FF; // half of the texels are transparent
        std::memcpy(&Texture->Mips(0).DataArray(4 * i), &Color, 4);
    }
    Texture->CreateMips(1, 1);
    EXPECT_EQ(Texture->Format, TEXFMT_Palette8);
    EXPECT_TRUE(Texture->bHasCompressed);
    ASSERT_EQ(Texture->GetNumMips(), 5); // mipmaps from 16 x 4 to 1 x 1
    std::vector<INT> Sizes;
    for (const FMipmap& Mip : Texture->CompressedMips)
        Sizes.push_back(Mip.DataArray.Num());
    // A DXT1 block has 8 bytes for 4 x 4 texels, and smaller levels still need a whole block. 16 x
    // 4 texels take four blocks, 8 x 2 take two, and the last three levels take one each.
    EXPECT_THAT(Sizes, ElementsAre(32, 16, 8, 8, 8));

    EXPECT_NE(Texture->Palette, Shared); // the shared palette stays unchanged for other textures
    ASSERT_EQ(Texture->Palette->Colors.Num(), 256);
    EXPECT_EQ(Texture->Palette->Colors(255), FColor(0, 0, 0, 255));
    const auto ColorAt = [&](INT Level, INT Position)
    { return Texture->Palette->Colors(Texture->Mips(Level).DataArray(Position)); };
    // Five bits of red remain, so 0xFF becomes 0xF8. The palette colour is opaque although these
    // texels were transparent.
    EXPECT_EQ(ColorAt(0, 0), FColor(0xF8, 0, 0, 255));
    EXPECT_EQ(ColorAt(0, 63), FColor(0, 0, 0xF8, 255));
    EXPECT_EQ(ColorAt(2, 0), FColor(0xF8, 0, 0, 255));
    // This mipmap has only 2 x 1 texels, too few for the quantizer, but must have the right colours.
    EXPECT_EQ(ColorAt(3, 1), FColor(0, 0, 0xF8, 255));
    // The single texel has one of the two colours and not a mixture of them.
    EXPECT_EQ(ColorAt(4, 0), FColor(0xF8, 0, 0, 255));

    // A format that isn't supported is refused, and the texture must still be usable for the next
    // call.
    EXPECT_FALSE(Texture->Decompress(TEXFMT_RGBA7));
    EXPECT_TRUE(Texture->Decompress(TEXFMT_BGRA8));
    const auto Texels = TexelsOf(Texture, 4);
    ASSERT_EQ(Texels.size(), 4u);
    // Byte 2 is red in this format. Decompressing gives the full 0xFF, unlike the 0xF8 in the
    // palette.
    EXPECT_EQ(Texels[2], 0xFF);
}

// Tests the import of textures from BMP and PCX files.

#include "KvResourceFixture.h"
#include "Texture/KvPictureFile.h"

using testing::Contains;
using testing::ElementsAre;

// MakeBmp and MakePcx write the same picture, given by TexelAt and ColorAt, as two kinds of file.
// Import stores such bytes on disk and runs them through the factory, so a test can change single
// bytes in between and see what becomes of them.
class FTextureImportTest : public FResourceTest
{
protected:
    // 64 x 64 texels of 16 colours, with a different pattern in each row
    static constexpr INT Side = 64, ColorCount = 16;
    // Texel (1, 2), for example, has colour (5 + 6 + 2) % 16 = 13. The product makes the step
    // between neighbours depend on the row, so mixed-up rows or columns are noticed.
    static INT TexelAt(INT U, INT V) { return (U * 5 + V * 3 + U * V) % ColorCount; }
    static FColor ColorAt(INT Index) { return FColor(BYTE(Index * 16), BYTE(255 - Index), BYTE(Index), 255); }

    static FFileBytes MakeBmp(INT HeaderBytes)
    {
        FFileBytes File("BM");
        // The pixels follow the file header of 14 bytes, the info header and 4 bytes for each
        // colour. With a header of 40 bytes they start at 118.
        const INT DataOffset = 14 + HeaderBytes + ColorCount * 4;
        File.AddNumber(DataOffset + Side * Side, 4).AddNumber(0, 4).AddNumber(DataOffset, 4);
        File.AddNumber(HeaderBytes, 4).AddNumber(Side, 4).AddNumber(Side, 4).AddNumber(1, 2).AddNumber(8, 2);
        // The 16 zero bytes are four fields: compression, image size and the two resolutions.
        File.AddNumber(0, 16).AddNumber(ColorCount, 4).AddNumber(0, 4);
        // Fills a longer header with zeros. With 40 bytes, the size is already right.
        File.resize(14 + HeaderBytes);
        // TrueColor has blue in its lowest byte, which gives the order blue, green, red, 0 that a
        // BMP palette needs.
        for (INT i = 0; i < ColorCount; i++)
            File.AddNumber(ColorAt(i).TrueColor(), 4);
        // BMP files store the bottom row first. Rows of 64 bytes need no padding, as 64 is a
        // multiple of 4.
        for (INT V = Side - 1; V >= 0; V--)
            for (INT U = 0; U < Side; U++)
                File.push_back(char(TexelAt(U, V)));
        return File;
    }

    // Makes a PCX file whose rows have LineBytes bytes. Texels beyond the picture's width have colour 9.
    static FFileBytes MakePcx(INT LineBytes)
    {
        FFileBytes File;
        // The last two numbers are the right and bottom edge. They belong to the picture, so 63
        // means 64 texels.
        File.AddNumber(0x08010510, 4).AddNumber(0, 4).AddNumber(Side - 1, 2).AddNumber(Side - 1, 2);
        File[0] = 10;
        File[3] = 8;
        // The number of colour planes is at byte 65 and the length of a row at byte 66. The header
        // ends at byte 128.
        File.resize(65);
        File.AddNumber(1, 1).AddNumber(LineBytes, 2);
        File.resize(128);
        // 0xC1 starts a run of length 1, as the lower six bits are the count. Each texel therefore
        // takes two bytes.
        for (INT V = 0; V < Side; V++)
            for (INT U = 0; U < LineBytes; U++)
                File.append({char(0xC1), char(U < Side ? TexelAt(U, V) : 9)});
        // The palette is the last 768 bytes of the file, with three bytes for each colour.
        for (INT i = 0; i < 256; i++)
        {
            const FColor Color = i < ColorCount ? ColorAt(i) : FColor(0, 0, 0);
            File.append({char(Color.R), char(Color.G), char(Color.B)});
        }
        return File;
    }

    UTexture* Import(const std::string& File, const TCHAR* Name = TEXT("Picture"),
                     UObject* Outer = nullptr) const
    {
        // PCX pictures are stored under this name too, so the importer has to tell the kind of
        // file by its content.
        WriteFile("Picture.bmp", File);
        return static_cast<UTexture*>(
            UFactory::StaticImportObject(UTexture::StaticClass(), Outer ? Outer : Package, Name,
                                         RF_Public | RF_KeepUnref, TEXT("Picture.bmp")));
    }
};

TEST_F(FTextureImportTest, OnePictureComesTheSameFromEachKindOfFile)
{
    // The longer BMP header moves the palette and the pixels. The longer PCX rows have six extra
    // texels, which must be skipped.
    for (const FFileBytes& File : {MakeBmp(40), MakeBmp(124), MakePcx(Side), MakePcx(Side + 6)})
    {
        UTexture* Texture = Import(File);
        ASSERT_TRUE(Texture);
        INT WrongTexels = 0, WrongColors = 0;
        for (INT V = 0; V < Side; V++)
            for (INT U = 0; U < Side; U++)
                WrongTexels += Texture->Mips(0).DataArray(V * Side + U) != TexelAt(U, V);
        // Colours that the picture doesn't define must be opaque black.
        for (INT i = 0; i < 256; i++)
            WrongColors +=
                Texture->Palette->Colors(i) != (i < ColorCount ? ColorAt(i) : FColor(0, 0, 0, 255));
        EXPECT_EQ(WrongTexels, 0);
        EXPECT_EQ(WrongColors, 0);
        // None of the 16 colours is magenta, so nothing may be masked.
        EXPECT_FALSE(Texture->PolyFlags & PF_Masked);
    }
}

TEST_F(FTextureImportTest, NumberedFramesAreLinkedInAnyOrder)
{
    RunInChildProcess(
        [&]
        {
            UPackage* Water = NewPackage(TEXT("Water"));
            // The frames come out of order, so they can't simply be linked to the one imported
            // before. Water_A2 has only one digit and must stay out of the sequence.
            for (const TCHAR* Name :
                 {TEXT("Water_A01"), TEXT("Water_A02"), TEXT("Water_A00"), TEXT("Water_A2")})
                Import(MakeBmp(40), Name, Water);
            EXPECT_TRUE(Save(Water));
        });
    RunInChildProcess(
        []
        {
            UTexture* First = LoadObject<UTexture>(nullptr, TEXT("Water.Water_A00"));
            std::vector<std::string> Shown = {appToUtf8(First->GetName())};
            // Each call is later than the last update, which moves the animation by one frame. The
            // third step must lead back to the start.
            for (INT i = 1; i < 4; i++)
                Shown.push_back(appToUtf8(First->Get(First->GetLastUpdateTime() + 1.)->GetName()));
            EXPECT_THAT(Shown, ElementsAre("Water_A00", "Water_A01", "Water_A02", "Water_A00"));
        });
}

TEST_F(FTextureImportTest, MagentaIsClearWhereItIsUsed)
{
    FFileBytes File = MakeBmp(40);
    // The palette starts at 14 + 40 = 54, so this makes colour 0 magenta. The length is given
    // because the string contains a zero byte.
    File.replace(54, 3, "\xFF\0\xFF", 3);
    EXPECT_TRUE(Import(File)->PolyFlags & PF_Masked);
    // Replaces each pixel of colour 0 by colour 1. Magenta stays in the palette, but no texel uses
    // it any more.
    for (size_t i = 54 + ColorCount * 4; i < File.size(); i++)
        File[i] = char(File[i] ? File[i] : 1);
    EXPECT_FALSE(Import(File)->PolyFlags & PF_Masked);
}

TEST_F(FTextureImportTest, TrueColourRowsArePadded)
{
    FFileBytes File("BM");
    File.AddNumber(0, 8)
        .AddNumber(54, 4)
        .AddNumber(40, 4)
        .AddNumber(2, 4)
        .AddNumber(2, 4)
        .AddNumber(1, 2)
        .AddNumber(24, 2)
        .AddNumber(0, 24);
    // Two texels of three bytes are padded to 8 bytes, marked "__" here. The bottom row comes
    // first, so the texture must start with "ghi".
    File += "abcdef__ghijkl__";
    UTexture* Texture = Import(File);
    EXPECT_EQ(Texture->Format, TEXFMT_BGRA8);
    EXPECT_EQ(Text(Texture->Mips(0).DataArray), "ghi\xFFjkl\xFF"
                                                "abc\xFF"
                                                "def\xFF");

    // The picture is 2 texels wide. LoadFromBMP pads it to a width of 4.
    EXPECT_TRUE(Texture->LoadFromBMP(TEXT("Picture.bmp")));
    EXPECT_EQ(Texture->USize, 4);
    // Two texels of four zero bytes fill up the first row before "abc" follows. The length of 20
    // is needed because the zeros would otherwise end the string.
    EXPECT_EQ(Text(Texture->Mips(0).DataArray).substr(0, 20), std::string("ghi\xFFjkl\xFF\0\0\0\0\0\0\0\0"
                                                                          "abc\xFF",
                                                                          20));
    EXPECT_FALSE(Texture->LoadFromBMP(TEXT("None.bmp")));
}

TEST_F(FTextureImportTest, AWrittenPictureIsReadUnchanged)
{
    // Rows of two pixels have 6 bytes, and are padded to 8.
    const TArray<BYTE> File =
        ::MakeBmp(2, 4, [](INT X, INT Y) { return FColor(BYTE('a' + X), BYTE('p' + Y), BYTE('z')); });
    EXPECT_EQ(File.Num(), 54 + 4 * 8);
    // The rows come from the top again, and each texel has its three colour bytes in the order
    // given to FColor, with an alpha of 255 added.
    EXPECT_EQ(Text(Import(Text(File))->Mips(0).DataArray), "apz\xFF"
                                                           "bpz\xFF"
                                                           "aqz\xFF"
                                                           "bqz\xFF"
                                                           "arz\xFF"
                                                           "brz\xFF"
                                                           "asz\xFF"
                                                           "bsz\xFF");
}

TEST_F(FTextureImportTest, TheMiddleOfTheScreenBecomesAPicture)
{
    constexpr INT Width = 640, Height = 40;
    // Each pixel holds its own index, so a copied texel tells its place on the screen.
    std::vector<DWORD> Screen(Width * Height);
    for (INT i = 0; i < Width * Height; i++)
        Screen[i] = i;
    alignas(UViewport) BYTE Memory[sizeof(UViewport)] = {}; // a fake viewport: only size and pixels are set
    UViewport* Viewport = reinterpret_cast<UViewport*>(Memory);
    Viewport->SizeX = Width;
    Viewport->SizeY = Height;
    Viewport->ScreenPointer = reinterpret_cast<BYTE*>(Screen.data());

    UTexture* Texture = new (Package) UTexture;
    // The screen is wider than the picture but lower. The columns are taken from the middle,
    // starting at (640 - 128) / 2 = 256, while the 40 rows fill the top and leave the rest empty.
    EXPECT_TRUE(Texture->LoadFromSnap(Viewport, 128, 64));
    const auto* Texels = reinterpret_cast<const DWORD*>(Texture->Mips(0).DataArray.GetData());
    EXPECT_EQ(Texels[0], 256u);
    // The last copied pixel is in row 39, column 256 + 127 = 383.
    EXPECT_EQ(Texels[39 * 128 + 127], 39u * Width + 383);
    EXPECT_EQ(Texels[40 * 128], 0u);
}

TEST_F(FTextureImportTest, DamagedFilesAreRefusedWithAMessage)
{
    INT Silent = 0, Loaded = 0;
    const auto Try = [&](const std::string& File)
    {
        // Only messages of this import may count.
        Warn.Lines.clear();
        const UTexture* Texture = Import(File);
        Loaded += Texture != nullptr;
        // Each refused import needs two messages: the reason, and that nothing was imported.
        Silent += !Texture && Warn.Lines.size() < 2;
    };
    // Each pair is the offset and the size of a field in the header, such as width at 18, height
    // at 22 and bits per pixel at 28.
    ForEachDamage(MakeBmp(40),
                  {{2, 4}, {10, 4}, {14, 4}, {18, 4}, {22, 4}, {26, 2}, {28, 2}, {30, 4}, {46, 4}}, Try);
    ForEachDamage(MakePcx(70), {{3, 1}, {4, 2}, {6, 2}, {8, 2}, {10, 2}, {65, 1}, {66, 2}}, Try);
    // Cuts the file off in its header, in its pixels or in its palette.
    for (const size_t Length : {1, 70, 127, 400, 800})
        Try(MakePcx(70).substr(0, Length));
    EXPECT_EQ(Silent, 0);
    EXPECT_GT(Loaded, 0); // files with harmless damage are loaded
}

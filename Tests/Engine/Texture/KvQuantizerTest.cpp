#include "Texture/KvQuantizer.h"

#include "KvCoreTest.h"

using testing::ElementsAre;

class FQuantizerTest : public FCoreTest
{
protected:
    INT Quantize(const std::vector<DWORD>& Pixels, INT Width, INT MaxColors, UBOOL Transparent = 0,
                 UBOOL Mips = 0)
    {
        Indices.assign(Pixels.size() * 2, 0xEE);
        return HeckbertQuantize(Pixels.data(), Indices.data(), Palette, QUANTIZE_RGB32, MaxColors, Width,
                                INT(Pixels.size()) / Width, Transparent, 0xFF00FF, Mips);
    }
    std::vector<BYTE> Indices;
    _WORD Palette[256] = {};
};

TEST_F(FQuantizerTest, EveryColourKeepsItsOwnEntryWhileThereIsRoom)
{
    std::vector<DWORD> Pixels;
    for (DWORD i = 0; i < 32; i++)
        Pixels.push_back((i % 10) * 0x080810 | 0x7 | (i & 1) << 16); // the quantizer ignores the low bits
    EXPECT_EQ(Quantize(Pixels, 8, 256), 10);
    for (size_t i = 0; i < Pixels.size(); i++)
        EXPECT_EQ(Palette[Indices[i]],
                  (Pixels[i] >> 8 & 0xF800) | (Pixels[i] >> 5 & 0x7E0) | (Pixels[i] >> 3 & 0x1F));
}

TEST_F(FQuantizerTest, FewEntriesTakeTheMeanOfTheirColours)
{
    // The palette may have only two entries. These colours differ most in their green values, so the four
    // green pixels get an entry of their own. Black and dark red share the other entry.
    const std::vector<DWORD> Pixels = {0x000000, 0x080000, 0x080000, 0x080000,
                                       0x00FC00, 0x00FC00, 0x00FC00, 0x00FC00};
    EXPECT_EQ(Quantize(Pixels, 4, 2), 2);
    EXPECT_THAT(Indices, ElementsAre(0, 0, 0, 0, 1, 1, 1, 1, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE));
    // This entry is the mean colour of the first four pixels. Their red values, in 5 bits, are 0, 1, 1 and 1.
    // The mean, 3/4, is rounded down to 0.
    EXPECT_EQ(Palette[0], 0);
    EXPECT_EQ(Palette[1], 0x07E0);
}

TEST_F(FQuantizerTest, AnEntryIsKeptForClearPixels)
{
    const std::vector<DWORD> Pixels = {0xFF00FF, 0x0000F8, 0xFF00FF, 0xF80000};
    EXPECT_EQ(Quantize(Pixels, 2, 1, 1), 0);
    EXPECT_EQ(Quantize(Pixels, 2, 256, 1), 4); // the number includes the transparent colour, magenta
    EXPECT_EQ(Indices[0], 0);
    EXPECT_EQ(Indices[2], 0);
    EXPECT_EQ(Palette[Indices[1]], 0x001F);
    EXPECT_EQ(Palette[Indices[3]], 0xF800);
}

TEST_F(FQuantizerTest, SmallerLevelsMixColoursOrTakeTheNearest)
{
    // Four blocks of 2 x 2 pixels: one black, one white, and two mixed. The next mipmap shows the mixed
    // blocks in grey if the palette has room for it, or else in the nearest colour.
    const DWORD K = 0, W = 0xF8FCF8;
    const std::vector<DWORD> Pixels = {K, K, W, W, K, K, W, W, K, W, K, W, W, K, K, W};
    EXPECT_EQ(Quantize(Pixels, 4, 3, 0, 1), 3);
    EXPECT_EQ(Palette[2], 0x7BEF);
    const BYTE Black = Indices[0], White = Indices[2];
    EXPECT_THAT(std::vector(Indices.begin() + 16, Indices.begin() + 22),
                ElementsAre(Black, White, 2, 2, 2, 0xEE));

    EXPECT_EQ(Quantize(Pixels, 4, 2, 0, 1), 2);
    EXPECT_THAT(std::vector(Indices.begin() + 16, Indices.begin() + 22), ElementsAre(0, 1, 0, 0, 0, 0xEE));
}

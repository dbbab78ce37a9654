// The browsers' views: the sheet of textures, a single texture, a mesh.

#include "KvResourceTest.h"

// Draws the texture browser's sheet and checks that a right click on a picture selects its
// texture. AddBrowser must come first, since UpdateSheet addresses the view by its name.
// UpdateSheet sets picture size and scroll position, and Draw returns the pixels in which the test
// then looks for the pictures to click.
class FBrowserViewTest : public FResourceTest
{
protected:
    UViewport* AddBrowser(const TCHAR* Name, EViewMode Mode)
    {
        UViewport* Viewport = AddView(Mode);
        Viewport->Rename(Name);
        Editor->Client->Brightness = 0.5f; // changes nothing
        return Viewport;
    }
    void UpdateSheet(INT Size, INT Scroll,
                     const TCHAR* More = TEXT("PACKAGE=Stock GROUP=\"(All)\" NAMEFILTER=\"\""))
    {
        Run(*FString::Printf(TEXT("CAMERA UPDATE FLAGS=8832 MISC1=%i MISC2=%i REN=17 NAME=TextureBrowser %s"),
                             Size, Scroll, More));
    }
    TArray<DWORD> Draw(UViewport* Viewport)
    {
        Editor->Draw(Viewport, 1, nullptr, nullptr);
        const auto* Pixels = reinterpret_cast<const DWORD*>(Viewport->ScreenPointer);
        TArray<DWORD> Result;
        // The highest byte is cleared, because GetColor leaves it at zero and the colours are
        // compared exactly.
        for (INT i = 0; i < Viewport->SizeX * Viewport->SizeY; i++)
            Result.AddItem(Pixels[i] & 0xFFFFFF);
        return Result;
    }
};

// The middles of the pictures are found by their colours: each texture has its own.
TEST_F(FBrowserViewTest, AClickChoosesThePictureUnderTheMouse)
{
    constexpr INT NumTextures = 120;
    UViewport* Sheet = AddBrowser(TEXT("TextureBrowser"), VIEW_TextureSheet);
    for (INT i = 0; i < NumTextures; i++)
        Import(TEXT("Stock"), *FString::Printf(TEXT("T%03i"), i), 8 << i % 4, BYTE(i));
    for (const INT Size : {32, 64, 128, 256, 1200, 1100, 1050, 1025})
    {
        SCOPED_TRACE(Size);
        UpdateSheet(Size, 0);
        const INT End = GLastScroll;
        EXPECT_GT(End, 0);
        // Scrolling too far must stop at the end that the previous update reported.
        UpdateSheet(Size, MAXINT);
        EXPECT_EQ(Sheet->Actor->ViewMisc2, End);
        Editor->CurrentTexture = nullptr;
        const TArray<DWORD> Pixels = Draw(Sheet);
        std::map<INT, FBox> Pictures;
        // The red byte suggests a texture, and the whole colour must confirm it: texture 5 has
        // 0x05FA00. Each matching pixel then widens that texture's box.
        for (INT i = 0; i < Pixels.Num(); i++)
            if (const INT Texel = INT(Pixels(i) >> 16); Pixels(i) == GetColor(Texel) && Texel < NumTextures)
                Pictures.try_emplace(Texel, 0).first->second +=
                    FVector(i % Sheet->SizeX, i / Sheet->SizeX, 0);
        EXPECT_TRUE(Pictures.contains(NumTextures - 1));
        for (const auto& [Texel, Box] : Pictures)
        {
            // Drops earlier reports, so that the check below sees only those of this click.
            Windows.Take();
            Click(Sheet, (Box.Min + Box.Max) * 0.5f, CLICK_Right);
            ASSERT_TRUE(Editor->CurrentTexture);
            EXPECT_EQ(FString(Editor->CurrentTexture->GetName()), FString::Printf(TEXT("T%03i"), Texel));
            EXPECT_THAT(Windows.Take(), testing::ElementsAre(REPORT_Texture, REPORT_TextureMenu));
        }
    }
}

// The browsers' views: all textures side by side, a single texture, or a mesh.

#include "KvResourceTest.h"

class FBrowserViewTest : public FEditorResourceTest
{
protected:
    UViewport* AddBrowser(const TCHAR* Name, EViewMode Mode)
    {
        UViewport* Viewport = AddView(Mode);
        Viewport->Rename(Name);
        Editor->Client->Brightness = 0.5f; // the browsers' views don't use this brightness setting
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
        for (INT i = 0; i < Viewport->SizeX * Viewport->SizeY; i++)
            Result.AddItem(Pixels[i] & 0xFFFFFF);
        return Result;
    }
};

// Each texture has a colour of its own, by which the test finds the middle of its picture.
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
        UpdateSheet(Size, MAXINT);
        EXPECT_EQ(Sheet->Actor->ViewMisc2, End);
        Editor->CurrentTexture = nullptr;
        // The editor tells its windows about the current texture only when it has changed. This call reports
        // that there is none, so that the first click on a texture counts as a change.
        Editor->ReportChanges();
        const TArray<DWORD> Pixels = Draw(Sheet);
        std::map<INT, FBox> Pictures;
        for (INT i = 0; i < Pixels.Num(); i++)
            if (const INT Texel = INT(Pixels(i) >> 16); Pixels(i) == GetColor(Texel) && Texel < NumTextures)
                Pictures.try_emplace(Texel, 0).first->second +=
                    FVector(i % Sheet->SizeX, i / Sheet->SizeX, 0);
        EXPECT_TRUE(Pictures.contains(NumTextures - 1));
        EXPECT_TRUE(Pictures.contains(0) || End > 0);
        for (const auto& [Texel, Box] : Pictures)
        {
            Windows.Take();
            Click(Sheet, (Box.Min + Box.Max) * 0.5f, CLICK_Right);
            ASSERT_TRUE(Editor->CurrentTexture);
            EXPECT_EQ(FString(Editor->CurrentTexture->GetName()), FString::Printf(TEXT("T%03i"), Texel));
            EXPECT_THAT(Windows.Take(), testing::ElementsAre(REPORT_Texture, REPORT_TextureMenu));
        }
    }
}

// Creates a texture of the first class in the browsers' list, ScriptedTexture. The browser's view must be
// able to draw it.
TEST_F(FBrowserViewTest, NewTexturesOfAllClassesCanBeSeen)
{
    AddBrowser(TEXT("TextureBrowser"), VIEW_TextureSheet);
    Run(TEXT("TEXTURE NEW NAME=Screen CLASS=ScriptedTexture GROUP=\"\" USIZE=256 VSIZE=1 PACKAGE=Stock"));
    UpdateSheet(128, 0);
    Draw(Editor->Client->Viewports.Last());
    EXPECT_EQ(GLastScroll, 0);
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Stock"));
}

// A texture is shown at its own size. The part that doesn't fit into the view is cut off.
TEST_F(FBrowserViewTest, ATextureIsNotMadeSmaller)
{
    Import(TEXT("Stock"), TEXT("Large"), 512, 5);
    Import(TEXT("Stock"), TEXT("Small"), 64, 6);
    UViewport* Viewport = AddBrowser(TEXT("TextureProp0"), VIEW_Texture);
    UTexture* Large = FindObject<UTexture>(nullptr, TEXT("Stock.Large"));
    for (INT i = 0; i < 256; i++)
        Large->Mips(0).DataArray(i) = 9; // marks half of the first row of texels
    Viewport->ShownObject = Large;
    TArray<DWORD> Pixels = Draw(Viewport);
    EXPECT_EQ(Pixels(255), GetColor(9));
    EXPECT_EQ(Pixels(256), GetColor(5));
    EXPECT_EQ(Pixels.Last(), GetColor(5));
    Viewport->ShownObject = FindObject<UTexture>(nullptr, TEXT("Stock.Small"));
    Pixels = Draw(Viewport);
    EXPECT_EQ(Pixels(63), GetColor(6));
    EXPECT_EQ(Pixels(64), 0u);
}

TEST_F(FBrowserViewTest, AMeshStaysInViewThroughMapsAndTurns)
{
    LoadGamePackage("Textures/VTextures.kvtx"); // loads the package with the mesh's textures
    LoadGamePackage("System/VMeshes.kv");
    UViewport* Viewport = AddBrowser(TEXT("MeshViewer"), VIEW_Mesh);
    const auto Show = [&](INT Sequence, INT Frame)
    {
        Run(*FString::Printf(
            TEXT("CAMERA UPDATE NAME=MeshViewer MESH=\"Walker\" FLAGS=8832 REN=18 MISC1=%i MISC2=%i"),
            Sequence, Frame));
        return Draw(Viewport);
    };
    const TArray<DWORD> Standing = Show(0, 0);
    EXPECT_GT(std::count_if(Standing.begin(), Standing.end(), [](DWORD Pixel) { return Pixel != 0; }), 2000);
    EXPECT_NE(ItemsOf(Show(1, 3)), ItemsOf(Standing));
    // Blends from one sequence to the next within a second, as the browser does.
    const TArray<DWORD> Walking = Show(1, 0);
    Show(0, 0);
    Viewport->Actor->TweenSpeed = 1;
    Viewport->Actor->InstantTween = 0;
    EXPECT_EQ(ItemsOf(Show(1, 0)), ItemsOf(Standing));
    Editor->Tick(0.5f);
    const TArray<DWORD> Blended = Show(1, 0);
    EXPECT_NE(ItemsOf(Blended), ItemsOf(Standing));
    EXPECT_NE(ItemsOf(Blended), ItemsOf(Walking));
    Editor->Tick(0.6f);
    EXPECT_EQ(ItemsOf(Show(1, 0)), ItemsOf(Walking));

    Show(0, 0);
    Run(TEXT("MAP NEW"));
    EXPECT_EQ(ItemsOf(Draw(Viewport)), ItemsOf(Standing));
    Drag(Viewport, FVector(100, 100, 0), FVector(280, 100, 0)); // turns the mesh by 180 degrees
    EXPECT_NE(ItemsOf(Draw(Viewport)), ItemsOf(Standing));
    Drag(Viewport, FVector(100, 100, 0), FVector(280, 100, 0));
    EXPECT_EQ(ItemsOf(Draw(Viewport)), ItemsOf(Standing));
    ExpectFailure(TEXT("CAMERA UPDATE NAME=MeshViewer MESH=\"Brick\""));
}

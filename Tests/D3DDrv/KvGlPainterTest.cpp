// Compares pictures drawn with OpenGL with those of the software renderer. No engine is needed.

#include <algorithm>
#include <cmath>

#include "KvGlPainter.h"
#include "KvOpenGLTest.h"
#include "KvSoftPicture.h"

static constexpr INT SizeX = 90, SizeY = 60;

template<class T>
static FTexels MakeTexture(INT Size, INT NumLevels, T GetTexel)
{
    FTexels Texels;
    Texels.Init(Size, Size, NumLevels);
    for (INT Level = 0; Level < NumLevels; Level++)
        for (INT V = 0; V < Size >> Level; V++)
            for (INT U = 0; U < Size >> Level; U++)
                Texels.GetRow(Level, V)[U] = DWORD(GetTexel(U << Level, V << Level));
    Texels.Finish();
    return Texels;
}

static FTexels MakePlain(DWORD Color)
{
    return MakeTexture(1, 1, [=](INT, INT) { return 0xFF000000 | Color; });
}

class FGlPainterTest : public testing::Test
{
protected:
    void SetUp() override
    {
        SKIP_WITHOUT_OPENGL();
        std::string Error;
        Painter = FGlPainter::Get(true, Error);
        ASSERT_TRUE(Painter) << Error;
        Begin();
    }
    void Begin()
    {
        Picture.Begin(SizeX, SizeY, 0x123456);
        Picture.SetView(View);
    }

    // Draws a wall that fills a rectangle of the screen. Left, Top, Right and Bottom are in pixels. Z is the
    // wall's distance from the camera in the middle of the view. If Slope isn't 0, the wall is rotated: its
    // distance grows by Slope for each unit of length that it extends to the right.
    void DrawWall(const FPictureState& State, FLOAT Left, FLOAT Top, FLOAT Right, FLOAT Bottom, FLOAT Z,
                  FLOAT Slope = 0.f)
    {
        const auto Corner = [&](FLOAT X, FLOAT Y)
        {
            const FLOAT RayX = (X - View.CenterX) / View.ProjZ, RayY = (Y - View.CenterY) / View.ProjZ;
            const FLOAT Depth = Z / (1.f - Slope * RayX);
            FPicturePoint Point{RayX * Depth, RayY * Depth, Depth, RayX * Depth, RayY * Depth, {1, 1, 1}};
            if (State.LightMap) // a texel of the light map covers 16 units of the wall
                Point.Shade[0] = 11 + Point.U / 16, Point.Shade[1] = 11 + Point.V / 16;
            return Point;
        };
        const FPicturePoint Corners[] = {Corner(Left, Top), Corner(Right, Top), Corner(Right, Bottom),
                                         Corner(Left, Bottom)};
        Picture.DrawPolygons(State, Corners, 4, 4);
    }

    // Compares the pictures of OpenGL and of the software renderer by their mean difference, and by the
    // number of pixels that differ a lot.
    void ExpectSame(const char* What, DOUBLE MaxMean, INT MaxFarOff)
    {
        std::vector<DWORD> GlPixels(SizeX * SizeY), SoftwarePixels(GlPixels.size());
        ASSERT_TRUE(Painter->Paint(Picture, GlPixels.data()));
        Picture.Finish(SoftwarePixels.data());
        INT Sum = 0, NumFarOff = 0;
        for (size_t i = 0; i < GlPixels.size(); i++)
        {
            INT Largest = 0;
            for (const INT Shift : {0, 8, 16})
            {
                const INT Difference =
                    std::abs(INT(GlPixels[i] >> Shift & 255) - INT(SoftwarePixels[i] >> Shift & 255));
                Sum += Difference;
                Largest = Max(Largest, Difference);
            }
            NumFarOff += Largest > 16;
        }
        EXPECT_LE(DOUBLE(Sum) / 3 / DOUBLE(GlPixels.size()), MaxMean) << What;
        EXPECT_LE(NumFarOff, MaxFarOff) << What;
    }

    std::shared_ptr<FGlPainter> Painter;
    FWorkers Workers{1};
    FSoftPicture Picture{Workers};
    FPictureView View{
        .Right = SizeX, .Bottom = SizeY, .CenterX = SizeX / 2.f, .CenterY = SizeY / 2.f, .ProjZ = 45.f};

    const FTexels Bricks = MakeTexture(
        64, 7,
        [](INT U, INT V) { return 0xFF000000 | U * 4 << 16 | V * 4 << 8 | ((U ^ V) & 16 ? 200 : 60); });
    const FTexels Fence =
        MakeTexture(16, 5, [](INT U, INT V) { return (U ^ V) & 4 ? 0xFFA0C0E0 : 0xA0C0E0; });
    const FTexels Light =
        MakeTexture(23, 1, [](INT U, INT V) { return (40 + U * 5) << 16 | (40 + V * 6) << 8 | 128; });
    const FTexels Dark = MakePlain(0x101820), White = MakePlain(0xFFFFFF);
    const FLOAT Bright[3] = {1.f, 1.f, 1.f};
};

TEST_F(FGlPainterTest, WallsHaveTheirTexturesLightAndBlending)
{
    DrawWall({&Bricks, &Light}, 0, 0, SizeX, SizeY, 60, 0.5f);
    DrawWall({.Texture = &Fence, .Blend = BLEND_Masked}, 5, 5, 40, 55, 40, 0.3f);
    DrawWall({.Texture = &Bricks, .Blend = BLEND_Translucent}, 30, 5, 70, 30, 30);
    DrawWall({.Texture = &Bricks, .Blend = BLEND_Modulated}, 30, 30, 70, 55, 30);
    DrawWall({&White}, 0, 0, SizeX, SizeY, 2000); // this wall is hidden by nearer ones
    ExpectSame("before the eye", 1.5, SizeX * SizeY / 50);

    Begin();
    const FPicturePoint Floor[] = {{-50, -20, -30, 0, 0, {1, 1, 1}},
                                   {50, -20, -30, 100, 0, {1, 1, 1}},
                                   {50, 40, 200, 100, 230, {1, 1, 1}},
                                   {-50, 40, 200, 0, 230, {1, 1, 1}}};
    Picture.DrawPolygons({.Texture = &Bricks, .IsTwoSided = true}, Floor, 4, 4);
    ExpectSame("from behind the eye to before it", 1.5, SizeX * SizeY / 25);

    Begin();
    for (const bool IsMirrored : {false, true})
    {
        FPictureView Part = View;
        Part.IsMirrored = IsMirrored;
        Part.CenterY = IsMirrored ? 15.f : 45.f;
        Picture.SetView(Part);
        const FPicturePoint Triangles[] = {{-50, 0, 90, 0, 0, {1, 1, 1}},  {-10, 0, 90, 0, 0, {1, 1, 1}},
                                           {-10, 20, 90, 0, 0, {1, 1, 1}}, {10, 0, 90, 0, 0, {1, 1, 1}},
                                           {50, 20, 90, 0, 0, {1, 1, 1}},  {50, 0, 90, 0, 0, {1, 1, 1}}};
        Picture.DrawPolygons({&White}, Triangles, 6, 3);
    }
    ExpectSame("seen from one side only", 0.1, 5);
}

TEST_F(FGlPainterTest, HolesShowAnotherView)
{
    DrawWall({&Dark}, 0, 0, SizeX, SizeY, 1000);
    DrawWall({&Bricks}, 20, 0, 35, SizeY, 100);
    DrawWall({.Texture = &Dark, .Blend = BLEND_Hole}, 10, 10, 50, 50, 500);
    FPictureView HoleView = View;
    HoleView.DepthScale = FPictureView::HoleDepthScale;
    HoleView.HasCutPlane = true; // cuts off everything nearer than 20 units
    HoleView.CutPlane[2] = 1.f;
    HoleView.CutPlane[3] = 20.f;
    Picture.SetView(HoleView);
    DrawWall({&White}, 0, 0, SizeX, 25, 30);
    DrawWall({&Bricks}, 0, 0, SizeX, SizeY, 300);
    DrawWall({&Dark}, 0, 0, SizeX, SizeY, 10);
    Picture.SetView(View);
    DrawWall({.Texture = &Dark, .Blend = BLEND_Depth}, 10, 10, 50, 50, 500);
    DrawWall({&White}, 0, 30, SizeX, 33, 700); // this wall is hidden by the wall with the hole
    DrawWall({&White}, 0, 40, SizeX, 43, 400);
    ExpectSame("a hole", 0.8, 30);
}

TEST_F(FGlPainterTest, TilesLinesAndTintsMeetTheSamePixels)
{
    DrawWall({&Bricks}, 0, 0, SizeX, SizeY, 50);
    FPictureView Part = View;
    Part.Left = 20, Part.Top = 10, Part.Right = 70, Part.Bottom = 40;
    Picture.SetView(Part);
    Picture.ClearDepth();
    DrawWall({&Dark}, 0, 0, SizeX, SizeY, 90);
    Picture.DrawLine(0xFF, 0, 10, SizeX, 10, 0);
    Picture.Tint({2.f, 1.f, 0.5f}, {1.f, 20.f, 0.f});
    Picture.SetView(View);
    Picture.DrawTile({&Bricks}, -3.f, 2.4f, 8.f, 6.f, 4.f, 5.f, 8.f, 6.f, 1.f, Bright);
    Picture.DrawTile({&Bricks}, 10.f, 12.f, 32.f, 8.f, 2.f, 3.f, 4.f, 1.f, 1.f, Bright);
    Picture.DrawTile({.Texture = &Bricks, .IsSmooth = false}, 10.f, 24.f, 20.f, 20.f, 2.f, 3.f, 5.f, 5.f, 1.f,
                     Bright);
    Picture.DrawTile({.Texture = &Fence, .Blend = BLEND_Masked}, 40.f, 30.f, 16.f, 16.f, 0.f, 0.f, 16.f, 16.f,
                     1.f, {0.5f, 1.f, 2.f});
    Picture.DrawLine(0xEEEE00, SizeX, 0, SizeX, SizeY, 0); // SizeX is the first column outside of the picture
    Picture.DrawLine(0xDD, 0, SizeY - 1, SizeX, SizeY - 1, 0);
    Picture.DrawLine(0xDDFFFF, NAN, 0, 5, 5, 0);
    for (INT i = 0; i < 12; i++)
        Picture.DrawLine(0xFFFFFF, 45, 30, 45 + 40 * std::cos(i * 0.5f), 30 + 25 * std::sin(i * 0.5f), 0);
    ExpectSame("on the screen", 1.0, 10);
}

// No gap may show where the corners of walls lie on the sides of other walls, or between the holes in which the sky is
// visible. Gaps are rare, so this takes a large picture.
TEST_F(FGlPainterTest, WallsAndHolesLeaveNoGaps)
{
    constexpr INT Scale = 10, NumPixels = SizeX * SizeY * Scale * Scale;
    std::vector<DWORD> Pixels(NumPixels);
    View = {.Right = SizeX * Scale,
            .Bottom = SizeY * Scale,
            .CenterX = SizeX * Scale / 2.f,
            .CenterY = SizeY * Scale / 2.f,
            .ProjZ = View.ProjZ * Scale};
    for (const auto& [Blend, Color] : {std::pair(BLEND_None, 0xFFFFFFu), {BLEND_Hole, 0u}})
    {
        Picture.Begin(SizeX * Scale, SizeY * Scale, 0x123456);
        Picture.SetView(View);
        const auto Corner = [](FLOAT U, FLOAT V) -> FPicturePoint {
            return {U, V, 130 + U * 0.2f, 0, 0, {1, 1, 1}};
        };
        for (INT Row = 0; Row < 40; Row++)
        {
            const INT NumColumns = 20 + Row * 7 % 13;
            const auto U = [=](INT i) { return -250 + 500.f * FLOAT(i) / FLOAT(NumColumns); };
            const FLOAT Top = -250 + 12.5f * FLOAT(Row), Bottom = Top + 12.5f;
            for (INT i = 0; i < NumColumns; i++)
            {
                const FPicturePoint Corners[] = {Corner(U(i), Top), Corner(U(i + 1), Top),
                                                 Corner(U(i + 1), Bottom), Corner(U(i), Bottom)};
                Picture.DrawPolygons({.Texture = &White, .Blend = Blend}, Corners, 4, 4);
            }
        }
        ASSERT_TRUE(Painter->Paint(Picture, Pixels.data()));
        EXPECT_EQ(std::count_if(Pixels.begin(), Pixels.end(),
                                [=](DWORD Pixel) { return (Pixel & 0xFFFFFF) == Color; }),
                  NumPixels)
            << Blend;
    }
}

// OpenGL's copy of a texture is deleted with the texture. Small light maps share large textures, which are
// discarded when there are too many. New textures and light maps must still be drawn correctly.
TEST_F(FGlPainterTest, ChangingTexturesAndLightsStayRight)
{
    for (INT i = 0; i < 12; i++)
    {
        const FTexels Big = MakeTexture(700, 1, [i](INT U, INT V) { return (i * 20 + U / 8) * 0x010101; });
        const FTexels Texture = MakeTexture(8, 4, [i](INT, INT) { return 0xFFFFFF00 + i * 20; });
        Begin();
        DrawWall({&Texture, &Big}, 45, 30, SizeX, SizeY, 40);
        DrawWall({&Bricks, &Light}, 0, 0, 45, 30, 40);
        ExpectSame("changed", 1.5, 60);
    }
}

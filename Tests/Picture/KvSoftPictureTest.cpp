// The software renderer's picture, pixel by pixel. No engine is needed.

#include "KvSoftPicture.h"
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;

// SizeX isn't a multiple of the number of pixels that are filled at once, so that the rest of a row is
// tested, too.
static constexpr INT SizeX = 60, SizeY = 40;
static constexpr FLOAT ProjZ = 30.f;
static constexpr DWORD Nothing = 0x123456;

// Makes a texture whose texel at (U, V) is GetTexel(U, V). Each smaller mipmap level has a single colour:
// 0x010101 times the level's number.
template<class T>
static FTexels MakeTexture(INT USize, INT VSize, INT NumLevels, T GetTexel)
{
    FTexels Texels;
    Texels.Init(USize, VSize, NumLevels);
    for (INT Level = 0; Level < NumLevels; Level++)
        for (INT V = 0; V < std::max(VSize >> Level, 1); V++)
            for (INT U = 0; U < std::max(USize >> Level, 1); U++)
                Texels.GetRow(Level, V)[U] =
                    Level ? 0xFF000000 | DWORD(Level) * 0x010101 : DWORD(GetTexel(U, V));
    Texels.Finish();
    return Texels;
}

static FTexels MakePlain(DWORD Color)
{
    return MakeTexture(1, 1, 1, [=](INT, INT) { return 0xFF000000 | Color; });
}

class SoftPictureTest : public testing::Test
{
protected:
    explicit SoftPictureTest(INT NumThreads = 1) : Workers(NumThreads), Picture(Workers)
    {
        Picture.Begin(SizeX, SizeY, Nothing);
        Picture.SetView(View);
    }

    void Finish()
    {
        Pixels.resize(SizeX * SizeY);
        Picture.Finish(Pixels.data());
        for (DWORD& Pixel : Pixels)
            Pixel &= 0xFFFFFF;
    }
    DWORD GetPixel(INT X, INT Y) const { return Pixels[Y * SizeX + X]; }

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
            FPicturePoint Point{RayX * Depth, RayY * Depth, Depth,
                                RayX * Depth, RayY * Depth, {1.f, 1.f, 1.f}};
            if (State.LightMap) // a texel of the light map covers 8 units of the wall
                Point.Shade[0] = Point.U / 8, Point.Shade[1] = Point.V / 8;
            return Point;
        };
        const FPicturePoint Corners[] = {Corner(Left, Top), Corner(Right, Top), Corner(Right, Bottom),
                                         Corner(Left, Bottom)};
        Picture.DrawPolygons(State, Corners, 4, 4);
    }

    FWorkers Workers;
    FSoftPicture Picture;
    FPictureView View{
        .Right = SizeX, .Bottom = SizeY, .CenterX = SizeX / 2.f, .CenterY = SizeY / 2.f, .ProjZ = ProjZ};
    std::vector<DWORD> Pixels;
    const FLOAT White[3] = {1.f, 1.f, 1.f};
};

// At its original size, a tile (a rectangle filled by a texture) shows its exact texels at any position,
// which text needs. An enlarged tile shows no texels from beyond its edge.
TEST_F(SoftPictureTest, TilesShowTheirTexels)
{
    const FTexels Texture =
        MakeTexture(16, 16, 1, [](INT U, INT V) { return 0xFF000000 | (U * 16 + V) * 257; });
    Picture.DrawTile({&Texture}, -3.f, 2.4f, 8.f, 6.f, 4.f, 5.f, 8.f, 6.f, 1.f, White);
    Picture.DrawTile({&Texture}, 10.f, 10.f, 32.f, 8.f, 2.f, 3.f, 4.f, 1.f, 1.f, White);
    Picture.DrawTile({.Texture = &Texture, .IsSmooth = false}, 10.f, 20.f, 8.f, 8.f, 2.f, 3.f, 2.f, 2.f, 1.f,
                     White);
    Finish();
    const auto Texel = [](INT U, INT V) { return DWORD(U * 16 + V) * 257; };
    for (INT Y = 0; Y < 6; Y++)
        for (INT X = 0; X < 5; X++)
            EXPECT_EQ(GetPixel(X, Y + 2), Texel(7 + X, 5 + Y)) << X << ", " << Y;
    EXPECT_EQ(GetPixel(5, 2), Nothing);
    EXPECT_EQ(GetPixel(0, 8), Nothing);
    EXPECT_EQ(GetPixel(10, 10), Texel(2, 3));
    EXPECT_EQ(GetPixel(41, 17), Texel(5, 3));
    EXPECT_EQ(GetPixel(42, 17), Nothing);
    EXPECT_EQ(GetPixel(13, 23), Texel(2, 3));
    EXPECT_EQ(GetPixel(14, 24), Texel(3, 4));
}

TEST_F(SoftPictureTest, BlendsWithWhatIsBehind)
{
    const FTexels Half = MakePlain(0x808080), Black = MakePlain(0), White = MakePlain(0xFFFFFF),
                  Behind = MakePlain(0x4080C0);
    const FTexels Masked = MakeTexture(2, 1, 1, [](INT U, INT) { return U ? 0xFFAABBCC : 0; });
    const struct
    {
        const FTexels& Texture;
        EPictureBlend Blend;
        DWORD Result;
    } Cases[] = {{Half, BLEND_None, 0x808080},        {Black, BLEND_Translucent, 0x4080C0},
                 {Half, BLEND_Translucent, 0xA0C0E0}, {White, BLEND_Modulated, 0x4080C0},
                 {Black, BLEND_Modulated, 0},         {Half, BLEND_Modulated, 0x204060}};
    DrawWall({&Behind}, 0, 0, SizeX, SizeY, 100.f);
    for (INT i = 0; i < 6; i++)
        DrawWall(
            {.Texture = Cases[i].Texture.GetUSize() ? &Cases[i].Texture : nullptr, .Blend = Cases[i].Blend},
            i * 4.f, 0, i * 4.f + 4.f, 4, 50.f);
    Picture.DrawTile({.Texture = &Masked, .Blend = BLEND_Masked, .IsSmooth = false}, 0, 10, 8, 1, 0, 0, 2, 1,
                     1.f, this->White);
    Finish();
    for (INT i = 0; i < 6; i++)
        EXPECT_EQ(GetPixel(i * 4 + 1, 1), Cases[i].Result) << i;
    EXPECT_EQ(GetPixel(3, 10), 0x4080C0u);
    EXPECT_EQ(GetPixel(4, 10), 0xAABBCCu);
}

// A slanted wall: checks the texture's coordinates, the light and the mipmap level at every pixel.
TEST_F(SoftPictureTest, TexturesAndLightLieOnTheirWall)
{
    const FTexels Ramp = MakeTexture(256, 1, 1, [](INT U, INT) { return 0xFF000000 | U; });
    const FTexels Levels = MakeTexture(256, 256, 9, [](INT, INT) { return 0xFF000000; });
    const FTexels White = MakePlain(0xFFFFFF);
    // a light map's width needn't be a power of two
    const FTexels Light = MakeTexture(37, 2, 1, [](INT U, INT) { return U * 4; });
    DrawWall({&Ramp}, 0, 0, SizeX, 10, 60.f, 0.5f);
    DrawWall({&White, &Light}, 0, 10, SizeX, 20, 60.f, 0.5f);
    DrawWall({&Levels}, 0, 20, SizeX, SizeY, 60.f, 0.5f);
    Finish();
    for (INT X = 0; X < SizeX; X++)
    {
        const DOUBLE Ray = (X + 0.5 - View.CenterX) / ProjZ, Depth = 60 / (1 - 0.5 * Ray), U = Ray * Depth;
        const DOUBLE Texel = U - 0.5 - 256 * std::floor((U - 0.5) / 256);
        if (Texel < 255)
        {
            EXPECT_NEAR(GetPixel(X, 5), Texel, 1.01) << X;
        }
        EXPECT_NEAR(GetPixel(X, 15), std::max(U / 2, 0.0) * 255 / 128, 2) << X;
        // The distance between neighbouring pixels, in texels.
        const DOUBLE Step = std::max(Depth * Depth / 60, Depth) / ProjZ;
        const DOUBLE Level = std::max(std::log2(Step), 0.0);
        if (std::fabs(Level - std::round(Level)) < 0.4)
        {
            EXPECT_EQ(GetPixel(X, 30), 0x010101u * DWORD(std::round(Level))) << X;
        }
    }
}

// A decal that is clipped to a column's round top has up to 20 corners.
TEST_F(SoftPictureTest, PolygonsWithManyCornersAreDrawn)
{
    const FTexels Texture = MakePlain(0xFFFFFF);
    FPicturePoint Corners[20];
    for (INT i = 0; i < 20; i++)
    {
        const FLOAT Angle = FLOAT(i) * 0.314159265f;
        Corners[i] = {10.f * std::cos(Angle), 10.f * std::sin(Angle), 30.f, 0.f, 0.f, {1.f, 1.f, 1.f}};
    }
    Picture.DrawPolygons({&Texture}, Corners, 20, 20);
    Finish();
    EXPECT_EQ(GetPixel(SizeX / 2, SizeY / 2), 0xFFFFFFu);
    EXPECT_EQ(GetPixel(SizeX / 2 + 12, SizeY / 2), Nothing);
}

// No gap may show where the corners of walls lie on the sides of other walls.
TEST_F(SoftPictureTest, WallsLeaveNoGaps)
{
    const FTexels Texture = MakePlain(0xFFFFFF);
    for (INT Row = 0; Row < 13; Row++)
    {
        const INT NumColumns = 2 + Row * 7 % 5;
        for (INT i = 0; i < NumColumns; i++)
            DrawWall({&Texture}, -7.f + 74.f * i / NumColumns, -7.f + 54.f * Row / 13,
                     -7.f + 74.f * (i + 1) / NumColumns, -7.f + 54.f * (Row + 1) / 13, 70.f, 0.3f);
    }
    Finish();
    EXPECT_THAT(Pixels, Each(0xFFFFFFu));
}

// At a character's outline, triangles are seen almost edge-on. Their light changes within a fraction of a pixel.
TEST_F(SoftPictureTest, ThinTrianglesOfAMeshDoNotSparkle)
{
    const FTexels Texture = MakePlain(0xFFFFFF);
    const FLOAT Z = ProjZ; // a unit of length is a pixel
    const auto Corner = [&](FLOAT X, FLOAT Y, FLOAT Light) {
        return FPicturePoint{X, Y, Z, 0.f, 0.f, {Light, Light, Light}};
    };
    const FPicturePoint Corners[] = {Corner(0.51f, -15.f, 0.5f), Corner(0.51f, 15.f, 0.5f),
                                     Corner(-20.f, 0.f, 0.5f),   Corner(0.51f, -15.f, 0.5f),
                                     Corner(0.511f, 0.f, 0.25f), Corner(0.51f, 15.f, 0.5f)};
    Picture.DrawPolygons({&Texture}, Corners, 6, 3);
    Finish();
    for (INT Y = 10; Y < 30; Y++)
        EXPECT_NEAR(INT(GetPixel(30, Y) & 0xFF), 0x80, 2) << Y;
}

// A hole is a part of the picture that shows a second view, such as a mirror or the sky. This view has its
// own camera, so its depths can't be compared with those of the first view. Everything in it must count as
// farther away than everything around the hole.
TEST_F(SoftPictureTest, HolesShowAnotherView)
{
    const FTexels Around = MakePlain(1), Before = MakePlain(2), Through = MakePlain(3),
                  Farther = MakePlain(4);
    DrawWall({&Around}, 0, 0, SizeX, SizeY, 1000.f);
    DrawWall({&Before}, 10, 0, 20, SizeY, 100.f);
    DrawWall({.Texture = &Around, .Blend = BLEND_Hole}, 5, 5, 30, 30, 500.f);
    FPictureView Second = View;
    Second.DepthScale = FPictureView::HoleDepthScale;
    Second.HasCutPlane = true; // the second view leaves out everything nearer than 20
    Second.CutPlane[2] = 1.f;
    Second.CutPlane[3] = 20.f;
    Picture.SetView(Second);
    DrawWall({&Through}, 0, 0, SizeX, 15, 30.f);
    DrawWall({&Farther}, 0, 0, SizeX, SizeY, 300.f);
    DrawWall({&Before}, 0, 0, SizeX, SizeY, 10.f);
    Finish();
    for (INT Y = 0; Y < SizeY; Y++)
        for (INT X = 0; X < SizeX; X++)
            EXPECT_EQ(GetPixel(X, Y), X >= 10 && X < 20                      ? 2u
                                      : X < 5 || X >= 30 || Y < 5 || Y >= 30 ? 1u
                                      : Y < 15                               ? 3u
                                                                             : 4u)
                << X << ", " << Y;
}

TEST_F(SoftPictureTest, DrawsLinesAndClearsWithinTheView)
{
    const FTexels Far = MakePlain(0x10), Near = MakePlain(0x20);
    DrawWall({&Near}, 0, 0, SizeX, SizeY, 50.f);
    FPictureView Part = View;
    Part.Left = 20, Part.Top = 10, Part.Right = 40, Part.Bottom = 30;
    Picture.SetView(Part);
    Picture.ClearDepth();
    DrawWall({&Far}, 0, 0, SizeX, SizeY, 90.f);
    Picture.DrawLine(0xFF, 0, 10, SizeX, 10, 0);
    Picture.SetView(View);
    Picture.Tint({2.f, 1.f, 1.f}, {1.f, 0.f, 0.f});
    Picture.DrawLine(0xEE, SizeX, 0, SizeX, SizeY, 0); // SizeX is the first column outside of the picture
    Picture.DrawLine(0xDD, 0, SizeY - 1, SizeX, SizeY - 1, 0);
    Picture.DrawLine(0xDD, NAN, 0, 5, 5, 0);
    Finish();
    EXPECT_EQ(GetPixel(19, 20), 0x41u);
    EXPECT_EQ(GetPixel(20, 20), 0x21u);
    EXPECT_EQ(GetPixel(39, 29), 0x21u);
    EXPECT_EQ(GetPixel(40, 29), 0x41u);
    EXPECT_EQ(GetPixel(20, 10), 0xFFu);
    EXPECT_EQ(GetPixel(19, 10), 0x41u);
    EXPECT_EQ(GetPixel(SizeX - 1, 5), 0x41u);
    EXPECT_EQ(GetPixel(SizeX - 1, SizeY - 1), 0xDDu);
}

TEST_F(SoftPictureTest, FindsTheNearestHit)
{
    const FTexels Texture = MakePlain(0xFFFFFF);
    const FTexels Fence = MakeTexture(2, 1, 1, [](INT U, INT) { return U ? 0xFFFFFFFF : 0; });
    const auto DrawAll = [&]
    {
        Picture.Begin(SizeX, SizeY);
        Picture.SetView(View);
        DrawWall({.Texture = &Texture, .HitId = 1}, 0, 0, 30, SizeY, 100.f);
        DrawWall({.Texture = &Texture, .Blend = BLEND_Translucent, .HitId = 2}, 10, 0, 20, SizeY, 50.f);
        DrawWall({.Texture = &Texture, .HitId = 3}, 15, 0, 25, SizeY, 80.f);
        Picture.DrawTile({.Texture = &Fence, .Blend = BLEND_Masked, .IsSmooth = false, .HitId = 4}, 0, 0, 2,
                         1, 0, 0, 2, 1, 1.f, White);
        Picture.DrawLine(0, 40, 0, 40, SizeY, 5);
    };
    const struct
    {
        INT X, Y, Size;
        DWORD HitId;
    } Cases[] = {{5, 9, 1, 1},  {12, 9, 1, 2}, {17, 9, 1, 2}, {22, 9, 1, 3}, {8, 9, 5, 2},
                 {35, 9, 1, 0}, {38, 9, 5, 5}, {0, 0, 1, 1},  {1, 0, 1, 4},  {-9, -9, 5, 0}};
    for (const auto& Case : Cases)
    {
        DrawAll();
        EXPECT_EQ(Picture.FindHit(Case.X, Case.Y, Case.Size, Case.Size).HitId, Case.HitId)
            << Case.X << ", " << Case.Y;
    }
}

// Several threads must draw the same pixels as a single one, for any polygons: slanted, behind the camera, of
// zero size or with invalid numbers.
TEST_F(SoftPictureTest, ThreadsChangeNothing)
{
    const FTexels Texture =
        MakeTexture(64, 32, 1, [](INT U, INT V) { return 0xFF000000 | (U * 3 ^ V * 5) * 0x010205; });
    const auto DrawAll = [&](FSoftPicture& Target)
    {
        DWORD Random = 1;
        const auto Next = [&](FLOAT Range)
        {
            Random = Random * 1664525 + 1013904223;
            return Range * (FLOAT(Random >> 8) / FLOAT(1 << 23) - 1.f);
        };
        std::vector<FPicturePoint> Points;
        for (INT i = 0; i < 3 * 900; i++)
            Points.push_back(
                {Next(300), Next(300), 100 + Next(150), Next(500), Next(500), {1 + Next(1), 1 + Next(1), 1}});
        Points[30].Z = NAN;
        Points[60].X = INFINITY;
        Points[90] = Points[91] = Points[92];
        Target.Begin(SizeX, SizeY);
        Target.SetView(View);
        Target.DrawPolygons({.Texture = &Texture, .IsTwoSided = true}, Points.data(), 3 * 600, 3);
        Target.DrawPolygons({.Texture = &Texture, .Blend = BLEND_Translucent}, &Points[3 * 600], 3 * 300, 3);
    };
    DrawAll(Picture);
    Finish();
    FWorkers Four(4);
    FSoftPicture Other(Four);
    std::vector<DWORD> OtherPixels(SizeX * SizeY);
    for (INT Try = 0; Try < 5; Try++)
    {
        DrawAll(Other);
        Other.Finish(OtherPixels.data());
        for (DWORD& Pixel : OtherPixels)
            Pixel &= 0xFFFFFF;
        ASSERT_EQ(OtherPixels, Pixels);
    }
}

#pragma once
// A recorded picture: its views, and a list of draw calls in order. Derived classes turn it into pixels.

#include "KvTexels.h"
#include <vector>

// How a polygon is blended with the picture behind it
enum EPictureBlend : BYTE
{
    BLEND_None,
    BLEND_Masked,      // texels with an alpha below one half are skipped
    BLEND_Translucent, // colours are added: black is transparent
    BLEND_Modulated,   // colours are multiplied: white is transparent
    BLEND_Depth,       // writes only depth, which hides what is drawn behind it later
    BLEND_Hole,        // clears the pixels where another view, such as a mirror image, is drawn later
};

constexpr bool IsTransparent(EPictureBlend Blend)
{
    return Blend == BLEND_Translucent || Blend == BLEND_Modulated;
}

// A vertex in view space: X to the right, Y down, Z into the picture. U and V count texels of the first mip
// level.
struct FPicturePoint
{
    FLOAT X, Y, Z;
    FLOAT U, V;
    // If the polygon has a light map: the position in the light map, in texels from the centre of its first
    // texel. Otherwise: colour factors for blue, green and red.
    FLOAT Shade[3];
};

// Describes how a polygon is drawn: its textures, and how it is blended with the picture. Keep the textures
// in memory, unchanged, until the picture is finished, because this struct stores only pointers to them.
struct FPictureState
{
    const FTexels* Texture = nullptr;
    const FTexels* LightMap = nullptr; // multiplies the texture's colours; a value of 0x80 changes nothing
    EPictureBlend Blend = BLEND_None;
    bool IsTwoSided = false;
    bool IsSmooth = true; // draws the texture with bilinear filtering
    DWORD HitId = 0;
};

// A rectangle of the picture that shows one view, with its projection and an optional clipping plane. All
// draw calls after SetView apply to this view.
//
// A mirror, a warp zone or the sky shows another view inside the picture. This other view must lie behind
// everything else. The depth buffer stores 1/Z, which is small for distant points, so the depths of the other
// view are multiplied by the tiny factor HoleDepthScale. For a mirror that is seen in a mirror, they are
// multiplied twice.
struct FPictureView
{
    static constexpr FLOAT HoleDepthScale = 1.f / (1 << 20); // a power of two, so scaling loses no precision

    INT Left = 0, Top = 0, Right = 0, Bottom = 0;
    FLOAT CenterX = 0.f, CenterY = 0.f;
    FLOAT ProjZ = 1.f; // size in pixels of one world unit at distance 1
    FLOAT DepthScale = 1.f;
    bool IsMirrored = false;  // the view is a mirror image, so the winding of polygons is reversed
    bool HasCutPlane = false; // clips everything behind CutPlane
    // A point is visible if X * CutPlane[0] + Y * CutPlane[1] + Z * CutPlane[2] >= CutPlane[3].
    FLOAT CutPlane[4] = {};
};

class FPicture
{
public:
    static constexpr FLOAT NearZ = 1.f; // distance of the near clipping plane
    // The depth of a pixel on which nothing was drawn. Depths are 1/Z, so smaller numbers are farther away.
    // Everything in the level is nearer than this. Mirrors, warp zones and the sky show another view. First,
    // the pixels of such a surface get the depth 0, which is farther away than everything else. Then the
    // other view is drawn, with its depths scaled down to numbers between 0 and EmptyDepth (FPictureView). So
    // it appears in these pixels, but is hidden behind all others.
    static constexpr FLOAT EmptyDepth = 1.f / (1 << 18);

    void Begin(INT InSizeX, INT InSizeY, DWORD InClearColor = 0);
    void SetView(const FPictureView& View);
    // Draws convex polygons. The parameter State describes their textures and how they are blended with the
    // picture. Corners contains the vertices of all polygons, one polygon after the other. Each polygon has
    // CornersPerPolygon vertices, in clockwise order.
    void DrawPolygons(const FPictureState& State, const FPicturePoint* Corners, INT NumCorners,
                      INT CornersPerPolygon);
    // Draws a rectangle. With a depth of 1 or less, it is in front of everything else. If the rectangle isn't
    // scaled, each pixel shows exactly one texel.
    void DrawTile(const FPictureState& State, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V,
                  FLOAT UL, FLOAT VL, FLOAT Z, const FLOAT (&Color)[3]);
    // Draws a line in front of everything else.
    void DrawLine(DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2, DWORD HitId);
    void ClearDepth(); // clears the depth of all pixels in the view's rectangle
    // Multiplies the colours in the view's rectangle by Scale, then adds Add. Both contain blue, green and
    // red; values of Add range up to 255.
    void Tint(const FLOAT (&Scale)[3], const FLOAT (&Add)[3]);

    // The recorded draw calls, which derived classes render
    enum EDraw : BYTE
    {
        DRAW_Polygons,
        DRAW_Tile,
        DRAW_Line, // the last kind with vertices, which FGlPainter can draw in batches
        DRAW_ClearDepth,
        DRAW_Tint,
    };
    struct FDraw
    {
        EDraw Kind;
        INT View;
        INT FirstPoint, NumPoints, PointsPerPolygon;
        DWORD Color; // colour of a line
        FPictureState State;
    };
    // Maps a tile to the screen: its rectangle in pixels, the texel at the centre of its first pixel, and the
    // texel step from one pixel to the next
    struct FTilePlace
    {
        INT Left, Top, Right, Bottom;
        FLOAT U, V, UPerX, VPerY;
    };
    bool PlaceTile(const FDraw& Tile, FTilePlace& Place) const; // returns false if the tile covers no pixel

    INT GetSizeX() const { return SizeX; }
    INT GetSizeY() const { return SizeY; }
    DWORD GetClearColor() const { return ClearColor; }
    const std::vector<FPictureView>& GetViews() const { return Views; }
    const std::vector<FDraw>& GetDraws() const { return Draws; }
    const std::vector<FPicturePoint>& GetPoints() const { return Points; }

protected:
    INT SizeX = 0, SizeY = 0;
    DWORD ClearColor = 0;
    std::vector<FPictureView> Views;
    std::vector<FDraw> Draws;
    std::vector<FPicturePoint> Points;

private:
    FDraw& AddDraw(EDraw Kind, const FPictureState& State, std::initializer_list<FPicturePoint> Values = {});
};

// Rounds up to an integer. Replaces std::ceil, which is a slow function call without SSE4.
inline INT CeilToInt(FLOAT F)
{
    const INT Whole = INT(F);
    return Whole + (F > FLOAT(Whole));
}
inline INT FloorToInt(FLOAT F)
{
    return -CeilToInt(-F);
}

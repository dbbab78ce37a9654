#pragma once
// A recorded picture: views, and a list of draws in order. Derived classes turn it into pixels.

#include "KvTexels.h"
#include <vector>

// How a polygon is blended with the picture behind it
enum EPictureBlend : BYTE
{
    BLEND_None,
    BLEND_Masked,      // texels with an alpha below one half are skipped
    BLEND_Translucent, // added: black is transparent
    BLEND_Modulated,   // multiplied: white is transparent
    BLEND_Depth,       // writes only depth, which hides what is drawn behind it later
    BLEND_Hole,        // makes a hole in the picture, through which a later view is seen
};

// A vertex in view space: X to the right, Y down, Z into the picture. U and V count texels of the first mip
// level.
struct FPicturePoint
{
    FLOAT X, Y, Z;
    FLOAT U, V;
    // With a light map: the position in it, in texels from the centre of the first one. Otherwise factors for
    // blue, green and red.
    FLOAT Shade[3];
};

// The surface of a polygon. Its texels must not move until the picture is finished.
struct FPictureState
{
    const FTexels* Texture = nullptr;
    const FTexels* LightMap = nullptr; // 0x80 is a factor of 1
    EPictureBlend Blend = BLEND_None;
    bool bTwoSided = false;
    bool bSmooth = true; // bilinear filtering
    DWORD HitId = 0;
};

// The target of the following draws: a rectangle of the picture with a projection and an optional clipping
// plane.
//
// A view through a hole (a mirror, a warp zone, the sky) multiplies its depths by HoleDepthScale, once for
// each level of nesting. This puts everything in it behind the surrounding picture, in the right order.
struct FPictureView
{
    static constexpr FLOAT HoleDepthScale = 1.f / (1 << 20); // a power of two, which loses no precision

    INT Left = 0, Top = 0, Right = 0, Bottom = 0;
    FLOAT CenterX = 0.f, CenterY = 0.f;
    FLOAT ProjZ = 1.f; // pixels per unit at distance 1
    FLOAT DepthScale = 1.f;
    bool bMirrored = false; // the winding of polygons is reversed
    bool bCut = false;      // clips everything behind this plane
    FLOAT Cut[4] = {};      // visible if X * Cut[0] + Y * Cut[1] + Z * Cut[2] >= Cut[3]
};

class FPicture
{
public:
    static constexpr FLOAT NearZ = 1.f; // the near clipping plane
    // The initial depth; depths are 1/Z. Farther than anything in a world, but nearer than views through
    // holes.
    static constexpr FLOAT EmptyDepth = 1.f / (1 << 18);

    void Begin(INT InSizeX, INT InSizeY, DWORD InClearColor = 0);
    void SetView(const FPictureView& View);
    // Draws convex polygons with the same number of vertices, in clockwise order; all have the same state.
    void DrawPolygons(const FPictureState& State, const FPicturePoint* Corners, INT NumCorners,
                      INT CornersPerPolygon);
    // Draws a rectangle. With a depth of 1 or less it is in front of everything. Without scaling, each pixel
    // is exactly one texel.
    void DrawTile(const FPictureState& State, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V,
                  FLOAT UL, FLOAT VL, FLOAT Z, const FLOAT (&Color)[3]);
    // Lines are in front of everything.
    void DrawLine(DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2, DWORD HitId);
    void ClearDepth(); // only in the view's rectangle
    // Multiplies all colours so far in the view's rectangle by Scale and adds Add: blue, green, red, up to
    // 255.
    void Tint(const FLOAT (&Scale)[3], const FLOAT (&Add)[3]);

    // For classes that render the picture
    enum EDraw : BYTE
    {
        DRAW_Polygons,
        DRAW_Tile,
        DRAW_Line,
        DRAW_ClearDepth,
        DRAW_Tint,
    };
    struct FDraw
    {
        EDraw Kind;
        INT View;
        INT FirstPoint, NumPoints, PointsPerPolygon;
        DWORD Color; // for lines
        FPictureState State;
    };
    // The pixels of a tile, the texel at the centre of its first pixel, and the step to the next pixel
    struct FTilePlace
    {
        INT Left, Top, Right, Bottom;
        FLOAT U, V, UPerX, VPerY;
    };
    bool PlaceTile(const FDraw& Tile, FTilePlace& Place) const; // false if the tile is outside of the screen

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

// Inline, because without SSE4 std::ceil and std::floor are function calls.
inline INT CeilToInt(FLOAT F)
{
    const INT Whole = INT(F);
    return Whole + (F > FLOAT(Whole));
}
inline INT FloorToInt(FLOAT F)
{
    return -CeilToInt(-F);
}

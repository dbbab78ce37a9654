#pragma once
// A picture as it is told, before anybody fills pixels: views, and draws in their order.

#include "KvTexels.h"
#include <vector>

// How a polygon meets what is behind it
enum EPictureBlend : BYTE
{
    BLEND_None,
    BLEND_Masked,      // texels whose alpha is below one half are left out
    BLEND_Translucent, // added: black is clear
    BLEND_Modulated,   // multiplied: white is clear
    BLEND_Depth,       // leaves the picture as it is, but hides what is drawn behind it later
    BLEND_Hole,        // opens the picture where the polygon is seen, for a view that is drawn later
};

// A corner in view space: X to the right, Y down, Z into the picture. U and V count texels of the first level.
struct FPicturePoint
{
    FLOAT X, Y, Z;
    FLOAT U, V;
    // With a light map: the place in it, in texels from the centre of the first. Else blue, green and red: at 1 the texture
    // stays as it is.
    FLOAT Shade[3];
};

// The surface of a polygon. Its texels must stay in place until the picture is finished.
struct FPictureState
{
    const FTexels* Texture = nullptr;
    const FTexels* LightMap = nullptr; // 0x80 leaves the texture as it is
    EPictureBlend Blend = BLEND_None;
    bool bTwoSided = false;
    bool bSmooth = true; // mixes neighbouring texels
    DWORD HitId = 0;
};

// Where the following draws go: a rectangle of the picture, seen from a point or with a plane that cuts things off.
//
// A view through a hole (a mirror, a warp zone, the sky) draws with a depth scale that is smaller by HoleDepthScale, again
// for each view within a view: all of it then lies behind the picture around the hole, and still in the right order.
struct FPictureView
{
    static constexpr FLOAT HoleDepthScale = 1.f / (1 << 20); // a power of two: it changes no other digit

    INT Left = 0, Top = 0, Right = 0, Bottom = 0;
    FLOAT CenterX = 0.f, CenterY = 0.f;
    FLOAT ProjZ = 1.f; // pixels to the side for one unit to the side at distance 1
    FLOAT DepthScale = 1.f;
    bool bMirrored = false; // polygons are seen from behind
    bool bCut = false;      // leaves out what lies behind this plane
    FLOAT Cut[4] = {};      // in front: X * Cut[0] + Y * Cut[1] + Z * Cut[2] >= Cut[3]
};

class FPicture
{
public:
    static constexpr FLOAT NearZ = 1.f; // what is nearer isn't seen
    // Depth is 1/Z. This lies beyond the end of any world, but before a view through a hole.
    static constexpr FLOAT EmptyDepth = 1.f / (1 << 18);

    void Begin(INT InSizeX, INT InSizeY, DWORD InClearColor = 0);
    void SetView(const FPictureView& View);
    // Convex polygons with the same number of corners, clockwise as seen; several share one state.
    void DrawPolygons(const FPictureState& State, const FPicturePoint* Corners, INT NumCorners,
                      INT CornersPerPolygon);
    // A rectangle of the screen; at depth 1 and less it lies before everything. In its own size it shows its texels.
    void DrawTile(const FPictureState& State, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V,
                  FLOAT UL, FLOAT VL, FLOAT Z, const FLOAT (&Color)[3]);
    // Lines lie before everything.
    void DrawLine(DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2, DWORD HitId);
    void ClearDepth(); // in the view's rectangle
    // Colours that were drawn so far in the view's rectangle are taken times Scale, plus Add: blue, green, red, up to 255.
    void Tint(const FLOAT (&Scale)[3], const FLOAT (&Add)[3]);

    // For those that make pixels of it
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
        DWORD Color; // of a line
        FPictureState State;
    };
    // The pixels of a tile, and the texels at their centres: those of the first pixel, and how they change to the next
    struct FTilePlace
    {
        INT Left, Top, Right, Bottom;
        FLOAT U, V, UPerX, VPerY;
    };
    bool PlaceTile(const FDraw& Tile, FTilePlace& Place) const; // false if it has no place on the screen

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

// Without SSE4 the C library's functions are calls.
inline INT CeilToInt(FLOAT F)
{
    const INT Whole = INT(F);
    return Whole + (F > FLOAT(Whole));
}
inline INT FloorToInt(FLOAT F)
{
    return -CeilToInt(-F);
}

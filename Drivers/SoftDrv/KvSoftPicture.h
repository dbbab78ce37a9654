#pragma once
// Draws pictures with the processor alone. Draws are only recorded; Finish sets up all polygons, then fills the picture in
// bands of rows. Both steps run on several threads, and every pixel sees the draws in their order, so the picture doesn't
// depend on the number of threads.

#include "KvTexels.h"
#include "KvWorkers.h"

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

// What a polygon is drawn with. The texels must stay in place until the picture is finished.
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

// What was found under a rectangle of the picture
struct FPictureHit
{
    DWORD HitId = 0;
    FLOAT Depth = 0.f;
};

class FSoftPicture
{
public:
    explicit FSoftPicture(FWorkers& InWorkers) : Workers(InWorkers) {}

    // A picture: Begin, views and draws in their order, Finish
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
    // What was drawn so far in the view's rectangle: blue, green and red times Scale, plus Add; both from 0 to 255.
    void Tint(const FLOAT (&Scale)[3], const FLOAT (&Add)[3]);

    // Fills Pixels with rows of exactly SizeX pixels, blue first.
    void Finish(DWORD* Pixels);
    // Instead of Finish: which draw is nearest in a rectangle, and nothing is shown.
    FPictureHit FindHit(INT X, INT Y, INT XL, INT YL);

    INT GetSizeX() const { return SizeX; }
    INT GetSizeY() const { return SizeY; }

    // Ready to be filled: the sides of a polygon's outline, and planes for whatever changes across it.
    struct FEdge
    {
        FLOAT X, Y, Slope;
        INT EndRow;
    };
    struct alignas(16) FPrimitive
    {
        FLOAT Start[8], PerX[8],
            PerY[8];   // 1/Z, U/Z, V/Z, -, then the light's U/Z and V/Z, or blue, green, red
        FLOAT X, Y;    // where Start holds
        FLOAT Unscale; // undoes the view's depth scale
        const FPictureState* State;
        INT FirstEdge, NumLeft, NumRight;
        INT Left, Right; // no row goes beyond
    };
    // Pixels that one thread fills
    struct FTarget
    {
        DWORD* Color;
        FLOAT* Depth;
        INT Stride, X, Y;             // the place of the first pixel; X is a multiple of 8
        INT Left, Top, Right, Bottom; // what may be touched
        bool bHitIds;                 // the colours are the draws' HitIds

        INT GetOffset(INT Column, INT Row) const { return (Row - Y) * Stride + Column - X; }
    };

private:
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
    // Draws that one thread sets up together
    struct FPiece
    {
        INT FirstDraw, NumDraws, FirstPoint, NumPoints;
        std::vector<FPrimitive> Primitives;
        std::vector<FEdge> Edges;
        std::vector<SWORD> Tops, Bottoms; // the rows that each primitive touches
        INT Top, Bottom;
    };
    // What a thread draws in: small enough to stay in its processor's cache
    struct FBand
    {
        std::vector<DWORD> Color;
        std::vector<FLOAT> Depth;
        FTarget Prepare(INT Left, INT Top, INT Right, INT Bottom, DWORD ClearColor);
    };

    FDraw& AddDraw(EDraw Kind, const FPictureState& State, std::initializer_list<FPicturePoint> Values = {});
    void CutIntoPieces();
    void SetUpAll();
    void Fill(FTarget Target) const;

    // KvSoftSetUp.cpp
    void SetUp(FPiece& Piece) const;
    void SetUpPolygon(FPiece& Piece, const FDraw& Draw, const FPicturePoint* Corners, INT NumCorners) const;
    void SetUpTile(FPiece& Piece, const FDraw& Draw) const;

    FWorkers& Workers;
    INT SizeX = 0, SizeY = 0;
    DWORD ClearColor = 0;

    std::vector<FPictureView> Views;
    std::vector<FDraw> Draws;
    std::vector<FPicturePoint> Points;
    std::vector<FPiece> Pieces;
    INT NumPieces = 0;
    std::vector<FBand> Bands; // one for each thread
};

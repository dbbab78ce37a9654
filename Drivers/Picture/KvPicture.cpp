/*
 * Records a picture as three lists: views, draw calls and points. Each draw call refers to the
 * latest view and to its first point by index, so the references stay valid while the lists grow.
 * Begin must come first: it empties the lists and adds a view of the whole picture, to which draw
 * calls belong until SetView adds another. PlaceTile is used later, when a recorded tile is turned
 * into pixels.
 */
#include "KvPicture.h"
#include <cmath>

void FPicture::Begin(INT InSizeX, INT InSizeY, DWORD InClearColor)
{
    SizeX = InSizeX;
    SizeY = InSizeY;
    ClearColor = InClearColor;
    Draws.clear();
    Points.clear();
    Views.clear();
    SetView({.Right = SizeX, .Bottom = SizeY});
}

void FPicture::SetView(const FPictureView& View)
{
    FPictureView& Added = Views.emplace_back(View);
    Added.Left = Clamp(View.Left, 0, SizeX);
    Added.Top = Clamp(View.Top, 0, SizeY);
    // The lower limit is the clamped left side, so the width is never negative. In a picture 640
    // wide, a view from 700 to 800 becomes 640 to 640, which is empty.
    Added.Right = Clamp(View.Right, Added.Left, SizeX);
    Added.Bottom = Clamp(View.Bottom, Added.Top, SizeY);
}

FPicture::FDraw& FPicture::AddDraw(EDraw Kind, const FPictureState& State,
                                   std::initializer_list<FPicturePoint> Values)
{
    // FirstPoint must be read before the values are appended. The returned reference is valid only
    // until the next draw call is recorded.
    Draws.push_back({Kind, INT(Views.size()) - 1, INT(Points.size()), INT(Values.size()), 1, 0, State});
    Points.insert(Points.end(), Values);
    return Draws.back();
}

void FPicture::DrawPolygons(const FPictureState& State, const FPicturePoint* Corners, INT NumCorners,
                            INT CornersPerPolygon)
{
    FDraw& Draw = AddDraw(DRAW_Polygons, State);
    // Drops an incomplete last polygon: 11 corners with 4 per polygon give 8. CornersPerPolygon
    // must not be 0.
    Draw.NumPoints = NumCorners - NumCorners % CornersPerPolygon;
    Draw.PointsPerPolygon = CornersPerPolygon;
    Points.insert(Points.end(), Corners, Corners + Draw.NumPoints);
}

void FPicture::DrawTile(const FPictureState& State, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V,
                        FLOAT UL, FLOAT VL, FLOAT Z, const FLOAT (&Color)[3])
{
    // The second point holds the size of the tile in pixels and texels, not a position.
    AddDraw(DRAW_Tile, State, {{X, Y, Z, U, V, {Color[0], Color[1], Color[2]}}, {XL, YL, 0.f, UL, VL, {}}});
}

void FPicture::DrawLine(DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2, DWORD HitId)
{
    // One infinite or NaN coordinate makes the sum non-finite, so a single test covers all four.
    if (std::isfinite(X1 + Y1 + X2 + Y2))
        AddDraw(DRAW_Line, {.HitId = HitId}, {{X1, Y1, 0.f, 0.f, 0.f, {}}, {X2, Y2, 0.f, 0.f, 0.f, {}}})
            .Color = Color;
}

void FPicture::ClearDepth()
{
    AddDraw(DRAW_ClearDepth, {});
}

void FPicture::Tint(const FLOAT (&Scale)[3], const FLOAT (&Add)[3])
{
    AddDraw(DRAW_Tint, {},
            {{0.f, 0.f, 0.f, 0.f, 0.f, {Scale[0], Scale[1], Scale[2]}},
             {0.f, 0.f, 0.f, 0.f, 0.f, {Add[0], Add[1], Add[2]}}});
}

// Maps a tile's texels to pixels, in one dimension. If the tile is enlarged and smoothed, the pixels at its
// border show only the texels at its border, and aren't blended with texels outside of the tile.
static void SpreadTexels(bool IsSmooth, FLOAT First, FLOAT Texels, INT Pixels, FLOAT& Start, FLOAT& Step)
{
    const FLOAT Texel = Texels < 0.f ? -1.f : 1.f;
    const bool StaysInside = IsSmooth && Pixels > 1 && std::fabs(Texels) < FLOAT(Pixels);
    Step = !StaysInside              ? Texels / FLOAT(Pixels)
           : std::fabs(Texels) > 1.f ? (Texels - Texel) / FLOAT(Pixels - 1)
                                     : 0.f;
    // Smoothly spreading 4 texels over 8 pixels gives Start = First + 0.5 and Step = 3 / 7, so the
    // last pixel shows First + 3.5, the centre of the last texel. A negative count runs backwards.
    Start = First + (StaysInside && std::fabs(Texels) > 1.f ? Texel : StaysInside ? Texels : Step) * 0.5f;
}

bool FPicture::PlaceTile(const FDraw& Tile, FTilePlace& Place) const
{
    const FPicturePoint &Corner = Points[Tile.FirstPoint], &Size = Points[Tile.FirstPoint + 1];
    if (!std::isfinite(Corner.X + Corner.Y + Size.X + Size.Y + Corner.Z))
        return false;
    // Rounds to the nearest pixel border. Tiles that share an edge round it alike, so no gap
    // appears. The clamp keeps the value within the range of INT.
    const auto ToPixel = [](FLOAT F) { return FloorToInt(Clamp(F, -1e6f, 1e6f) + 0.5f); };
    Place.Left = ToPixel(Corner.X);
    Place.Right = ToPixel(Corner.X + Size.X);
    Place.Top = ToPixel(Corner.Y);
    Place.Bottom = ToPixel(Corner.Y + Size.Y);
    // This also guarantees SpreadTexels at least one pixel, so it never divides by 0.
    if (Place.Left >= Place.Right || Place.Top >= Place.Bottom)
        return false;
    SpreadTexels(Tile.State.IsSmooth, Corner.U, Size.U, Place.Right - Place.Left, Place.U, Place.UPerX);
    SpreadTexels(Tile.State.IsSmooth, Corner.V, Size.V, Place.Bottom - Place.Top, Place.V, Place.VPerY);
    return true;
}

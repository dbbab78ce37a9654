// Prepares polygons for filling: clips and projects them, and computes the gradients of 1/Z and of all values
// divided by Z.

#include "KvSoftFill.h"
#include <algorithm>
#include <cmath>
#include <emmintrin.h>

static constexpr INT MaxCorners = 32; // maximum number of a polygon's vertices after clipping
// Maximum number of vertices before clipping; polygons with more aren't drawn. ClipToView clips up to six
// times, and each time can add a vertex.
static constexpr INT MaxCornersGiven = 24;

// Opaque polygons that are drawn alone, such as walls, are enlarged by this many pixels. Without this, rounding
// leaves holes where a vertex of one wall lies on an edge of another. The triangles of a mesh have common
// vertices, so there are no holes between them. They must keep their size: the light outside of a very thin
// triangle can be extreme, which would show as sparkling pixels.
static constexpr FLOAT Overlap = 1.f / 32;

// Clips a polygon to the part in front of a plane. Always interpolates from the front vertex to the back one,
// so that two polygons with a common edge get identical vertices.
static INT ClipPolygon(FPicturePoint* Corners, INT Count, FLOAT A, FLOAT B, FLOAT C, FLOAT D)
{
    FPicturePoint Result[MaxCorners];
    INT Num = 0;
    for (INT i = 0; i < Count && Num < MaxCorners - 1; i++)
    {
        const FPicturePoint &P = Corners[i], &Q = Corners[i + 1 < Count ? i + 1 : 0];
        const FLOAT DP = P.X * A + P.Y * B + P.Z * C - D, DQ = Q.X * A + Q.Y * B + Q.Z * C - D;
        if (DP >= 0.f)
            Result[Num++] = P;
        if ((DP >= 0.f) == (DQ >= 0.f))
            continue;
        const FPicturePoint &In = DP >= 0.f ? P : Q, &Out = DP >= 0.f ? Q : P;
        const FLOAT T = DP >= 0.f ? DP / (DP - DQ) : DQ / (DQ - DP);
        const auto Mix = [T](FLOAT From, FLOAT To) { return From + (To - From) * T; };
        Result[Num++] = {
            Mix(In.X, Out.X),
            Mix(In.Y, Out.Y),
            Mix(In.Z, Out.Z),
            Mix(In.U, Out.U),
            Mix(In.V, Out.V),
            {Mix(In.Shade[0], Out.Shade[0]), Mix(In.Shade[1], Out.Shade[1]), Mix(In.Shade[2], Out.Shade[2])}};
    }
    std::copy_n(Result, Num, Corners);
    return Num;
}

// The vertices of a polygon in the picture
struct FOutline
{
    FOutline(const FPictureView& View, const FPicturePoint* Points, INT InCount) : Count(InCount)
    {
        for (INT i = 0; i < Count; i++)
        {
            W[i] = 1.f / Points[i].Z;
            X[i] = Points[i].X * View.ProjZ * W[i] + View.CenterX;
            Y[i] = Points[i].Y * View.ProjZ * W[i] + View.CenterY;
            Left = Min(Left, X[i]);
            Right = Max(Right, X[i]);
            Top = Min(Top, Y[i]);
            Bottom = Max(Bottom, Y[i]);
        }
    }

    INT Count;
    FLOAT X[MaxCorners], Y[MaxCorners], W[MaxCorners]; // W is 1/Z
    FLOAT Left = 1e9f, Right = -1e9f, Top = 1e9f, Bottom = -1e9f;
};

// Adds the edges of a polygon's outline. Each edge is computed from its upper end, so that polygons with a
// common edge leave no gap and don't overlap.
static INT AddEdges(std::vector<FSoftPicture::FEdge>& Edges, const FOutline& Outline, bool GoesDown,
                    FLOAT Shift)
{
    const FLOAT *X = Outline.X, *Y = Outline.Y;
    const INT Count = Outline.Count;
    const size_t First = Edges.size();
    for (INT i = 0; i < Count; i++)
    {
        const INT j = i + 1 < Count ? i + 1 : 0;
        if (Y[i] == Y[j] || (Y[i] < Y[j]) != GoesDown)
            continue;
        const INT Upper = GoesDown ? i : j, Lower = GoesDown ? j : i;
        const INT EndRow = CeilToInt(Y[Lower] - 0.5f);
        if (EndRow <= CeilToInt(Y[Upper] - 0.5f))
            continue;
        const FLOAT Slope = (X[Lower] - X[Upper]) / (Y[Lower] - Y[Upper]);
        Edges.push_back({X[Upper] + Shift * (1.f + std::fabs(Slope)), Y[Upper], Slope, EndRow});
    }
    const INT Num = INT(Edges.size() - First);
    for (size_t i = First + 1; i < Edges.size(); i++)
        for (size_t j = i; j > First && Edges[j].EndRow < Edges[j - 1].EndRow; j--)
            std::swap(Edges[j], Edges[j - 1]);
    if (Num)
        Edges.back().EndRow = MAXINT; // extends the last edge: rounding must leave no row without an edge
    return Num;
}

// Clips a polygon, so that the rest can be projected and drawn. Returns the number of remaining vertices.
// Removes what is too close to the camera, or behind the view's clipping plane. Parts beyond the sides of the
// view usually stay, because only pixels inside the view are filled later. They are removed only if a vertex
// can be so far outside that precision would suffer.
//
// If nothing must be clipped, the parameter In stays as it is. Otherwise the result is stored in Cut, which
// has room for MaxCorners vertices, and In points to Cut afterwards.
static INT ClipToView(const FPictureView& View, const FPicturePoint*& In, INT Count, FPicturePoint* Cut)
{
    const FLOAT ToLeft = View.CenterX - FLOAT(View.Left), ToRight = FLOAT(View.Right) - View.CenterX;
    const FLOAT ToTop = View.CenterY - FLOAT(View.Top), ToBottom = FLOAT(View.Bottom) - View.CenterY;
    const FLOAT FarOut = 8.f * Max(Max(ToLeft, ToRight), Max(ToTop, ToBottom));
    bool IsTooNear = false, IsFarOut = false;
    FLOAT Sum = 0.f;
    for (INT i = 0; i < Count; i++)
    {
        IsTooNear |= In[i].Z < FPicture::NearZ;
        IsFarOut |= Max(std::fabs(In[i].X), std::fabs(In[i].Y)) * View.ProjZ > FarOut * In[i].Z;
        Sum += In[i].X + In[i].Y + In[i].Z;
    }
    if (!std::isfinite(Sum) || Count > MaxCornersGiven)
        return 0;
    if (!IsTooNear && !IsFarOut && !View.HasCutPlane)
        return Count;
    std::copy_n(In, Count, Cut);
    In = Cut;
    if (View.HasCutPlane)
        Count =
            ClipPolygon(Cut, Count, View.CutPlane[0], View.CutPlane[1], View.CutPlane[2], View.CutPlane[3]);
    if (IsTooNear)
        Count = ClipPolygon(Cut, Count, 0.f, 0.f, 1.f, FPicture::NearZ);
    if (IsTooNear || IsFarOut)
    {
        const FLOAT Scale = 1.01f / View.ProjZ;
        Count = ClipPolygon(Cut, Count, 1.f, 0.f, ToLeft * Scale, 0.f);
        Count = ClipPolygon(Cut, Count, -1.f, 0.f, ToRight * Scale, 0.f);
        Count = ClipPolygon(Cut, Count, 0.f, 1.f, ToTop * Scale, 0.f);
        Count = ClipPolygon(Cut, Count, 0.f, -1.f, ToBottom * Scale, 0.f);
    }
    return Count;
}

// The largest triangle that consists of a polygon's first vertex and two neighbouring others. The gradients are
// computed from it. Areas are doubled, and negative if the vertices are in counterclockwise order.
struct FLargestTriangle
{
    explicit FLargestTriangle(const FOutline& Outline)
    {
        const FLOAT *X = Outline.X, *Y = Outline.Y;
        for (INT i = 1; i + 1 < Outline.Count; i++)
        {
            const FLOAT Part = (X[i] - X[0]) * (Y[i + 1] - Y[0]) - (X[i + 1] - X[0]) * (Y[i] - Y[0]);
            PolygonArea += Part;
            if (std::fabs(Part) > std::fabs(Area))
            {
                Area = Part;
                Second = i;
            }
        }
    }

    FLOAT Area = 0.f, PolygonArea = 0.f;
    INT Second = 1; // the triangle's vertices are 0, Second and Second + 1
};

// Computes the values at a polygon's first vertex, and how they change from pixel to pixel.
static void SetGradients(FSoftPicture::FPrimitive& P, const FPictureView& View, const FPicturePoint* Points,
                         const FOutline& Outline, const FLargestTriangle& Triangle)
{
    // Subtracts whole repetitions of the texture, as small numbers are more precise.
    const FLOAT BaseU = FLOAT(INT(Points[0].U) & -P.State->Texture->GetUSize());
    const FLOAT BaseV = FLOAT(INT(Points[0].V) & -P.State->Texture->GetVSize());
    const auto GetValues = [&](INT Corner, __m128& TextureValues, __m128& LightValues)
    {
        const FPicturePoint& V = Points[Corner];
        const __m128 w = _mm_set1_ps(Outline.W[Corner] * View.DepthScale);
        TextureValues = _mm_mul_ps(_mm_setr_ps(1.f, V.U - BaseU, V.V - BaseV, 0.f), w);
        LightValues = _mm_setr_ps(V.Shade[0], V.Shade[1], V.Shade[2], 1.f);
        if (P.State->LightMap)
            LightValues = _mm_mul_ps(LightValues, w);
    };
    const INT Second = Triangle.Second;
    __m128 TextureValues[3], LightValues[3];
    GetValues(0, TextureValues[0], LightValues[0]);
    GetValues(Second, TextureValues[1], LightValues[1]);
    GetValues(Second + 1, TextureValues[2], LightValues[2]);

    const FLOAT *X = Outline.X, *Y = Outline.Y;
    const FLOAT Scale = 1.f / Triangle.Area;
    const __m128 X1 = _mm_set1_ps((X[Second] - X[0]) * Scale), Y1 = _mm_set1_ps((Y[Second] - Y[0]) * Scale);
    const __m128 X2 = _mm_set1_ps((X[Second + 1] - X[0]) * Scale),
                 Y2 = _mm_set1_ps((Y[Second + 1] - Y[0]) * Scale);
    const auto StoreGradients = [&](const __m128(&Values)[3], INT At)
    {
        const __m128 A = _mm_sub_ps(Values[1], Values[0]), B = _mm_sub_ps(Values[2], Values[0]);
        _mm_store_ps(P.Start + At, Values[0]);
        _mm_store_ps(P.PerX + At, _mm_sub_ps(_mm_mul_ps(A, Y2), _mm_mul_ps(B, Y1)));
        _mm_store_ps(P.PerY + At, _mm_sub_ps(_mm_mul_ps(B, X1), _mm_mul_ps(A, X2)));
    };
    StoreGradients(TextureValues, 0);
    StoreGradients(LightValues, 4);
}

void FSoftPicture::SetUpPolygon(FPiece& Piece, const FDraw& Draw, const FPicturePoint* In, INT Count) const
{
    const FPictureView& View = Views[Draw.View];
    const FPictureState& State = Draw.State;
    FPicturePoint Cut[MaxCorners];
    Count = ClipToView(View, In, Count, Cut);
    if (Count < 3)
        return;

    const FOutline Outline(View, In, Count);
    const bool bAlone = Draw.NumPoints == Draw.PointsPerPolygon;
    const FLOAT Over = bAlone && !IsTransparent(State.Blend) ? Overlap : 0.f;
    const INT TopRow = Max(CeilToInt(Outline.Top - 0.5f - Over), View.Top);
    const INT EndRow = Min(CeilToInt(Outline.Bottom - 0.5f + Over), View.Bottom);
    const INT FirstColumn = Max(CeilToInt(Outline.Left - 0.5f - Over), View.Left);
    const INT EndColumn = Min(CeilToInt(Outline.Right - 0.5f + Over), View.Right);
    if (TopRow >= EndRow || FirstColumn >= EndColumn)
        return;
    const FLargestTriangle Triangle(Outline);
    const FLOAT Area = Triangle.PolygonArea;
    if (Triangle.Area == 0.f || ((Area < 0.f) != View.IsMirrored && !State.IsTwoSided))
        return;

    FPrimitive& P = Piece.Primitives.emplace_back();
    P.State = &State;
    P.OriginX = Outline.X[0];
    P.OriginY = Outline.Y[0];
    P.InverseDepthScale = 1.f / View.DepthScale;
    P.Left = FirstColumn;
    P.Right = EndColumn;
    SetGradients(P, View, In, Outline, Triangle);

    P.FirstEdge = INT(Piece.Edges.size());
    P.NumLeft = AddEdges(Piece.Edges, Outline, Area < 0.f, -Over);
    P.NumRight = AddEdges(Piece.Edges, Outline, Area > 0.f, Over);
    if (!P.NumLeft || !P.NumRight)
    {
        Piece.Edges.resize(P.FirstEdge);
        Piece.Primitives.pop_back();
        return;
    }
    Piece.Tops.push_back(SWORD(TopRow));
    Piece.Bottoms.push_back(SWORD(EndRow));
}

void FSoftPicture::SetUpTile(FPiece& Piece, const FDraw& Draw) const
{
    const FPictureView& View = Views[Draw.View];
    FTilePlace Place;
    if (!PlaceTile(Draw, Place))
        return;

    FPrimitive P = {};
    P.State = &Draw.State;
    P.OriginX = FLOAT(Place.Left) + 0.5f;
    P.OriginY = FLOAT(Place.Top) + 0.5f;
    P.InverseDepthScale = 1.f / View.DepthScale;
    P.Left = Max(Place.Left, View.Left);
    P.Right = Min(Place.Right, View.Right);
    const INT TopRow = Max(Place.Top, View.Top), EndRow = Min(Place.Bottom, View.Bottom);
    if (P.Left >= P.Right || TopRow >= EndRow)
        return;

    const FPicturePoint& Corner = Points[Draw.FirstPoint];
    const FLOAT Depth = View.DepthScale / Max(Corner.Z, NearZ);
    P.Start[0] = Depth;
    P.Start[1] = Place.U * Depth;
    P.Start[2] = Place.V * Depth;
    P.PerX[1] = Place.UPerX * Depth;
    P.PerY[2] = Place.VPerY * Depth;
    std::copy_n(Corner.Shade, 3, P.Start + 4);
    P.Start[7] = 1.f;

    P.FirstEdge = INT(Piece.Edges.size());
    P.NumLeft = P.NumRight = 1;
    Piece.Edges.push_back({FLOAT(Place.Left), 0.f, 0.f, MAXINT});
    Piece.Edges.push_back({FLOAT(Place.Right), 0.f, 0.f, MAXINT});
    Piece.Primitives.push_back(P);
    Piece.Tops.push_back(SWORD(TopRow));
    Piece.Bottoms.push_back(SWORD(EndRow));
}

void FSoftPicture::SetUp(FPiece& Piece) const
{
    Piece.Primitives.clear();
    Piece.Edges.clear();
    Piece.Tops.clear();
    Piece.Bottoms.clear();
    const FDraw* Draw = &Draws[Piece.FirstDraw];
    for (INT i = 0; i < Piece.NumDraws; i++, Draw++)
    {
        if (Draw->Kind == DRAW_Tile)
            SetUpTile(Piece, *Draw);
        if (Draw->Kind != DRAW_Polygons)
            continue;
        // A piece is the work that one thread prepares as a unit: either several short draw calls, or a
        // section of a long one. A piece with several draw calls contains all of their vertices. A piece with
        // a single draw call may contain only some of its vertices, which FirstPoint and NumPoints of the
        // piece describe.
        const INT First = Piece.NumDraws > 1 ? Draw->FirstPoint : Piece.FirstPoint;
        const INT End = First + (Piece.NumDraws > 1 ? Draw->NumPoints : Piece.NumPoints);
        for (INT Point = First; Point < End; Point += Draw->PointsPerPolygon)
            SetUpPolygon(Piece, *Draw, &Points[Point], Draw->PointsPerPolygon);
    }
    Piece.Top = SizeY;
    Piece.Bottom = 0;
    for (size_t i = 0; i < Piece.Tops.size(); i++)
    {
        Piece.Top = Min<INT>(Piece.Top, Piece.Tops[i]);
        Piece.Bottom = Max<INT>(Piece.Bottom, Piece.Bottoms[i]);
    }
    // Top and Bottom are the rows of the picture that this piece, a group of draw calls, can change. They
    // were computed above from polygons and tiles. A line, a tint or ClearDepth is always a piece of its own,
    // and counts as changing all rows.
    if (Draws[Piece.FirstDraw].Kind > DRAW_Tile)
    {
        Piece.Top = 0;
        Piece.Bottom = SizeY;
    }
}

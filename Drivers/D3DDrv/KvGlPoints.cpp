// Converts the recorded draws of a picture (polygons, tiles, lines and tints) to vertices for OpenGL.

#include "KvGlPainter.h"
#include <algorithm>
#include <cmath>

FGlPainter::FDrawBatch& FGlPainter::AddBatch(const FPicture::FDraw& Draw)
{
    const DWORD Texture = Textures.GetTexture(Draw.State.Texture ? *Draw.State.Texture : White);
    return Batches.emplace_back(FDrawBatch{&Draw, Texture, 0, INT(Points.size()), 0, 4});
}

// ---- Polygons ----------------------------------------------------------------------------------------------

struct FDirection
{
    FLOAT X, Y;

    FDirection(FLOAT InX, FLOAT InY)
    {
        const FLOAT Size = std::sqrt(InX * InX + InY * InY);
        X = Size > 0.f ? InX / Size : 0.f;
        Y = Size > 0.f ? InY / Size : 0.f;
    }
};

static void Cross(const FLOAT (&A)[3], const FLOAT (&B)[3], FLOAT (&Result)[3])
{
    Result[0] = A[1] * B[2] - A[2] * B[1];
    Result[1] = A[2] * B[0] - A[0] * B[2];
    Result[2] = A[0] * B[1] - A[1] * B[0];
}

static FLOAT Dot(const FLOAT (&A)[3], const FLOAT (&B)[3])
{
    return A[0] * B[0] + A[1] * B[1] + A[2] * B[2];
}

static void Subtract(const FPicturePoint& A, const FPicturePoint& B, FLOAT (&Result)[3])
{
    Result[0] = A.X - B.X;
    Result[1] = A.Y - B.Y;
    Result[2] = A.Z - B.Z;
}

// Enlarges a polygon slightly in its own plane. Without this, rounding leaves holes where a vertex of one
// wall lies on an edge of another.
static void EnlargePolygon(const FPicturePoint* In, INT Count, FLOAT ProjZ, FPicturePoint* Out)
{
    // The distance in pixels by which polygons are enlarged. Neighbours then overlap slightly, which hides
    // the gaps that rounding would leave between them.
    constexpr FLOAT Overlap = 1.f / 32;
    std::copy_n(In, Count, Out);

    // Finds the polygon's largest triangle that contains its first vertex. All gradients are computed from
    // it.
    FLOAT Side[2][3], Normal[3], Largest = 0.f;
    INT Second = 0;
    for (INT i = 1; i + 1 < Count; i++)
    {
        Subtract(In[i], In[0], Side[0]);
        Subtract(In[i + 1], In[0], Side[1]);
        Cross(Side[0], Side[1], Normal);
        if (const FLOAT Size = Dot(Normal, Normal); Size > Largest)
        {
            Largest = Size;
            Second = i;
        }
    }
    if (!Second)
        return;
    Subtract(In[Second], In[0], Side[0]);
    Subtract(In[Second + 1], In[0], Side[1]);
    Cross(Side[0], Side[1], Normal);
    const FLOAT Distance = Dot(Normal, {In[0].X, In[0].Y, In[0].Z});
    const FLOAT FacingSign = Distance < 0.f ? -1.f : 1.f; // -1 for a polygon that shows its back

    for (INT i = 0; i < Count; i++)
    {
        const FPicturePoint &Before = In[i ? i - 1 : Count - 1], &P = In[i],
                            &After = In[i + 1 < Count ? i + 1 : 0];
        if (P.Z < FPicture::NearZ)
            continue;
        // Computes the directions of the two polygon edges at this vertex in screen space, and from them the
        // outward direction.
        const auto Towards = [&P](const FPicturePoint& Q)
        { return FDirection((Q.X - P.X) * P.Z - P.X * (Q.Z - P.Z), (Q.Y - P.Y) * P.Z - P.Y * (Q.Z - P.Z)); };
        const FDirection ToPrevious = Towards(Before), ToNext = Towards(After);
        const FLOAT OutX = (ToNext.Y - ToPrevious.Y) * FacingSign,
                    OutY = (ToPrevious.X - ToNext.X) * FacingSign;
        // A vertex with a sharp angle must move farther, so that both edges move by Overlap.
        const FLOAT Scale = Overlap / Max(1.f - (ToPrevious.X * ToNext.X + ToPrevious.Y * ToNext.Y), 0.25f);
        const FLOAT Ray[3] = {P.X / P.Z + OutX * Scale / ProjZ, P.Y / P.Z + OutY * Scale / ProjZ, 1.f};
        const FLOAT Z = Distance / Dot(Normal, Ray);
        // This loop enlarges the polygon by moving its vertices outwards. But if the polygon is seen almost
        // edge-on, the vertex stays where it is: a tiny shift on the screen would then be a long way in the
        // level.
        if (!(std::fabs(Z - P.Z) < 0.1f * P.Z))
            continue;

        FPicturePoint& Moved = Out[i];
        Moved.X = Ray[0] * Z;
        Moved.Y = Ray[1] * Z;
        Moved.Z = Z;
        FLOAT Offset[3], Part[3];
        Subtract(Moved, P, Offset);
        Cross(Offset, Side[1], Part);
        const FLOAT First = Dot(Part, Normal) / Largest;
        Cross(Side[0], Offset, Part);
        const FLOAT Last = Dot(Part, Normal) / Largest;
        const auto Extrapolate = [&](FLOAT FPicturePoint::*Value)
        {
            const FLOAT Start = In[0].*Value;
            Moved.*Value += First * (In[Second].*Value - Start) + Last * (In[Second + 1].*Value - Start);
        };
        Extrapolate(&FPicturePoint::U);
        Extrapolate(&FPicturePoint::V);
        for (INT j = 0; j < 3; j++)
            Moved.Shade[j] += First * (In[Second].Shade[j] - In[0].Shade[j]) +
                              Last * (In[Second + 1].Shade[j] - In[0].Shade[j]);
    }
}

void FGlPainter::AddPolygons(const FPicture& Picture, const FPicture::FDraw& Draw)
{
    FDrawBatch& Batch = AddBatch(Draw);
    Batch.PointsPerPolygon = Draw.PointsPerPolygon;
    const FPicturePoint* Corners = Picture.GetPoints().data() + Draw.FirstPoint;
    for (INT i = 0; i < Draw.NumPoints; i += Draw.PointsPerPolygon)
    {
        FLOAT Sum = 0.f;
        for (INT j = i; j < i + Draw.PointsPerPolygon; j++)
            Sum += Corners[j].X + Corners[j].Y + Corners[j].Z;
        if (std::isfinite(Sum))
            Points.insert(Points.end(), Corners + i, Corners + i + Draw.PointsPerPolygon);
    }
    Batch.NumPoints = INT(Points.size()) - Batch.FirstPoint;
    if (!Batch.NumPoints)
        return;
    // Enlarges a polygon slightly if it is drawn alone, such as a wall. Without this, rounding would leave
    // gaps where a vertex of one wall lies on an edge of another. Polygons that are drawn together, such as
    // the triangles of a mesh, have common vertices, so there are no gaps between them. Transparent polygons
    // aren't enlarged, because their overlap would be visible.
    FPicturePoint* Added = &Points[Batch.FirstPoint];
    if (Draw.NumPoints == Draw.PointsPerPolygon && !IsTransparent(Draw.State.Blend))
        EnlargePolygon(Corners, Draw.NumPoints, Picture.GetViews()[Draw.View].ProjZ, Added);
    if (Draw.State.LightMap)
    {
        const FGlTextures::FLightMapPosition Place = Textures.GetLightMapPosition(*Draw.State.LightMap);
        Batch.LightPage = Place.Page;
        for (INT i = 0; i < Batch.NumPoints; i++)
        {
            Added[i].Shade[0] = Place.U + Added[i].Shade[0] * Place.TexelSize;
            Added[i].Shade[1] = Place.V + Added[i].Shade[1] * Place.TexelSize;
        }
    }
}

// ---- Tiles, lines and tints --------------------------------------------------------------------------------

void FGlPainter::AddTile(const FPicture& Picture, const FPicture::FDraw& Draw)
{
    FPicture::FTilePlace Place;
    if (!Picture.PlaceTile(Draw, Place))
        return;
    AddBatch(Draw).NumPoints = 4;
    const FPicturePoint& Tile = Picture.GetPoints()[Draw.FirstPoint];
    const FLOAT Depth = Picture.GetViews()[Draw.View].DepthScale / Max(Tile.Z, FPicture::NearZ);
    for (const auto& [X, Y] : {std::pair(Place.Left, Place.Top),
                               {Place.Right, Place.Top},
                               {Place.Right, Place.Bottom},
                               {Place.Left, Place.Bottom}})
        Points.push_back({FLOAT(X),
                          FLOAT(Y),
                          Depth,
                          Place.U + (FLOAT(X - Place.Left) - 0.5f) * Place.UPerX,
                          Place.V + (FLOAT(Y - Place.Top) - 0.5f) * Place.VPerY,
                          {Tile.Shade[0], Tile.Shade[1], Tile.Shade[2]}});
}

// Adds a line as a thin rectangle, which contains exactly the pixel centres that FSoftPicture would fill.
void FGlPainter::AddLine(const FPicture& Picture, const FPicture::FDraw& Draw)
{
    FPicturePoint From = Picture.GetPoints()[Draw.FirstPoint], To = Picture.GetPoints()[Draw.FirstPoint + 1];
    const bool IsSteep = std::fabs(To.Y - From.Y) > std::fabs(To.X - From.X);
    if (IsSteep)
    {
        std::swap(From.X, From.Y);
        std::swap(To.X, To.Y);
    }
    if (To.X < From.X)
        std::swap(From, To);
    const FLOAT Slope = To.X > From.X ? (To.Y - From.Y) / (To.X - From.X) : 0.f;
    const FLOAT First = std::floor(From.X), Last = std::floor(To.X) + 1.f;
    AddBatch(Draw).NumPoints = 4;
    for (const auto& [Along, Side] : {std::pair(First, -0.5f), {Last, -0.5f}, {Last, 0.5f}, {First, 0.5f}})
    {
        // The line is drawn as a rectangle that is one pixel wide. If it runs exactly along the border
        // between two rows of pixels, the pixel centres of both rows lie on the rectangle's edges. This
        // offset moves the rectangle slightly, so that it covers only the row that FSoftPicture would fill.
        constexpr FLOAT Rounding = 1.f / 256;
        const FLOAT Across = From.Y + (Along - From.X) * Slope + Side + Rounding;
        FPicturePoint& Point = Points.emplace_back(FPicturePoint{Along, Across, 1.f, 0.5f, 0.5f, {}});
        if (IsSteep)
            std::swap(Point.X, Point.Y);
        for (INT i = 0; i < 3; i++)
            Point.Shade[i] = FLOAT(Draw.Color >> (8 * i) & 255) / 255.f;
    }
}

// Changes the colours of a whole view, for example for a flash of light. Adds a rectangle that covers the
// view. Its texture is a copy of what was drawn so far, because the graphics card can't read a picture while
// it draws on it. The copied colours are multiplied by a factor, and another colour is added to them.
void FGlPainter::AddTint(const FPicture& Picture, const FPicture::FDraw& Draw)
{
    FDrawBatch& Batch = AddBatch(Draw);
    Batch.Texture = PictureCopy;
    Batch.NumPoints = 4;
    const FPictureView& View = Picture.GetViews()[Draw.View];
    const FPicturePoint& Scale = Picture.GetPoints()[Draw.FirstPoint];
    for (const auto& [X, Y] : {std::pair(View.Left, View.Top),
                               {View.Right, View.Top},
                               {View.Right, View.Bottom},
                               {View.Left, View.Bottom}})
        Points.push_back({FLOAT(X),
                          FLOAT(Y),
                          1.f,
                          FLOAT(X - View.Left),
                          FLOAT(Y - View.Top),
                          {Scale.Shade[0], Scale.Shade[1], Scale.Shade[2]}});
}

void FGlPainter::Collect(const FPicture& Picture)
{
    Points.clear();
    Batches.clear();
    for (const FPicture::FDraw& Draw : Picture.GetDraws())
    {
        const FPictureView& View = Picture.GetViews()[Draw.View];
        if (View.Left >= View.Right || View.Top >= View.Bottom)
            continue;
        switch (Draw.Kind)
        {
        case FPicture::DRAW_Polygons: AddPolygons(Picture, Draw); break;
        case FPicture::DRAW_Tile: AddTile(Picture, Draw); break;
        case FPicture::DRAW_Line: AddLine(Picture, Draw); break;
        case FPicture::DRAW_ClearDepth: AddBatch(Draw); break;
        case FPicture::DRAW_Tint: AddTint(Picture, Draw); break;
        }
    }
}

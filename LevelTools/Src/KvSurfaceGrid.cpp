#include "KvSurfaceGrid.h"
#include <algorithm>
#include <cmath>

FSurfaceGrid::FSurfaceGrid(const FCoords& InWorld, const FVector& InNormal, DWORD InPolyFlags,
                           std::vector<std::vector<FVector>> InPolygons)
    : Surface{InNormal.TransformVectorBy(InWorld.Inverse().Transpose()).SafeNormal(), InPolyFlags}
    , World(InWorld)
    , Normal(InNormal)
    , Polygons(std::move(InPolygons))
{
    Normal.FindBestAxisVectors(U, V);
    FBox Flat(0);
    for (const std::vector<FVector>& Corners : Polygons)
        for (const FVector& Corner : Corners)
        {
            Bounds += Corner.TransformPointBy(World);
            Flat += FVector(Corner | U, Corner | V, Corner | Normal);
        }
    Origin = U * Flat.Min.X + V * Flat.Min.Y + Normal * Flat.Min.Z;
    FLOAT Step = InPolyFlags & PF_HighShadowDetail ? 16.f : InPolyFlags & PF_LowShadowDetail ? 64.f : 32.f;
    // Returns the number of grid points in a range, if they are Step units apart. The loop below enlarges
    // Step until the light map is small enough. Before that, the number can be too large for an INT, so
    // the result is a floating-point number.
    const auto CountPoints = [&](FLOAT Low, FLOAT High) { return std::ceil((High - Low) / Step) + 1; };
    while (CountPoints(Flat.Min.X, Flat.Max.X) * CountPoints(Flat.Min.Y, Flat.Max.Y) >
           FLightMapIndex::MAX_POINTS)
        Step *= 2;
    NumU = INT(CountPoints(Flat.Min.X, Flat.Max.X));
    NumV = INT(CountPoints(Flat.Min.Y, Flat.Max.Y));
    // Moves the points closer together, so that the last ones lie on the surface's edge. Otherwise a surface
    // that is much smaller than Step would have almost the same light everywhere, that of a corner.
    const auto FitStep = [&](FLOAT Low, FLOAT High, INT Num)
    { return Num > 1 ? (High - Low) / FLOAT(Num - 1) : Step; };
    StepU = FitStep(Flat.Min.X, Flat.Max.X, NumU);
    StepV = FitStep(Flat.Min.Y, Flat.Max.Y, NumV);
}

std::vector<FSurfaceGrid::FPoint> FSurfaceGrid::FindPoints(const ULevel& Level) const
{
    std::vector<FPoint> Points(NumU * NumV);
    for (const std::vector<FVector>& Corners : Polygons)
        AddPoints(Points, Corners);
    for (FPoint& Point : Points)
        if (Point.Distance != FLT_MAX)
            MoveToOpenSpace(Level, Point);
    return Points;
}

// Finds the positions at which the light on a polygon is computed. These are the points of the light
// map's grid, which covers the whole rectangle around the polygon. A grid point outside of the polygon
// matters, too, because its light is blended with that of the points inside. Such a point is moved to the
// nearest position inside the polygon, and its light is computed there.
void FSurfaceGrid::AddPoints(std::vector<FPoint>& Points, const std::vector<FVector>& Corners) const
{
    FBox Flat(0);
    for (const FVector& Corner : Corners)
        Flat += FVector(((Corner - Origin) | U) / StepU, ((Corner - Origin) | V) / StepV, 0.f);
    const FLOAT Margin = GetMargin(Corners);
    for (INT j = Max(appTrunc(Flat.Min.Y), 0); j <= Min(appCeil(Flat.Max.Y), NumV - 1); j++)
        for (INT i = Max(appTrunc(Flat.Min.X), 0); i <= Min(appCeil(Flat.Max.X), NumU - 1); i++)
        {
            const FVector OnGrid = Origin + U * (i * StepU) + V * (j * StepV);
            const FVector Location = MoveInside(OnGrid, Corners, Margin);
            const FLOAT Distance = (Location - OnGrid).SizeSquared();
            FPoint& Point = Points[j * NumU + i];
            if (Distance < Point.Distance)
                Point = {Location, Distance};
        }
}

// Returns how far the points on a polygon stay away from its edges. This is one unit, or less if the
// polygon is narrow. Every convex polygon has room for a distance of its area divided by its perimeter.
FLOAT FSurfaceGrid::GetMargin(const std::vector<FVector>& Corners) const
{
    FLOAT TwiceArea = 0.f, Perimeter = 0.f;
    for (size_t i = 0; i < Corners.size(); i++)
    {
        const FVector &Corner = Corners[i], &Next = Corners[(i + 1) % Corners.size()];
        TwiceArea += ((Corner - Corners[0]) ^ (Next - Corners[0])) | Normal;
        Perimeter += (Next - Corner).Size();
    }
    return Perimeter > 0.f ? Min(std::fabs(TwiceArea) * 0.5f / Perimeter, 1.f) : 0.f;
}

FVector FSurfaceGrid::MoveInside(FVector Point, const std::vector<FVector>& Corners, FLOAT Margin) const
{
    // If the point lies outside of an edge of the polygon, the loop moves it to the inner side of this
    // edge. The point can then be outside of another edge, so the loop visits all edges several times.
    constexpr INT NumRounds = 4;
    for (INT Round = 0; Round < NumRounds; Round++)
        for (size_t i = 0; i < Corners.size(); i++)
        {
            const FVector& Corner = Corners[i];
            const FVector Out = ((Corners[(i + 1) % Corners.size()] - Corner) ^ Normal).SafeNormal();
            const FLOAT Distance = ((Point - Corner) | Out) + Margin;
            if (Distance > 0.f)
                Point -= Out * Distance;
        }
    return Point;
}

// Returns whether light can reach a point in front of the surface. Banners can also be lit from behind.
UBOOL FSurfaceGrid::IsOpen(const ULevel& Level, const FVector& Point) const
{
    const FVector Behind = Point - Surface.Normal * 2.f;
    return HasLightPath(Level, Point, Point) ||
           ((Surface.PolyFlags & PF_TwoSided) && HasLightPath(Level, Behind, Behind));
}
UBOOL FSurfaceGrid::IsInside(const FVector& Point) const
{
    const auto IsIn = [&](const std::vector<FVector>& Corners)
    { return (MoveInside(Point, Corners, 0.f) - Point).SizeSquared() < 0.01f; };
    return std::any_of(Polygons.begin(), Polygons.end(), IsIn);
}

// Converts a point's position on the surface to world coordinates. If it is in solid space, moves it to an open position
// on the surface that isn't farther away than the next point. Otherwise the point would be dark, and so would the
// surface beside it: the floor between two crates or below a slanted ceiling, and all stairs made of boxes. If there is
// no such position, the point isn't needed.
void FSurfaceGrid::MoveToOpenSpace(const ULevel& Level, FPoint& Point) const
{
    const FVector OnSurface = Point.Location;
    const auto Beside = [&](FLOAT i, FLOAT j) { return OnSurface + U * (StepU * i) + V * (StepV * j); };
    const auto ToWorld = [&](const FVector& Position)
    { return Position.TransformPointBy(World) + Surface.Normal; };
    Point.Location = ToWorld(OnSurface);
    if (IsOpen(Level, Point.Location))
        return;
    // Parts of the way to the next point, the nearest first. They aren't round numbers: exactly on the edge of solid
    // space, the rest of the level would decide whether the position is open.
    for (const FLOAT Part : {0.28f, 0.53f, 0.78f, 1.03f})
        for (const FLOAT i : {0.f, Part, -Part})
            for (const FLOAT j : {0.f, Part, -Part})
            {
                Point.Location = ToWorld(Beside(i, j));
                Point.Surroundings += Point.Location;
                if (IsOpen(Level, Point.Location) && IsInside(Beside(i, j)))
                    return;
            }
    Point.Distance = FLT_MAX;
}

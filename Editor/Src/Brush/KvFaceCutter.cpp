/*
 * Cuts a ring of corners into flat, convex polygons by clipping ears, and fits planes and textures
 * to the results. After the corners have been added in order, Cut is called once: it finds a
 * common normal, then cuts off triangles until the remaining ring can be stored as one polygon.
 * Each piece is a copy of the template with new corners, and is dropped if FitPlane finds no area.
 */
#include "KvFaceCutter.h"
#include <algorithm>
#include <cfloat>
#include "../Surface/KvSurfaceLook.h"

UBOOL FitPlane(FPoly& Poly)
{
    if (Poly.CalcNormal(1))
        return 0;
    const FVector &Normal = Poly.Normal, Depth = (Poly.TextureU ^ Poly.TextureV).SafeNormal();
    // Replaces the texture axes if the texture's plane is almost perpendicular to the face, because they
    // would stretch the texture extremely.
    if (!Depth.IsZero() && std::abs(Depth | Normal) < 0.1f)
    {
        const FLOAT USize = Poly.TextureU.Size(), VSize = Poly.TextureV.Size();
        FVector U, V;
        Normal.FindBestAxisVectors(U, V);
        Poly.TextureU = U * USize;
        Poly.TextureV = V * VSize;
    }
    Poly.Base = FindBase(Poly.Base, Poly.TextureU, Poly.TextureV, Poly.Vertex[0], Normal);
    return 1;
}

static UBOOL IsSame(const FVector& A, const FVector& B)
{
    // Compares squares, so points less than 0.01 apart count as one.
    return (A - B).SizeSquared() < 0.0001f;
}

void FFaceCutter::AddCorner(const FVector& Point, UBOOL HasMoved)
{
    if (!Ring.empty() && IsSame(Ring.back().Location, Point))
        Ring.back().HasMoved |= HasMoved;
    else
        Ring.push_back({Point, HasMoved});
}

void FFaceCutter::Cut()
{
    // AddCorner compares a point only with the one before it, so the last corner can still repeat
    // the first.
    if (Ring.size() > 1 && IsSame(Ring.front().Location, Ring.back().Location))
        Ring.pop_back();
    // Adds up the triangles of a fan around corner 0, weighted by area. Triangles that a concave
    // corner turns over count negatively, so the sum also suits bent and concave faces.
    for (size_t i = 2; i < Ring.size(); i++)
        Normal += (Ring[i - 1].Location - Ring[0].Location) ^ (Ring[i].Location - Ring[0].Location);
    Normal = Normal.SafeNormal();
    while (Ring.size() > 3 && !IsFlatAndConvex())
    {
        const size_t i = FindEar();
        Add({At(i + Ring.size() - 1), At(i), At(i + 1)});
        Ring.erase(Ring.begin() + INT(i));
    }
    std::vector<FVector> Rest;
    // IsFlatAndConvex doesn't count corners on straight sides. They must be left out here too, or
    // the polygon could exceed FPoly::MAX_VERTICES.
    for (size_t i = 0; i < Ring.size(); i++)
        if (Ring.size() <= 3 || !IsStraight(i))
            Rest.push_back(At(i));
    Add(Rest);
}

// Returns twice the signed area of a triangle, seen from the front of the face. The area is negative at a
// concave corner.
FLOAT FFaceCutter::GetArea(const FVector& A, const FVector& B, const FVector& C) const
{
    return ((B - A) ^ (C - A)) | Normal;
}
UBOOL FFaceCutter::IsStraight(size_t i) const
{
    const FVector &Before = At(i + Ring.size() - 1), &After = At(i + 1);
    const FVector Direction = (After - Before).SafeNormal(), Off = At(i) - Before;
    return (Off - Direction * (Off | Direction)).SizeSquared() < 0.0001f;
}
UBOOL FFaceCutter::IsFlatAndConvex() const
{
    constexpr FLOAT Flat = 0.01f;
    INT NumCorners = 0;
    FVector Middle(0.f);
    for (const FCorner& Corner : Ring)
        Middle += Corner.Location / FLOAT(Ring.size());
    for (size_t i = 0; i < Ring.size(); i++)
    {
        if (std::abs((At(i) - Middle) | Normal) > Flat)
            return 0;
        if (IsStraight(i))
            continue;
        NumCorners++;
        if (GetArea(At(i + Ring.size() - 1), At(i), At(i + 1)) <= 0)
            return 0;
    }
    return NumCorners <= FPoly::MAX_VERTICES;
}

// Finds a corner that can be cut off (an ear). Prefers corners that the user has moved, because the rest of
// the face may be flat and convex without them.
size_t FFaceCutter::FindEar() const
{
    size_t Best = 0;
    FLOAT BestScore = -FLT_MAX;
    for (size_t i = 0; i < Ring.size(); i++)
    {
        const FVector &A = At(i + Ring.size() - 1), &B = At(i), &C = At(i + 1);
        const FLOAT Area = GetArea(A, B, C);
        // An ear must be convex, with no other corner inside it or on its edge. A corner is
        // outside if it lies behind at least one side.
        UBOOL IsFree = Area > 0;
        for (const FCorner& Corner : Ring)
        {
            const FVector& P = Corner.Location;
            if (!IsSame(P, A) && !IsSame(P, B) && !IsSame(P, C))
                IsFree &= GetArea(A, B, P) < 0 || GetArea(B, C, P) < 0 || GetArea(C, A, P) < 0;
        }
        const FLOAT Longest = Max((B - A).SizeSquared(), Max((C - B).SizeSquared(), (A - C).SizeSquared()));
        // The first term stays below 1 (0.5 for half a square) and favours compact triangles over
        // slivers. So each 10 outweighs it: free moved corners come first, then other free ones.
        // If none is free, the best shape is taken, so Cut still ends.
        const FLOAT Score = Area / Longest + (IsFree ? 10 : 0) + (IsFree && Ring[i].HasMoved ? 10 : 0);
        if (Score > BestScore)
        {
            BestScore = Score;
            Best = i;
        }
    }
    return Best;
}

void FFaceCutter::Add(const std::vector<FVector>& Corners)
{
    if (Corners.size() < 3)
        return;
    FPoly Part = Template;
    Part.NumVertices = INT(Corners.size());
    std::copy(Corners.begin(), Corners.end(), Part.Vertex);
    if (FitPlane(Part))
        Result.AddItem(Part);
}

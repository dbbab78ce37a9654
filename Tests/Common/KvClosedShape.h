#pragma once
// Checks whether the faces of a brush form a closed surface.

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include "World/KvPoly.h"

// Counts the edges that would make a brush leak. In a closed brush, each edge of a face also belongs to
// another face, in the opposite direction.
inline INT CountOpenEdges(const TArray<FPoly>& Polys)
{
    // for each edge: how often it occurs, minus how often its opposite occurs
    std::map<std::array<FLOAT, 6>, INT> Edges;
    const auto Add = [&](const FVector& A, const FVector& B, INT Count) {
        Edges[{A.X + 0, A.Y + 0, A.Z + 0, B.X + 0, B.Y + 0, B.Z + 0}] += Count;
    };
    for (const FPoly& Poly : Polys)
        for (INT i = 0; i < Poly.NumVertices; i++)
            if (const FVector& A = Poly.Vertex[i], &B = Poly.Vertex[(i + 1) % Poly.NumVertices]; A != B)
            {
                Add(A, B, 1);
                Add(B, A, -1);
            }
    return INT(std::count_if(Edges.begin(), Edges.end(), [](const auto& Edge) { return Edge.second > 0; }));
}

// How many times the faces enclose the point: 0 is outside
inline DOUBLE GetWinding(const TArray<FPoly>& Polys, const FVector& Point)
{
    DOUBLE Angle = 0;
    for (const FPoly& Poly : Polys)
        for (INT i = 2; i < Poly.NumVertices; i++)
        {
            const FVector A = Poly.Vertex[0] - Point, B = Poly.Vertex[i - 1] - Point,
                          C = Poly.Vertex[i] - Point;
            const DOUBLE a = A.Size(), b = B.Size(), c = C.Size();
            Angle += 2 * std::atan2(A | (B ^ C), a * b * c + (A | B) * c + (B | C) * a + (C | A) * b);
        }
    return Angle / (4 * M_PI);
}

// Returns the distance between a point and the nearest of the planes on which the brush's faces lie. Tests
// leave out points that are very close to such a plane. Rounding errors decide whether these points are
// inside or outside of the brush.
inline FLOAT GetPlaneDistance(const TArray<FPoly>& Polys, const FVector& Point)
{
    FLOAT Least = 1e9f;
    for (const FPoly& Poly : Polys)
        Least = Min(Least, std::abs((Point - Poly.Vertex[0]) | Poly.Normal));
    return Least;
}

#pragma once

#include <algorithm>
#include <array>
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

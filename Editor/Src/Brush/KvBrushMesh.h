#pragma once
// A brush's polygons with shared corners: a corner moves in all polygons that use it, so the shape stays
// closed.

#include <vector>
#include "Engine.h"

#ifndef EDITOR_API
#define EDITOR_API KV_EXPORT
#endif

class EDITOR_API FBrushMesh
{
public:
    explicit FBrushMesh(const TArray<FPoly>& InPolys);

    const std::vector<FVector>& GetCorners() const { return Corners; }
    INT Find(const FVector& Point) const; // index of the corner at this location, or INDEX_NONE

    // Returns the shape with its corners at new locations. Splits faces that are no longer flat or convex.
    TArray<FPoly> Move(const std::vector<FVector>& NewCorners) const;

private:
    struct FFace
    {
        FPoly Poly;
        std::vector<INT> Corners;
    };
    void AddCornersOnEdges(FFace& Face) const;

    TArray<FPoly> Polys;
    std::vector<FVector> Corners;
    std::vector<FFace> Faces; // one element for each polygon of the brush
};

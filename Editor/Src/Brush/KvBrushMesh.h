#pragma once
// A brush's polygons with the corners that they share, so that corners can move and the shape stays closed.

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
    INT Find(const FVector& Place) const; // the corner there, or INDEX_NONE

    // The shape with its corners at new places. Faces that aren't flat or convex any more are cut into ones that are.
    TArray<FPoly> Move(const std::vector<FVector>& Places) const;

private:
    struct FFace
    {
        FPoly Look;
        std::vector<INT> Corners;
    };
    void AddCornersOnEdges(FFace& Face) const;

    TArray<FPoly> Polys;
    std::vector<FVector> Corners;
    std::vector<FFace> Faces; // one for each polygon
};

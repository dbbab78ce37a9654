#pragma once
// Divides brushes into convex parts.

#include "KvExactGeometry.h"

struct FPlaneFace
{
    FFace Shape;
    INT Plane; // index in the plane table; the plane's normal points out of the brush
};

struct FConvexPart
{
    FExactBox Bounds;
    std::vector<INT> Planes; // indexes of the planes that bound the part; their normals point outwards
};

// Returns the convex parts of the space that the faces enclose, or nothing if they aren't closed.
std::vector<FConvexPart> DivideBrush(const FPlaneTable& Planes, std::vector<FPlaneFace> Faces);

#pragma once
// Tells whether a point is inside a closed surface.

#include "KvExactGeometry.h"

// Computes how often a surface winds around a point: once inside a closed surface (1, or -1 if its faces point inwards),
// not at all outside (0), and a fraction if the surface isn't closed.
//
// A group of faces that is far away from the point counts as one small face. Adding up all faces for each point would
// take minutes for a large hill.
class FWindingTree
{
public:
    explicit FWindingTree(std::vector<FFace> InFaces);
    DOUBLE GetWinding(const FExactVector& Point) const;

private:
    std::vector<FFace> Faces;
    FBoxTree Groups;
    std::vector<FExactVector>
        Areas; // for each group, the sum of its faces' normals, each multiplied by the face's area
};

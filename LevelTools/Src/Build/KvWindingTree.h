#pragma once
// Tells whether a point is inside a closed surface.

#include "KvSpace.h"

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
    // A node of a bounding volume hierarchy, like FBoxTree::FNode. The faces from iFirst to iEnd are those of a leaf.
    struct FGroup
    {
        FExactVector Centre, Area; // Area is the sum of all faces' normals, with their areas as lengths
        DOUBLE Radius;
        size_t Next, iFirst = 0, iEnd = 0;
    };
    void AddGroup(size_t iFirst, size_t iEnd);

    std::vector<FFace> Faces; // the faces of a group are neighbours in this array
    std::vector<FGroup> Groups;
};

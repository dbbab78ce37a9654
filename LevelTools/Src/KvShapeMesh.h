#pragma once
// Functions that help to build both vertex meshes and skeletal meshes.

#include "KvFigure.h"

// The order in which level of detail adds points, from the most important one
struct FDetailOrder
{
    // Indices of the shape's points. The points without which the shape would change most come first.
    std::vector<INT> Points;
    std::vector<INT> Positions;      // for each point of the shape, its index in the array Points
    std::vector<_WORD> Replacements; // for each position, the earlier one that replaces it at lower detail
};
FDetailOrder OrderByDetail(const std::vector<FVector>& Points, const std::vector<FMeshShape::FFace>& Faces);

void SetFaces(ULodMesh* Mesh, const FMeshShape& Shape, const FDetailOrder& Order, UBOOL IsMirrored);

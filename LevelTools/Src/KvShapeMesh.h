#pragma once
// Functions that help to build both vertex meshes and skeletal meshes.

#include "KvFigure.h"

// The order in which level of detail adds points, from the most important one
struct FDetailOrder
{
    std::vector<INT> Points;     // indices of the shape's points, most important point first
    std::vector<INT> Places;     // for each of the shape's points, its position in Points
    std::vector<_WORD> StandIns; // for each position, the earlier position that replaces it at lower detail
};
FDetailOrder OrderByDetail(const std::vector<FVector>& Points, const std::vector<FMeshShape::FFace>& Faces);

void SetFaces(ULodMesh* Mesh, const FMeshShape& Shape, const FDetailOrder& Order, UBOOL bMirrored);

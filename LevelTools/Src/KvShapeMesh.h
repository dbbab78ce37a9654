#pragma once
// The steps that are common to making meshes of all kinds.

#include "KvFigure.h"

// Points in the order in which detail grows
struct FDetailOrder
{
    std::vector<INT> Points;     // the shape's point at each place
    std::vector<INT> Places;     // and each point's place
    std::vector<_WORD> StandIns; // for each place an earlier one
};
FDetailOrder OrderByDetail(const std::vector<FVector>& Points, const std::vector<FMeshShape::FFace>& Faces);

void SetFaces(ULodMesh* Mesh, const FMeshShape& Shape, const FDetailOrder& Order, UBOOL bMirrored);

// Operations of meshes that aren't written yet.

#include "../KvUnwritten.h"
#include "Mesh/KvMesh.h"

KV_UNWRITTEN(FCoords, UMesh::GetBoneCoords, (AActor*, INT) const)

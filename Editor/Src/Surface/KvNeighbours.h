#pragma once
// Finds neighbouring surfaces of a level.

#include <vector>
#include "Engine.h"

// A surface that shares an edge with another one, or a part of an edge. Neighbours needn't share corners, as
// the BSP tree splits polygons anywhere.
struct FNeighbour
{
    INT iSurf;
    FVector From, To; // the shared part
};

// Returns the neighbours of each surface, by its index
std::vector<std::vector<FNeighbour>> FindNeighbours(const UModel* Model);

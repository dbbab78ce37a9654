#pragma once
// Finds neighbouring surfaces of a level.

#include <vector>
#include "Engine.h"

// A surface that shares an edge, or a part of an edge, with another surface. Neighbours needn't share
// corners, because the BSP tree splits polygons anywhere.
struct FNeighbour
{
    INT iSurf;
    FVector From, To; // ends of the shared part of the edge
};

// Returns the neighbours of each surface. The outer index is the surface's index in the model.
std::vector<std::vector<FNeighbour>> FindNeighbours(const UModel* Model);

#pragma once
// Which surfaces of a level are neighbours.

#include <vector>
#include "Engine.h"

// Edges of two surfaces lie on each other, if only for a part: the tree cuts polygons anywhere, so their corners differ.
struct FNeighbour
{
    INT iSurf;
    FVector From, To; // the shared part
};

// The neighbours of each surface
std::vector<std::vector<FNeighbour>> FindNeighbours(const UModel* Model);

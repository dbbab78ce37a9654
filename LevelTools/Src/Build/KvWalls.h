#pragma once
// Computes the walls between solid and open space.

#include "KvBrushSpace.h"

struct FWall
{
    FFace Shape;
    INT Plane; // index in FBrushSpace::Planes; the plane's normal points into the open space
    INT iFace;
    EWallKind Kind;
    UBOOL IsPortal;
    BYTE Zone[2] = {0, 0}; // the zones [0] behind the wall, [1] in front of it
};

std::vector<FWall> MakeWalls(const FBrushSpace& Space);

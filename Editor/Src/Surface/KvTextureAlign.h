#pragma once
// Realigns the textures of the selected surfaces.

#include "KvEditorEngine.h"

// projects textures from above; their coordinates begin at the world's origin
void AlignFloors(ULevel* Level);
void AlignWalls(ULevel* Level);           // sets textures of walls upright
void AlignAdjacentWalls(ULevel* Level);   // sets textures upright, and continues them from wall to wall
void AlignLikeNewPolygons(ULevel* Level); // aligns textures as on a newly added brush

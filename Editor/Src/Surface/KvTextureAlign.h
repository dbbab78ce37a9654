#pragma once
// Realigns the textures of the selected surfaces.

#include "KvEditorEngine.h"

void AlignFloors(ULevel* Level);          // projected from above; coordinates begin at the world's origin
void AlignWalls(ULevel* Level);           // upright
void JoinWalls(ULevel* Level);            // upright, and continued from wall to wall
void AlignLikeNewPolygons(ULevel* Level); // as if their brush had just been added

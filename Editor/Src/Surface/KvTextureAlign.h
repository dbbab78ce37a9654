#pragma once
// Textures of the selected surfaces, laid anew.

#include "KvEditorEngine.h"

void AlignFloors(ULevel* Level);          // flat from above, with texels that count from the world's origin
void AlignWalls(ULevel* Level);           // upright
void JoinWalls(ULevel* Level);            // upright, and going on from wall to wall
void AlignLikeNewPolygons(ULevel* Level); // as when their brush was added

#pragma once
// Shapes that people write: boxes, columns, outlines and sheets.

#include "KvMapLine.h"

// The polygons of a line's shape, with their textures and flags; none without a shape. Throws a message.
TArray<FPoly> MakeShape(const FMapLine& Line);

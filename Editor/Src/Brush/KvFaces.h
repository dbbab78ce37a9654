#pragma once
// The faces of a brush, joined and parted.

#include "Engine.h"

// Joins polygons that lie on one plane, look alike and make a convex polygon.
void MergeFaces(TArray<FPoly>& Polys);

// Parts polygons into triangles and quads.
void SeparateFaces(TArray<FPoly>& Polys);

#pragma once
// Joins and splits the faces of a brush.

#include "Engine.h"

// Joins polygons that lie on one plane, look alike and make a convex polygon.
void MergeFaces(TArray<FPoly>& Polys);

// Splits polygons into triangles and quads.
void SeparateFaces(TArray<FPoly>& Polys);

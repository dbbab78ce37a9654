#pragma once
// The faces of a brush: made of any corners, joined and parted.

#include "Engine.h"

// Adds a face that looks like another one. Corners that lie flat and convex make one polygon, as long as it holds them all;
// else several. Without any area: none.
void AddFace(TArray<FPoly>& Polys, const FPoly& Look, const TArray<FVector>& Corners);

// Joins polygons that lie on one plane, look alike and make a convex polygon.
void MergeFaces(TArray<FPoly>& Polys);

// Parts polygons into triangles and quads.
void SeparateFaces(TArray<FPoly>& Polys);

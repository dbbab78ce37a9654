#pragma once
#include "Engine.h"

// Returns the part of a brush behind a plane, in the brush's own space, closed by new faces at the cut. The
// new faces have no texture yet.
TArray<FPoly> CutBrush(const TArray<FPoly>& Polys, const FPlane& Plane);

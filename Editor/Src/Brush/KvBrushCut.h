#pragma once
#include "Engine.h"

// The part of a brush behind a plane, in the brush's own space, with new faces where it was cut. They have no texture yet.
TArray<FPoly> CutBrush(const TArray<FPoly>& Polys, const FPlane& Plane);

#pragma once
#include "Engine.h"

#ifndef EDITOR_API
#define EDITOR_API KV_EXPORT
#endif

// The part of a brush behind a plane, in the brush's own space, with new faces where it was cut. They get this texture, laid
// for who looks at them from within a room, or from outside.
EDITOR_API TArray<FPoly> CutBrush(const TArray<FPoly>& Polys, const FPlane& Plane, UTexture* Texture,
                                  UBOOL IsRoom);

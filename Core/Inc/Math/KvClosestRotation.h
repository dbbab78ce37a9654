#pragma once
// Rotations are interpolated angle by angle, for example while a door opens. But the same rotation has many
// descriptions: each angle can be a full turn larger or smaller, and (Pitch, Yaw, Roll) equals (180° - Pitch,
// Yaw + 180°, Roll + 180°). An interpolation takes the short way only between angles that are close together.

#include "Core.h"

// Returns the same rotation with the angles that are closest to those of Near
CORE_API FRotator GetClosestRotation(const FRotator& Rotation, const FRotator& Near);

// Returns the rotation of axes, which must be orthogonal, with the angles that are closest to those of Near.
// Unlike those of FCoords::OrthoRotation, the angles are rounded, so that a quarter turn is exact.
CORE_API FRotator GetClosestRotation(const FCoords& Axes, const FRotator& Near);

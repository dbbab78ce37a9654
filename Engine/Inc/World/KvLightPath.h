#pragma once

#include "Actor/KvActor.h"

// Returns the point from which a light's rays start. This is its location, unless a lamp was placed exactly on a
// wall. Such a point counts as solid or open depending on other rooms, so a point beside it takes its place.
ENGINE_API FVector GetLightSource(const ULevel& Level, const AActor* Light);

// Returns whether light gets from one point to another. Walls and movers stop it. Invisible and transparent
// brushes let it pass, although they are solid.
ENGINE_API UBOOL HasLightPath(const ULevel& Level, const FVector& Start, const FVector& End);

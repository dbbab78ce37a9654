#pragma once

#include "Actor/KvActor.h"

// Light neither starts nor arrives in solid space. Returns the open point that stands for Point there: Point itself if it
// is open, or one near it in a box that extends by Reach in all directions. If the whole box is solid, returns Point.
ENGINE_API FVector FindOpenPoint(const ULevel& Level, const FVector& Point, const FVector& Reach);

// Returns the point from which a light's rays start. A lamp that was placed exactly on a wall can count as open or solid,
// depending on other rooms.
inline FVector GetLightSource(const ULevel& Level, const AActor* Light)
{
    return FindOpenPoint(Level, Light->Location, FVector(1.f));
}

// Returns the normal with which a light shines on a surface. A surface that is visible from both sides, such as a
// banner, has only one light map, so light from behind counts like light from the front. This doesn't apply to
// portals: lamps in a pool would light up the water's surface and hide the ground.
ENGINE_API FVector GetLitNormal(const AActor* Light, const FVector& Point, const FVector& Normal,
                                DWORD PolyFlags);

// Returns the point at which a light's ray to a surface ends. Point is one unit in front of the surface, along Normal.
// If the light shines on the back, the ray ends one unit behind the surface: a banner can hang on a wall and face it.
ENGINE_API FVector GetRayEnd(const AActor* Light, const FVector& Point, const FVector& Normal,
                             DWORD PolyFlags);

// Returns whether light gets from one point to another. Walls and movers stop it. Invisible and transparent
// brushes let it pass, although they are solid.
ENGINE_API UBOOL HasLightPath(const ULevel& Level, const FVector& Start, const FVector& End);

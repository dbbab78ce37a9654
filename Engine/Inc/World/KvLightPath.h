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

// A surface on which light falls. Each of its points is represented by the point one unit in front of it, so that the
// surface doesn't shadow itself.
//
// A surface that is visible from both sides, such as a banner, has only one light map, so light from behind counts like
// light from the front. This doesn't apply to portals: lamps in a pool would light up the water's surface and hide the
// ground.
struct ENGINE_API FLitSurface
{
    FVector Normal; // a unit vector
    DWORD PolyFlags;

    // Returns the share of a light that reaches a point if nothing is in between.
    FLOAT GetShare(AActor* Light, const FVector& Point) const;
    // Returns the end of the ray from a light to a point. If the light is behind a two-sided surface, the ray ends one
    // unit behind the surface. This also lights a banner that hangs on a wall with its front towards the wall.
    FVector GetRayEnd(const AActor* Light, const FVector& Point) const;

private:
    // Returns the normal of the side on which the light shines.
    FVector GetLitNormal(const AActor* Light, const FVector& Point) const;
};

// Returns whether light gets from one point to another. Walls and movers stop it. Invisible and transparent
// brushes let it pass, although they are solid.
ENGINE_API UBOOL HasLightPath(const ULevel& Level, const FVector& Start, const FVector& End);

#pragma once
// Decals: textures that are projected onto surfaces, such as bullet holes.

#include <vector>
#include "Actor/KvActor.h"

struct FDecal;

// A decal on the level's surfaces. SurfList has the indices of these surfaces. Each of them stores an FDecal
// for this actor.
class ENGINE_API KV_RECORD ADecal : public AActor
{
    KV_OBJECT_CLASS(ADecal, AActor, 0)
public:
#define KV_MEMBERS "Members/KvDecalMembers.h"
#include "Members/KvMembers.h"

    void Destroy() override;

    // Projects the decal onto the surfaces behind it. Direction points from the decal's centre towards its
    // upper edge; a zero vector selects a random direction. Returns the texture of the surface behind the
    // decal's centre, or null if there is none within TraceDistance.
    UTexture* Attach(FLOAT TraceDistance, FVector Direction);
    void Detach();

private:
    INT AddTo(INT iSurf); // adds an FDecal to the surface and returns its index in Decals
    void SpreadFrom(INT iSurf, const FVector Corners[4]);
};
static_assert(sizeof(ADecal) == 704);

struct FDecalPoint
{
    FVector Location;
    FLOAT U, V; // texture coordinates in the decal, from 0 to 1
};

// Returns the part of a decal that lies on a BSP node's polygon; empty if they don't overlap. Touching an edge doesn't
// count.
ENGINE_API std::vector<FDecalPoint> ClipDecal(const UModel& Model, const FDecal& Decal, INT iNode);

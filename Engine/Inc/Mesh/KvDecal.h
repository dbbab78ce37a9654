#pragma once
// Decals: marks on surfaces.

#include "Actor/KvActor.h"

// A decal on the level's surfaces. Each surface stores the decal's polygon, clipped to its nodes; SurfList
// holds the surfaces' indices.
class ENGINE_API KV_RECORD ADecal : public AActor
{
    KV_OBJECT_CLASS(ADecal, AActor, 0)
public:
#define KV_MEMBERS "Members/KvDecalMembers.h"
#include "KvMembers.h"

    void Destroy() override;

    // Projects the decal onto the surfaces behind it. Direction is the way of its upper edge; zero chooses
    // one at random. Returns the texture of the surface, or null if there is none within TraceDistance.
    UTexture* Attach(FLOAT TraceDistance, FVector Direction);
    void Detach();

private:
    INT AddTo(INT iSurf); // returns the index among the surface's decals
    void SpreadFrom(INT iSurf, const FVector Corners[4]);
};
static_assert(sizeof(ADecal) == 704);

#pragma once
// Marks on surfaces.

#include "Actor/KvActor.h"

// A mark on the surfaces of the world. The surfaces hold it, cut to their nodes, and SurfList names them.
class ENGINE_API KV_RECORD ADecal : public AActor
{
    KV_OBJECT_CLASS(ADecal, AActor, 0)
public:
#define KV_MEMBERS "Members/KvDecalMembers.h"
#include "KvMembers.h"

    void Destroy() override;

    // Puts it on what lies behind it. Its upper edge turns to Direction; without one it is turned by chance. Returns the
    // texture that it covers, or null when there is nothing to stick to.
    UTexture* Attach(FLOAT TraceDistance, FVector Direction);
    void Detach();

private:
    INT AddTo(INT iSurf); // returns the place among the surface's marks
    void SpreadFrom(INT iSurf, const FVector Corners[4]);
};
static_assert(sizeof(ADecal) == 704);

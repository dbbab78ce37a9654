#pragma once
// Meshes and their animation.

#include "World/KvPrimitive.h"

// The shape of an actor.
class ENGINE_API KV_RECORD UMesh : public UBoxPrim
{
    KV_OBJECT_CLASS(UMesh, UBoxPrim, 0)
public:
    virtual FCoords GetRenderBoundingBox(const AActor* Owner, INT Exact) { return FCoords(0.f); }

    // How far the skeleton has walked since the last call, and what a wall kept it from
    virtual FVector GetRootMovement(AActor* Owner) { return FVector(0, 0, 0); }
    virtual void AdjustRootMovement(AActor* Owner, const FVector& Delta) {}
    virtual FCoords GetBoneCoords(AActor* Owner, INT Bone) const; // in the world
};

// The movements of a skeleton.
class ENGINE_API KV_RECORD UAnimation : public UObject
{
    KV_OBJECT_CLASS(UAnimation, UObject, 0)
};

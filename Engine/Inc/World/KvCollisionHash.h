#pragma once
// The collision hash: a spatial index of a level's colliding actors.

#include "World/KvPrimitive.h"

// The spatial index of a level's colliding actors. Before an actor's location, size or collision flags
// change, remove the actor, and add it again afterwards. The checks allocate their lists of hits on Mem.
class ENGINE_API FCollisionHashBase
{
public:
    virtual ~FCollisionHashBase() noexcept(false) {}
    virtual void Tick() = 0;
    virtual void AddActor(AActor* Actor) = 0;
    virtual void RemoveActor(AActor* Actor, UBOOL bFullScan) = 0;
    virtual FCheckResult* ActorLineCheck(FMemStack& Mem, FVector End, FVector Start, FVector Extent,
                                         BYTE ExtraNodeFlags) = 0;
    virtual FCheckResult* ActorPointCheck(FMemStack& Mem, FVector Location, FVector Extent,
                                          DWORD ExtraNodeFlags) = 0;
    virtual FCheckResult* ActorRadiusCheck(FMemStack& Mem, FVector Location, FLOAT Radius,
                                           DWORD ExtraNodeFlags) = 0;
    virtual FCheckResult* ActorEncroachmentCheck(FMemStack& Mem, AActor* Actor, FVector Location,
                                                 FRotator Rotation, DWORD ExtraNodeFlags) = 0;
    // removes an actor that is being destroyed from the whole collision hash
    virtual void CheckActorNotReferenced(AActor* Actor) = 0;

    KV_OPERATOR_NEW
};

ENGINE_API FCollisionHashBase* GNewCollisionHash();

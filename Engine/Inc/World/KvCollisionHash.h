#pragma once
// A spatial hash of colliding actors.

#include "World/KvPrimitive.h"

// The level's spatial index of its colliding actors. To change an actor's location, size or collision flags,
// remove it first and add it again afterwards. The checks return lists of hits, allocated on Mem.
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
    // removes all references to an actor that is being destroyed
    virtual void CheckActorNotReferenced(AActor* Actor) = 0;

    KV_OPERATOR_NEW
};

ENGINE_API FCollisionHashBase* GNewCollisionHash();

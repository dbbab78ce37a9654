#pragma once
// Finds colliding actors by place.

#include "World/KvPrimitive.h"

// The level's index of its colliding actors. Whoever changes an actor's place, size or collision flags takes it out
// before and puts it back after. The checks give the actors that they meet as a list on Mem.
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
    virtual void CheckActorNotReferenced(AActor* Actor) = 0; // removes what is left of an actor that goes

    KV_OPERATOR_NEW
};

ENGINE_API FCollisionHashBase* GNewCollisionHash();

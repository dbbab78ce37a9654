#pragma once
// Actors.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Everything that stands, moves or acts in a level.
class ENGINE_API KV_RECORD AActor : public UObject
{
    KV_OBJECT_CLASS(AActor, UObject, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvActorMembers.h"
#include "KvRecordMembers.h"

    UBOOL IsPendingKill() override
    {
        return bDeleteMe;
    }

    // Place: ToWorld carries what stands in the actor's own space into the world, ToLocal brings it back
    virtual FCoords ToLocal() const;
    virtual FCoords ToWorld() const;

    // Shape
    virtual UPrimitive* GetPrimitive() const; // what others collide with
    FVector GetCylinderExtent() const;        // half the size of what collides
    UBOOL IsBrush() const;
    UBOOL IsMovingBrush() const;
};
static_assert(sizeof(AActor) == 684);

// Animates some of its owner's bones on its own.
class ENGINE_API KV_RECORD AAnimChannel : public AActor
{
    KV_OBJECT_CLASS(AAnimChannel, AActor, 0)
};
static_assert(sizeof(AAnimChannel) == 684);

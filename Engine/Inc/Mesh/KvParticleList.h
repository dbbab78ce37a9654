#pragma once
// The particles of a system.

#include "World/KvPrimitive.h"

struct ENGINE_API UParticle
{
    FVector PrevLocation{0.f}, Location{0.f}, Velocity{0.f};
    FLOAT Age = 0;
    FLOAT Lifetime = 0; // 0: it never dies of age
    FLOAT Alpha = 0, AlphaTarget = 0, AlphaRate = 0;
    FPlane Color{0.f}, ColorRate{0.f}; // red, green and blue from 0 to 1
    FLOAT Width = 0, WidthTarget = 0, WidthRate = 0;
    FLOAT Height = 0, HeightTarget = 0, HeightRate = 0;
    FLOAT Spare = 0;
    FLOAT Delay = 0;               // until it begins to move
    FLOAT JitterTimer = 0;         // until it is kicked again
    FLOAT Angle = 0, SpinRate = 0; // in radians
    INT Id = INDEX_NONE;           // for script
    INT DetailIndex = 0;           // 0 to 9: the higher, the earlier it is left out

    UParticle() = default;
    UParticle(const FVector& InLocation, const FVector& InVelocity)
        : PrevLocation(InLocation)
        , Location(InLocation)
        , Velocity(InVelocity)
    {
    }

    // Moves and ages it. One that would die in this step stays as it is, and the result is false.
    bool Update(const FVector& Gravity, FLOAT Damping, const FVector& Wind, ULevel* Level, FLOAT Step,
                AParticleFX* System);
};
static_assert(sizeof(UParticle) == 140);

// A list in the order of birth. First and Next visit each particle once, also when some are removed on the way; there is
// one walk at a time.
class ENGINE_API KV_RECORD UParticleList : public UPrimitive
{
    KV_ABSTRACT_CLASS(UParticleList, UPrimitive, CLASS_Abstract | CLASS_Transient)
public:
    FBox Bounds; // around all particles, as of the last UpdateBounds

    static UParticleList* Create(AActor* Owner);

    virtual UParticle* First() = 0;
    virtual UParticle* Next() = 0;
    virtual INT Add(const UParticle& Particle) = 0; // these return how many there are then
    virtual INT Remove(UParticle* Particle) = 0;
    virtual INT RemoveCurrent() = 0;
    virtual void Empty() = 0;
    virtual INT Num() = 0;
    virtual INT RemoveFirst() = 0; // the oldest; not during a walk
    virtual UParticle* FindParticle(INT Id) = 0;
    virtual void UpdateBounds() = 0;

protected:
    UParticleList() : Bounds(0) {}
};

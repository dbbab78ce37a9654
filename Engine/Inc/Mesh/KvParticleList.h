#pragma once
// The list of a particle system's particles.

#include "World/KvPrimitive.h"

struct ENGINE_API UParticle
{
    FVector PrevLocation{0.f}, Location{0.f}, Velocity{0.f};
    FLOAT Age = 0;
    FLOAT Lifetime = 0; // how long the particle exists, in seconds; 0: unlimited
    FLOAT Alpha = 0, AlphaTarget = 0, AlphaRate = 0;
    FPlane Color{0.f}, ColorRate{0.f}; // the particle's colour: red, green and blue from 0 to 1
    FLOAT Width = 0, WidthTarget = 0, WidthRate = 0;
    FLOAT Height = 0, HeightTarget = 0, HeightRate = 0;
    FLOAT Spare = 0;
    FLOAT Delay = 0;               // seconds until the particle begins to move
    FLOAT JitterTimer = 0;         // seconds until the particle gets its next random push
    FLOAT Angle = 0, SpinRate = 0; // the particle's rotation in radians, and its speed in radians per second
    INT Id = INDEX_NONE;           // the number with which script refers to the particle
    INT DetailIndex = 0; // from 0 to 9; lower levels of detail omit the particles with the highest values

    UParticle() = default;
    UParticle(const FVector& InLocation, const FVector& InVelocity)
        : PrevLocation(InLocation)
        , Location(InLocation)
        , Velocity(InVelocity)
    {
    }

    // Moves and ages the particle. Returns false if its life ends in this step, and then changes nothing.
    bool Update(const FVector& Gravity, FLOAT Damping, const FVector& Wind, ULevel* Level, FLOAT Step,
                AParticleFX* System);
};
static_assert(sizeof(UParticle) == 140);

// A list of particles, oldest first. First and Next visit each particle once, even if particles are removed
// during the iteration. Only one iteration at a time is possible.
class ENGINE_API KV_RECORD UParticleList : public UPrimitive
{
    KV_ABSTRACT_CLASS(UParticleList, UPrimitive, CLASS_Abstract | CLASS_Transient)
public:
    FBox Bounds; // bounding box of all particles at the last call of UpdateBounds

    static UParticleList* Create(AActor* Owner);

    virtual UParticle* First() = 0;
    virtual UParticle* Next() = 0;
    // Add, Remove, RemoveCurrent and RemoveFirst return the new number of particles
    virtual INT Add(const UParticle& Particle) = 0;
    virtual INT Remove(UParticle* Particle) = 0;
    virtual INT RemoveCurrent() = 0;
    virtual void Empty() = 0;
    virtual INT Num() = 0;
    virtual INT RemoveFirst() = 0; // removes the oldest particle; not allowed during an iteration
    virtual UParticle* FindParticle(INT Id) = 0;
    virtual void UpdateBounds() = 0;

protected:
    UParticleList() : Bounds(0) {}
};

// Physics of projectiles.

#include "KvPhysics.h"

// Moves an actor in a straight line with all the time that is left in the frame. Only a bounce
// hands some of that time back, for another pass of the loop.
void AActor::physProjectile(FLOAT DeltaTime, INT Iterations)
{
    guard(AActor::physProjectile);
    if (Region.ZoneNumber == 0)
    {
        XLevel->DestroyActor(this);
        return;
    }
    PrevLocation = Location;
    bFarMoved = 0;
    const AProjectile* Projectile = Cast<AProjectile>(this);
    INT NumBounces = 0;
    for (FLOAT RemainingTime = DeltaTime; RemainingTime > 0 && Iterations < MAX_STEPS;)
    {
        Iterations++;
        if (Region.Zone->bLiquidZone)
            Velocity *= 1 - RemainingTime * Region.Zone->ZoneFluidFriction * 0.2f;
        Velocity += Acceleration * RemainingTime;
        const FLOAT TimeTick = std::exchange(RemainingTime, 0.f);
        if (Projectile && Velocity.SizeSquared() > Square(Projectile->MaxSpeed))
            Velocity = Velocity.SafeNormal() * Projectile->MaxSpeed;
        FCheckResult Hit;
        XLevel->MoveActor(this, Velocity * TimeTick, Rotation, Hit);
        if (Hit.Time == 1 || bDeleteMe || bFarMoved)
            continue;
        eventHitWall(Hit.Normal, Hit.Actor);
        if (bDeleteMe)
            return;
        if (!bBounce || IsMover(Hit.Actor))
            continue;
        // A bounce at Hit.Time 0.25 in a pass of 0.04 seconds leaves 0.03 seconds for the next
        // pass. On the third bounce, RemainingTime stays zero.
        if (NumBounces++ < MAX_BOUNCES)
            RemainingTime = (1 - Hit.Time) * TimeTick;
        if (Physics == PHYS_Falling)
        {
            physFalling(RemainingTime, Iterations);
            return;
        }
    }
    // Bouncing actors keep their velocity, because the distance between start and end says nothing
    // about their direction after the bounce.
    if (!bDeleteMe && !bFarMoved && !bBounce)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

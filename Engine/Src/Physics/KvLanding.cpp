// What actors do when they land or hit a wall. For example, crates tip over edges, and corpses bounce down slopes.

#include "KvPhysics.h"

// Tips a crate over that stands on an edge. Returns 1 if it continues to fall.
static UBOOL TipOver(ADecoration* Decoration)
{
    const FVector Location = Decoration->Location;
    const FLOAT Radius = Decoration->CollisionRadius, Height = Decoration->CollisionHeight;
    FCheckResult Hit;
    // Ground under the centre holds the crate. The line reaches Radius + 8 below its bottom, so a
    // shallow drop counts as support, too.
    if (!Decoration->XLevel->SingleLineCheck(Hit, Decoration, Location - FVector(0, 0, Height + Radius + 8),
                                             Location - FVector(0, 0, 0.8f * Height), TRACE_Ground))
        return 0;
    const FLOAT Half = Radius * 0.5f;
    // Tests a quarter of the footprint by moving a box of half the crate's width down 8 units.
    // Nonzero means that it hit nothing.
    const auto IsFree = [&](FLOAT X, FLOAT Y)
    {
        const FVector Corner = Location + FVector(X * Half, Y * Half, 0);
        return Decoration->XLevel->SingleLineCheck(Hit, Decoration, Corner - FVector(0, 0, 8), Corner,
                                                   TRACE_Ground, FVector(Half, Half, Height)) != 0;
    };
    const INT A = IsFree(1, 1), B = IsFree(-1, 1), C = IsFree(-1, -1), D = IsFree(1, -1);
    // At least two neighbouring quarters must be free. If only A and C are, the crate rests on the
    // opposite corners B and D and stays.
    if (A + B + C + D <= 1 || !(A || C) || !(B || D))
        return 0;
    Decoration->BounceCount++;
    const FLOAT Speed = -Decoration->Velocity.Z < 30 ? 30 : Min(-Decoration->Velocity.Z, Radius + 30);
    // With Radius 22 and a fall at 100, Speed is Min(100, 52) = 52. If only A and D are free, the
    // result is (208, 0, 52): a hop along X, off the edge.
    Decoration->Velocity = FVector((A + D - B - C) * 2 * Speed, (A + B - C - D) * 2 * Speed, Speed);
    return 1;
}

static UBOOL BounceAgain(ADecoration* Decoration, const FVector& Normal)
{
    constexpr INT MaxBounces = 5;
    const ACarcass* Carcass = Cast<ACarcass>(Decoration);
    if (Decoration->BounceCount < MaxBounces)
    {
        if (TipOver(Decoration))
            return 1;
        // 0.9 is the cosine of about 26 degrees. On flatter ground, the corpse comes to rest.
        if (Carcass && Carcass->bBounceOnSlopes && Normal.Z < 0.9f)
        {
            // Counts only some bounces: a body can get down a long slope, but doesn't bounce forever at a wall.
            Decoration->BounceCount += appFrand() < 0.2f;
            Decoration->Velocity = FVector(Normal.X * 120, Normal.Y * 120, 70);
            return 1;
        }
    }
    // The next fall starts with a fresh count.
    Decoration->BounceCount = 0;
    return 0;
}

void AActor::processLanded(FVector HitNormal, AActor* HitActor, FLOAT RemainingTime, INT Iterations)
{
    guard(AActor::processLanded);
    const AZoneInfo* Zone = Region.Zone;
    if (!bResistZoneVelocity && Zone->bLaunchOnLanding && !Zone->ZoneVelocity.IsZero())
    {
        // The actor stays in PHYS_Falling and gets no Landed event, so it flies on.
        Velocity = Zone->ZoneVelocity + FVector(0, 0, 80);
        return;
    }
    if (ADecoration* Decoration = Cast<ADecoration>(this); Decoration && BounceAgain(Decoration, HitNormal))
        return;
    eventLanded(HitNormal);
    if (bDeleteMe)
        return;
    APawn* Pawn = Cast<APawn>(this);
    // If the event has chosen another physics mode, that one is kept.
    if (Physics == PHYS_Falling)
    {
        setPhysics(Pawn ? PHYS_Walking : PHYS_None, HitActor && !HitActor->bDeleteMe ? HitActor : nullptr);
        if (!Pawn)
            Velocity = FVector(0, 0, 0);
    }
    if (!Pawn || bDeleteMe || Physics != PHYS_Walking)
        return;
    // Keeps only the direction. The length can still be the limit for the air, as physFalling
    // doesn't restore the acceleration after a landing.
    Acceleration = Acceleration.SafeNormal();
    if (RemainingTime > MIN_TIME_LEFT)
        Pawn->physWalking(RemainingTime, Iterations);
    unguard;
}

void AActor::processHitWall(FVector HitNormal, AActor* HitActor)
{
    guard(AActor::processHitWall);
    if (HitActor && HitActor->IsA(APawn::StaticClass()))
        return;
    APawn* Pawn = Cast<APawn>(this);
    if (!Pawn)
    {
        if (IsProbing(ENGINE_HitWall))
            eventHitWall(HitNormal, HitActor);
        return;
    }
    if (Acceleration.IsZero())
        return;
    FVector Dir = (Pawn->Destination - Location).SafeNormal();
    if (Physics == PHYS_Walking)
        HitNormal.Z = Dir.Z = 0;
    // The product is -1 for a head-on hit and 0 along the wall. With a MinHitWall of -0.5, -0.3 is
    // ignored and -0.8 counts.
    if ((Dir | HitNormal) > Pawn->MinHitWall) // the angle is too small to count as hitting the wall
        return;
    // A falling pawn gets the event even if it isn't probing for it.
    if (IsProbing(ENGINE_HitWall) || Physics == PHYS_Falling)
        eventHitWall(HitNormal, HitActor);
    else
        Pawn->bBlockedByWall = 1;
    unguard;
}

// Physics of projectiles, rolling actors, and actors that follow their owner.

#include "KvPhysics.h"

// ---- Projectiles -------------------------------------------------------------------------------------------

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
        if (NumBounces++ < MAX_BOUNCES)
            RemainingTime = (1 - Hit.Time) * TimeTick;
        if (Physics == PHYS_Falling)
        {
            physFalling(RemainingTime, Iterations);
            return;
        }
    }
    if (!bDeleteMe && !bFarMoved && !bBounce)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

// ---- Rolling -----------------------------------------------------------------------------------------------

static UBOOL IsRolling(const AActor* Actor)
{
    return !Actor->bDeleteMe && Actor->Physics == PHYS_Rolling;
}

// Handles the collision of a rolling actor with an obstacle. Slides the actor along the obstacle for the rest
// of the time step. If the actor bounces, it doesn't slide. Instead, the rest of the time step is added to
// RemainingTime, the part of the frame that is still to be simulated.
static void RollAlongWall(AActor* Actor, const FVector& Delta, FCheckResult& Hit, FLOAT TimeTick,
                          FLOAT& RemainingTime, INT& NumBounces)
{
    const auto CanContinue = [=] { return IsRolling(Actor) && !Actor->bFarMoved; };
    const auto RaiseHit = [&] { Actor->eventHitWall(Hit.Normal, Hit.Actor); };
    RaiseHit();
    if (!CanContinue())
        return;
    if (Actor->bBounce && !IsMover(Hit.Actor))
    {
        if (NumBounces++ < MAX_BOUNCES)
            RemainingTime += (1 - Hit.Time) * TimeTick;
        return;
    }
    const auto Move = [&](const FVector& Slide)
    { Actor->XLevel->MoveActor(Actor, Slide, Actor->Rotation, Hit); };
    SlideAlongWalls(Delta, Hit, Move, CanContinue, RaiseHit);
}

void AActor::physRolling(FLOAT DeltaTime, INT Iterations)
{
    guard(APawn::physRolling);
    constexpr FLOAT MaxStepTime = 0.1f, MinFallTime = 0.005f;
    const AZoneInfo* Zone = Region.Zone;
    const FVector Turn = Velocity.SafeNormal() - Acceleration.SafeNormal();
    Velocity -= Turn * (Velocity.Size() * DeltaTime * Zone->ZoneGroundFriction);
    Velocity = Velocity * (1 - DeltaTime * Zone->ZoneFluidFriction) + Acceleration * DeltaTime;
    const FVector Vel = Velocity + Zone->ZoneVelocity;
    const FVector Down(0, 0, Zone->ZoneGravity.Z > 0 ? 16.f : -16.f);
    PrevLocation = Location;
    bFarMoved = 0;
    INT NumBounces = 0;
    for (FLOAT RemainingTime = DeltaTime; RemainingTime > 0 && Iterations < MAX_STEPS;)
    {
        Iterations++;
        const FLOAT TimeTick = TakeTimeStep(RemainingTime, MaxStepTime);
        const FVector Delta = Vel * TimeTick, Start = Location;
        FCheckResult Hit;
        if (!Delta.IsNearlyZero())
        {
            XLevel->MoveActor(this, Delta, Rotation, Hit);
            if (!bDeleteMe && Hit.Time < 1)
                RollAlongWall(this, Delta, Hit, TimeTick, RemainingTime, NumBounces);
            if (!IsRolling(this))
                return;
        }

        XLevel->MoveActor(this, Down, Rotation, Hit);
        if (!IsRolling(this))
            return;
        const FLOAT FloorTime = Hit.Time;
        FLOAT FloorZ = Hit.Normal.Z;
        AActor* Floor = Hit.Actor;
        if (FloorTime < 1 && FloorZ < 1 && FloorZ * Region.Zone->ZoneGroundFriction < MIN_GRIP)
            if (const FVector Slip = GetSlipMovement(this, Hit.Normal, DeltaTime); !Slip.IsZero())
            {
                XLevel->MoveActor(this, Slip, Rotation, Hit);
                if (Hit.Time < 1)
                    FloorZ = Max(FloorZ, Hit.Normal.Z);
            }
        if (!IsRolling(this))
            return;
        if (FloorTime < 1 && FloorZ >= MIN_FLOOR_Z)
        {
            if (Floor != Base)
                SetBase(Floor, 1);
            continue;
        }

        XLevel->MoveActor(this, Down * -FloorTime, Rotation, Hit);
        RemainingTime += GetUnusedTime(Delta, Start, Location, TimeTick);
        eventFalling();
        if (IsRolling(this))
            setPhysics(PHYS_Falling);
        if (bDeleteMe)
            return;
        if (Physics == PHYS_Falling)
        {
            if (!bFarMoved && RemainingTime < DeltaTime)
                Velocity = (Location - PrevLocation) / (DeltaTime - RemainingTime);
            Velocity.Z = 0;
            if (RemainingTime > MinFallTime)
                physFalling(RemainingTime, Iterations);
            return;
        }
        XLevel->MoveActor(this, Vel * RemainingTime, Rotation, Hit);
        RemainingTime = 0;
    }
    if (!bDeleteMe && !bFarMoved)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

// ---- Actors that follow their owner ------------------------------------------------------------------------

static void PlaceSprite(AActor* Trailer, const AActor* Owner)
{
    FVector Point = Owner->Location;
    if (Trailer->bTrailerPrePivot)
        Point += Trailer->PrePivot;
    else if (Trailer->bTrailerSameRotation) // places the trailing sprite behind its owner
        Point -= (GMath.UnitCoords / Owner->Rotation).XAxis * Trailer->Mass;
    Trailer->XLevel->FarMoveActor(Trailer, Point, 0, 1);
}

void AActor::physTrailer(FLOAT DeltaTime)
{
    guard(APawn::physTrailer);
    if (!Owner)
        return;
    if (DrawType == DT_Sprite)
    {
        PlaceSprite(this, Owner);
        return;
    }
    FVector Point = Owner->Location;
    FRotator NewRotation;
    if (TrailerBone && Owner->Mesh)
    {
        const FCoords Bone = Owner->Mesh->GetBoneCoords(Owner, TrailerBone - 1);
        Point = Bone.Origin;
        NewRotation = Bone.OrthoRotation();
    }
    else
    {
        if (bTrailerPrePivot || bTrailerSameRotation)
            Point += PrePivot.TransformVectorBy(GMath.UnitCoords * Owner->Rotation);
        if (bTrailerSameRotation)
            NewRotation = Owner->Rotation;
        else
            NewRotation =
                Owner->Velocity.IsNearlyZero() ? FRotator(16384, 0, 0) : (-Owner->Velocity).Rotation();
    }
    FCheckResult Hit;
    if (!bCollideWorld && !bBlockActors)
    {
        XLevel->MoveActor(this, Point - Location, NewRotation, Hit);
        return;
    }
    XLevel->FarMoveActor(this, Point, 0, 1);
    if (!bDeleteMe)
        // FarMoveActor has moved this actor without rotating it and without sending touch events. MoveActor
        // does both. But it sends no touch events if it only rotates the actor. So this call also moves the
        // actor by a tiny distance.
        XLevel->MoveActor(this, FVector(0.01f, 0, 0), NewRotation, Hit);
    unguard;
}

// Physics of rolling actors.

#include "KvPhysics.h"

// Rolls an actor along the ground: each time step moves it by its velocity, then presses it down
// to look for ground. A blocked move goes to RollAlongWall, which raises the hit event and then
// either hands time back for a bounce or slides the actor. If the ground is missing or too steep,
// the downward move is undone, and the actor normally falls for the rest of the frame. Events can
// destroy the actor or change its physics mode, so IsRolling is tested again along the way.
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
    // Hit is captured by reference, so a second call reports the second wall.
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
    // Turns the velocity towards the acceleration. Without acceleration, Turn is simply the
    // direction of movement, so friction brakes: at speed 100, friction 2 and 0.1 seconds, it
    // takes away 20.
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
        // A frame of 0.25 seconds is split into steps of 0.1, 0.075 and 0.075 seconds.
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
        // The slip movement below overwrites Hit, so the result of the downward move is saved
        // first.
        const FLOAT FloorTime = Hit.Time;
        FLOAT FloorZ = Hit.Normal.Z;
        AActor* Floor = Hit.Actor;
        if (FloorTime < 1 && FloorZ < 1 && FloorZ * Region.Zone->ZoneGroundFriction < MIN_GRIP)
            if (const FVector Slip = GetSlipMovement(this, Hit.Normal, DeltaTime); !Slip.IsZero())
            {
                XLevel->MoveActor(this, Slip, Rotation, Hit);
                // If the actor slips onto more level ground, that ground decides whether it can
                // stay.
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

        // Takes back the part of the downward move that was made: 8 units if FloorTime is 0.5.
        XLevel->MoveActor(this, Down * -FloorTime, Rotation, Hit);
        RemainingTime += GetUnusedTime(Delta, Start, Location, TimeTick);
        eventFalling();
        if (IsRolling(this))
            setPhysics(PHYS_Falling);
        if (bDeleteMe)
            return;
        if (Physics == PHYS_Falling)
        {
            // RemainingTime still equals DeltaTime if no time has been used. The test avoids a
            // division by zero then.
            if (!bFarMoved && RemainingTime < DeltaTime)
                Velocity = (Location - PrevLocation) / (DeltaTime - RemainingTime);
            Velocity.Z = 0;
            if (RemainingTime > MinFallTime)
                physFalling(RemainingTime, Iterations);
            return;
        }
        // The event has chosen a mode other than falling, so the rest of the frame is one plain
        // move.
        XLevel->MoveActor(this, Vel * RemainingTime, Rotation, Hit);
        RemainingTime = 0;
    }
    if (!bDeleteMe && !bFarMoved)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

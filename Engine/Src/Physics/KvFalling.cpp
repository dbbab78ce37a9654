// Physics of falling actors. Actors that aren't pawns also float and sink in liquids by falling.

#include "KvPhysics.h"

static AZoneInfo* GetZone(const AActor* Actor)
{
    return Actor->Region.Zone;
}

// ---- Air control -------------------------------------------------------------------------------------------

// Limits a pawn's acceleration in the air. Returns the maximum horizontal speed, or 0 for no limit.
static FLOAT LimitAirControl(APawn* Pawn, FLOAT DeltaTime)
{
    constexpr FLOAT MinControl = 0.05f, MinTestedControl = 0.15f, StandingSpeed = 10;
    FLOAT Control = Pawn->AirControl;
    if (Control > MinTestedControl)
    {
        FVector Movement =
            (Pawn->Acceleration.SafeNormal() * (Control * Pawn->AccelRate) + Pawn->Velocity) * DeltaTime;
        Movement.Z = 0;
        FCheckResult Hit;
        const FVector Size(Pawn->CollisionRadius, Pawn->CollisionRadius, Pawn->CollisionHeight);
        if (!Pawn->XLevel->SingleLineCheck(Hit, Pawn, Pawn->Location + Movement, Pawn->Location, TRACE_Solid,
                                           Size))
            Control = MinControl;
    }
    FLOAT MaxAccel = Control * Pawn->AccelRate, MaxSpeed = 0;
    Pawn->Acceleration.Z = 0;
    const FLOAT Speed = Pawn->Velocity.Size2D();
    if (Speed < StandingSpeed)
        MaxAccel += (StandingSpeed - Speed) / DeltaTime;
    else if (Speed >= Pawn->GroundSpeed)
    {
        if (Control > MinControl)
            MaxSpeed = Speed;
        else
            MaxAccel = 1;
    }
    if (Pawn->Acceleration.SizeSquared() > Square(MaxAccel))
        Pawn->Acceleration = Pawn->Acceleration.SafeNormal() * MaxAccel;
    return MaxSpeed;
}

// ---- Falling movement --------------------------------------------------------------------------------------

// Returns a falling actor's mean velocity during a time step
static FVector GetMidVelocity(AActor* Actor, const FVector& OldVelocity, FLOAT TimeTick)
{
    const AZoneInfo* Zone = GetZone(Actor);
    const FVector Gravity = Zone->ZoneGravity, Push = Actor->Acceleration;
    if (Zone->bLiquidZone)
    {
        const FLOAT Weight = 1 - Actor->Buoyancy / Max(Actor->Mass, 1.f);
        return OldVelocity * (1 - 2 * TimeTick * Zone->ZoneFluidFriction) +
               (Gravity * Weight + Push) * (0.5f * TimeTick);
    }
    const ADecoration* Decoration = Cast<ADecoration>(Actor);
    if (Decoration && Decoration->bLowGravity)
        return OldVelocity + (Push + Gravity * 0.5f) * (0.5f * TimeTick);
    const APlayerPawn* Player = Cast<APlayerPawn>(Actor);
    if (Player && OldVelocity.Z < 0 && Player->FootRegion.Zone && Player->FootRegion.Zone->bLiquidZone)
        return OldVelocity * (1 - TimeTick * Player->FootRegion.Zone->ZoneFluidFriction) +
               (Gravity + Push) * (0.5f * TimeTick);
    return OldVelocity + (Push + Gravity) * (0.5f * TimeTick);
}

// Divides a time step at the highest point of a jump, as a single step would end too low. Returns the
// duration of the first part.
static FLOAT FindApex(FLOAT OldSpeed, FLOAT NewSpeed, FLOAT TimeTick)
{
    constexpr FLOAT MinSpeed = 5, MinPart = 0.015f;
    if ((OldSpeed > 0) == (NewSpeed > 0) || std::abs(OldSpeed) <= MinSpeed || std::abs(NewSpeed) <= MinSpeed)
        return 0;
    const FLOAT Part = TimeTick * std::abs(OldSpeed) / (std::abs(NewSpeed) + std::abs(OldSpeed));
    return Part > MinPart && TimeTick - Part > MinPart ? Part : 0;
}

static FVector GetFallCurrent(const AActor* Actor)
{
    constexpr FLOAT MaxResisted = 200;
    const FVector& Current = GetZone(Actor)->ZoneVelocity;
    const UBOOL IsResisted = Actor->bResistZoneVelocity && !Actor->IsA(APlayerPawn::StaticClass()) &&
                             Current.SizeSquared() <= Square(MaxResisted);
    return IsResisted ? FVector(0, 0, 0) : Current;
}

// Slides a falling actor along the wall that it has hit, and along a second wall if it hits another one.
// Returns 1 if the actor has landed or its physics mode has changed.
static UBOOL FallAlongWall(AActor* Actor, const FVector& Movement, FCheckResult& Hit, INT Iterations)
{
    const FVector FirstNormal = Hit.Normal;
    UBOOL IsInDitch = 0; // whether the actor is wedged between two slopes, which counts as landing
    const auto IsFalling = [Actor]
    { return !Actor->bDeleteMe && Actor->Physics == PHYS_Falling && !Actor->bFarMoved; };
    const auto HasFloor = [&] { return IsInDitch || (Hit.Time < 1 && Hit.Normal.Z > MIN_FLOOR_Z); };
    const auto RaiseHit = [&] { Actor->processHitWall(Hit.Normal, Hit.Actor); };
    const auto Move = [&](const FVector& Delta)
    {
        const FCheckResult Wall = Hit;
        IsInDitch = FirstNormal.Z > 0 && Wall.Normal.Z > 0 && Delta.Z == 0 && (FirstNormal | Wall.Normal) < 0;
        Actor->XLevel->MoveActor(Actor, Delta, Actor->Rotation, Hit);
        if (IsInDitch && Hit.Time == 1)
            Hit = Wall;
    };
    RaiseHit();
    if (IsFalling())
        SlideAlongWalls(
            Movement, Hit, Move, [&] { return IsFalling() && !HasFloor(); }, RaiseHit);
    if (!IsFalling())
        return 1;
    if (!HasFloor())
        return 0;
    Actor->processLanded(Hit.Normal, Hit.Actor, 0, Iterations);
    return 1;
}

UBOOL FallsOutOfWorld(AActor* Actor)
{
    if (Actor->Region.ZoneNumber != 0)
        return 0;
    const UBOOL IsImportant = Actor->IsA(AInventory::StaticClass()) ||
                              Actor->IsA(ADecoration::StaticClass()) || Actor->IsA(APawn::StaticClass());
    if (Actor->Role == ROLE_Authority && IsImportant)
        GLog->Logf(TEXT("%s fell out of the world!"), Actor->GetName());
    Actor->eventFellOutOfWorld();
    return 1;
}

void AActor::physFalling(FLOAT DeltaTime, INT Iterations)
{
    guard(AActor::physFalling);
    constexpr FLOAT MaxStepTime = 0.1f;
    if (FallsOutOfWorld(this))
        return;
    APawn* Pawn = Cast<APawn>(this);
    const FVector SavedAcceleration = Acceleration;
    const FLOAT MaxAirSpeed = Pawn ? LimitAirControl(Pawn, DeltaTime) : 0;
    FLOAT RemainingTime = DeltaTime;
    INT NumBounces = 0;
    // A time step that contains the highest point of the jump is divided there into two steps. This flag is
    // set after the first of them, so that the second one isn't divided again.
    UBOOL IsApexPassed = 0;
    while (RemainingTime > 0 && Iterations < MAX_STEPS)
    {
        Iterations++;
        FLOAT TimeTick = TakeTimeStep(RemainingTime, MaxStepTime);
        PrevLocation = Location;
        bFarMoved = 0;
        FVector OldVelocity = Velocity;
        Velocity = GetMidVelocity(this, OldVelocity, TimeTick);
        const FLOAT Apex = IsApexPassed ? 0 : FindApex(OldVelocity.Z, Velocity.Z, TimeTick);
        IsApexPassed = Apex > 0;
        if (IsApexPassed)
        {
            RemainingTime += TimeTick - Apex;
            TimeTick = Apex;
            Velocity = GetMidVelocity(this, OldVelocity, TimeTick);
        }
        if (const FLOAT Speed = Velocity.Size2D(); MaxAirSpeed > 0 && Speed > MaxAirSpeed)
        {
            Velocity.X *= MaxAirSpeed / Speed;
            Velocity.Y *= MaxAirSpeed / Speed;
        }

        const FVector Current = GetFallCurrent(this);
        const FVector Movement = (Velocity + Current) * TimeTick;
        const BYTE OldPhysics = Physics;
        FCheckResult Hit;
        XLevel->MoveActor(this, Movement, Rotation, Hit);
        if (bDeleteMe)
            return;
        if (Pawn && Physics == PHYS_Swimming)
        {
            RemainingTime += (1 - Hit.Time) * TimeTick;
            Pawn->startSwimming(OldVelocity, TimeTick, RemainingTime, Iterations);
            return;
        }
        if (Physics != OldPhysics) // an event has ended the fall
            return;
        const UBOOL HasHit = Hit.Time < 1;
        if (HasHit)
        {
            ADecoration* Decoration = Cast<ADecoration>(this);
            if (Decoration && Hit.Actor && Hit.Actor->IsA(APlayerPawn::StaticClass()))
                Decoration->BounceCount = Max(Decoration->BounceCount - 1, 0);
            if (bBounce && !IsMover(Hit.Actor))
            {
                eventHitWall(Hit.Normal, Hit.Actor);
                if (bDeleteMe || Physics == PHYS_None)
                    return;
                if (NumBounces++ < MAX_BOUNCES)
                    RemainingTime += (1 - Hit.Time) * TimeTick;
            }
            else if (Hit.Normal.Z > MIN_FLOOR_Z)
            {
                const FLOAT FlightTime = Hit.Time * TimeTick;
                RemainingTime += TimeTick - FlightTime;
                if (!bFarMoved && Hit.Time > 0.1f && FlightTime > 0.003f)
                    Velocity = (Location - PrevLocation) / FlightTime;
                processLanded(Hit.Normal, Hit.Actor, RemainingTime, Iterations);
                return;
            }
            else
            {
                if (Pawn && Pawn->Mount(FVector(0, 0, 1), Hit) && (bDeleteMe || Physics != PHYS_Falling))
                    return;
                if (FallAlongWall(this, Movement, Hit, Iterations))
                    return;
                OldVelocity.X = (Location.X - PrevLocation.X) / TimeTick;
                OldVelocity.Y = (Location.Y - PrevLocation.Y) / TimeTick;
            }
        }
        if (bFarMoved || bBounce)
            continue;
        // Computes the velocity from the movement. This replaces a velocity that script has set during the
        // movement, in events such as Touch: PostTouch is the event for that. After an obstacle, the distance that
        // the actor has really moved counts. Otherwise, Movement is more precise: locations are rounded, and
        // dividing the rounding error by a short time would make it large.
        Velocity = (HasHit ? Location - PrevLocation : Movement) / TimeTick - Current;
        if (Velocity.Z < OldVelocity.Z || OldVelocity.Z >= 0)
            Velocity = Velocity * 2.f - OldVelocity;
        const FLOAT MaxSpeed = GetZone(this)->ZoneTerminalVelocity;
        if (Velocity.SizeSquared() > Square(MaxSpeed))
            Velocity = Velocity.SafeNormal() * MaxSpeed;
    }
    Acceleration = SavedAcceleration;
    unguard;
}

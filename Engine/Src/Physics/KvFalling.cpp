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

// ---- Time steps --------------------------------------------------------------------------------------------

// An actor's fall during one frame. Functions that return a UBOOL tell whether the fall goes on. It ends if the actor
// lands, is destroyed, or changes its physics mode.
class FFall
{
public:
    FFall(AActor* InActor, FLOAT DeltaTime, INT InIterations)
        : Actor(InActor)
        , Pawn(Cast<APawn>(InActor))
        , MaxAirSpeed(Pawn ? LimitAirControl(Pawn, DeltaTime) : 0)
        , RemainingTime(DeltaTime)
        , Iterations(InIterations)
    {
    }

    UBOOL HasTimeLeft() const { return RemainingTime > 0 && Iterations < MAX_STEPS; }
    UBOOL MakeStep();

private:
    void SetMidVelocity();
    void SetEndVelocity(const FVector& MeanVelocity);
    UBOOL HandleHit(FCheckResult& Hit);
    UBOOL Bounce(const FCheckResult& Hit);
    void Land(const FCheckResult& Hit);

    AActor* Actor;
    APawn* Pawn;             // the same actor; null if it isn't a pawn
    const FLOAT MaxAirSpeed; // maximum horizontal speed; 0 for no limit
    FLOAT RemainingTime;     // the part of the frame after the current time step
    INT Iterations, NumBounces = 0;
    // A time step that contains the highest point of the jump is divided there into two steps. This flag is
    // set after the first of them, so that the second one isn't divided again.
    UBOOL IsApexPassed = 0;

    // The current time step
    FLOAT TimeTick;
    FVector OldVelocity, Movement;
};

UBOOL FFall::MakeStep()
{
    constexpr FLOAT MaxStepTime = 0.1f;
    Iterations++;
    TimeTick = TakeTimeStep(RemainingTime, MaxStepTime);
    Actor->PrevLocation = Actor->Location;
    Actor->bFarMoved = 0;
    OldVelocity = Actor->Velocity;
    SetMidVelocity();

    const FVector Current = GetFallCurrent(Actor);
    Movement = (Actor->Velocity + Current) * TimeTick;
    const BYTE OldPhysics = Actor->Physics;
    FCheckResult Hit;
    Actor->XLevel->MoveActor(Actor, Movement, Actor->Rotation, Hit);
    if (Actor->bDeleteMe)
        return 0;
    if (Pawn && Pawn->Physics == PHYS_Swimming)
    {
        RemainingTime += (1 - Hit.Time) * TimeTick;
        Pawn->startSwimming(OldVelocity, TimeTick, RemainingTime, Iterations);
        return 0;
    }
    if (Actor->Physics != OldPhysics) // an event has ended the fall
        return 0;
    const UBOOL HasHit = Hit.Time < 1;
    if (HasHit && !HandleHit(Hit))
        return 0;
    // After an obstacle, the distance that the actor has really moved counts. Otherwise, Movement is more precise:
    // locations are rounded, and dividing the rounding error by a short time would make it large.
    if (!Actor->bFarMoved && !Actor->bBounce)
        SetEndVelocity((HasHit ? Actor->Location - Actor->PrevLocation : Movement) / TimeTick - Current);
    return 1;
}

// Sets the actor's velocity to its mean velocity during the time step. Shortens the step if it would go beyond the
// highest point of a jump.
void FFall::SetMidVelocity()
{
    FVector& Velocity = Actor->Velocity;
    Velocity = GetMidVelocity(Actor, OldVelocity, TimeTick);
    const FLOAT Apex = IsApexPassed ? 0 : FindApex(OldVelocity.Z, Velocity.Z, TimeTick);
    IsApexPassed = Apex > 0;
    if (IsApexPassed)
    {
        RemainingTime += TimeTick - Apex;
        TimeTick = Apex;
        Velocity = GetMidVelocity(Actor, OldVelocity, TimeTick);
    }
    if (const FLOAT Speed = Velocity.Size2D(); MaxAirSpeed > 0 && Speed > MaxAirSpeed)
    {
        Velocity.X *= MaxAirSpeed / Speed;
        Velocity.Y *= MaxAirSpeed / Speed;
    }
}

// Sets the velocity at the end of the time step. This replaces a velocity that script has set during the movement, in
// events such as Touch: PostTouch is the event for that.
void FFall::SetEndVelocity(const FVector& MeanVelocity)
{
    FVector& Velocity = Actor->Velocity;
    Velocity = MeanVelocity;
    if (Velocity.Z < OldVelocity.Z || OldVelocity.Z >= 0)
        Velocity = Velocity * 2.f - OldVelocity;
    const FLOAT MaxSpeed = GetZone(Actor)->ZoneTerminalVelocity;
    if (Velocity.SizeSquared() > Square(MaxSpeed))
        Velocity = Velocity.SafeNormal() * MaxSpeed;
}

UBOOL FFall::HandleHit(FCheckResult& Hit)
{
    ADecoration* Decoration = Cast<ADecoration>(Actor);
    if (Decoration && Hit.Actor && Hit.Actor->IsA(APlayerPawn::StaticClass()))
        Decoration->BounceCount = Max(Decoration->BounceCount - 1, 0);
    if (Actor->bBounce && !IsMover(Hit.Actor))
        return Bounce(Hit);
    if (Hit.Normal.Z > MIN_FLOOR_Z)
    {
        Land(Hit);
        return 0;
    }
    if (Pawn && Pawn->Mount(FVector(0, 0, 1), Hit) && (Pawn->bDeleteMe || Pawn->Physics != PHYS_Falling))
        return 0;
    if (FallAlongWall(Actor, Movement, Hit, Iterations))
        return 0;
    OldVelocity.X = (Actor->Location.X - Actor->PrevLocation.X) / TimeTick;
    OldVelocity.Y = (Actor->Location.Y - Actor->PrevLocation.Y) / TimeTick;
    return 1;
}

UBOOL FFall::Bounce(const FCheckResult& Hit)
{
    Actor->eventHitWall(Hit.Normal, Hit.Actor);
    if (Actor->bDeleteMe || Actor->Physics == PHYS_None)
        return 0;
    if (NumBounces++ < MAX_BOUNCES)
        RemainingTime += (1 - Hit.Time) * TimeTick;
    return 1;
}

void FFall::Land(const FCheckResult& Hit)
{
    const FLOAT FlightTime = Hit.Time * TimeTick;
    RemainingTime += TimeTick - FlightTime;
    if (!Actor->bFarMoved && Hit.Time > 0.1f && FlightTime > 0.003f)
        Actor->Velocity = (Actor->Location - Actor->PrevLocation) / FlightTime;
    Actor->processLanded(Hit.Normal, Hit.Actor, RemainingTime, Iterations);
}

void AActor::physFalling(FLOAT DeltaTime, INT Iterations)
{
    guard(AActor::physFalling);
    if (FallsOutOfWorld(this))
        return;
    const FVector SavedAcceleration = Acceleration;
    FFall Fall(this, DeltaTime, Iterations);
    while (Fall.HasTimeLeft())
        if (!Fall.MakeStep())
            return;
    Acceleration = SavedAcceleration;
    unguard;
}

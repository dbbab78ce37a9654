// Helpers for pawns in all physics modes: acceleration, steps, climbing ledges, and predicting a landing.

#include "KvPhysics.h"

FVector GetSlipMovement(const AActor* Actor, const FVector& Normal, FLOAT DeltaTime)
{
    constexpr FLOAT MinFriction = 0.5f;
    const AZoneInfo* Zone = Actor->Region.Zone;
    const FVector Push =
        Zone->ZoneGravity * (Square(DeltaTime) / (2 * Max(Zone->ZoneGroundFriction, MinFriction)));
    const FVector Slip = Push - Normal * (Push | Normal);
    return (Slip | Push) >= 0 ? Slip : FVector(0, 0, 0);
}

FVector GetCurrent(const APawn* Pawn)
{
    constexpr FLOAT MinCurrent = 300;
    const FVector& Current = Pawn->Region.Zone->ZoneVelocity;
    const UBOOL FeelsWeak = Pawn->IsA(APlayerPawn::StaticClass()) && Pawn->Physics != PHYS_Spider;
    return FeelsWeak || Current.SizeSquared() > Square(MinCurrent) ? Current : FVector(0, 0, 0);
}

// ---- Acceleration and braking ------------------------------------------------------------------------------

// Slows down a pawn that doesn't accelerate. Uses small time slices, so that the result doesn't depend on the
// frame rate.
static FVector Brake(const FVector& OldVelocity, FLOAT DeltaTime, FLOAT Friction)
{
    constexpr FLOAT Slice = 0.03f, MinSpeed = 10;
    FVector Velocity = OldVelocity, Sum(0, 0, 0);
    for (FLOAT Left = DeltaTime; Left > 0; Left -= Slice)
    {
        const FLOAT Time = Min(Left, Slice);
        Velocity -= Velocity * (2 * Time * Friction);
        if ((Velocity | OldVelocity) > 0)
            Sum += Velocity * (Time / DeltaTime);
    }
    return (Sum | OldVelocity) < 0 || Sum.SizeSquared() < Square(MinSpeed) ? FVector(0, 0, 0) : Sum;
}

void APawn::calcVelocity(FVector AccelDir, FLOAT DeltaTime, FLOAT MaxSpeed, FLOAT Friction, UBOOL bFluid,
                         UBOOL bBrake, UBOOL bBuoyant)
{
    guard(APawn::calcVelocity);
    constexpr FLOAT SlowPart = 0.3f; // factor for speed and acceleration of slowly walking players
    const UBOOL IsPlayerPawn = IsA(APlayerPawn::StaticClass()), IsSlow = IsPlayerPawn && bIsWalking;
    const FLOAT EffFriction = Max(Friction, bFluid ? 1.f : 0.f);
    if (bBrake && Acceleration.IsZero())
        Velocity = Brake(Velocity, DeltaTime, EffFriction);
    else
    {
        const FLOAT MaxAccel = AccelRate * (IsSlow ? SlowPart : 1);
        if (Acceleration.SizeSquared() > Square(MaxAccel))
            Acceleration = AccelDir * MaxAccel;
        Velocity -= (Velocity - AccelDir * Velocity.Size()) * (DeltaTime * EffFriction);
    }
    Velocity = Velocity * (1 - (bFluid ? DeltaTime * Friction : 0)) + Acceleration * DeltaTime;
    if (!IsPlayerPawn)
        MaxSpeed *= DesiredSpeed;
    if (bBuoyant)
        Velocity += Region.Zone->ZoneGravity * (DeltaTime * (1 - Buoyancy / Max(Mass, 1.f)));

    const FLOAT Speed = Velocity.Size(), SlowSpeed = SlowPart * MaxSpeed;
    if (IsSlow && Speed > SlowSpeed)
        Velocity = Velocity.SafeNormal() * Max((1 - 2 * EffFriction * DeltaTime) * Speed, SlowSpeed);
    else if (Speed > MaxSpeed)
        Velocity = Velocity.SafeNormal() * MaxSpeed;
    unguard;
}

// ---- Stepping over obstacles -------------------------------------------------------------------------------

// Returns the crate that the player runs straight into, or null. The player pushes the crate, which slows him
// down.
static ADecoration* FindPushed(APawn* Pawn, const FVector& DesiredDir, const FCheckResult& Hit)
{
    ADecoration* Decoration = Cast<ADecoration>(Hit.Actor);
    return Decoration && Decoration->bPushable && Pawn->IsA(APlayerPawn::StaticClass()) &&
                   (DesiredDir | Hit.Normal) < -0.9f
               ? Decoration
               : nullptr;
}

void APawn::stepUp(FVector GravDir, FVector DesiredDir, FVector Delta, FCheckResult& Hit)
{
    guard(APawn::stepUp);
    constexpr FLOAT MinStepLength = 12, MaxWallZ = 0.2f;
    constexpr INT MaxSteps = 64; // limits the recursion: a very long movement can meet many walls
    static INT NumSteps = 0;
    const TScopedValue<INT> Steps(NumSteps, NumSteps + 1);
    if (Mount(-GravDir, Hit))
        return;
    const BYTE OldPhysics = Physics;
    // The flag bFarMoved normally tells that an event has placed the pawn elsewhere. This function must end
    // then. But pushing a crate sets the flag, too. If the pawn has already pushed a crate in this frame, the
    // flag is set from the start. So CanContinue tests whether the flag has changed since then.
    const UBOOL WasFarMoved = bFarMoved;
    const auto CanContinue = [&] { return !bDeleteMe && bFarMoved == WasFarMoved && Physics == OldPhysics; };
    const auto Move = [&](const FVector& Movement) { XLevel->MoveActor(this, Movement, Rotation, Hit); };
    Move(GravDir * -MaxStepHeight);
    if (!CanContinue())
        return;
    Move(Delta);
    if (!CanContinue())
        return;
    if (Hit.Time < 1)
    {
        if (const ADecoration* Pushed = FindPushed(this, DesiredDir, Hit))
        {
            const FLOAT OwnMass = Max(Mass, 1.f);
            // The player has run into a crate, and pushes it. He should go on more slowly, with the velocity
            // that is set below. But at the end of the frame, a pawn's velocity is normally computed from its
            // change of location. The crate has blocked the player in this frame, so this would stop him. The
            // flag bFarMoved prevents this computation.
            bFarMoved = 1;
            Velocity *= OwnMass / (Max(Pushed->Mass, 1.f) + OwnMass);
            processHitWall(Hit.Normal, Hit.Actor);
            if (bDeleteMe || Physics != OldPhysics)
                return;
        }
        else
        {
            const auto RaiseHit = [&] { processHitWall(Hit.Normal, Hit.Actor); };
            if (std::abs(Hit.Normal.Z) < MaxWallZ && NumSteps < MaxSteps &&
                Delta.SizeSquared() * Hit.Time > Square(MinStepLength))
                stepUp(GravDir, DesiredDir, Delta * (1 - Hit.Time), Hit); // steps over the next obstacle
            else if (RaiseHit(); CanContinue())
                SlideAlongWalls(Delta, Hit, Move, CanContinue, RaiseHit);
            if (!CanContinue())
                return;
        }
    }

    const FVector StepDown = GravDir * MaxStepHeight;
    Move(StepDown);
    if (bDeleteMe || Hit.Time == 1 || Hit.Normal.Z >= 0.5f)
        return;
    const FVector Slide = SlideAlong(StepDown, Hit);
    if ((Slide | StepDown) >= 0)
        Move(Slide);
    unguard;
}

// ---- Climbing ledges ---------------------------------------------------------------------------------------

// Returns whether the pawn faces a wall that it can climb.
static UBOOL IsMountable(const APawn* Pawn, const FCheckResult& Hit)
{
    if (!(Pawn->MountHeight > 0) || Hit.Normal.Z <= -0.1f || (Pawn->Rotation.Vector() | Hit.Normal) >= 0)
        return 0;
    const FVector Extent = const_cast<APawn*>(Pawn)->GetCylinderExtent();
    const FBspSurf* Surf = Hit.BspSurf(Extent.MaxVal());
    return Surf && (Surf->PolyFlags & PF_Mountable);
}

UBOOL APawn::Mount(const FVector& Up, FCheckResult& Hit)
{
    guard(APawn::Mount);
    if (Hit.Normal.Z >= MIN_FLOOR_Z || !IsMountable(this, Hit))
        return 0;
    const FVector Extent = GetCylinderExtent();
    const FVector Inward = FVector(-Hit.Normal.X, -Hit.Normal.Y, 0).SafeNormal();
    const FLOAT Depth = 2 * CollisionRadius;
    FVector Top = Location + Up * MountHeight;
    FCheckResult Edge, Unused;
    if (XLevel->SingleLineCheck(Edge, this, Location + Inward * Depth,
                                Top + Inward * (Depth + MountHeight * Hit.Normal.Z), TRACE_Solid, Extent))
        return 0;
    if (Edge.Location.Z - Location.Z < (Physics == PHYS_Falling ? 0 : MaxStepHeight))
        return 0;
    const FVector Dest = Edge.Location + FVector(0, 0, 2);
    Top.Z = Dest.Z;
    if (!XLevel->SingleLineCheck(Unused, this, Top, Location, TRACE_Solid, Extent) ||
        !XLevel->SingleLineCheck(Unused, this, Dest, Top, TRACE_Solid, Extent))
        return 0;
    SetBase(Hit.Actor, 1);
    if (!bDeleteMe)
        eventMount(Dest - Location);
    return 1;
    unguard;
}

// ---- Landing prediction ------------------------------------------------------------------------------------

void PredictLanding(FCheckResult& Hit, APawn* Pawn, FVector Start, FVector Velocity, const FVector& Extent,
                    FLOAT MaxTime)
{
    constexpr INT MaxSteps = 10;
    constexpr FLOAT StepTime = 0.2f;
    const FVector Gravity = Pawn->Region.Zone->ZoneGravity;
    FVector Normal(0, 0, 0);
    for (INT i = 0; i < MaxSteps && MaxTime > 0; i++)
    {
        const FLOAT Time = Min(MaxTime, StepTime);
        const FVector Pull = Gravity - Normal * (Gravity | Normal);
        const FVector Move = Velocity * Time + Pull * (0.5f * Square(Time));
        const UBOOL IsFree =
            Pawn->XLevel->SingleLineCheck(Hit, Pawn, Start + Move, Start, TRACE_Ground, Extent);
        const FLOAT Used = IsFree ? 1 : Hit.Time;
        Start += Move * Used;
        Velocity += Pull * (Time * Used);
        // Subtracts the time that this move has taken, but at least a tenth of a full time step. So time also
        // passes for a pawn that is stuck in a corner and can't move.
        MaxTime -= Max(Time * Used, StepTime * 0.1f);
        if (IsFree)
            continue;
        if (Hit.Normal.Z > MIN_FLOOR_Z || IsMountable(Pawn, Hit))
        {
            Hit.Location = Start;
            return;
        }
        Normal = Hit.Normal;
        Velocity -= Normal * (Velocity | Normal);
    }
    Hit.Time = 1;
    Hit.Location = Start;
}

// Latent native functions, called by script, that move and turn pawns. They steer in each frame; the physics
// code moves the pawn.

#include "Engine.h"
#include "Script/KvNativeFunction.h"

// Each script call here stores a target, speed and time limit, puts a poll number in the state
// frame's LatentAction and takes a first step at once. The matching poll function repeats that
// step until the turn or move is over, then sets LatentAction to 0. Turns go through rotateToward,
// which sets DesiredRotation, and moves go through moveToward and StepToward, which set
// Acceleration and lower DesiredSpeed near the goal. MoveTarget, Destination, Focus and MoveTimer
// carry the state from one poll to the next, so script events that change them take effect in the
// middle of a move.
constexpr FLOAT STEADY_SPEED = 100; // above this speed, a pawn's sideways drift is corrected

// Returns whether a pawn accelerates along its view direction: flying and swimming pawns that can't strafe
// do.
static UBOOL MovesAlongView(const APawn* Pawn)
{
    return !Pawn->bCanStrafe && (Pawn->Physics == PHYS_Flying || Pawn->Physics == PHYS_Swimming);
}

// ---- Turning -----------------------------------------------------------------------------------------------

UBOOL APawn::rotateToward(const FVector& FocalPoint)
{
    guard(APawn::rotateToward);
    constexpr INT Circle = 65535, Near = 100;
    // The desired rotation stays as it is here, and the turn counts as finished, so turns of such
    // pawns end in their first poll.
    if (Physics == PHYS_Spider)
        return 1;
    DesiredRotation = (FocalPoint - Location).Rotation();
    DesiredRotation.Yaw &= Circle;
    if (Physics == PHYS_Walking && !(MoveTarget && MoveTarget->IsA(APawn::StaticClass())))
        DesiredRotation.Pitch = 0;
    // Only the yaw decides whether the turn is finished. Both yaws lie in 0 to 65535, so close
    // angles can differ by almost a full circle: 65500 and 20 differ by 65480, which is more than
    // 65435 and counts as near.
    const INT Difference = std::abs(DesiredRotation.Yaw - (Rotation.Yaw & Circle));
    return Difference < Near || Difference > Circle - Near;
    unguard;
}

// Does one step of a turn and returns whether it is finished. A pawn that accelerates along its
// view keeps its thrust in the direction it faces while it turns.
static UBOOL ContinueTurn(APawn* Pawn, const FVector& Focus)
{
    Pawn->Focus = Focus;
    if (MovesAlongView(Pawn))
        Pawn->Acceleration = Pawn->Rotation.Vector() * Pawn->AccelRate;
    return Pawn->rotateToward(Focus);
}

KV_FUNCTION(void, APawn, TurnTo, (FVector NewFocus))
{
    // Without a target, rotateToward keeps a walking pawn level.
    MoveTarget = nullptr;
    GetStateFrame()->LatentAction = NATIVE_PollTurnTo;
    if (Physics == PHYS_Walking)
        NewFocus.Z = Location.Z;
    ContinueTurn(this, NewFocus);
}

void APawn::execPollTurnTo(FFrame&, void*)
{
    if (ContinueTurn(this, Focus))
        GetStateFrame()->LatentAction = 0;
}

KV_FUNCTION(void, APawn, TurnToward, (AActor * NewTarget))
{
    if (!NewTarget)
        return;
    FaceTarget = NewTarget;
    GetStateFrame()->LatentAction = NATIVE_PollTurnToward;
    ContinueTurn(this, FaceTarget->Location);
}

void APawn::execPollTurnToward(FFrame&, void*)
{
    // FaceTarget may have become null since the last poll, which ends the turn.
    if (!FaceTarget || ContinueTurn(this, FaceTarget->Location))
        GetStateFrame()->LatentAction = 0;
}

// ---- Steering towards a destination ------------------------------------------------------------------------

void APawn::setMoveTimer(FLOAT MoveSize)
{
    // The limit is 1 second plus 1.3 times the ideal travel time. For 600 units at a speed of 300
    // and a DesiredSpeed of 1, that is 1 + 1.3 * 2 = 3.6. DesiredSpeed must be set before, as it
    // scales the speed; a speed of 0 gets 0.5 instead of a division by zero.
    FLOAT Speed = 200;
    if (Physics == PHYS_Walking || Physics == PHYS_Falling || Physics == PHYS_Spider)
        Speed = GroundSpeed;
    else if (Physics == PHYS_Swimming)
        Speed = WaterSpeed;
    else if (Physics == PHYS_Flying)
        Speed = AirSpeed;
    Speed *= DesiredSpeed;
    MoveTimer = Speed ? 1 + 1.3f * MoveSize / Speed : 0.5f;
}

// Steers a falling pawn towards Dest. Does so only in zones with low gravity, where falls take long: gravity
// must be at least a tenth weaker than the default of the zone's class. Returns 1 if the pawn has fallen too
// far below Dest, which ends its move.
static UBOOL SteerFall(APawn* Pawn, const FVector& Dest)
{
    const AZoneInfo* Zone = Pawn->Region.Zone;
    const auto* Default = static_cast<const AZoneInfo*>(Zone->GetClass()->GetDefaultActor());
    // Gravity is negative, so weaker means greater. With a default of -1000, zones at -900 or
    // below leave the fall alone, while one at -400 allows steering.
    if (Zone->ZoneGravity.Z <= 0.9f * Default->ZoneGravity.Z)
        return 0;
    FVector Direction = Dest - Pawn->Location;
    const FLOAT Height = Direction.Z;
    Direction.Z = 0;
    Pawn->Acceleration = Direction.SafeNormal() * Pawn->AccelRate;
    return Pawn->Velocity.Z < 0 && Height > 100;
}

// Picks up an item that is the pawn's target, even if the pawn narrowly misses it.
static void PickUpTarget(APawn* Pawn)
{
    AActor* Item = Pawn->MoveTarget;
    if (!Item || !Item->IsA(AInventory::StaticClass()))
        return;
    const FVector Delta = Item->Location - Pawn->Location;
    if (std::abs(Delta.Z) < Pawn->CollisionHeight && Delta.Size2D() < Pawn->CollisionRadius)
        Item->eventTouch(Pawn);
}

// A pawn arrives when it is stuck within 4 units, or when its last step went past the destination.
// For a step from 0 to 12 with the destination at 10, the step points to the destination from its
// start, but away from it at its end. The remaining distance must also be less than three times
// the step, so passing far to the side doesn't count.
static UBOOL HasArrived(const APawn* Pawn, const FVector& Dest, const FVector& Direction, UBOOL IsStuck)
{
    if (std::abs(Direction.Z) >= Max(Pawn->CollisionHeight, 48.f))
        return 0;
    if (IsStuck && Direction.SizeSquared2D() < 4 * 4)
        return 1;
    const FVector Step = Pawn->Location - Pawn->PrevLocation;
    return (Step | (Dest - Pawn->PrevLocation)) > 0 && (Step | Direction) < 0 &&
           9 * Step.SizeSquared2D() > Direction.SizeSquared2D();
}

// Sets the acceleration for one frame and returns 1 if the move is over, whether the pawn has
// arrived or given up.
static UBOOL StepToward(APawn* Pawn, const FVector& Dest)
{
    if (Pawn->Physics == PHYS_Falling)
        return SteerFall(Pawn, Dest);
    PickUpTarget(Pawn);
    // The touch event runs script, which may have destroyed the pawn.
    if (Pawn->bDeleteMe)
        return 1;

    const UBOOL IsAlongView = MovesAlongView(Pawn);
    FVector Direction = Dest - Pawn->Location;
    // This also makes the height test in HasArrived pass, so a walking pawn can arrive above or
    // below its destination.
    if (Pawn->Physics == PHYS_Walking)
        Direction.Z = 0;
    const FLOAT Distance = Direction.Size(), Speed = Pawn->Velocity.Size();
    const UBOOL IsStuck = Speed != 0 && Pawn->Location == Pawn->PrevLocation;
    if (HasArrived(Pawn, Dest, Direction, IsStuck))
    {
        if (!IsAlongView)
            Pawn->Acceleration = FVector(0, 0, 0);
        return 1;
    }

    // A pawn that moves along its view gets to the destination only because rotateToward turns it
    // to Focus.
    Direction = IsAlongView ? Pawn->Rotation.Vector() : Direction.SafeNormal();
    Pawn->Acceleration = Direction * Pawn->AccelRate;
    // A blocked pawn gives up soon instead of using up its whole time limit.
    if (IsStuck)
        Pawn->MoveTimer = Min(Pawn->MoveTimer, 0.25f);
    if (Pawn->MoveTimer < 0)
        return 1;
    // A chase ends within reach and never gets to the braking below. With a MeleeRange of 50 and
    // radii of 20 and 30, that is under 90 units.
    if (Pawn->MoveTarget && Pawn->MoveTarget->IsA(APawn::StaticClass()))
        return Distance < 0.8f * Pawn->MeleeRange + Pawn->CollisionRadius + Pawn->MoveTarget->CollisionRadius;

    if (!IsAlongView && Speed > STEADY_SPEED)
    {
        const FVector Course = Pawn->Velocity / Speed;
        // Pushes the velocity towards the wanted direction, more strongly the further they differ.
        // On course it adds nothing; at a right angle and a speed of 300, the factor is 1 * 300 *
        // 0.2 = 60.
        Pawn->Acceleration -= (Course - Direction) * ((1 - (Course | Direction)) * Speed * 0.2f);
    }
    // Braking starts when about 1.4 frames of movement are left: 28 units at a speed of 400 and
    // frames of 0.05 seconds.
    if (Distance > 1.4f * Speed * Pawn->AvgPhysicsTime)
        return 0;
    // The flag limits the halving to once per move; SetSpeed clears it.
    if (!Pawn->bReducedSpeed)
    {
        Pawn->bReducedSpeed = 1;
        Pawn->DesiredSpeed *= 0.5f;
    }
    if (Speed > 0)
        Pawn->DesiredSpeed = Min(Pawn->DesiredSpeed, 200 / Speed);
    // A pawn that moves along its view is done this close to the goal. Others go on until
    // HasArrived agrees.
    return IsAlongView;
}

UBOOL APawn::moveToward(const FVector& Dest)
{
    guard(APawn::moveToward);
    if (!StepToward(this, Dest))
        return 0;
    // Stops the turn at the current yaw. The callers run rotateToward first, because it would
    // overwrite this.
    if (Physics == PHYS_Walking)
        DesiredRotation.Yaw = Rotation.Yaw;
    return 1;
    unguard;
}

// ---- Moving and strafing -----------------------------------------------------------------------------------

static void StartMove(APawn* Pawn, INT Poll, const FVector& Destination, const FVector& Focus)
{
    Pawn->GetStateFrame()->LatentAction = Poll;
    Pawn->Destination = Destination;
    Pawn->Focus = Focus;
    Pawn->rotateToward(Focus);
    // The result is ignored, so even a pawn that is already there ends its move in a poll.
    Pawn->moveToward(Destination);
}

// Call this before setMoveTimer, which reads DesiredSpeed.
static void SetSpeed(APawn* Pawn, FLOAT Speed)
{
    Pawn->bReducedSpeed = 0;
    Pawn->DesiredSpeed = Clamp(Speed, 0.f, Pawn->MaxDesiredSpeed);
}

static FLOAT GetStrafeSpeed(const APawn* Pawn)
{
    return Pawn->MaxDesiredSpeed * (Pawn->bIsPlayer ? 1 : 0.8f);
}

// Lets script change the destination of a walking pawn, to make a detour.
static void AskForDetour(APawn* Pawn)
{
    if (Pawn->bAlterDestination && Pawn->Physics == PHYS_Walking)
        Pawn->eventAlterDestination();
}

// Serves MoveTo and StrafeTo, which differ only in their speed and in the Focus they stored.
static void PollPlainMove(APawn* Pawn)
{
    Pawn->rotateToward(Pawn->Focus);
    if (Pawn->moveToward(Pawn->Destination))
        Pawn->GetStateFrame()->LatentAction = 0;
}

KV_FUNCTION(void, APawn, MoveTo, (FVector NewDestination, std::optional<FLOAT> Speed))
{
    MoveTarget = nullptr;
    SetSpeed(this, Speed.value_or(1));
    setMoveTimer((NewDestination - Location).Size());
    StartMove(this, NATIVE_PollMoveTo, NewDestination, NewDestination);
}

void APawn::execPollMoveTo(FFrame&, void*)
{
    PollPlainMove(this);
}

KV_FUNCTION(void, APawn, MoveToward, (AActor * NewTarget, std::optional<FLOAT> Speed))
{
    if (!NewTarget)
        return;
    SetSpeed(this, Speed.value_or(1));
    if (NewTarget->IsA(APawn::StaticClass()))
        MoveTimer = 1.2f;
    else
        setMoveTimer((NewTarget->Location - Location).Size());
    // Must precede StartMove, since rotateToward and StepToward treat a pawn or an item as target
    // differently.
    MoveTarget = NewTarget;
    StartMove(this, NATIVE_PollMoveToward, NewTarget->Location, NewTarget->Location);
}

void APawn::execPollMoveToward(FFrame&, void*)
{
    if (!MoveTarget)
    {
        GetStateFrame()->LatentAction = 0;
        return;
    }
    const UBOOL FollowsPawn = MoveTarget->IsA(APawn::StaticClass());
    Destination = MoveTarget->Location;
    // A flying pawn aims above the centre of its prey, at 0.7 of the prey's collision height.
    if (Physics == PHYS_Flying && FollowsPawn)
        Destination.Z += 0.7f * MoveTarget->CollisionHeight;
    else if (Physics == PHYS_Spider)
        Destination -= Floor * MoveTarget->CollisionRadius;
    Focus = Destination;
    rotateToward(Focus);
    const FLOAT OldSpeed = DesiredSpeed;
    AskForDetour(this);
    if (moveToward(Destination))
        GetStateFrame()->LatentAction = 0;
    // The detour or touch event may have cleared the target.
    if (!MoveTarget)
        return;
    if (bAlterDestination && Physics == PHYS_Walking)
        Destination = MoveTarget->Location;
    if (FollowsPawn)
    {
        // Undoes any change of DesiredSpeed during this poll, so that a chase keeps its pace.
        DesiredSpeed = OldSpeed;
        // A pawn that can't swim doesn't follow into liquid: the negative timer makes StepToward
        // end the move in the next poll, unless the pawn is falling.
        if (!bCanSwim && MoveTarget->Region.Zone->bLiquidZone)
            MoveTimer = -1;
    }
}

KV_FUNCTION(void, APawn, StrafeTo, (FVector NewDestination, FVector NewFocus))
{
    MoveTarget = nullptr;
    SetSpeed(this, GetStrafeSpeed(this));
    setMoveTimer((NewDestination - Location).Size());
    StartMove(this, NATIVE_PollStrafeTo, NewDestination, NewFocus);
}

void APawn::execPollStrafeTo(FFrame&, void*)
{
    PollPlainMove(this);
}

KV_FUNCTION(void, APawn, StrafeFacing, (FVector NewDestination, AActor* NewTarget))
{
    if (!NewTarget)
        return;
    SetSpeed(this, GetStrafeSpeed(this));
    setMoveTimer((NewDestination - Location).Size());
    FaceTarget = NewTarget;
    StartMove(this, NATIVE_PollStrafeFacing, NewDestination, NewTarget->Location);
}

void APawn::execPollStrafeFacing(FFrame&, void*)
{
    if (!FaceTarget)
    {
        GetStateFrame()->LatentAction = 0;
        return;
    }
    Focus = FaceTarget->Location;
    const FVector OldDestination = Destination;
    rotateToward(Focus);
    AskForDetour(this);
    if (moveToward(Destination))
        GetStateFrame()->LatentAction = 0;
    // A detour holds for one step only. Without this, the next poll would take the altered point
    // for the real destination.
    Destination = OldDestination;
}

// ---- Waiting for a landing ---------------------------------------------------------------------------------

KV_FUNCTION(void, APawn, WaitForLanding, ())
{
    SleepTime = 2.5f;
    if (Physics == PHYS_Falling)
        GetStateFrame()->LatentAction = NATIVE_PollWaitForLanding;
}

void APawn::execPollWaitForLanding(FFrame&, void* Result)
{
    if (Physics != PHYS_Falling)
    {
        GetStateFrame()->LatentAction = 0;
        return;
    }
    // Result points to the time that has passed since the last poll. After 2.5 seconds the timer
    // stays negative, so the event comes in each further poll of the fall until script changes the
    // state or the timer.
    SleepTime -= *static_cast<FLOAT*>(Result);
    if (SleepTime < 0)
        eventLongFall();
}

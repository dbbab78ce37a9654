// Selects the physics code that moves an actor, and handles the actor's rotation and base.

#include "KvPhysics.h"
#include "Script/KvNativeFunction.h"
#include "World/KvBrushTracker.h"

// ---- Physics mode and base ---------------------------------------------------------------------------------

static UBOOL StandsOnSomething(BYTE Physics)
{
    switch (Physics)
    {
    case PHYS_None:
    case PHYS_Walking:
    case PHYS_Rotating:
    case PHYS_Rolling:
    case PHYS_Spider: return 1;
    default: return 0;
    }
}

void AActor::setPhysics(BYTE NewPhysics, AActor* NewFloor)
{
    guard(AActor::setPhysics);
    if (Physics == NewPhysics)
        return;
    Physics = EPhysics(NewPhysics);
    if (!StandsOnSomething(NewPhysics))
    {
        if (Base)
            SetBase(nullptr, 1);
    }
    else if (!NewFloor)
        FindBase();
    else if (NewFloor != Base)
        SetBase(NewFloor, 1);
    if (Physics == PHYS_None || Physics == PHYS_Rotating)
        Velocity = Acceleration = FVector(0, 0, 0);
    unguard;
}

void AActor::FindBase()
{
    guard(AActor::findBase);
    FCheckResult Hit;
    XLevel->SingleLineCheck(Hit, this, Location - FVector(0, 0, 8), Location, TRACE_Ground,
                            GetCylinderExtent());
    if (Hit.Actor != Base)
        SetBase(Hit.Actor, 1);
    unguard;
}

// ---- Per-frame update and smooth movement ------------------------------------------------------------------

// Delivers one PostTouch event, which actors can request during a touch.
static void DeliverPendingTouch(AActor* Actor)
{
    if (!Actor->PendingTouch || Actor->bDeleteMe)
        return;
    Actor->PendingTouch->eventPostTouch(Actor);
    if (AActor* Done = Actor->PendingTouch)
    {
        Actor->PendingTouch = Done->PendingTouch;
        Done->PendingTouch = nullptr;
    }
}

// Moves an actor by those kinds of physics that aren't only for pawns.
static void RunPhysics(AActor* Actor, FLOAT DeltaSeconds)
{
    switch (Actor->Physics)
    {
    case PHYS_Falling: Actor->physFalling(DeltaSeconds, 0); break;
    case PHYS_Projectile: Actor->physProjectile(DeltaSeconds, 0); break;
    case PHYS_Rolling: Actor->physRolling(DeltaSeconds, 0); break;
    case PHYS_Trailer: Actor->physTrailer(DeltaSeconds); break;
    case PHYS_MovingBrush:
        Actor->PrevLocation = Actor->Location;
        Actor->physMovingBrush(DeltaSeconds);
        Actor->Velocity = (Actor->Location - Actor->PrevLocation) / DeltaSeconds;
        if (Actor->XLevel->BrushTracker && Actor->IsMovingBrush())
            Actor->XLevel->BrushTracker->Update(Actor); // walls are where sight and sound end
        break;
    default: break;
    }
}

void AActor::performPhysics(FLOAT DeltaSeconds)
{
    guard(AActor::performPhysics);
    if (!(DeltaSeconds > 0))
        return;
    RunPhysics(this, DeltaSeconds);
    if (bDeleteMe)
        return;
    if (!RotationRate.IsZero())
        physicsRotation(DeltaSeconds);
    DeliverPendingTouch(this);
    unguard;
}

void APawn::performPhysics(FLOAT DeltaSeconds)
{
    guard(APawn::performPhysics);
    if (!(DeltaSeconds > 0))
        return;
    const FVector OldVelocity = Velocity;
    switch (Physics)
    {
    case PHYS_Walking: physWalking(DeltaSeconds, 0); break;
    case PHYS_Swimming: physSwimming(DeltaSeconds, 0); break;
    case PHYS_Flying: physFlying(DeltaSeconds, 0); break;
    case PHYS_Spider: physSpider(DeltaSeconds, 0); break;
    default: RunPhysics(this, DeltaSeconds); break;
    }
    if (bDeleteMe)
        return;
    StepSmooth();

    const UBOOL WantsToTurn = IsA(APlayerPawn::StaticClass()) ||
                              (bRotateToDesired ? Rotation != DesiredRotation : bFixedRotationDir);
    if (WantsToTurn && Physics != PHYS_Spider && Physics != PHYS_Reserved8)
        physicsRotation(DeltaSeconds, OldVelocity);
    MoveTimer -= DeltaSeconds;
    AvgPhysicsTime = 0.8f * AvgPhysicsTime + 0.2f * DeltaSeconds;
    DeliverPendingTouch(this);
    unguard;
}

// Smooths the movement of a pawn's mesh on stairs. The pawn itself moves up or down at once, and its mesh
// follows while the pawn walks the next few units.
void APawn::StepSmooth()
{
    if (Physics != PHYS_Walking || !(StepSmoothHeight > 0 && StepSmoothDistance > 0))
    {
        MeshStepOffset = 0;
        return;
    }
    const FLOAT Distance = HorizontalDistance(Location, PrevLocation);
    const FLOAT Amount = Min(Distance * StepSmoothHeight / StepSmoothDistance, StepSmoothHeight);
    if (MeshStepOffset < 0)
        MeshStepOffset = Min(MeshStepOffset + Amount, 0.f);
    else if (MeshStepOffset > 0)
        MeshStepOffset = Max(MeshStepOffset - Amount, 0.f);

    const FLOAT Climbed = Location.Z - PrevLocation.Z;
    if (const FLOAT Height = std::abs(Climbed);
        Height > StepSmoothHeight - 1 && Height < StepSmoothHeight + 1)
        MeshStepOffset = Climbed < 0 ? StepSmoothHeight - Amount : Amount - StepSmoothHeight;
}

INT AActor::moveSmooth(FVector Delta)
{
    guard(AActor::moveSmooth);
    FCheckResult Hit;
    const auto Move = [&](const FVector& Movement)
    { return XLevel->MoveActor(this, Movement, Rotation, Hit); };
    const INT HasMoved = Move(Delta);
    if (Hit.Time == 1 || (SlideAlong(Delta, Hit) | Delta) < 0)
        return HasMoved;

    const FVector Place = Location;
    eventHitWall(Hit.Normal, Hit.Actor);
    // compares the location, as bFarMoved can be left over from an earlier move
    if (!bDeleteMe && Location == Place)
        SlideAlongWalls(Delta, Hit, Move, [this] { return !bDeleteMe; });
    return HasMoved;
    unguard;
}

// ---- Turning -----------------------------------------------------------------------------------------------

constexpr INT FullTurn = 65536;

// Turns an angle towards the desired one, by at most DeltaRate.
INT AActor::fixedTurn(INT Current, INT Desired, INT DeltaRate)
{
    constexpr INT AngleMask = FullTurn - 1;
    if (DeltaRate == 0)
        return Current & AngleMask;
    Current &= AngleMask;
    Desired &= AngleMask;
    if (bFixedRotationDir)
    {
        if (!bRotateToDesired)
            return (Current + DeltaRate) & AngleMask;
        if (DeltaRate > 0)
            return (Current + Min(DeltaRate, (Desired - Current) & AngleMask)) & AngleMask;
        return (Current - Min(-DeltaRate, (Current - Desired) & AngleMask)) & AngleMask;
    }
    if (!bRotateToDesired)
        return Current;

    // Turns in the direction in which the desired angle is closer. If it is exactly half a turn away, both
    // directions are equally long. The angle then increases if Current is larger than Desired, and decreases
    // otherwise.
    const INT Up = (Desired - Current) & AngleMask, Rate = std::abs(DeltaRate);
    const UBOOL GoesUp = Up < FullTurn / 2 || (Up == FullTurn / 2 && Current > Desired);
    return (GoesUp ? Current + Min(Up, Rate) : Current - Min(FullTurn - Up, Rate)) & AngleMask;
}

void AActor::physicsRotation(FLOAT DeltaTime)
{
    guard(AActor::physicsRotation);
    if (!(bRotateToDesired || bFixedRotationDir) || (bRotateToDesired && Rotation == DesiredRotation))
        return;
    const FRotator OldRotation = Rotation;
    FRotator NewRotation = Rotation;
    const auto Turn = [&](INT FRotator::*Angle)
    {
        const INT Delta = appRound(RotationRate.*Angle * DeltaTime);
        if (Delta && (!bRotateToDesired || DesiredRotation.*Angle != Rotation.*Angle))
            NewRotation.*Angle = fixedTurn(Rotation.*Angle, DesiredRotation.*Angle, Delta);
    };
    Turn(&FRotator::Yaw);
    Turn(&FRotator::Pitch);
    Turn(&FRotator::Roll);
    FCheckResult Hit;
    if (NewRotation != Rotation)
        XLevel->MoveActor(this, FVector(0, 0, 0), NewRotation, Hit);
    // The desired angles can be negative, but the actor's own angles aren't after a turn. So full turns don't count.
    const FRotator Left = Rotation - DesiredRotation;
    const UBOOL HasArrived =
        Rotation != OldRotation && ((Left.Pitch | Left.Yaw | Left.Roll) & (FullTurn - 1)) == 0;
    if (!bDeleteMe && bRotateToDesired && HasArrived && IsProbing(ENGINE_EndedRotation))
        eventEndedRotation();
    unguard;
}

// Returns the roll of a pawn that leans into turns
static INT GetRoll(APawn* Pawn, const FRotator& NewRotation, const FVector& OldVelocity, FLOAT DeltaTime)
{
    constexpr FLOAT WalkingLean = 4096, FlyingLean = 28000;
    constexpr FLOAT MinWalkingSpeed = 200, MinAcceleration = 100;
    const UBOOL IsWalking = Pawn->Physics == PHYS_Walking;
    const FVector Push = (Pawn->Velocity - OldVelocity) / DeltaTime;
    if ((IsWalking && Pawn->Velocity.SizeSquared() < Square(MinWalkingSpeed)) ||
        Push.SizeSquared() <= Square(MinAcceleration) || !(Pawn->AccelRate > 0))
    {
        const FLOAT Part = Min(8 * DeltaTime, 1.f);
        const INT Roll = Pawn->Rotation.Roll;
        return Roll < FullTurn / 2 ? appRound((1 - Part) * Roll) : appRound(Roll + (FullTurn - Roll) * Part);
    }

    const FCoords Facing = GMath.UnitCoords / FRotator(NewRotation.Pitch, NewRotation.Yaw, 0);
    const FLOAT Sideways = Push | Facing.YAxis;
    const FLOAT Lean = Sideways * (IsWalking ? WalkingLean : FlyingLean) / Pawn->AccelRate;
    const INT Target = Sideways > 0 ? Min(appRound(Lean), Pawn->RotationRate.Roll)
                                    : Max(appRound(Lean + FullTurn), FullTurn - Pawn->RotationRate.Roll);

    // Adds or subtracts a full turn if necessary, so that the roll changes the short way to Target.
    INT& Roll = Pawn->Rotation.Roll;
    Roll &= FullTurn - 1;
    if (Target > FullTurn / 2 && Roll < FullTurn / 2)
        Roll += FullTurn;
    else if (Target <= FullTurn / 2 && Roll > FullTurn / 2)
        Roll -= FullTurn;
    const FLOAT Part = Min(5 * DeltaTime, 1.f);
    return appRound((1 - Part) * Roll + Part * Target);
}

void APawn::physicsRotation(FLOAT DeltaTime, FVector OldVelocity)
{
    guard(APawn::physicsRotation);
    if (bFixedRotationDir && !bRotateToDesired)
    {
        AActor::physicsRotation(DeltaTime);
        return;
    }
    FRotator NewRotation = Rotation;
    if (DesiredRotation.Yaw != Rotation.Yaw)
        NewRotation.Yaw =
            fixedTurn(Rotation.Yaw, DesiredRotation.Yaw, appRound(RotationRate.Yaw * DeltaTime));
    if (DesiredRotation.Pitch != Rotation.Pitch)
        NewRotation.Pitch =
            fixedTurn(Rotation.Pitch, DesiredRotation.Pitch, appRound(RotationRate.Pitch * DeltaTime));
    NewRotation.Roll = RotationRate.Roll > 0 ? GetRoll(this, NewRotation, OldVelocity, DeltaTime) : 0;
    FCheckResult Hit;
    if (NewRotation != Rotation)
        XLevel->MoveActor(this, FVector(0, 0, 0), NewRotation, Hit);
    unguard;
}

// ---- Native functions --------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, AActor, MoveSmooth, (FVector Delta))
{
    bFarMoved = 0;
    return moveSmooth(Delta) != 0;
}

KV_FUNCTION(void, AActor, SetPhysics, (BYTE NewPhysics))
{
    setPhysics(NewPhysics);
}

// Moves the client's own pawn. The acceleration is sent to the server with one decimal, so the client rounds
// it, too, to get the same movement.
KV_FUNCTION(void, AActor, AutonomousPhysics, (FLOAT DeltaSeconds))
{
    for (INT i = 0; i < 3; i++)
        Acceleration.Component(i) = appRound(Acceleration.Component(i) * 10) * 0.1f;
    if (Physics != PHYS_None)
        performPhysics(DeltaSeconds);
}

// Physics of walking pawns: climbing steps, sliding along steep slopes, stopping at ledges, and walking over
// a ledge into a fall.

#include "KvPhysics.h"

constexpr FLOAT FloorGap = 2.1f; // distance between a walking pawn and the floor
constexpr FLOAT MinFloorGap = 1.9f, MaxFloorGap = 2.4f;
constexpr FLOAT SidestepSpeed = 0.8f; // maximum speed along a ledge, as a fraction of the normal speed

static FVector GetHorizontal(const FVector& V)
{
    return FVector(V.X, V.Y, 0);
}

// A pawn's walking movement in one frame, in several steps.
class FWalk
{
public:
    FWalk(APawn* InPawn, FLOAT InDeltaTime, INT InIterations);
    void Run();

private:
    // Both functions return whether the way from Start to End is free. If it isn't, Hit describes the
    // obstacle. IsClear tests a line. HasRoom tests a box that moves along this line; Size is half the size
    // of the box.
    UBOOL IsClear(const FVector& Start, const FVector& End, DWORD Flags = TRACE_Solid)
    {
        return Pawn->XLevel->SingleLineCheck(Hit, Pawn, End, Start, Flags);
    }
    UBOOL HasRoom(const FVector& Start, const FVector& End, const FVector& Size, DWORD Flags = TRACE_Solid)
    {
        return Pawn->XLevel->SingleLineCheck(Hit, Pawn, End, Start, Flags, Size);
    }
    void Move(const FVector& Delta) { Pawn->XLevel->MoveActor(Pawn, Delta, Pawn->Rotation, Hit); }
    UBOOL IsWalking() const { return !Pawn->bDeleteMe && Pawn->Physics == PHYS_Walking; }

    // Step simulates the walk for a short time, a fraction of the frame. The other functions are parts of it.
    // A function that can end the walk, for example because the pawn begins to fall, returns 1 if it has done
    // so.
    UBOOL Step();
    void AvoidLedge();
    UBOOL HasGroundAhead(const FVector& Ahead);
    void TurnAlongLedge(const FVector& Probe, const FVector& StepDown, UBOOL& IsCornered,
                        UBOOL& IsSideChecked);
    void CheckNewDirection(const FVector& Probe, const FVector& StepDown);
    void MoveOverSlope();
    UBOOL ClimbOver();
    UBOOL JumpOffLedge();
    UBOOL IsSettled();
    UBOOL SettleOnFloor();
    UBOOL HandleFloor();
    UBOOL StartFalling();
    void ProjectVelocityOntoFloor();

    APawn* Pawn;
    APlayerPawn* Player; // the pawn if it is a player, else null
    FLOAT DeltaTime, RemainingTime;
    INT Iterations;
    FVector AccelDir, FloorNormal;
    FVector Vel; // the pawn's horizontal velocity in this frame
    FVector GravDir, Down;
    FVector Extent, HalfExtent;
    UBOOL HasAskedToFall = 0; // whether the event MayFall has asked script if the pawn may fall
    UBOOL IsWalkingOff = 0;   // whether the pawn may walk off the ledge
    UBOOL IsStill = 0;        // whether the pawn's movement in the last time step was almost zero

    // Data of the current time step: its duration, the pawn's location at its start, the intended movement,
    // and the last collision
    FLOAT TimeTick;
    FVector Start, Delta, DeltaDir;
    FLOAT DeltaLen;
    FCheckResult Hit;
};

FWalk::FWalk(APawn* InPawn, FLOAT InDeltaTime, INT InIterations)
    : Pawn(InPawn)
    , Player(Cast<APlayerPawn>(InPawn))
    , DeltaTime(InDeltaTime)
    , RemainingTime(InDeltaTime)
    , Iterations(InIterations)
    , AccelDir(Pawn->Acceleration.SafeNormal())
    , FloorNormal(0, 0, 1)
{
    constexpr FLOAT MaxHalfExtent = 14;
    const AZoneInfo* Zone = Pawn->Region.Zone;
    Pawn->calcVelocity(AccelDir, DeltaTime, Pawn->GroundSpeed,
                       Pawn->bNoGroundFriction ? 0 : Zone->ZoneGroundFriction, 0, 0, 0);
    Vel = Pawn->Velocity + GetCurrent(Pawn) * (CURRENT_RATE * DeltaTime);

    GravDir = FVector(0, 0, Zone->ZoneGravity.Z > 0 ? 1.f : -1.f);
    Down = GravDir * (Pawn->MaxStepHeight + 2);
    Extent = Pawn->GetCylinderExtent();
    const FLOAT Half = Min(Pawn->CollisionRadius * 0.5f, MaxHalfExtent);
    HalfExtent = FVector(Half, Half, Pawn->CollisionHeight);
}

// ---- Ledge avoidance ---------------------------------------------------------------------------------------

UBOOL FWalk::HasGroundAhead(const FVector& Ahead)
{
    const FLOAT Foot = Pawn->CollisionHeight + 4;
    const FLOAT Reach = DeltaLen + Pawn->CollisionRadius;
    const FLOAT Depth = Max(Reach, Pawn->MaxStepHeight) + Foot;
    if (!IsClear(Ahead, Ahead + GravDir * Depth))
    {
        // The steeper the ground ahead is, the lower it may be without counting as a ledge.
        const FLOAT Distance = Depth * Hit.Time, Z = Hit.Normal.Z;
        const UBOOL IsDeep = Distance > Foot + Pawn->MaxStepHeight &&
                             Distance > Foot + Reach * appSqrt(Max(1 - Square(Z), 0.f)) / Z;
        if (Z <= MIN_FLOOR_Z || !IsDeep)
            return 1;
    }
    return !HasRoom(Ahead, Ahead + GravDir * (Pawn->MaxStepHeight + 4), HalfExtent);
}

// Changes Delta, the pawn's next movement, because there is no ground ahead. The new movement leads along the
// ledge, or back from it. IsCornered receives 1 if it differs much from the direction that the pawn wanted.
// IsSideChecked receives 1 if it is already certain that the pawn won't fall there.
void FWalk::TurnAlongLedge(const FVector& Probe, const FVector& StepDown, UBOOL& IsCornered,
                           UBOOL& IsSideChecked)
{
    const FVector& Location = Pawn->Location;
    const FLOAT FullStep = Pawn->GroundSpeed * Pawn->DesiredSpeed * TimeTick;
    const FLOAT SideStep = Pawn->GroundSpeed * Min(Pawn->DesiredSpeed, SidestepSpeed) * TimeTick;
    const FVector Foot = GravDir * (Pawn->CollisionHeight + 6);
    IsSideChecked = 0;
    if (IsClear(Location + AccelDir * DeltaLen + Probe + Foot,
                Location + Foot - AccelDir * (2 * Pawn->CollisionRadius)))
    {
        FVector Side = FVector(DeltaDir.Y, -DeltaDir.X, 0) * SideStep;
        IsCornered = 1;
        const UBOOL HasGround = !HasRoom(Location, Location + Side, Extent) ||
                                !HasRoom(Location + Side, Location + Side + StepDown, Extent);
        IsSideChecked = HasGround;
        Delta = HasGround ? Side : -Side;
        return;
    }
    const FVector Face = Hit.Normal;
    if (Pawn->bRetreatFromLedges)
    {
        Delta = GetHorizontal(Face) * -FullStep;
        IsCornered = 0;
        Pawn->MoveTimer = Pawn->bStopAtLedges ? -1 : Pawn->MoveTimer - 0.25f;
        return;
    }
    FVector Along = FVector(Face.Y, -Face.X, 0).SafeNormal();
    if ((AccelDir | Along) < 0)
        Along = -Along;
    const FLOAT Agreement = AccelDir | Along;
    IsCornered = Agreement < 0.5f || (Agreement < 0.7f && Pawn->bCanJump);
    Delta = Along * (Agreement >= 0.7f ? FullStep : SideStep);
}

// Checks whether there is ground in the pawn's new direction, which TurnAlongLedge has chosen because there
// is none ahead. If there is no ground either, stops the pawn. If the pawn's centre is already beyond the
// edge, moves the pawn back.
void FWalk::CheckNewDirection(const FVector& Probe, const FVector& StepDown)
{
    const FVector& Location = Pawn->Location;
    const FVector Aside = Location + Delta + Probe;
    if (!HasRoom(Location, Aside, Extent))
    {
        if ((DeltaDir | Hit.Normal) < Pawn->MinHitWall)
            Pawn->MoveTimer = -1;
        return;
    }
    if (!HasRoom(Aside, Aside + StepDown, Extent))
        return;
    const UBOOL IsOverVoid = HasRoom(Location, Location + StepDown, HalfExtent);
    Pawn->Acceleration = FVector(0, 0, 0);
    Pawn->MoveTimer = -1;
    RemainingTime = 0;
    Delta = IsOverVoid ? DeltaDir * -(TimeTick * Pawn->GroundSpeed) : FVector(0, 0, 0);
}

void FWalk::AvoidLedge()
{
    if (Pawn->bCanFly || (Player && !Pawn->bIsWalking))
        return;
    const FVector Location = Pawn->Location;
    const FVector Probe = AccelDir * (Pawn->CollisionRadius * (Pawn->bRetreatFromLedges ? 1.f : 0.5f));
    const FVector Ahead = Location + Delta + Probe;
    if (!IsClear(Location, Ahead) || HasGroundAhead(Ahead))
        return;

    const FVector StepDown = GravDir * (Pawn->MaxStepHeight + 6);
    const FVector Straight = Delta;
    UBOOL IsCornered, IsSideChecked;
    TurnAlongLedge(Probe, StepDown, IsCornered, IsSideChecked);
    if (Player)
    {
        IsCornered = 0;
        const FVector Aside = Location + Delta + Probe;
        if (!IsSideChecked && HasRoom(Location, Aside, Extent) &&
            HasRoom(Aside, Aside + StepDown, HalfExtent))
            Pawn->Acceleration = Delta = FVector(0, 0, 0);
    }

    if (Pawn->bCanJump)
    {
        if (!IsCornered)
            return;
        if (!Pawn->IsProbing(ENGINE_MayFall))
        {
            Delta = Straight;
            return;
        }
        if (std::exchange(HasAskedToFall, 1))
            return;
        Pawn->eventMayFall();
        if (!IsWalking())
            return;
        if (Pawn->bCanJump)
        {
            Delta = Straight;
            IsWalkingOff = 1;
            return;
        }
    }
    else if (IsCornered)
    {
        // The missing ground ahead may be only a narrow gap. The pawn walks straight on if there is ground
        // both at the end of this move and one collision radius beyond it, or if a wall blocks the way to
        // there.
        const FVector Beyond = Location + DeltaDir * (DeltaLen + Pawn->CollisionRadius),
                      Next = Location + Straight;
        if (!HasRoom(Location, Beyond, Extent) ||
            (!HasRoom(Beyond, Beyond + StepDown, Extent) && !HasRoom(Next, Next + StepDown, Extent)))
        {
            Delta = Straight;
            return;
        }
        Pawn->MoveTimer = appFrand() < 2 * TimeTick ? -1 : Pawn->MoveTimer - 0.1f;
    }
    if (!IsSideChecked)
        CheckNewDirection(Probe, StepDown);
}

// ---- Slopes, obstacles and jumps ---------------------------------------------------------------------------

// Moves the pawn by Delta. Once the pawn has hit a slope that is too steep to walk on, its next moves are
// turned sideways, so that they lead along the slope and not against it. This ends when there is no such
// slope ahead any more.
void FWalk::MoveOverSlope()
{
    constexpr FLOAT MinLook = 30, WideLook = 100;
    if (Delta.IsNearlyZero()) // AvoidLedge has stopped the pawn at a ledge
    {
        Hit = FCheckResult();
        return;
    }
    if (!Pawn->bHitSteepSlope)
    {
        Move(Delta);
        Pawn->bHitSteepSlope = IsTooSteep(Hit);
        return;
    }
    const FLOAT Length = Delta.Size();
    const FVector Dir = Delta / Length;
    HasRoom(Pawn->Location, Pawn->Location + Dir * Max(Length + 4, MinLook), Extent);
    UBOOL IsSlopeAhead = IsTooSteep(Hit);
    if (IsSlopeAhead)
    {
        const FVector Normal = GetHorizontal(Hit.Normal).SafeNormal();
        Delta -= Normal * (Delta | Normal);
    }
    else if (Player)
    {
        const FVector Feet = Pawn->Location + FVector(0, 0, Pawn->MaxStepHeight + 4 - Pawn->CollisionHeight);
        for (const FVector& Direction : {Dir, FVector(Dir.X + Dir.Y, Dir.Y - Dir.X, Dir.Z),
                                         FVector(Dir.X - Dir.Y, Dir.X + Dir.Y, Dir.Z)})
            if (!IsSlopeAhead)
            {
                IsClear(Feet, Feet + Direction.SafeNormal() * WideLook);
                IsSlopeAhead = IsTooSteep(Hit);
            }
    }
    Pawn->bHitSteepSlope = IsSlopeAhead;
    Move(Delta);
}

// Lets the pawn step onto a low obstacle, or slide along a wall.
UBOOL FWalk::ClimbOver()
{
    if (Hit.Normal.Z > MIN_FLOOR_Z)
        FloorNormal = Hit.Normal;
    Pawn->stepUp(GravDir, Delta.SafeNormal(), Delta * (1 - Hit.Time), Hit);
    if (Pawn->bDeleteMe || Pawn->Physics == PHYS_Projectile)
        return 1;
    if (Pawn->Physics != PHYS_Falling)
        return 0;
    RemainingTime += GetUnusedTime(Delta, Start, Pawn->Location, TimeTick);
    Pawn->eventFalling();
    if (Pawn->bDeleteMe)
        return 1;
    if (Pawn->Physics == PHYS_Flying)
    {
        Pawn->Velocity = FVector(0, 0, Pawn->AirSpeed);
        Pawn->Acceleration = FVector(0, 0, Pawn->AccelRate);
        if (RemainingTime > MIN_TIME_LEFT)
            Pawn->physFlying(RemainingTime, Iterations);
    }
    else if (Pawn->Physics == PHYS_Falling && RemainingTime > MIN_TIME_LEFT)
        Pawn->physFalling(RemainingTime, Iterations);
    return 1;
}

// Lets a player with bAutoJump jump when he runs over a ledge, if he will land higher than without the jump.
UBOOL FWalk::JumpOffLedge()
{
    constexpr FLOAT MinGain = 10, MaxFlight = 2;
    if (!Player || !Player->bAutoJump)
        return 0;
    const FVector Location = Pawn->Location, Foot(0, 0, -Pawn->CollisionHeight);
    if (!IsClear(Location, Location + Down + Foot, TRACE_Ground))
        return 0;
    const FVector Behind = Location - AccelDir * (1.5f * Pawn->CollisionRadius),
                  Below = Foot - FVector(0, 0, 4);
    if (IsClear(Location + Below, Behind + Below, TRACE_Ground))
        return 0;
    const FLOAT Agreement = AccelDir | Hit.Normal, Time = Hit.Time;
    if (!(Agreement > 0.25f))
        return 0;

    const FVector Edge = Location * (1 - Time) + Behind * Time;
    const FVector Target = Edge + AccelDir * (1.5f * Pawn->CollisionRadius / Agreement);
    FCheckResult Fall, Jump;
    PredictLanding(Fall, Pawn, Target, Pawn->Velocity, Extent, MaxFlight);
    PredictLanding(Jump, Pawn, Edge, Pawn->Velocity + FVector(0, 0, Pawn->JumpZ), Extent, MaxFlight);
    if (!(Jump.Location.Z > Fall.Location.Z + MinGain))
        return 0;
    Move(Edge - Location);
    if (!Pawn->bDeleteMe)
        Player->eventDoJump(1.f);
    RemainingTime += Time * TimeTick;
    if (!Pawn->bDeleteMe)
        Pawn->physFalling(RemainingTime, Iterations);
    return 1;
}

// ---- Floor contact and falling -----------------------------------------------------------------------------

// Returns whether the pawn stands still on its base at the right height, so that nothing remains to be done.
UBOOL FWalk::IsSettled()
{
    constexpr FLOAT Depth = 20, MinHeight = 4.1f, MaxHeight = 4.6f;
    const FVector Feet = Pawn->Location - FVector(0, 0, Pawn->CollisionHeight);
    return !IsClear(Feet, Feet - FVector(0, 0, Depth)) && Hit.Actor == Pawn->Base &&
           Depth * Hit.Time >= MinHeight && Depth * Hit.Time <= MaxHeight;
}

// Finds the floor below the pawn, and moves the pawn to the right height above it. Returns 1 if the pawn no
// longer walks after that: it swims, or an event has destroyed it.
UBOOL FWalk::SettleOnFloor()
{
    const UBOOL HasFloor = !HasRoom(Pawn->Location, Pawn->Location + Down, Extent, TRACE_Ground);
    const FLOAT Distance = (Pawn->MaxStepHeight + 2) * Hit.Time;
    if (HasFloor && Hit.Normal.Z > MIN_FLOOR_Z)
        FloorNormal = Hit.Normal;
    if (!HasFloor || (Hit.Actor == Pawn->Base && Distance <= MaxFloorGap))
    {
        if (Distance >= MinFloorGap)
            return 0;
        const FVector Normal = Hit.Normal;
        Move(FVector(0, 0, FloorGap - Distance));
        Hit.Time = 0;
        Hit.Normal = Normal;
    }
    else
    {
        Move(Down);
        if (Hit.Actor != Pawn->Base && !Pawn->bDeleteMe)
            Pawn->SetBase(Hit.Actor, 1);
    }
    if (Pawn->bDeleteMe)
        return 1;
    if (Pawn->Physics != PHYS_Swimming)
        return 0;
    Pawn->startSwimming(Pawn->Velocity, TimeTick, RemainingTime, Iterations);
    return 1;
}

UBOOL FWalk::HandleFloor()
{
    if (IsWalkingOff)
        return StartFalling();
    if (Hit.Time == 1 || Hit.Normal.Z < MIN_FLOOR_Z)
    {
        if (Pawn->bCanJump && !HasAskedToFall)
        {
            HasAskedToFall = 1;
            if (Pawn->IsProbing(ENGINE_MayFall))
                Pawn->eventMayFall();
            if (!IsWalking())
                return 1;
        }
        if (Pawn->bCanJump && !Pawn->bIsWalking)
            return StartFalling();
        Pawn->Velocity = Pawn->Acceleration = FVector(0, 0, 0);
        Pawn->XLevel->FarMoveActor(Pawn, Pawn->PrevLocation);
        Pawn->MoveTimer = -1;
        return 1;
    }
    if (Hit.Normal.Z < 1 && Hit.Normal.Z * Pawn->Region.Zone->ZoneGroundFriction < MIN_GRIP)
    {
        const FVector Slip = GetSlipMovement(Pawn, Hit.Normal, DeltaTime);
        if (!Slip.IsZero())
            Move(Slip);
        if (!Pawn->bDeleteMe && Pawn->Physics == PHYS_Swimming)
            Pawn->startSwimming(Pawn->Velocity, TimeTick, RemainingTime, Iterations);
        return !IsWalking();
    }
    return 0;
}

UBOOL FWalk::StartFalling()
{
    if (Hit.Time < 1)
        Pawn->bHitSteepSlope = 1;
    RemainingTime =
        Delta.IsZero() ? 0 : RemainingTime + GetUnusedTime(Delta, Start, Pawn->Location, TimeTick);
    Pawn->Velocity.Z = 0;
    Pawn->eventFalling();
    if (IsWalking())
        Pawn->setPhysics(PHYS_Falling);
    if (Pawn->bDeleteMe)
        return 1;
    if (IsWalkingOff || Pawn->Physics != PHYS_Falling)
    {
        Move(Vel * RemainingTime);
        RemainingTime = 0;
        return 0;
    }
    if (!Pawn->bFarMoved && RemainingTime < DeltaTime)
        Pawn->Velocity = GetHorizontal(Pawn->Location - Pawn->PrevLocation) / (DeltaTime - RemainingTime);
    if (RemainingTime > MIN_TIME_LEFT)
        Pawn->physFalling(RemainingTime, Iterations);
    return 1;
}

// ---- Walking simulation ------------------------------------------------------------------------------------

UBOOL FWalk::Step()
{
    constexpr FLOAT MaxStepTime = 0.05f, MaxStepLength = 20;
    Iterations++;
    const UBOOL IsLong = Player || Vel.SizeSquared() * RemainingTime * RemainingTime > Square(MaxStepLength);
    TimeTick = TakeTimeStep(RemainingTime, IsLong ? MaxStepTime : RemainingTime);
    Start = Pawn->Location;
    Delta = Vel * TimeTick;
    DeltaLen = Delta.Size();
    IsStill = Delta.IsNearlyZero();
    if (IsStill)
    {
        RemainingTime = 0;
        Pawn->bHitSteepSlope = 0;
        if (IsSettled())
            return 0;
    }
    else
    {
        DeltaDir = Delta / DeltaLen;
        AvoidLedge();
        if (!IsWalking())
            return 1;
        MoveOverSlope();
        if (Pawn->bDeleteMe || (Hit.Time < 1 && ClimbOver()))
            return 1;
        if (Pawn->Physics == PHYS_Swimming)
        {
            Pawn->startSwimming(Pawn->Velocity, TimeTick, RemainingTime, Iterations);
            return 1;
        }
        if (!IsWalking() || JumpOffLedge())
            return 1;
    }
    return SettleOnFloor() || HandleFloor();
}

// Sets the pawn's velocity to its real movement along the ground. On slopes, the vertical movement is a part
// of it. But a movement that is steeper than any ground that pawns can walk on comes from something else,
// such as a step or a gate above the pawn. Then only its horizontal part counts. Otherwise, it would throw
// the pawn forward.
void FWalk::ProjectVelocityOntoFloor()
{
    constexpr FLOAT MaxFactor = 1 / MIN_FLOOR_Z;
    FVector& Velocity = Pawn->Velocity;
    Velocity = (Pawn->Location - Pawn->PrevLocation) / DeltaTime;
    const FLOAT Speed = Velocity.Size();
    if (!(Speed > 0) || !(FloorNormal.Z > 0))
        return;
    Velocity.Z -= (FloorNormal | Velocity) / FloorNormal.Z;
    if (const FLOAT NewSpeed = Velocity.Size(); Speed <= MaxFactor * NewSpeed)
        Velocity *= Speed / NewSpeed;
}

void FWalk::Run()
{
    Pawn->PrevLocation = Pawn->Location;
    Pawn->bFarMoved = 0;
    while (RemainingTime > 0 && Iterations < MAX_STEPS)
        if (Step())
            return;
    // Computes the velocity from the change of location. A pawn that starts to move keeps its velocity
    // instead, because it can be too slow at first to change its location measurably.
    const UBOOL IsStarting = IsStill && !Pawn->Acceleration.IsZero();
    if (!Pawn->bFarMoved && !IsStarting)
        ProjectVelocityOntoFloor();
}

void APawn::physWalking(FLOAT DeltaTime, INT Iterations)
{
    guard(APawn::physWalking);
    if (FallsOutOfWorld(this))
        return;
    Acceleration.Z = 0;
    FWalk(this, DeltaTime, Iterations).Run();
    unguard;
}

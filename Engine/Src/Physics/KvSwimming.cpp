// Physics of swimming and flying pawns.

#include "KvPhysics.h"

static UBOOL IsLiquid(const FPointRegion& Region)
{
    return Region.Zone && Region.Zone->bLiquidZone;
}

// ---- Water surface -----------------------------------------------------------------------------------------

// Moves End towards Start, to the point where the line crosses the water surface.
void APawn::findWaterLine(FVector Start, FVector& End)
{
    guard(APawn::findWaterLine);
    // The search ends when Start and End are less than one unit apart. Far outside of the world,
    // floating-point numbers are too coarse for that, so the number of steps is limited, too.
    constexpr INT MaxHalvings = 32;
    for (INT i = 0; i < MaxHalvings && (End - Start).SizeSquared() >= 1; i++)
    {
        const FVector Middle = (Start + End) * 0.5f;
        const UBOOL IsSameSide = IsLiquid(XLevel->Model->PointRegion(Level, Middle)) == IsLiquid(Region);
        (IsSameSide ? End : Start) = Middle;
    }
    unguard;
}

FLOAT APawn::Swim(FVector Delta, FCheckResult& Hit)
{
    guard(APawn::Swim);
    const FVector Start = Location;
    XLevel->MoveActor(this, Delta, Rotation, Hit);
    if (bDeleteMe || bFarMoved || IsLiquid(Region))
        return 0;
    FVector End = Location;
    findWaterLine(Start, End);
    if (End == Location)
        return 0;
    const FLOAT Outside = (End - Location).Size() / Delta.Size();
    FCheckResult Unused;
    XLevel->MoveActor(this, End - Location, Rotation, Unused);
    return Outside;
    unguard;
}

// Called when a move has ended in water. Moves the pawn back to the surface, and lets it swim from there for
// the rest of the frame.
void APawn::startSwimming(FVector OldVelocity, FLOAT TimeTick, FLOAT RemainingTime, INT Iterations)
{
    guard(APawn::startSwimming);
    constexpr FLOAT MaxEntrySpeed = 4000, MaxSplashSpeed = 160;
    FVector End = Location;
    findWaterLine(PrevLocation, End);
    FLOAT WaterTime = 0;
    if (const FLOAT Distance = (Location - PrevLocation).Size(); End != Location && Distance > 0)
    {
        WaterTime = TimeTick * (End - Location).Size() / Distance;
        RemainingTime += WaterTime;
        FCheckResult Hit;
        XLevel->MoveActor(this, End - Location, Rotation, Hit);
        if (bDeleteMe)
            return;
    }
    if (!bFarMoved && !bBounce && TimeTick > WaterTime)
    {
        Velocity = (Location - PrevLocation) * (2 / (TimeTick - WaterTime)) - OldVelocity;
        if (Velocity.SizeSquared() > Square(MaxEntrySpeed))
            Velocity = Velocity.SafeNormal() * MaxEntrySpeed;
    }
    if (Velocity.Z > -MaxSplashSpeed && Velocity.Z < 0)
        Velocity.Z = -80 - 0.7f * Velocity.Size2D();
    if (RemainingTime > MIN_TIME_LEFT)
        physSwimming(RemainingTime, Iterations);
    unguard;
}

// ---- Obstacles and currents --------------------------------------------------------------------------------

// Called when a swimming or flying move is blocked: steps over a low obstacle, or slides along the wall.
template<class TMove>
static void HandleBlockedMove(APawn* Pawn, const FVector& Movement, FCheckResult& Hit, TMove MoveFurther)
{
    const FVector GravDir(0, 0, Pawn->Region.Zone->ZoneGravity.Z > 0 ? 1.f : -1.f);
    const FLOAT Sinking = Pawn->Velocity.SafeNormal().Z * GravDir.Z;
    if (std::abs(Hit.Normal.Z) < 0.2f && Sinking < 0.5f && Sinking > -0.2f)
    {
        const FLOAT OldZ = Pawn->Location.Z;
        Pawn->stepUp(GravDir, Movement.SafeNormal(), Movement * (1 - Hit.Time), Hit);
        // The pawn has climbed over a low obstacle, and is higher now. Its velocity will be computed from its
        // distance to PrevLocation. So PrevLocation is raised by the same height: otherwise the pawn would
        // shoot upwards.
        Pawn->PrevLocation.Z += Pawn->Location.Z - OldZ;
        return;
    }
    const BYTE Physics = Pawn->Physics;
    const auto CanContinue = [=] { return !Pawn->bDeleteMe && !Pawn->bFarMoved && Pawn->Physics == Physics; };
    const auto RaiseHit = [&] { Pawn->processHitWall(Hit.Normal, Hit.Actor); };
    RaiseHit();
    if (CanContinue())
        SlideAlongWalls(Movement, Hit, MoveFurther, CanContinue, RaiseHit);
}

// ---- Swimming and flying -----------------------------------------------------------------------------------

void APawn::physSwimming(FLOAT DeltaTime, INT Iterations)
{
    guard(APawn::physSwimming);
    constexpr FLOAT MaxHopSpeed = 160;
    if (!IsLiquid(HeadRegion) && Velocity.Z > 100)
        Velocity.Z *= 1 - DeltaTime;
    PrevLocation = Location;
    bFarMoved = 0;
    calcVelocity(Acceleration.SafeNormal(), DeltaTime, WaterSpeed, Region.Zone->ZoneFluidFriction, 1, 0, 1);
    const FLOAT OldZ = Velocity.Z;
    const FVector Movement = (Velocity + GetCurrent(this) * (CURRENT_RATE * DeltaTime)) * DeltaTime;
    FCheckResult Hit;
    FLOAT RemainingTime = Swim(Movement, Hit) * DeltaTime;
    if (bDeleteMe)
        return;
    if (Hit.Time < 1)
        HandleBlockedMove(this, Movement, Hit,
                          [&](const FVector& Delta)
                          {
                              const FLOAT Outside = Swim(Delta, Hit);
                              RemainingTime = (1 - Hit.Time) * Outside * RemainingTime;
                          });
    if (bDeleteMe)
        return;
    if (!bFarMoved && RemainingTime < DeltaTime)
    {
        const FLOAT NewZ = Velocity.Z;
        Velocity = (Location - PrevLocation) / (DeltaTime - RemainingTime);
        if (NewZ != OldZ) // an event has changed the velocity
            Velocity.Z = NewZ;
    }
    if (!IsLiquid(Region))
    {
        if (Physics == PHYS_Swimming)
            setPhysics(PHYS_Falling);
        if (Velocity.Z > 0 && Velocity.Z < MaxHopSpeed) // lets the pawn hop out of the water
            Velocity.Z = 40 + 0.4f * Velocity.Size2D();
    }
    if (bDeleteMe || RemainingTime <= MIN_TIME_LEFT)
        return;
    if (Physics == PHYS_Falling)
        physFalling(RemainingTime, Iterations + 1);
    else if (Physics == PHYS_Flying)
        physFlying(RemainingTime, Iterations + 1);
    unguard;
}

void APawn::physFlying(FLOAT DeltaTime, INT Iterations)
{
    guard(APawn::physFlying);
    if (bCollideWorld && Region.ZoneNumber == 0)
    {
        if (!IsA(APlayerPawn::StaticClass()))
        {
            GLog->Logf(TEXT("%s flew out of the world!"), GetName());
            XLevel->DestroyActor(this);
        }
        return;
    }
    calcVelocity(Acceleration.SafeNormal(), DeltaTime, AirSpeed, Region.Zone->ZoneFluidFriction, 1, 0, 0);
    PrevLocation = Location;
    bFarMoved = 0;
    const FVector Movement = (Velocity + GetCurrent(this)) * DeltaTime;
    FCheckResult Hit;
    XLevel->MoveActor(this, Movement, Rotation, Hit);
    if (!bDeleteMe && Hit.Time < 1)
        HandleBlockedMove(this, Movement, Hit,
                          [&](const FVector& Delta) { XLevel->MoveActor(this, Delta, Rotation, Hit); });
    if (!bDeleteMe && !bFarMoved)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

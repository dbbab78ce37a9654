// Physics of pawns that cling to any surface, walls and ceilings included. Floor is the surface's normal.

#include "KvPhysics.h"

// Moves a pawn along the surface it clings to, and keeps Floor up to date as the surface bends.
// Each time step in physSpider moves the pawn along the surface, then presses it against the
// surface. ChangeSurface handles a blocked move, and findNewFloor searches around the pawn when
// the surface is lost. Both can end in a fall that uses up the rest of the frame, so physSpider
// must return at once when they report this.
constexpr FLOAT MinFallTime = 0.005f;

// Dir points away from the surface that is looked for: (0, 0, 1) finds ground below. Floor
// receives the normal that was really hit, which can differ from Dir.
UBOOL APawn::checkFloor(FVector Dir, FCheckResult& Hit)
{
    guard(APawn::checkFloor);
    if (XLevel->SingleLineCheck(Hit, nullptr, Location - Dir * MaxStepHeight, Location, TRACE_Solid,
                                GetCylinderExtent()))
        return 0;
    Floor = Hit.Normal;
    return 1;
    unguard;
}

// Lets a pawn that clings to a surface fall for the rest of the frame.
static void FallOff(APawn* Pawn, const FVector& OldLocation, FLOAT DeltaTime, FLOAT RemainingTime,
                    INT Iterations)
{
    Pawn->eventFalling();
    if (Pawn->bDeleteMe)
        return;
    // The event may have chosen another physics mode already, which must be kept.
    if (Pawn->Physics == PHYS_Spider)
        Pawn->setPhysics(PHYS_Falling);
    if (Pawn->bDeleteMe || Pawn->Physics != PHYS_Falling)
        return;
    if (!Pawn->bFarMoved && RemainingTime < DeltaTime)
    {
        const FVector Speed = (Pawn->Location - OldLocation) / (DeltaTime - RemainingTime);
        // Only the horizontal speed is taken from the distance covered. The vertical speed stays
        // as it was.
        Pawn->Velocity = FVector(Speed.X, Speed.Y, Pawn->Velocity.Z);
    }
    if (RemainingTime > MinFallTime)
        Pawn->physFalling(RemainingTime, Iterations);
}

UBOOL APawn::findNewFloor(FVector OldLocation, FLOAT DeltaTime, FLOAT RemainingTime, INT Iterations)
{
    guard(APawn::findNewFloor);
    FCheckResult Hit;
    // The first hit wins, so ground below is preferred to walls.
    for (const FVector& Dir :
         {FVector(0, 0, 1), FVector(0, 1, 0), FVector(0, -1, 0), FVector(1, 0, 0), FVector(-1, 0, 0)})
        if (checkFloor(Dir, Hit))
            return 1;
    FallOff(this, OldLocation, DeltaTime, RemainingTime, Iterations);
    return 0;
    unguard;
}

// Called when the pawn runs into another surface. Lets the pawn cling to that surface, unless the surface
// faces downwards. Returns 1 if the pawn's movement in this frame is finished, for example because the pawn
// has fallen off.
static UBOOL ChangeSurface(APawn* Pawn, const FVector& MoveDir, const FVector& Delta, FCheckResult& Hit,
                           FLOAT DeltaTime, FLOAT RemainingTime, INT Iterations)
{
    const UBOOL IsAhead = (MoveDir | Hit.Normal) >= 0;
    // MoveDir is parallel to the floor at the start of the frame and isn't updated afterwards. So
    // this differs from about zero only once Floor has changed within the frame.
    const FLOAT Leaving = MoveDir | Pawn->Floor;
    if (Hit.Normal.Z < 0)
    {
        if (IsAhead && Leaving > MIN_FLOOR_Z)
        {
            FallOff(Pawn, Pawn->PrevLocation, DeltaTime, RemainingTime, Iterations);
            return 1;
        }
        if (!IsAhead)
            Pawn->eventHitWall(Hit.Normal, Hit.Actor);
    }
    else
    {
        // No event is raised when a pawn walks from level ground straight into a vertical wall:
        // Leaving is 0, and the normalized sum of both normals, multiplied by MoveDir, is about
        // -0.7.
        const UBOOL IsEdge =
            (IsAhead || Leaving >= 0) && ((Hit.Normal + Pawn->Floor).SafeNormal() | MoveDir) <= 0.9f;
        if (!IsEdge)
            Pawn->eventHitWall(Hit.Normal, Hit.Actor);
        Pawn->Floor = Hit.Normal;
    }
    if (Pawn->bDeleteMe)
        return 1;
    // Floor already holds the new normal here, so the pawn steps away from the new surface and
    // back towards it, not up and down.
    Pawn->stepUp(-Pawn->Floor, Delta.SafeNormal(), Delta * (1 - Hit.Time), Hit);
    if (Pawn->bDeleteMe)
        return 1;
    if (Pawn->Physics != PHYS_Falling)
        return Pawn->Physics != PHYS_Spider;
    if (RemainingTime > MinFallTime)
        Pawn->physFalling(RemainingTime, Iterations);
    return 1;
}

void APawn::physSpider(FLOAT DeltaTime, INT Iterations)
{
    guard(APawn::physSpider);
    constexpr FLOAT MaxStepTime = 0.05f;
    const FVector AccelDir = Acceleration.SafeNormal();
    // Friction turns the velocity towards the acceleration. If there is none, friction brakes, and counts twice.
    const FLOAT Friction = DeltaTime * Region.Zone->ZoneGroundFriction;
    if (Acceleration.IsZero())
        Velocity *= Max(1 - 2 * Friction, 0.f);
    else
        Velocity -= (Velocity - AccelDir * Velocity.Size()) * Friction;
    Acceleration = AccelDir * Min(Acceleration.Size(), AccelRate);
    Velocity += Acceleration * DeltaTime;
    Velocity = Velocity.SafeNormal() * Min(Velocity.Size(), GroundSpeed * DesiredSpeed);
    Iterations++;
    const FVector MoveVel = Velocity + GetCurrent(this);
    DesiredRotation = Rotation;
    // This is a function because Floor changes during the frame. The result must always follow the
    // current surface.
    const auto GetDown = [this] { return Floor * -(MaxStepHeight + 4); };

    FCheckResult Hit;
    if ((Floor.IsNearlyZero() || XLevel->SingleLineCheck(Hit, nullptr, Location + GetDown(), Location,
                                                         TRACE_Solid, GetCylinderExtent())) &&
        !findNewFloor(Location, DeltaTime, DeltaTime, Iterations))
        return;
    DesiredRotation = Floor.Rotation();
    // Takes off a quarter turn, so that the pawn stands upright on the surface: the normal of
    // level ground has a pitch of 16384, which becomes 0.
    DesiredRotation.Pitch -= 16384;
    DesiredRotation.Roll = 0;
    // A vertical normal has no heading, so the pawn keeps its own.
    if (Floor == FVector(0, 0, 1))
        DesiredRotation.Yaw = Rotation.Yaw;
    if (Floor.Z < 0.6f && (AccelDir | Floor) > 0.9f) // the pawn jumps off the wall
    {
        // With no floor stored, physSpider has to search for a surface when the pawn next clings.
        Floor = FVector(0, 0, 0);
        eventFalling();
        if (!bDeleteMe)
            setPhysics(PHYS_Falling);
        if (!bDeleteMe)
            physFalling(DeltaTime, Iterations);
        return;
    }

    FVector MoveDir = MoveVel.SafeNormal();
    // Removes the part that points into or out of the surface, but keeps the full speed: on level
    // ground, (3, 0, 4) becomes (5, 0, 0).
    MoveDir = (MoveDir - Floor * (MoveDir | Floor)).SafeNormal();
    const FVector Vel = MoveDir * MoveVel.Size();
    PrevLocation = Location;
    bFarMoved = 0;
    for (FLOAT RemainingTime = DeltaTime; RemainingTime > 0 && Iterations < MAX_STEPS;)
    {
        Iterations++;
        const FLOAT TimeTick = TakeTimeStep(RemainingTime, MaxStepTime);
        const FVector Delta = Vel * TimeTick;
        if (!Delta.IsNearlyZero())
        {
            XLevel->MoveActor(this, Delta, DesiredRotation, Hit);
            if (bDeleteMe || (Hit.Time < 1 &&
                              ChangeSurface(this, MoveDir, Delta, Hit, DeltaTime, RemainingTime, Iterations)))
                return;
        }
        XLevel->MoveActor(this, GetDown(), DesiredRotation, Hit);
        if (bDeleteMe || Physics != PHYS_Spider)
            return;
        // The surface has ended or bends away too sharply to be reached, so the other directions
        // are tried.
        if (Hit.Time == 1)
        {
            if (!findNewFloor(PrevLocation, DeltaTime, RemainingTime, Iterations))
                return;
            continue;
        }
        Floor = Hit.Normal;
        if (Hit.Actor != Base && !(Hit.Actor && Hit.Actor->IsA(APawn::StaticClass())))
            SetBase(Hit.Actor, 1);
    }
    // The velocity comes from the distance really covered, so a blocked pawn loses speed.
    if (!bFarMoved)
        Velocity = (Location - PrevLocation) / DeltaTime;
    unguard;
}

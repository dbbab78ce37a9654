// Tests whether a pawn can reach a location, by simulating its movement step by step.

#include <optional>
#include "KvTrial.h"
#include "Path/KvNavigationPoint.h"
#include "Script/KvNativeFunction.h"

constexpr INT MAX_PASSES = 101;
// To test a way, a pawn's movement is simulated in steps. The pawn counts as blocked if a step moves it by
// less than MIN_STEP. For the last step, which should end at the goal, the minimum is MIN_LAST_STEP.
constexpr FLOAT MIN_STEP = 4.1f, MIN_LAST_STEP = 8;

// Limits how deeply reachability searches can be nested. For example, a pawn's route can alternate between
// water and air. At each change, the search starts another search for the rest of the route. Each search
// creates an object of this class, and gives up if IsTooDeep returns 1.
class FSearchDepth
{
public:
    FSearchDepth() { Depth++; }
    ~FSearchDepth() { Depth--; }
    FSearchDepth(const FSearchDepth&) = delete;
    FSearchDepth& operator=(const FSearchDepth&) = delete;
    UBOOL IsTooDeep() const { return Depth > 16; }

private:
    static inline INT Depth = 0;
};

static UBOOL IsInMarkedZone(const APawn* Pawn, AActor* Goal)
{
    const AWarpZoneMarker* Marker = Cast<AWarpZoneMarker>(Goal);
    return Marker && Pawn->Region.Zone == Marker->MarkedZone;
}

static FVector GetStep(const FVector& Direction, FLOAT Step, FLOAT& MinMove)
{
    const UBOOL IsLast = Direction.SizeSquared() < Step * Step;
    MinMove = IsLast ? MIN_LAST_STEP : MIN_STEP;
    return IsLast ? Direction : Direction.SafeNormal() * Step;
}

// ---- Walking -----------------------------------------------------------------------------------------------

// Returns whether a pawn on a slope has reached its goal. Horizontally, the pawn is at the goal already. But
// the difference in height between pawn and goal is greater than MaxZ, the limit on level ground. On a slope,
// the limit must be higher, because the ground rises or falls between the two. So this function adds the
// height that the slope gains within the radius of the pawn or the goal.
static UBOOL IsNearOnSlope(const APawn* Pawn, FLOAT Height, FLOAT MaxZ, FLOAT FloorZ, const AActor* Goal)
{
    if (FloorZ <= MIN_FLOOR_Z || FloorZ >= 0.95f)
        return 0;
    const FLOAT Slope = appSqrt(1 / (FloorZ * FloorZ) - 1), Radius = Pawn->CollisionRadius,
                GoalRadius = Goal ? Goal->CollisionRadius : 46;
    return (Height < 0 && -Height < Radius * Slope + MaxZ) ||
           (Radius < GoalRadius && Height < (GoalRadius + 15 - Radius) * Slope + MaxZ);
}

INT APawn::walkReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal)
{
    guard(APawn::walkReachable);
    const FSearchDepth SearchDepth;
    if (SearchDepth.IsTooDeep())
        return 0;
    const FTrial Trial(this);
    ReachFlags |= REACH_Walk;
    const FLOAT MaxZ = Goal ? Max(CollisionHeight, Goal->CollisionHeight) : CollisionHeight;
    FLOAT Step = GIsEditor ? 16 : Max(CollisionRadius, bCanJump ? 128.f : 0.f);
    FCheckResult Hit(1.f);
    Hit.Normal = FVector(0, 0, 0);
    const auto Continue = [&](INT Flags)
    {
        if (Flags)
            return Flags;
        return IsInMarkedZone(this, Goal) ? ReachFlags : 0;
    };

    for (INT Pass = 0, Result = TRIAL_Moved; Pass < MAX_PASSES && Result == TRIAL_Moved; Pass++)
    {
        FVector Direction = Dest - Location;
        const FLOAT Height = Direction.Z;
        Direction.Z = 0;
        const FLOAT Distance2 = Direction.SizeSquared();
        if (Height > MaxZ && 0.8f * (Height - MaxZ) * (Height - MaxZ) > Distance2)
            break;
        if (Distance2 <= Threshold * Threshold)
        {
            if (std::abs(Height) < MaxZ || IsNearOnSlope(this, Height, MaxZ, Hit.Normal.Z, Goal))
                return ReachFlags;
            break;
        }

        FLOAT MinMove;
        const FVector Delta = GetStep(Direction, Step, MinMove);
        Result = walkMove(Delta, Hit, Goal, MinMove, 0);
        if (Result == TRIAL_AtGoal)
            return ReachFlags;
        if (Result != TRIAL_Moved)
        {
            if (Region.ZoneNumber == 0)
                break;
            if (bCanFly)
                return Continue(flyReachable(Dest, Threshold, ReachFlags, Goal));
            if (bCanJump)
            {
                ReachFlags |= REACH_Jump;
                const FVector Jump = Direction.SafeNormal() * GroundSpeed;
                FVector Landing;
                Result = Result == TRIAL_NoFloor ? INT(FindBestJump(Dest, Jump, Landing, 1))
                                                 : FindJumpUp(Dest, Jump, Landing, 1);
            }
            else if (Result == TRIAL_NoFloor && Step > MaxStepHeight)
            {
                Step = MaxStepHeight;
                Result = TRIAL_Moved;
            }
        }
        if (!Admits(FootRegion.Zone, this))
            break;
        if (Region.Zone->bLiquidZone)
            return Continue(
                bCanSwim && Admits(Region.Zone, this) ? swimReachable(Dest, Threshold, ReachFlags, Goal) : 0);
    }
    return Continue(0);
    unguard;
}

// ---- Flying, swimming and jumping --------------------------------------------------------------------------

static UBOOL IsAtGoal(const APawn* Pawn, const FVector& Direction, FLOAT Threshold)
{
    return Direction.SizeSquared() <= Threshold * Threshold && std::abs(Direction.Z) <= Pawn->CollisionHeight;
}

// Tests whether a flying or swimming pawn can reach Dest in a straight line, by simulating its movement step
// by step. Returns the kinds of movement that it needs (reach flags such as REACH_Swim), or 0 if it can't
// reach Dest. After each step, the function ChangeMedium checks whether the pawn has moved from air to water
// or back. Its result is:
// - no value, if the pawn goes on in the same medium
// - the reach flags for the rest of the way, if the pawn can continue in the other medium
// - 0, if the pawn can't continue
template<class TMove, class TChangeMedium>
static INT TestStraightPath(APawn* Pawn, const FVector& Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal,
                            const TMove& Move, const TChangeMedium& ChangeMedium)
{
    const FSearchDepth SearchDepth;
    if (SearchDepth.IsTooDeep())
        return 0;
    const FTrial Trial(Pawn);
    const FLOAT Step = Max(Pawn->CollisionRadius, 200.f);
    for (INT Pass = 0; Pass < MAX_PASSES; Pass++)
    {
        const FVector Direction = Dest - Pawn->Location;
        if (IsAtGoal(Pawn, Direction, Threshold))
            return ReachFlags;
        FLOAT MinMove;
        const FVector Delta = GetStep(Direction, Step, MinMove);
        const INT Result = Move(Delta, MinMove);
        if (Result == TRIAL_AtGoal)
            return ReachFlags;
        const std::optional<INT> Flags = ChangeMedium(Result);
        if (!Flags)
            continue;
        if (*Flags)
            return *Flags;
        break;
    }
    return IsInMarkedZone(Pawn, Goal) ? ReachFlags : 0;
}

INT APawn::flyReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal)
{
    guard(APawn::flyReachable);
    ReachFlags |= REACH_Fly;
    const auto ChangeMedium = [&](INT Result) -> std::optional<INT>
    {
        if (Result == TRIAL_Blocked)
            return 0;
        if (!Region.Zone->bLiquidZone)
            return {};
        return bCanSwim && Admits(Region.Zone, this) ? swimReachable(Dest, Threshold, ReachFlags, Goal) : 0;
    };
    return TestStraightPath(
        this, Dest, Threshold, ReachFlags, Goal,
        [&](const FVector& Delta, FLOAT MinMove) { return flyMove(Delta, Goal, MinMove, 0); }, ChangeMedium);
    unguard;
}

INT APawn::swimReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal)
{
    guard(APawn::swimReachable);
    ReachFlags |= REACH_Swim;
    const auto ChangeMedium = [&](INT Result) -> std::optional<INT>
    {
        if (Region.Zone->bLiquidZone)
            return Result == TRIAL_Blocked || !Admits(Region.Zone, this) ? std::optional<INT>(0)
                                                                         : std::nullopt;

        // At the water surface: continue through the air, or climb onto the bank
        if (bCanFly)
            return flyReachable(Dest, Threshold, ReachFlags, Goal);
        if (!bCanWalk || Dest.Z >= Location.Z + MaxStepHeight + 50)
            return 0;
        FCheckResult Hit(1.f);
        TryMove(this, FVector(0, 0, Max(CollisionHeight + MaxStepHeight, Dest.Z - Location.Z)), Hit);
        return Hit.Time == 1 && flyReachable(Dest, Threshold, ReachFlags, Goal) ? REACH_Walk : 0;
    };
    return TestStraightPath(
        this, Dest, Threshold, ReachFlags, Goal,
        [&](const FVector& Delta, FLOAT MinMove) { return swimMove(Delta, Goal, MinMove, 0); }, ChangeMedium);
    unguard;
}

INT APawn::jumpReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal)
{
    guard(APawn::jumpReachable);
    const FTrial Trial(this);
    const FVector Start = Location;
    FVector Landing;
    jumpLanding(Velocity, Landing, 1);
    return Landing == Start ? 0 : walkReachable(Dest, Threshold, ReachFlags | REACH_Jump, Goal);
    unguard;
}

// ---- Reachability of points and actors ---------------------------------------------------------------------

INT APawn::Reachable(FVector Dest, FLOAT Threshold, AActor* Goal)
{
    guard(AActor::Reachable);
    if (Region.Zone->bLiquidZone)
        return swimReachable(Dest, Threshold, 0, Goal);
    if (Physics == PHYS_Walking || Physics == PHYS_Swimming)
        return walkReachable(Dest, Threshold, 0, Goal);
    return Physics == PHYS_Flying ? flyReachable(Dest, Threshold, 0, Goal) : 0;
    unguard;
}

// Returns a location near Dest where the pawn fits, or Dest itself if there is none
static FVector GetFittingLocation(APawn* Pawn, const FVector& Dest)
{
    const FTrial Trial(Pawn);
    return Pawn->XLevel->FarMoveActor(Pawn, Dest, 1, 0) ? Pawn->Location : Dest;
}

INT APawn::pointReachable(FVector Dest, UBOOL bKnowVisible)
{
    guard(AActor::pointReachable);
    if (!GIsEditor && (Dest - Location).Size2D() > REACH_Range)
        return 0;
    const FPointRegion DestRegion = XLevel->Model->PointRegion(Level, Dest);
    if (!Region.Zone->bLiquidZone && !bCanSwim && DestRegion.Zone->bLiquidZone)
        return 0;
    if (!FootRegion.Zone->bExclusiveZone && !Admits(DestRegion.Zone, this))
        return 0;
    if (!bKnowVisible && !IsClear(this, Dest, GetEye(this)))
        return 0;
    return Reachable(GetFittingLocation(this, Dest), 15, nullptr);
    unguard;
}

INT APawn::actorReachable(AActor* Other, UBOOL bKnowVisible)
{
    guard(AActor::actorReachable);
    if (!Other)
        return 0;
    const FLOAT Distance2 = (Other->Location - Location).SizeSquared();
    const APawn* Pawn = Cast<APawn>(Other);
    if (Pawn ? !Admits(Pawn->FootRegion.Zone, this)
             : !GIsEditor && (Distance2 > REACH_Range * REACH_Range || !Admits(Other->Region.Zone, this)))
        return 0;
    if (Other->Region.Zone->bLiquidZone && !bCanSwim)
        return 0;
    FCheckResult Hit(1.f);
    if (!bKnowVisible && !XLevel->SingleLineCheck(Hit, this, Other->Location, GetEye(this), TRACE_Solid) &&
        Hit.Actor != Other)
        return 0;

    if (Pawn)
    {
        FLOAT Threshold = Other->CollisionRadius + CollisionRadius + Min(1.5f * CollisionRadius, MeleeRange);
        if (Distance2 <= Threshold * Threshold)
            return REACH_Walk;
        if (Distance2 > REACH_Range * REACH_Range)
            Threshold = Max(Threshold, FLOAT(appSqrt(Distance2)) - REACH_Range);
        return Reachable(GetFittingLocation(this, Other->Location), Threshold, Other);
    }
    const UBOOL IsTouched = Other->IsA(AInventory::StaticClass()) || Other->IsA(ATrigger::StaticClass());
    const FLOAT Threshold = IsTouched ? Other->CollisionRadius + CollisionRadius - 2 : 15;
    const UBOOL IsBumped = Other->bBlockActors || Other->IsA(AWarpZoneMarker::StaticClass());
    return Reachable(GetFittingLocation(this, Other->Location), Threshold, IsBumped ? Other : nullptr);
    unguard;
}

// ---- Native functions --------------------------------------------------------------------------------------

static UBOOL StandsOn(const APawn* Pawn, const AActor* Point)
{
    constexpr FLOAT Radius = 48;
    const FVector Delta = Point->Location - Pawn->Location;
    return std::abs(Delta.Z) < Pawn->CollisionHeight && Delta.Size2D() < Radius;
}

// Looks up in the path network whether the pawn can reach Target. Returns -1 if the pawn doesn't stand on a
// navigation point.
static INT QueryPathNetwork(APawn* Pawn, ANavigationPoint* Target)
{
    INT Answer = INDEX_NONE;
    const auto QueryPoint = [&](ANavigationPoint* Point)
    {
        if (!Point || !StandsOn(Pawn, Point))
            return 0;
        Answer = Point == Target || Pawn->CanMoveTo(Point, Target);
        return Answer;
    };
    if (QueryPoint(Cast<ANavigationPoint>(Pawn->MoveTarget)))
        return 1;
    for (ANavigationPoint* Point = Pawn->XLevel->GetLevelInfo()->NavigationPointList; Point;
         Point = Point->NextNavPoint)
        if (QueryPoint(Point))
            return 1;
    return Answer;
}

KV_FUNCTION(UBOOL, APawn, actorReachable, (AActor * Other))
{
    constexpr FLOAT PathNetworkRadius = 18;
    if (!Other)
        return 0;
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    const AInventory* Item = Cast<AInventory>(Other);
    ANavigationPoint* Point = Cast<ANavigationPoint>(Item && Item->MarkerSpot ? Item->MarkerSpot : Other);
    if (Point && XLevel->ReachSpecs.Num() && CollisionRadius <= PathNetworkRadius)
    {
        const INT Answer = QueryPathNetwork(this, Point);
        if (Answer > 0 || (Answer == 0 && Physics != PHYS_Flying))
            return Answer;
    }
    return actorReachable(Other, 0) != 0;
}

KV_FUNCTION(UBOOL, APawn, pointReachable, (FVector Point))
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    return pointReachable(Point, 0) != 0;
}

KV_FUNCTION(FVector, APawn, EAdjustJump, ())
{
    FVector Jump = Velocity;
    SuggestJumpVelocity(Destination, Jump);
    return Jump;
}

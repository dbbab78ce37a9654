// The edges of the path network.

#include "Path/KvReachSpec.h"

#include "Actor/KvPawn.h"
#include "Level/KvLevel.h"

// Describes an edge by the largest pawn size that fits through it and the kinds of movement it
// demands, and measures both by moving a scout pawn. defineFor sets the two ends and the scout's
// abilities before findBestReachable runs the tests, which need them. Sizes are upper limits and
// flags are requirements, so an edge is more useful with larger sizes and fewer flags. The
// operators combine and compare edges by this rule.
void FReachSpec::Init()
{
    *this = {};
}

UBOOL FReachSpec::supports(INT Radius, INT Height, INT MoveFlags) const
{
    // The pawn must have each ability that the edge requires; extra abilities do no harm. An edge
    // that needs walking and jumping rejects a pawn that can only walk.
    return CollisionRadius >= Radius && CollisionHeight >= Height && (ReachFlags & MoveFlags) == ReachFlags;
}

UBOOL FReachSpec::MonsterPath() const
{
    return CollisionRadius >= 18 && CollisionHeight >= 39 && !(ReachFlags & REACH_Fly);
}

UBOOL FReachSpec::BotOnlyPath() const
{
    return CollisionRadius < 18;
}

// Joins two consecutive edges: the lengths add up, the tighter size counts, and the demands of
// both apply. Lengths 300 and 200 with radii 40 and 18 give 500 and 18. The caller must fill in
// the ends.
FReachSpec FReachSpec::operator+(const FReachSpec& Other) const
{
    return {.Distance = Distance + Other.Distance,
            .Start = nullptr,
            .End = nullptr,
            .CollisionRadius = Min(CollisionRadius, Other.CollisionRadius),
            .CollisionHeight = Min(CollisionHeight, Other.CollisionHeight),
            .ReachFlags = ReachFlags | Other.ReachFlags,
            .bPruned = 0};
}

// Means that this edge admits at least the pawns that Other admits; length is ignored. It isn't a
// total order: if one edge is wider and the other taller, neither is <= the other.
UBOOL FReachSpec::operator<=(const FReachSpec& Other) const
{
    return CollisionRadius >= Other.CollisionRadius && CollisionHeight >= Other.CollisionHeight &&
           (ReachFlags | Other.ReachFlags) == Other.ReachFlags;
}

// Compares length, size and flags only. Edges between different points can be equal, and bPruned
// doesn't matter.
UBOOL FReachSpec::operator==(const FReachSpec& Other) const
{
    return Distance == Other.Distance && CollisionRadius == Other.CollisionRadius &&
           CollisionHeight == Other.CollisionHeight && ReachFlags == Other.ReachFlags;
}

FArchive& operator<<(FArchive& Ar, FReachSpec& Spec)
{
    guardtext("FReachSpec<<");
    // The same sequence serves for loading and saving, so changing the order or the set of fields
    // makes existing data unreadable.
    return Ar << Spec.Distance << Spec.Start << Spec.End << Spec.CollisionRadius << Spec.CollisionHeight
              << Spec.ReachFlags << Spec.bPruned;
    unguard;
}

// ---- Reachability tests ------------------------------------------------------------------------------------

static INT TestReach(const FVector& Start, const FVector& Destination, APawn* Scout)
{
    // The scout stays at Start afterwards, so each test has to place it anew. If it doesn't fit
    // there, the result is 0, as for an unreachable goal.
    return Scout->XLevel->FarMoveActor(Scout, Start) ? Scout->pointReachable(Destination, 0) : 0;
}

// Tests whether the scout pawn can get from StartPlace to Destination, first with the size of most pawns,
// then with a taller size. Stores the largest size that fits.
UBOOL FReachSpec::findBestReachable(FVector& StartPlace, FVector& Destination, APawn* Scout)
{
    guard(FReachSpec::findBestReachable);
    constexpr FLOAT Radius = 18, Height = 39, TallHeight = 43;
    Scout->SetCollisionSize(Radius, Height);
    const INT Flags = TestReach(StartPlace, Destination, Scout);
    if (!Flags)
        return 0;
    Scout->SetCollisionSize(Radius, TallHeight);
    const INT TallFlags = TestReach(StartPlace, Destination, Scout);
    // The flags must come from the same test as the height, since a taller scout may need other
    // kinds of movement.
    ReachFlags = TallFlags ? TallFlags : Flags;
    CollisionRadius = appRound(Radius);
    CollisionHeight = appRound(TallFlags ? TallHeight : Height);
    // Uses the ends of the edge, not the parameters, so Start and End must be set before the call.
    // Any swimming on the way doubles the whole length, for example from 400 to 800.
    Distance = appRound((End->Location - Start->Location).Size());
    if (ReachFlags & REACH_Swim)
        Distance *= 2;
    return 1;
    unguard;
}

UBOOL FReachSpec::defineFor(AActor* Begin, AActor* Dest, APawn* Scout)
{
    guard(FReachSpec::defineFor);
    Start = Begin;
    End = Dest;
    // Gives the scout fixed abilities, so that the edges don't depend on its earlier state. Out of
    // water, Reachable returns 0 unless the pawn walks, swims or flies, so Physics must be set
    // too.
    Scout->Physics = PHYS_Walking;
    Scout->bCanWalk = Scout->bCanJump = Scout->bCanSwim = 1;
    Scout->bCanFly = 0;
    Scout->JumpZ = Scout->GroundSpeed = 320;
    Scout->MaxStepHeight = 25;
    return findBestReachable(Begin->Location, Dest->Location, Scout);
    unguard;
}

// Finds the start and end of routes: navigation points near a pawn and near its goal.

#include <algorithm>
#include "KvPathList.h"
#include "KvTrial.h"

// Gathers candidate navigation points in fixed arrays, nearest first, and then tests which of them
// can begin a route. FindVisiblePaths fills the lists with squared distances, and findEndPoint
// drops points from the front until the pawn can reach one. When the pawn already stands on a
// point, checkAnchorPath and expandAnchor work from entry 0 instead. Results for the route search
// are stored in the points themselves, as bRouteEnd and EndPointDistance. After the search,
// findAltEndPoint compares the remaining candidates by route weight.
constexpr FLOAT NEAR_POINT = 48; // a pawn within this distance counts as standing on a navigation point

// Turns a stored squared distance into a rounded real one, for example 2500 into 50.
static INT RootOf(INT Square)
{
    return appRound(appSqrt(FLOAT(Square)));
}

// ---- Sorted point list -------------------------------------------------------------------------------------

void FSortedPathList::SetOnly(ANavigationPoint* Point, INT Distance)
{
    Points[0] = Point;
    Distances[0] = Distance;
    Count = 1;
}

void FSortedPathList::InsertSorted(ANavigationPoint* Point, INT Distance)
{
    // Finds the first entry that isn't nearer than the new one, so a new point goes before others
    // at the same distance. Inserting 400 into 100, 400, 900 gives index 1. The index equals
    // MaxPoints only if the list is full and all its points are nearer.
    const INT Index = INT(std::lower_bound(Distances, Distances + Count, Distance) - Distances);
    if (Index == MaxPoints)
        return;
    Count = Min(Count + 1, MaxPoints);
    // Shifts from the back so that no entry is overwritten before it has been copied. If the list
    // was full, its farthest point drops out.
    for (INT i = Count - 1; i > Index; i--)
    {
        Points[i] = Points[i - 1];
        Distances[i] = Distances[i - 1];
    }
    Points[Index] = Point;
    Distances[Index] = Distance;
}

// Closes the gap and keeps the order. Index must be below Count, because nothing checks it here.
void FSortedPathList::RemoveAt(INT Index)
{
    for (INT i = Index + 1; i < Count; i++)
    {
        Points[i - 1] = Points[i];
        Distances[i - 1] = Distances[i];
    }
    Count--;
}

// ---- Finding nearby navigation points ----------------------------------------------------------------------

static ANavigationPoint* FindAnchor(const APawn* Pawn)
{
    ANavigationPoint* Point = Cast<ANavigationPoint>(Pawn->MoveTarget);
    if (!Point)
        return nullptr;
    const FVector Delta = Point->Location - Pawn->Location;
    // For a player on an inventory spot, the squared radius counts twice, so the horizontal limit
    // grows by the square root of 2: a radius of 17 allows about 24.
    const FLOAT Share = Pawn->bIsPlayer && Point->IsA(AInventorySpot::StaticClass()) ? 2.f : 1.f;
    return std::abs(Delta.Z) < Pawn->CollisionHeight &&
                   Delta.X * Delta.X + Delta.Y * Delta.Y <
                       Share * Pawn->CollisionRadius * Pawn->CollisionRadius
               ? Point
               : nullptr;
}

UBOOL FSortedPathList::FindVisiblePaths(APawn* Pawn, UBOOL bClearPaths, FSortedPathList* DestList,
                                        const FVector& Dest)
{
    guard(FSortedPathList::FindVisiblePaths);
    constexpr FLOAT Range2 = REACH_Range * REACH_Range;
    ANavigationPoint* Anchor = FindAnchor(Pawn);
    // With an anchor, the old contents are replaced. Without one, the loop below adds to what the
    // list already holds, so it should be empty at the call.
    if (Anchor)
        SetOnly(Anchor, 0);
    const auto Add = [](FSortedPathList& List, ANavigationPoint* Point, const FVector& Location)
    {
        const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
        if (Distance2 < Range2) // skips distant navigation points: their squared distance could overflow
            List.InsertSorted(Point, appRound(Distance2));
    };
    // The walk is needed even if an anchor was found, because clearing and DestList still depend
    // on it.
    for (ANavigationPoint* Point = Pawn->XLevel->GetLevelInfo()->NavigationPointList; Point;
         Point = Point->NextNavPoint)
    {
        if (bClearPaths)
            Pawn->clearPath(Point);
        if (!Anchor)
            Add(*this, Point, Pawn->Location);
        if (DestList)
            Add(*DestList, Point, Dest);
    }
    return Anchor != nullptr;
    unguard;
}

UBOOL FSortedPathList::findEndPoint(APawn* Pawn, UBOOL& bOnTop)
{
    guard(FSortedPathList::findEndPoint);
    // A continue in the body runs RemoveAt(0), which moves the next nearest point to the front. On
    // success, the point found is therefore entry 0.
    for (; Count; RemoveAt(0))
    {
        ANavigationPoint* Point = Points[0];
        // The line check comes first because it costs less than simulating the movement. The 1
        // tells pointReachable not to repeat it.
        if (!IsClear(Pawn, Point->Location, GetEye(Pawn)) || !Pawn->pointReachable(Point->Location, 1))
            continue;
        // Only entry 0 becomes a real distance; the entries behind it stay squared.
        // findAltEndPoint relies on this mix.
        Distances[0] = RootOf(Distances[0]);
        // The limit is 48 or the pawn's radius, whichever is larger: a radius of 30 gives 48, a
        // radius of 70 gives 70. bOnTop is written only in this case, so the caller must set it to
        // 0 beforehand. A point that the pawn stands on isn't marked as a route end here.
        if (Distances[0] < Max(NEAR_POINT, FLOAT(appRound(Pawn->CollisionRadius))) &&
            std::abs(Point->Location.Z - Pawn->Location.Z) < Pawn->CollisionHeight)
            bOnTop = 1;
        else
        {
            Point->bRouteEnd = 1;
            Point->EndPointDistance = Distances[0];
        }
        return 1;
    }
    return 0;
    unguard;
}

// ---- Direct routes and alternative starting points ---------------------------------------------------------

UBOOL FSortedPathList::checkAnchorPath(APawn* Pawn, const FVector& Dest)
{
    guard(FSortedPathList::checkAnchorPath);
    const FVector Anchor = Points[0]->Location, Start = Pawn->Location;
    // The test starts at the exact location of the point, since the pawn may stand a little beside
    // it. The cheap distance and line checks come before the pawn is moved.
    if ((Dest - Anchor).SizeSquared() < REACH_Range * REACH_Range && IsClear(Pawn, Dest, Anchor) &&
        Pawn->XLevel->FarMoveActor(Pawn, Anchor, 1, 0))
    {
        if (Pawn->pointReachable(Dest, 0))
            return 1;
        Pawn->XLevel->FarMoveActor(Pawn, Start, 1, 1);
    }
    Count = 1;
    return 0;
    unguard;
}

// Returns whether the pawn can pass the doors on an edge of the path network: there is none, or the pawn can
// open it. Walls don't count, because edges exist only where pawns can get past them.
static UBOOL CanPassDoors(APawn* Pawn, const AActor* From, const AActor* To)
{
    FCheckResult Hit(1.f);
    if (Pawn->XLevel->SingleLineCheck(Hit, Pawn, To->Location, From->Location, TRACE_Solid))
        return 1;
    const AMover* Door = Cast<AMover>(Hit.Actor);
    return !Door || (Pawn->bCanOpenDoors && (Pawn->bIsPlayer || !Door->bPlayersOnlyDoor));
}

void FSortedPathList::expandAnchor(APawn* Pawn)
{
    guard(FSortedPathList::expandAnchor);
    constexpr INT AnchorCost = 1000000;
    ANavigationPoint* Anchor = Points[0];
    // GetStepCost adds this value to the length of an edge, so a step of 300 charged for the
    // anchor costs 1000300. That discourages routes that return to the pawn's own point, while
    // staying below INFINITE_WEIGHT.
    Anchor->SearchCost = AnchorCost;
    const auto Mark = [&](const FReachSpec& Spec)
    {
        ANavigationPoint* End = EndOf(Spec);
        if (Supports(Spec, Pawn) && CanPassDoors(Pawn, Anchor, End))
        {
            End->bRouteEnd = 1;
            End->EndPointDistance = Spec.Distance;
        }
        // Returning 0 makes ForEdges go on, so that all usable neighbours are marked and not just
        // the first.
        return 0;
    };
    ForEdges(Pawn->XLevel, Anchor->OutPaths, Mark);
    unguard;
}

// Looks for a single edge from Start to End, not for a route over several points. Pruned edges
// count too. The result is 0 if Start isn't a navigation point or End is null.
UBOOL APawn::CanMoveTo(AActor* Start, AActor* End)
{
    guard(APawn::CanMoveTo);
    const ANavigationPoint* Point = Cast<ANavigationPoint>(Start);
    const auto Leads = [&](const FReachSpec& Spec)
    { return Spec.End == End && Supports(Spec, this) && CanPassDoors(this, Start, End); };
    return Point && End &&
           (ForEdges(XLevel, Point->OutPaths, Leads) || ForEdges(XLevel, Point->PrunedOutPaths, Leads));
    unguard;
}

void FSortedPathList::findAltEndPoint(APawn* Pawn, AActor*& BestPath)
{
    guard(FSortedPathList::findAltEndPoint);
    constexpr FLOAT MaxHeight = 120;
    // The total cost is the route weight of a point plus the way from the pawn to it. Distances[0]
    // is already a real distance, while the others still need RootOf. The list must not be empty.
    const INT Best = Points[0]->RouteWeight + Distances[0];
    const FVector Direction = BestPath->Location - Pawn->Location;
    FSortedPathList Better;
    for (INT i = 1; i < Count; i++)
    {
        const INT Weight = Points[i]->RouteWeight + RootOf(Distances[i]);
        const FVector Delta = Points[i]->Location - Pawn->Location;
        if (Weight >= Best || std::abs(Delta.Z) >= MaxHeight)
            continue;
        // A point on the other side of the pawn qualifies with any saving. One in roughly the same
        // direction must save more than 15% or 150, whichever is less: a Best of 600 requires a
        // weight below 510, a Best of 2000 one below 1850.
        if ((Delta | Direction) < 0 || Weight < Max(appRound(Best * 0.85f), Best - 150))
            Better.InsertSorted(Points[i], Weight);
    }
    // Better is sorted by total cost, so the first point that passes is the cheapest reachable
    // one, and the costly tests stop there. If none passes, BestPath stays as it was.
    for (INT i = 0; i < Better.Count; i++)
    {
        ANavigationPoint* Point = Better.Points[i];
        if (IsClear(Pawn, Point->Location, GetEye(Pawn)) && Pawn->pointReachable(Point->Location, 1))
        {
            BestPath = Point;
            return;
        }
    }
    unguard;
}

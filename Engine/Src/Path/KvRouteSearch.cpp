// Searches routes to a goal, backwards: from the goal to the points near the pawn.

#include "KvPathList.h"
#include "KvTrial.h"

// ---- Search state and route cache --------------------------------------------------------------------------

void APawn::clearPath(ANavigationPoint* Point)
{
    Point->RouteWeight = INFINITE_WEIGHT;
    Point->OpenNext = Point->OpenPrev = nullptr;
    Point->bRouteEnd = 0;
    Point->SearchCost = Point->bScriptedCost ? Point->eventSpecialCost(this) : Point->BaseCost;
}

void APawn::clearPaths()
{
    guard(APawn::clearPaths);
    for (ANavigationPoint* Point = XLevel->GetLevelInfo()->NavigationPointList; Point;
         Point = Point->NextNavPoint)
        clearPath(Point);
    unguard;
}

void APawn::SetRouteCache(ANavigationPoint* First)
{
    for (AActor*& Entry : RouteCache)
    {
        Entry = First;
        First = First ? First->RouteLink : nullptr;
    }
}

// ---- Open list ---------------------------------------------------------------------------------------------

UBOOL FOpenList::Insert(ANavigationPoint* Current, ANavigationPoint* Point, INT Weight)
{
    constexpr INT MaxSteps = 500;
    const INT Range = Weight / 16;
    ANavigationPoint* Previous = Current;
    // Visited points stay linked, before Current. So all points with more weight than Current come after it.
    for (INT i = Range; i > Range - NumRanges && Previous == Current; i--)
    {
        ANavigationPoint* Near = Recent[DWORD(i) % NumRanges];
        if (Near && Near->RouteWeight / 16 == i && Near->RouteWeight < Weight &&
            Near->RouteWeight > Current->RouteWeight)
            Previous = Near;
    }
    INT Steps = 0;
    for (; Previous->OpenNext && Previous->OpenNext->RouteWeight < Weight; Previous = Previous->OpenNext)
        if (++Steps > MaxSteps)
            return 0;

    if (Point->OpenPrev)
        Point->OpenPrev->OpenNext = Point->OpenNext;
    if (Point->OpenNext)
        Point->OpenNext->OpenPrev = Point->OpenPrev;
    Point->RouteWeight = Weight;
    Point->OpenPrev = Previous;
    Point->OpenNext = Previous->OpenNext;
    Previous->OpenNext = Point;
    if (Point->OpenNext)
        Point->OpenNext->OpenPrev = Point;
    Recent[DWORD(Range) % NumRanges] = Point;
    return 1;
}

// ---- Path network search -----------------------------------------------------------------------------------

UBOOL APawn::breadthPathFrom(AActor* Start, AActor*& BestPath, UBOOL bSinglePath, INT MoveFlags)
{
    guard(APawn::breadthPathFrom);
    constexpr INT MaxPoints = 1000, MaxSinglePoints = 4;
    ANavigationPoint* First = CastChecked<ANavigationPoint>(Start);
    const INT Radius = appRound(CollisionRadius), Height = appRound(CollisionHeight);
    FOpenList Open;
    INT NumPointsVisited = 0;
    for (ANavigationPoint* Current = First; Current; Current = Current->OpenNext)
    {
        if (Current->bRouteEnd)
        {
            First->RouteLink = nullptr;
            BestPath = Current;
            return 1;
        }
        if (!Current->bPlayersOnly || bIsPlayer || Current == First)
        {
            const auto VisitEdge = [&](const FReachSpec& Spec)
            {
                ANavigationPoint* Point = StartOf(Spec);
                if (!Spec.supports(Radius, Height, MoveFlags))
                    return 0;
                const INT Weight = Current->RouteWeight + GetStepCost(Spec, Point) +
                                   (Point->bRouteEnd ? Point->EndPointDistance : 0);
                if (Weight >= Point->RouteWeight)
                    return 0;
                Point->RouteLink = Current;
                return UBOOL(!Open.Insert(Current, Point, Weight));
            };
            if (ForEdges(XLevel, Current->InPaths, VisitEdge))
            {
                GLog->Logf(TEXT("Breadth path list overflow from %s"), Start->GetName());
                return 0;
            }
        }
        NumPointsVisited++;
        if (bSinglePath && NumPointsVisited > MaxSinglePoints)
            return 0;
        if (NumPointsVisited > MaxPoints)
        {
            GLog->Logf(NAME_DevPath, TEXT("1000 navigation nodes searched from %s!"), Start->GetName());
            return 0;
        }
    }
    return 0;
    unguard;
}

// ---- Routes to actors and locations ------------------------------------------------------------------------

// The goal of a route search: an actor or a location.
struct FRouteGoal
{
    AActor* Actor;
    FVector Location;

    ANavigationPoint* GetPoint() const { return Cast<ANavigationPoint>(Actor); }
    // Returns whether the pawn can go straight to the goal from this point. Moves the pawn to the point. actorReachable
    // isn't enough: it fails if another pawn is right below the edge of the floor.
    UBOOL IsReachableFrom(const ANavigationPoint* Point, APawn* Pawn) const
    {
        return Point == Actor ||
               (IsClear(Pawn, Location, Point->Location) &&
                Pawn->XLevel->FarMoveActor(Pawn, Point->Location, 1, 0) &&
                ((Actor && Pawn->actorReachable(Actor, 1)) || Pawn->pointReachable(Location, 1)));
    }
};

// Searches a route that ends at one of the points in the list LastPoints, which are near the goal. The nearest one can
// be a dead end, such as an item on a pedestal above the goal: then tries the next one.
static UBOOL SearchRoute(APawn* Pawn, const FRouteGoal& Goal, const FSortedPathList& LastPoints,
                         UBOOL bSinglePath, AActor*& BestPath)
{
    constexpr INT MaxSearches = 4;
    const auto Search = [&](ANavigationPoint* Last, INT Distance)
    {
        Last->RouteWeight = Distance;
        return Pawn->breadthPathFrom(Last, BestPath, bSinglePath, Pawn->calcMoveFlags());
    };
    INT NumSearches = 0;
    for (INT i = 0; i < LastPoints.Count && NumSearches < MaxSearches; i++)
    {
        ANavigationPoint* Last = LastPoints.Points[i];
        // A failed search has visited all points that lead to its last point. The pawn can't get to any of these.
        const UBOOL IsVisited = NumSearches && Last->RouteWeight < INFINITE_WEIGHT;
        if (IsVisited || !Goal.IsReachableFrom(Last, Pawn))
            continue;
        if (Search(Last, appRound(appSqrt(FLOAT(LastPoints.Distances[i])))))
            return 1;
        NumSearches++;
    }
    return !NumSearches && Goal.Actor && Pawn->bRouteToNearestNode &&
           Search(LastPoints.Points[0], LastPoints.Distances[0]);
}

static UBOOL FindRoute(APawn* Pawn, const FRouteGoal& Goal, UBOOL bSinglePath, AActor*& BestPath,
                       UBOOL bClearPaths)
{
    BestPath = nullptr;
    if (!HasPaths(Pawn->XLevel))
        return 0;
    const FTrial Trial(Pawn);
    FSortedPathList StartList, DestList;
    if (ANavigationPoint* Point = Goal.GetPoint())
        DestList.SetOnly(Point, 0);
    UBOOL bStartFound =
        StartList.FindVisiblePaths(Pawn, bClearPaths, Goal.GetPoint() ? nullptr : &DestList, Goal.Location);
    if (!StartList.Count || !DestList.Count)
        return 0;
    if (!bStartFound && !StartList.findEndPoint(Pawn, bStartFound))
        return 0;

    if (bStartFound)
    {
        ANavigationPoint* Anchor = StartList.Points[0];
        if ((Goal.GetPoint() && Pawn->CanMoveTo(Anchor, Goal.Actor)) ||
            StartList.checkAnchorPath(Pawn, Goal.Location))
        {
            BestPath = Goal.GetPoint() ? Goal.Actor : Anchor;
            return 1;
        }
        StartList.expandAnchor(Pawn);
    }
    if (!SearchRoute(Pawn, Goal, DestList, bSinglePath, BestPath))
        return 0;
    Trial.RestoreLocation();
    if (!bStartFound && !bSinglePath)
        StartList.findAltEndPoint(Pawn, BestPath);
    Pawn->SetRouteCache(static_cast<ANavigationPoint*>(BestPath));
    return 1;
}

UBOOL APawn::findPathToward(AActor* Goal, UBOOL bSinglePath, AActor*& BestPath, UBOOL bClearPaths)
{
    guard(APawn::findPathToward);
    BestPath = nullptr;
    if (!Goal || !HasPaths(XLevel))
        return 0;
    if (APawn* Faller = Cast<APawn>(Goal);
        Faller && Faller->Physics == PHYS_Falling && Physics != PHYS_Flying)
    {
        FVector Landing = Faller->Location;
        {
            const FTrial Trial(Faller);
            Faller->jumpLanding(Faller->Velocity, Landing, 0);
        }
        return findPathTo(Landing, bSinglePath, BestPath, bClearPaths);
    }
    return FindRoute(this, {Goal, Goal->Location}, bSinglePath, BestPath, bClearPaths);
    unguard;
}

UBOOL APawn::findPathTo(FVector Point, UBOOL bSinglePath, AActor*& BestPath, UBOOL bClearPaths)
{
    guard(APawn::findPathTo);
    return FindRoute(this, {nullptr, Point}, bSinglePath, BestPath, bClearPaths);
    unguard;
}

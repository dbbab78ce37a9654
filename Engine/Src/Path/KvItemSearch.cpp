// Finds routes to items, to a random point, and to a point with a given name.

#include <set>

#include "KvPathList.h"
#include "KvTrial.h"

// ---- Routes to items ---------------------------------------------------------------------------------------

void APawn::ReverseRouteFor(ANavigationPoint* Node)
{
    ANavigationPoint* Next = nullptr;
    while (Node)
    {
        ANavigationPoint* Previous = std::exchange(Node->RouteLink, Next);
        Next = Node;
        Node = Previous;
    }
}

// Rates the item at a point by its value to the pawn and the length of the route. Returns whether it beats
// the best one so far. An item that the pawn is touching doesn't count: if the pawn could take it, it would
// be gone.
static UBOOL IsBetterItem(APawn* Pawn, ANavigationPoint* Point, UBOOL PredictsRespawns, FLOAT& BestWeight)
{
    constexpr FLOAT WaitingTime = 5;
    const AInventorySpot* Spot = Cast<AInventorySpot>(Point);
    AInventory* Item = Spot ? Spot->SpotItem : nullptr;
    if (!Item || Item->bDeleteMe || Pawn->IsTouching(Item) ||
        !(Item->IsProbing(ENGINE_Touch) || (PredictsRespawns && Item->SleepTime < WaitingTime)))
        return 0;
    const FLOAT RouteLength = FLOAT(Max(Point->RouteWeight, 1));
    if (Item->DesireabilityLimit / RouteLength <= BestWeight)
        return 0;
    const FLOAT Weight = Item->eventBotDesireability(Pawn) / RouteLength;
    if (Weight <= BestWeight)
        return 0;
    BestWeight = Weight;
    return 1;
}

FLOAT APawn::breadthPathToInventory(AActor* Start, AActor*& BestPath, INT MoveFlags, FLOAT BestWeight,
                                    UBOOL bPredictRespawns)
{
    guard(APawn::breadthPathToInventory);
    constexpr INT FirstCheck = 250, CheckInterval = 50;
    ANavigationPoint *First = CastChecked<ANavigationPoint>(Start), *BestPoint = nullptr;
    const INT Radius = appRound(CollisionRadius), Height = appRound(CollisionHeight);
    FOpenList Open;
    INT CheckCounter = 0;
    First->RouteLink = First->FirstHop = nullptr;
    for (ANavigationPoint* Current = First; Current; Current = Current->OpenNext)
    {
        if (Current->bRouteEnd)
        {
            Current->FirstHop = Current;
            Current->RouteLink = nullptr;
        }
        // This loop visits the navigation points around the pawn, and looks for the best item. Current is the
        // visited point. Hop is the point to which the pawn must go first on its way to Current. If the pawn
        // already stands on Current, Hop is Current itself. If the way begins with a door that the pawn can't
        // open, Hop is null, and an item at Current is ignored.
        ANavigationPoint* Hop = Current == First ? First : Current->FirstHop;
        if (Hop && IsBetterItem(this, Current, bPredictRespawns, BestWeight))
        {
            BestPath = Hop;
            BestPoint = Current;
        }
        const auto VisitEdge = [&](const FReachSpec& Spec)
        {
            ANavigationPoint* Point = EndOf(Spec);
            if (!Spec.supports(Radius, Height, MoveFlags))
                return 0;
            const INT Weight = Current->RouteWeight + GetStepCost(Spec, Point);
            if (Weight >= Point->RouteWeight)
                return 0;
            Point->RouteLink = Current;
            Point->FirstHop = Current->FirstHop;
            return UBOOL(!Open.Insert(Current, Point, Weight));
        };
        if (ForEdges(XLevel, Current->OutPaths, VisitEdge))
            return 0;
        if (++CheckCounter > FirstCheck)
        {
            if (BestWeight > 0)
                break;
            CheckCounter = FirstCheck - CheckInterval;
        }
    }
    ReverseRouteFor(BestPoint);
    return BestWeight;
    unguard;
}

FLOAT APawn::findPathTowardBestInventory(AActor*& BestPath, UBOOL bClearPaths, FLOAT MinWeight,
                                         UBOOL bPredictRespawns)
{
    guard(APawn::findPathTowardBestInventory);
    // Result of findPathTowardBestInventory if the pawn doesn't stand on a navigation point. Usually the
    // result is the weight of the best item: the item's value to the pawn, divided by the length of the
    // route. But the search for items must start at a navigation point. So the pawn is first sent to the
    // nearest one, and the result is ApproachWeight. This is less than the weight of almost any item, so a
    // pawn that already knows of an item prefers that.
    constexpr FLOAT ApproachWeight = 0.00005f;
    BestPath = nullptr;
    if (!HasPaths(XLevel))
        return 0;
    const FTrial Trial(this);
    FSortedPathList StartList;
    UBOOL bStartFound = StartList.FindVisiblePaths(this, bClearPaths);
    if (!StartList.Count || (!bStartFound && !StartList.findEndPoint(this, bStartFound)))
        return 0;
    ANavigationPoint* Anchor = StartList.Points[0];
    if (!bStartFound)
    {
        BestPath = Anchor;
        return ApproachWeight;
    }
    StartList.expandAnchor(this);
    Anchor->RouteWeight = Max(10, StartList.Distances[0]);
    AActor* Point = nullptr;
    const FLOAT Weight = breadthPathToInventory(Anchor, Point, calcMoveFlags(), MinWeight, bPredictRespawns);
    if (Weight <= MinWeight)
        return 0;
    BestPath = Point;
    SetRouteCache(static_cast<ANavigationPoint*>(Point));
    return Weight;
    unguard;
}

// ---- Routes to random points -------------------------------------------------------------------------------

INT APawn::TraverseFrom(AActor* Start, INT MoveFlags)
{
    guard(APawn::TraverseFrom);
    ANavigationPoint* First = CastChecked<ANavigationPoint>(Start);
    const INT Radius = appRound(CollisionRadius), Height = appRound(CollisionHeight);
    First->bRouteEnd = 1;
    TArray<ANavigationPoint*> Marked;
    Marked.AddItem(First);
    for (INT i = 0; i < Marked.Num(); i++)
        ForEdges(XLevel, Marked(i)->OutPaths,
                 [&](const FReachSpec& Spec)
                 {
                     ANavigationPoint* End = EndOf(Spec);
                     if (!End->bRouteEnd && (!End->bPlayersOnly || bIsPlayer) &&
                         Spec.supports(Radius, Height, MoveFlags))
                     {
                         End->bRouteEnd = 1;
                         Marked.AddItem(End);
                     }
                     return 0;
                 });
    return Marked.Num();
    unguard;
}

UBOOL APawn::findRandomDest(AActor*& BestPath)
{
    guard(APawn::findRandomDest);
    constexpr FLOAT Range2 = 500 * 500;
    constexpr INT MaxStarts = 4;
    if (!HasPaths(XLevel))
        return 0;
    ANavigationPoint* List = XLevel->GetLevelInfo()->NavigationPointList;
    FSortedPathList Starts;
    for (ANavigationPoint* Point = List; Point && Starts.Count < MaxStarts; Point = Point->NextNavPoint)
        if (const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
            Distance2 < Range2 && IsClear(this, Point->Location, GetEye(this)))
            Starts.InsertSorted(Point, appRound(appSqrt(Distance2)));

    INT Sum = 0;
    for (INT i = 0; i < Starts.Count; i++)
        if (!Starts.Points[i]->bRouteEnd && actorReachable(Starts.Points[i], 1))
            Sum += TraverseFrom(Starts.Points[i], calcMoveFlags());
    if (!Sum)
        return 0;
    BestPath = nullptr;
    for (ANavigationPoint* Point = List; Point; Point = Point->NextNavPoint)
        if (Point->bRouteEnd)
        {
            BestPath = Point;
            if (Sum * appFrand() <= 1)
                break;
            Sum--;
        }
    return BestPath != nullptr;
    unguard;
}

// ---- Routes to named points --------------------------------------------------------------------------------

// Searches depth-first for a navigation point with a given name, in the order of the points' edge lists.
// BestPath receives the first point of the route, or null if the search fails. The return value is always 0
// and has no meaning.
UBOOL APawn::findPath(ANavigationPoint*& BestPath, AActor* Start, FName Name)
{
    guard(APawn::findPath);
    constexpr INT MaxPoints = 100;
    BestPath = nullptr;
    const ANavigationPoint* First = Cast<ANavigationPoint>(Start);
    if (!First)
        return 0;
    std::set<const ANavigationPoint*> Visited = {First};
    const auto Search = [&](const auto& SearchOn, const ANavigationPoint* From) -> UBOOL
    {
        const auto VisitEdge = [&](const FReachSpec& Spec)
        {
            GLog->Logf(NAME_DevPath, TEXT("startname is %s"), Spec.Start->GetName());
            GLog->Logf(NAME_DevPath, TEXT("endname is %s"), Spec.End->GetName());
            ANavigationPoint* Point = EndOf(Spec);
            if (Visited.size() == MaxPoints || !Visited.insert(Point).second)
                return 0;
            if (Point->GetFName() != Name &&
                (Point->GetClass() != First->GetClass() || !SearchOn(SearchOn, Point)))
                return 0;
            BestPath = Point; // the outermost call sets it last, to the first point of the route
            return 1;
        };
        return ForEdges(XLevel, From->OutPaths, VisitEdge);
    };
    Search(Search, First);
    return 0;
    unguard;
}

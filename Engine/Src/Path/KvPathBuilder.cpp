// Builds the path network, in passes that place nodes and connect them.

#include "Path/KvPathBuilder.h"
#include "KvPathList.h"

// Builds the level's path network by placing path nodes and joining navigation points with edges.
// A full build clears the old network and joins points, lets a scout place more nodes, merges
// crowded nodes and fills long gaps, then clears and joins again so that the edges fit the final
// set of points. The passes share Level and Scout, so Level must be set before points are
// gathered, and the scout must exist before reach is tested. Edges are stored in
// Level->ReachSpecs, and the points' lists hold indices into it, with INDEX_NONE after the last
// one.
static UBOOL HasClassName(const AActor* Actor, const TCHAR* ClassName)
{
    return appStricmp(Actor->GetClass()->GetName(), ClassName) == 0;
}

// Returns a snapshot, so callers may create or destroy points while they loop over it. A point can
// be deleted after the snapshot was taken, which is why loops that destroy points check bDeleteMe
// again, directly or through ValidNode.
TArray<ANavigationPoint*> FPathBuilder::GetPoints() const
{
    TArray<ANavigationPoint*> Points;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (ANavigationPoint* Point = Cast<ANavigationPoint>(Level->Actors(i)); Point && !Point->bDeleteMe)
            Points.AddItem(Point);
    return Points;
}

// Node may be null, and then any live navigation point passes except a lift centre. FillGaps uses
// this to test a single point.
UBOOL FPathBuilder::ValidNode(const ANavigationPoint* Node, const AActor* Other) const
{
    return Other && Other != Node && !Other->bDeleteMe && Other->IsA(ANavigationPoint::StaticClass()) &&
           !Other->IsA(ALiftCenter::StaticClass());
}

// ---- Connections between navigation points -----------------------------------------------------------------

static void ClearEdges(ANavigationPoint* Point)
{
    for (auto* List : {&Point->OutPaths, &Point->InPaths, &Point->PrunedOutPaths})
        std::fill(std::begin(*List), std::end(*List), INDEX_NONE);
}

// A new point needs INDEX_NONE in its lists, because 0 is a valid index and would look like an
// edge.
void ANavigationPoint::Spawned()
{
    Super::Spawned();
    ClearEdges(this);
}

// Inserts an edge of the path network into a navigation point's list, which is sorted by length, longest
// edges first.
static void InsertEdge(ULevel* Level, INT (&List)[PATH_LIST_SIZE], INT Edge)
{
    const INT Distance = Level->ReachSpecs(Edge).Distance;
    INT Position = 0;
    // The loop has no bound of its own, and the shift below drops the last entry, so the last slot
    // must be free. Equal lengths go in front of older ones: with 900 and 500 in the list, a new
    // 500 lands at position 1 and the old one moves to 2.
    while (List[Position] != INDEX_NONE && Level->ReachSpecs(List[Position]).Distance > Distance)
        Position++;
    for (INT i = PATH_LIST_SIZE - 1; i > Position; i--)
        List[i] = List[i - 1];
    List[Position] = Edge;
}

UBOOL AddReachSpec(ULevel* Level, const FReachSpec& Spec)
{
    ANavigationPoint *Start = CastChecked<ANavigationPoint>(Spec.Start),
                     *End = CastChecked<ANavigationPoint>(Spec.End);
    // Both lists are checked before anything is added, so an edge is entered at both ends or not
    // at all. Lists fill from the front, so a used last slot means that the list is full.
    if (Start->OutPaths[PATH_LIST_SIZE - 1] != INDEX_NONE || End->InPaths[PATH_LIST_SIZE - 1] != INDEX_NONE)
        return 0;
    const INT Edge = Level->ReachSpecs.AddItem(Spec);
    InsertEdge(Level, Start->OutPaths, Edge);
    InsertEdge(Level, End->InPaths, Edge);
    return 1;
}

void ListNavigationPoints(ULevel* Level)
{
    // Link is the address of the pointer to fill next, first the list head and then the
    // NextNavPoint of the latest point, so the first point needs no special case. Points without
    // edges are left out, and slot 0 is enough to tell.
    ANavigationPoint** Link = &Level->GetLevelInfo()->NavigationPointList;
    for (INT i = 0; i < Level->Actors.Num(); i++)
    {
        ANavigationPoint* Point = Cast<ANavigationPoint>(Level->Actors(i));
        if (Point && !Point->bDeleteMe &&
            (Point->OutPaths[0] != INDEX_NONE || Point->InPaths[0] != INDEX_NONE))
        {
            *Link = Point;
            Link = &Point->NextNavPoint;
        }
    }
    *Link = nullptr;
}

void FPathBuilder::undefinePaths(ULevel* InLevel)
{
    guard(FPathBuilder::undefinePaths);
    Level = InLevel;
    GLog->Logf(NAME_DevPath, TEXT("Remove %d old reachspecs"), Level->ReachSpecs.Num());
    // From here on the indices in the points' lists refer to nothing, so the loop below must clear
    // the lists of each point that stays.
    Level->ReachSpecs.Empty();
    Level->GetLevelInfo()->NavigationPointList = nullptr;
    for (INT i = 0; i < Level->Actors.Num(); i++)
    {
        GWarn->StatusUpdatef(i, Level->Actors.Num(), TEXT("Undefining Paths"));
        ANavigationPoint* Point = Cast<ANavigationPoint>(Level->Actors(i));
        if (!Point || Point->bDeleteMe)
            continue;
        if (Point->IsA(AWarpZoneMarker::StaticClass()) || Point->IsA(ATriggerMarker::StaticClass()) ||
            Point->IsA(AInventorySpot::StaticClass()) || Point->IsA(AButtonMarker::StaticClass()))
        {
            // The item outlives its marker, so its pointer is cleared before the marker is
            // destroyed.
            if (const AInventorySpot* Spot = Cast<AInventorySpot>(Point); Spot && Spot->SpotItem)
                Spot->SpotItem->MarkerSpot = nullptr;
            Level->DestroyActor(Point);
            continue;
        }
        Point->NextNavPoint = Point->OpenNext = Point->OpenPrev = Point->FirstHop = Point->RouteLink =
            nullptr;
        ClearEdges(Point);
        std::fill(std::begin(Point->VisNoReachPaths), std::end(Point->VisNoReachPaths), nullptr);
    }
    unguard;
}

// Adds one edge for each direction, with fixed values whatever the real distance is. As the
// lengths are equal, InsertEdge puts the newest of these edges first.
static void Join(ULevel* Level, ANavigationPoint* A, ANavigationPoint* B)
{
    for (const auto& [Start, End] : {std::pair(A, B), std::pair(B, A)})
        AddReachSpec(Level, {.Distance = 500,
                             .Start = Start,
                             .End = End,
                             .CollisionRadius = 60,
                             .CollisionHeight = 60,
                             .ReachFlags = REACH_Special,
                             .bPruned = 0});
}

// Joins points to their two nearest partners, measured in a straight line without testing whether
// a pawn can walk there. Partners have exactly the same class or are a baseStation. A baseStation
// can be chosen as a partner but doesn't choose any itself, and a PlayerStart does neither.
void FPathBuilder::definePaths(ULevel* InLevel)
{
    guard(FPathBuilder::definePaths);
    Level = InLevel;
    const TArray<ANavigationPoint*> Points = GetPoints();
    for (ANavigationPoint* Point : Points)
    {
        if (HasClassName(Point, TEXT("PlayerStart")))
            continue;
        GLog->Logf(NAME_DevPath, TEXT("actor 1 is %s"), Point->GetClass()->GetName());
        if (HasClassName(Point, TEXT("baseStation")))
            continue;
        struct
        {
            ANavigationPoint* Point;
            FLOAT Distance;
        } First = {nullptr, 3e8f}, Second = First;
        for (ANavigationPoint* Other : Points)
        {
            if (Other == Point || HasClassName(Other, TEXT("PlayerStart")))
                continue;
            GLog->Logf(NAME_DevPath, TEXT("actor 2 is %s"), Other->GetClass()->GetName());
            if (Other->GetClass() != Point->GetClass() && !HasClassName(Other, TEXT("baseStation")))
                continue;
            GLog->Logf(NAME_DevPath, TEXT("actor2 is %s"), Other->GetClass()->GetName());
            const FLOAT Distance = (Other->Location - Point->Location).Size();
            if (Distance < First.Distance)
            {
                // The former nearest point becomes the second. With distances 700, 300 and 500 in
                // this order, First goes from 700 to 300, Second becomes 700 and is then replaced
                // by 500.
                Second = First;
                First = {Other, Distance};
            }
            else if (Distance < Second.Distance)
                Second = {Other, Distance};
        }
        // Slot 2 in use means three or more outgoing edges, slot 1 two or more. So a point that
        // others have already joined twice adds no edges of its own, and neither does one whose
        // nearest partner has three.
        if (!First.Point || First.Point->OutPaths[2] != INDEX_NONE || Point->OutPaths[1] != INDEX_NONE)
            continue;
        Join(Level, Point, First.Point);
        if (Second.Point)
        {
            GLog->Logf(NAME_DevPath, TEXT("second closest point from %s is %s"), Point->GetName(),
                       Second.Point->GetName());
            Join(Level, Point, Second.Point);
        }
    }
    // This must follow the joins, since points without edges don't get into the list.
    ListNavigationPoints(Level);
    unguard;
}

// ---- Complete network build --------------------------------------------------------------------------------

INT FPathBuilder::buildPaths(ULevel* InLevel, INT Mode)
{
    guard(FPathBuilder::buildPaths);
    const FTime StartTime = appSeconds();
    Level = InLevel;
    // Only nodes from an earlier automatic build go. Path nodes without bAutoBuilt are kept.
    for (ANavigationPoint* Point : GetPoints())
        if (Point->bAutoBuilt && Point->IsA(APathNode::StaticClass()))
            Level->DestroyActor(Point);
    undefinePaths(Level);
    definePaths(Level);

    getScout(Level);
    // These values must be set before createPaths, whose reach tests use this scout.
    Scout->JumpZ = -1;
    Scout->GroundSpeed = 320;
    Scout->MaxStepHeight = 24;
    const INT Count = createPaths(Mode);
    ReleaseScout();
    // The edges made above don't know the nodes that createPaths added or removed, so the network
    // is joined anew.
    undefinePaths(Level);
    definePaths(Level);
    GLog->Logf(TEXT("Total paths build time %f seconds"), (appSeconds() - StartTime).GetFloat());
    return Count;
    unguard;
}

INT FPathBuilder::createPaths(INT)
{
    guard(FPathBuilder::createPaths);
    ClearMarks();
    for (ANavigationPoint* Point : GetPoints())
    {
        if (Point->bDeleteMe ||
            !(Point->IsA(AInventorySpot::StaticClass()) || Point->IsA(APlayerStart::StaticClass())))
            continue;
        GLog->Logf(TEXT("----------------------Starting From %s"), Point->GetName());
        // bRouteEnd serves as the mark for points that were already visited, so the same area
        // isn't explored twice.
        if (Point->bRouteEnd)
            GLog->Logf(TEXT("%s already visited!"), Point->GetName());
        else
            testPathsFrom(Point->Location);
    }
    // Merging comes before filling, so that gaps are measured between the nodes that remain.
    MergePoints();
    FillGaps();
    CoverFloors();

    INT Count = 0;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (APawn* Pawn = Cast<APawn>(Level->Actors(i)))
            Pawn->SetCollision(1, 1, 1);
    // Counted after merging and filling, so the result is the number of automatic nodes that are
    // left, not of those created.
    for (const ANavigationPoint* Point : GetPoints())
        Count += Point->bAutoBuilt;
    return Count;
    unguard;
}

// ---- Merging nearby points ---------------------------------------------------------------------------------

static UBOOL IsAhead(const ANavigationPoint* Point, const FVector& Location)
{
    // The operator | is the dot product. A directional point that faces along X accepts an offset
    // of (100, 50, 0), but not (-10, 50, 0), nor one at a right angle, where the product is 0.
    return !Point->bDirectional || ((Location - Point->Location) | Point->Rotation.Vector()) > 0;
}

// Merges two path nodes only if the remaining one can reach all neighbours of both. The remaining node
// doesn't move to the middle, which is often a doorway, where pawns would get stuck at the frame.
UBOOL FPathBuilder::MergeWith(ANavigationPoint* Point, ANavigationPoint* Other)
{
    constexpr FLOAT Around2 = 800 * 800;
    // MergePoints passes only automatic nodes as Point, so the removed node is always automatic.
    // If both are, Other goes.
    ANavigationPoint *Removed = Other->bAutoBuilt ? Other : Point,
                     *Remaining = Other->bAutoBuilt ? Point : Other;
    const auto AreJoined = [&](ANavigationPoint* From, ANavigationPoint* To)
    {
        FReachSpec Spec = {};
        const UBOOL Result = IsClear(From->Location, To->Location) && Spec.defineFor(From, To, Scout);
        // Restores the size for the next test, whatever defineFor has set.
        Scout->SetCollisionSize(18, 39);
        return Result;
    };
    // Both directions are tested, because a way may work only one way, such as a drop from a
    // ledge. A neighbour that the removed node couldn't reach either doesn't prevent the merge.
    for (ANavigationPoint* Third : GetPoints())
        if (ValidNode(Point, Third) && Third != Other &&
            (Third->Location - Remaining->Location).SizeSquared() < Around2 &&
            ((AreJoined(Removed, Third) && !AreJoined(Remaining, Third)) ||
             (AreJoined(Third, Removed) && !AreJoined(Third, Remaining))))
            return 0;
    GLog->Logf(TEXT("remove %s"), Removed->GetName());
    Level->DestroyActor(Removed);
    return Removed == Point;
}

void FPathBuilder::MergePoints()
{
    constexpr FLOAT Near2 = 128 * 128;
    Scout->SetCollisionSize(18, 39);
    for (ANavigationPoint* Point : GetPoints())
    {
        if (Point->bDeleteMe || !Point->bAutoBuilt)
            continue;
        for (ANavigationPoint* Other : GetPoints())
        {
            if (!ValidNode(Point, Other) || (Other->Location - Point->Location).SizeSquared() >= Near2 ||
                !IsAhead(Point, Other->Location) || !IsClear(Point->Location, Other->Location))
                continue;
            GLog->Logf(NAME_DevPath, TEXT("Found potential merge pair %s and %s"), Point->GetName(),
                       Other->GetName());
            // MergeWith returns true if Point itself was removed, and then the search for its
            // partners must end. If Other was removed, the loop goes on, and ValidNode skips nodes
            // deleted meanwhile.
            if (TestReach(Point->Location, Other->Location) && MergeWith(Point, Other))
                break;
        }
    }
}

// ---- Filling gaps between distant points -------------------------------------------------------------------

UBOOL FPathBuilder::HasPointBetween(ANavigationPoint* From, ANavigationPoint* To)
{
    const FLOAT Distance = (To->Location - From->Location).Size();
    for (ANavigationPoint* Point : GetPoints())
    {
        const FLOAT FirstLeg = (Point->Location - From->Location).Size(),
                    SecondLeg = (To->Location - Point->Location).Size();
        if (!ValidNode(From, Point) || Point == To || FirstLeg >= Distance || SecondLeg >= Distance ||
            !IsAhead(Point, To->Location) || !IsClear(From->Location, Point->Location) ||
            !IsClear(To->Location, Point->Location))
            continue;
        GLog->Logf(NAME_DevPath, TEXT("Try %s Total %f versus %f + %f"), Point->GetName(), Distance, FirstLeg,
                   SecondLeg);
        // The detour must stay under 30 percent. For a distance of 1000, legs of 600 and 650 are
        // accepted, but 700 and 650 are not. The costlier reach tests come last.
        if (FirstLeg + SecondLeg < 1.3f * Distance && TestReach(From->Location, Point->Location) &&
            TestReach(Point->Location, To->Location))
        {
            GLog->Logf(NAME_DevPath, TEXT("Found %s as intermediate"), Point->GetName());
            return 1;
        }
    }
    return 0;
}

void FPathBuilder::FillGaps()
{
    constexpr FLOAT Far2 = 600 * 600;
    for (INT i = 0; i < Level->Actors.Num(); i++) // the loop includes nodes that are added meanwhile
    {
        ANavigationPoint* From = Cast<ANavigationPoint>(Level->Actors(i));
        if (!ValidNode(nullptr, From))
            continue;
        // Each pair is examined in both directions. Long gaps are split repeatedly: 2000 units
        // give halves of 1000, which are split again into 500, and that is no longer above the
        // limit of 600.
        for (INT j = 0; j < Level->Actors.Num(); j++)
        {
            ANavigationPoint* To = Cast<ANavigationPoint>(Level->Actors(j));
            if (!ValidNode(From, To) || (To->Location - From->Location).SizeSquared() <= Far2 ||
                !IsAhead(From, To->Location) || !IsClear(From->Location, To->Location))
                continue;
            GLog->Logf(NAME_DevPath, TEXT("Found potential distant pair %s (%f, %f) and %s (%f, %f)"),
                       From->GetName(), From->Location.X, From->Location.Y, To->GetName(), To->Location.X,
                       To->Location.Y);
            // The node is placed where the scout ended up, since the move can adjust the position
            // or fail if the scout doesn't fit.
            if (TestReach(From->Location, To->Location) && !HasPointBetween(From, To) &&
                Level->FarMoveActor(Scout, (From->Location + To->Location) * 0.5f))
                newPath(Scout->Location);
        }
    }
}

// ---- Removing, showing and hiding path nodes ---------------------------------------------------------------

template<class T>
static INT ForPathNodes(ULevel* Level, T Action)
{
    INT Count = 0;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (APathNode* Node = Cast<APathNode>(Level->Actors(i)); Node && !Node->bDeleteMe)
        {
            Action(Node);
            Count++;
        }
    return Count;
}

// Removes all path nodes, including those that buildPaths would keep. Edges aren't touched here;
// RepairPaths drops those that lose an end.
INT FPathBuilder::removePaths(ULevel* InLevel)
{
    guard(FPathBuilder::removePaths);
    return ForPathNodes(InLevel, [&](APathNode* Node) { InLevel->DestroyActor(Node); });
    unguard;
}

INT FPathBuilder::showPaths(ULevel* InLevel)
{
    guard(FPathBuilder::showPaths);
    // Only the drawing changes, so hidden nodes remain part of the network.
    return ForPathNodes(InLevel, [](APathNode* Node) { Node->DrawType = DT_Sprite; });
    unguard;
}

INT FPathBuilder::hidePaths(ULevel* InLevel)
{
    guard(FPathBuilder::hidePaths);
    return ForPathNodes(InLevel, [](APathNode* Node) { Node->DrawType = DT_None; });
    unguard;
}

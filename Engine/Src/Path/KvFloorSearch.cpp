// Adds navigation points to floors that the scout's walk (KvScoutWalk.cpp) has missed. The scout is a pawn
// that follows a wall of the level to find places for navigation points. It doesn't see areas behind other
// walls, ledges and water.

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include "KvTrial.h"
#include "Path/KvPathBuilder.h"

// A place where the scout can't walk on in one direction: at a wall, a ledge or a bank
struct FPathBuilder::FLedge
{
    FVector Location, Direction;
    ANavigationPoint* Point; // the navigation point from which the location is reachable
    INT Area;
};

struct FPathBuilder::FFloorSearch
{
    // The visited cells, with the number of the area that each belongs to. The scout can walk everywhere in
    // an area.
    std::map<std::array<INT, 3>, INT> VisitedCells;
    INT Area = 0; // the area that the scout is exploring
    TArray<FLedge> Ledges;
    std::set<std::pair<INT, INT>> Joins;             // ways from one area to another
    std::map<std::pair<INT, INT>, INT> NumJoinTests; // how often such a way was looked for
    std::map<ANavigationPoint*, INT> NewPoints;      // with the area of each
    // results of earlier tests whether the scout can walk from one navigation point to another
    std::map<std::pair<const ANavigationPoint*, const ANavigationPoint*>, UBOOL> WalkTests;

    static std::array<INT, 3> GetCell(const FVector& Point)
    {
        // A cell is a little smaller than the 32 units that the scout walks at a time. Otherwise two places
        // at the borders of a cell could share it, and the search would end there.
        constexpr FLOAT Size = 30, Height = 64;
        return {appRound(Point.X / Size), appRound(Point.Y / Size), appRound(Point.Z / Height)};
    }
    UBOOL IsNew(const FVector& Point) { return VisitedCells.insert({GetCell(Point), Area}).second; }
    INT GetArea(const FVector& Point) const // returns 0 if the scout hasn't been there
    {
        const auto Found = VisitedCells.find(GetCell(Point));
        return Found != VisitedCells.end() ? Found->second : 0;
    }
};

// Returns whether the search for floors starts at this navigation point: a player start, an item, a lift exit
// or a teleporter
static UBOOL IsEntrance(const ANavigationPoint* Point)
{
    return Point->IsA(APlayerStart::StaticClass()) || Point->IsA(AInventorySpot::StaticClass()) ||
           Point->IsA(ALiftExit::StaticClass()) || Point->IsA(ATeleporter::StaticClass());
}

constexpr FLOAT WAY_Range = 600;

// Returns whether a pawn can go straight from one place to another that isn't far away.
UBOOL FPathBuilder::IsWayTo(const FVector& Goal, const FVector& Start)
{
    return (Start - Goal).SizeSquared() < WAY_Range * WAY_Range && IsClear(Start, Goal) &&
           TestReach(Start, Goal);
}

UBOOL FPathBuilder::IsWayBetween(const FVector& A, const FVector& B)
{
    return IsWayTo(A, B) && IsWayTo(B, A);
}

// Returns a navigation point from which a pawn can walk to Location, or null if there is none. The scout, a
// pawn that explores the level in small steps, has just reached Location. LastPoint is the navigation point
// from which a pawn can walk to the scout's previous location.
//
// If Location can be reached from LastPoint, too, the result is LastPoint. Otherwise it is the nearest
// suitable point. A point is suitable only if a pawn can walk to it from LastPoint, directly or through one
// more point. This keeps the path network connected: the scout has walked from the area around LastPoint to
// Location, so there must be a route for other pawns, too.
ANavigationPoint* FPathBuilder::FindPointTo(const FVector& Location, ANavigationPoint* LastPoint,
                                            FFloorSearch& Search)
{
    if (IsWayBetween(Location, LastPoint->Location))
        return LastPoint;

    const TArray<ANavigationPoint*> Points = GetPoints();
    const auto CanWalk = [&](const ANavigationPoint* From, const ANavigationPoint* To)
    {
        const auto [Test, IsNew] = Search.WalkTests.insert({{From, To}, 0});
        if (IsNew)
            Test->second = IsWayBetween(To->Location, From->Location);
        return Test->second;
    };
    const auto IsJoined = [&](const ANavigationPoint* Point)
    {
        return CanWalk(LastPoint, Point) || std::ranges::any_of(Points,
                                                                [&](const ANavigationPoint* Middle) {
                                                                    return ValidNode(LastPoint, Middle) &&
                                                                           CanWalk(LastPoint, Middle) &&
                                                                           CanWalk(Middle, Point);
                                                                });
    };
    ANavigationPoint* Best = nullptr;
    FLOAT BestDistance2 = WAY_Range * WAY_Range;
    for (ANavigationPoint* Point : Points)
    {
        const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
        if (ValidNode(LastPoint, Point) && Distance2 < BestDistance2 &&
            IsWayBetween(Location, Point->Location) && IsJoined(Point))
        {
            Best = Point;
            BestDistance2 = Distance2;
        }
    }
    return Best;
}

ANavigationPoint* FPathBuilder::AddPoint(const FVector& Location, INT Area, FFloorSearch& Search)
{
    ANavigationPoint* Point = newPath(Location);
    if (Point)
        Search.NewPoints[Point] = Area;
    return Point;
}

// Moves the scout, a pawn that explores the level, over the whole floor that it can reach on foot from its
// present location. Adds a navigation point wherever a pawn couldn't walk to the scout from an existing one.
// First is the navigation point where this search begins.
void FPathBuilder::CoverFloor(ANavigationPoint* First, FFloorSearch& Search)
{
    constexpr FLOAT Step = 16, MinStep = 12;
    struct FVisitedPlace
    {
        FVector Location;
        ANavigationPoint* Point; // the navigation point from which the location is reachable
    };
    TArray<FVisitedPlace> Places;
    Places.AddItem({Scout->Location, First});
    const FCheckResult Hit(1.f);
    // Walks on from a visited place in this direction, and adds the place where the scout gets to if it is new. Returns 0
    // if something blocks the way.
    const auto WalkOn = [&](FVisitedPlace Place, const FVector& Direction) -> UBOOL
    {
        if (Search.GetArea(Place.Location + Direction * 2) == Search.Area) // visited from another side
            return 1;
        TArray<FVector> Way;
        // Tries to walk on in this direction. If Aside isn't 0, first makes a sidestep of this length.
        const auto Walks = [&](FLOAT Aside)
        {
            Level->FarMoveActor(Scout, Place.Location, 0, 1);
            Way.Empty();
            if (Aside)
            {
                const FVector Side = FVector(-Direction.Y, Direction.X, 0) * (Aside / Step);
                if (TestWalk(Side, Hit, std::abs(Aside) / 2, 0) != TRIAL_Moved)
                    return false;
                Way.AddItem(Scout->Location);
            }
            if (TestWalk(Direction, Hit, MinStep, 0) != TRIAL_Moved ||
                TestWalk(Direction, Hit, MinStep, 0) != TRIAL_Moved)
                return false;
            Way.AddItem(Scout->Location);
            return true;
        };
        // The visited places are 32 units apart, so a narrow door can lie between two of them. The
        // sidesteps find it.
        if (!std::ranges::any_of(std::array<FLOAT, 5>{0, 8, -8, 16, -16}, Walks))
            return 0;
        if (!Search.IsNew(Scout->Location))
            return 1;
        for (const FVector& Location : Way)
        {
            ANavigationPoint* Point = FindPointTo(Location, Place.Point, Search);
            if (!Point)
                Point = AddPoint(Place.Location, Search.Area, Search);
            if (!Point)
                return 1;
            Place = {Location, Point};
        }
        Places.AddItem(Place);
        return 1;
    };
    for (INT i = 0; i < Places.Num(); i++)
    {
        GWarn->StatusUpdatef(i, Places.Num(), TEXT("Searching floors"));
        for (const FVector& Direction :
             {FVector(Step, 0, 0), FVector(0, Step, 0), FVector(-Step, 0, 0), FVector(0, -Step, 0)})
        {
            const FVisitedPlace Place = Places(i);
            if (WalkOn(Place, Direction))
                continue;
            Search.Ledges.AddItem({Place.Location, Direction, Place.Point, Search.Area});
            // Follows a wall that isn't parallel to an axis: there is no other way through a narrow corridor.
            Level->FarMoveActor(Scout, Place.Location, 0, 1);
            FVector Normal = Direction * (-1 / Step);
            FindBlockingNormal(Normal);
            const FVector Wall(-Normal.Y, Normal.X, 0), Along = Wall * (Wall | Direction);
            if (const FLOAT Size = Max(std::abs(Along.X), std::abs(Along.Y)); Size > 1)
                WalkOn(Place, Along * (Step / Size));
        }
    }
}

// Called when the scout has got from a ledge to another floor. If pawns can go this way, too, joins the two floors with
// navigation points, unless that was done before, and explores the floor if it is new.
void FPathBuilder::JoinFloor(const FLedge& Ledge, FFloorSearch& Search)
{
    constexpr INT MaxTests = 8;
    const FVector Landing = Scout->Location;
    const INT OldArea = Search.GetArea(Landing); // 0 if the floor is new
    // Players can also fall deeper than IsWayTo tests, such as from a tower where they start.
    const UBOOL IsDeep = !OldArea && Ledge.Location.Z - Landing.Z > WAY_Range;
    if (OldArea == Ledge.Area || Search.Joins.contains({Ledge.Area, OldArea}) ||
        (OldArea && Search.NumJoinTests[{Ledge.Area, OldArea}]++ >= MaxTests) ||
        (!IsDeep && !IsWayTo(Landing, Ledge.Location)))
        return;
    if (!OldArea)
    {
        Search.Area++;
        Search.IsNew(Landing);
    }
    const INT Area = Search.GetArea(Landing);
    Search.Joins.insert({Ledge.Area, Area});

    const auto IsOnFloor = [&](const ANavigationPoint* Point)
    {
        return ValidNode(nullptr, Point) && IsWayBetween(Landing, Point->Location) &&
               (IsDeep || IsWayTo(Point->Location, Ledge.Location));
    };
    const TArray<ANavigationPoint*> Points = GetPoints();
    const auto Found = std::ranges::find_if(Points, IsOnFloor);
    ANavigationPoint* Point = Found != Points.end() ? *Found : AddPoint(Landing, Area, Search);
    if (!Point)
        return;
    // The points of an area are joined already.
    const auto GetPointArea = [&](const ANavigationPoint* Other)
    { return findScoutStart(Other->Location) ? Search.GetArea(Scout->Location) : 0; };
    const INT PointArea = GetPointArea(Point);
    const UBOOL IsSameArea = PointArea && PointArea == GetPointArea(Ledge.Point);
    if (!IsDeep && !IsSameArea && !IsWayTo(Point->Location, Ledge.Point->Location))
        AddPoint(Ledge.Location, Ledge.Area, Search);
    if (!OldArea)
    {
        Level->FarMoveActor(Scout, Landing, 0, 1);
        CoverFloor(Point, Search);
    }
}

// Looks for floors that pawns can get to from a ledge: on top of a low wall, below the ledge, and beyond a
// gap or water. Pawns jump, drop or swim there. The scout only walks, so it has stopped at the ledge.
void FPathBuilder::CoverFloorsBeyond(const FLedge& Ledge, FFloorSearch& Search)
{
    constexpr INT MaxSteps = 25;
    FVector Place = Ledge.Location;
    FCheckResult Hit(1.f);
    for (INT i = 0; i < MaxSteps && Hit.Time == 1; i++)
    {
        Level->FarMoveActor(Scout, Place, 0, 1);
        TryMove(Scout, Ledge.Direction * 2, Hit);
        Place = Scout->Location;
        FVector Top;
        const UBOOL CanLand = Hit.Time < 1 ? Scout->FindJumpUp(Place, Ledge.Direction, Top, 1) == TRIAL_Moved
                                           : findScoutStart(Place);
        if (CanLand && !Scout->Region.Zone->bLiquidZone)
            JoinFloor(Ledge, Search);
    }
}

// Removes the new points from pits without a way out. A pawn near a pit could otherwise choose such a point
// as the first one of its route, and would find no route. The first areas, up to the number NumStartAreas,
// aren't pits, because they have a player start, a lift or a teleporter. The largest area isn't one either: the
// players can start on a ledge above it.
void FPathBuilder::ClearPits(INT NumStartAreas, FFloorSearch& Search)
{
    std::map<INT, INT> Sizes;
    for (const auto& [Cell, Area] : Search.VisitedCells)
        Sizes[Area]++;
    std::set<INT> Open;
    if (!Sizes.empty())
        Open.insert(std::ranges::max_element(Sizes, {}, [](const auto& Size) { return Size.second; })->first);
    for (INT Area = 0; Area <= NumStartAreas; Area++)
        Open.insert(Area);
    for (size_t Old = 0; Old != Open.size();)
    {
        Old = Open.size();
        for (const auto& [From, To] : Search.Joins)
            if (Open.contains(To))
                Open.insert(From);
    }
    for (const auto& [Point, Area] : Search.NewPoints)
        if (!Open.contains(Area))
            Level->DestroyActor(Point);
}

void FPathBuilder::CoverFloors()
{
    guard(FPathBuilder::CoverFloors);
    FFloorSearch Search;
    for (ANavigationPoint* Point : GetPoints())
    {
        Search.Area++;
        if (IsEntrance(Point) && findScoutStart(Point->Location) && Search.IsNew(Scout->Location))
            CoverFloor(Point, Search);
    }
    const INT NumStartAreas = Search.Area;
    for (INT i = 0; i < Search.Ledges.Num(); i++) // the loop includes ledges that are found meanwhile
        CoverFloorsBeyond(FLedge(Search.Ledges(i)), Search);
    ClearPits(NumStartAreas, Search);
    unguard;
}

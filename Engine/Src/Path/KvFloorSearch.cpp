// Adds navigation points to floors that the scout's walk (KvScoutWalk.cpp) has missed. The scout is a pawn
// that follows a wall of the level to find places for navigation points. It doesn't see areas behind other
// walls.

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include "KvTrial.h"
#include "Path/KvPathBuilder.h"

struct FPathBuilder::FFloorSearch
{
    std::set<std::array<INT, 3>> VisitedCells;
    // results of earlier tests whether the scout can walk from one navigation point to another
    std::map<std::pair<const ANavigationPoint*, const ANavigationPoint*>, UBOOL> WalkTests;

    UBOOL IsNew(const FVector& Point)
    {
        // A cell is a little smaller than the 32 units that the scout walks at a time. Otherwise two places
        // at the borders of a cell could share it, and the search would end there.
        constexpr FLOAT Size = 30, Height = 64;
        return VisitedCells
            .insert({appRound(Point.X / Size), appRound(Point.Y / Size), appRound(Point.Z / Height)})
            .second;
    }
};

// Returns whether the search for floors starts at this navigation point: a player start, an item, a lift exit
// or a teleporter
static UBOOL IsEntrance(const ANavigationPoint* Point)
{
    return Point->IsA(APlayerStart::StaticClass()) || Point->IsA(AInventorySpot::StaticClass()) ||
           Point->IsA(ALiftExit::StaticClass()) || Point->IsA(ATeleporter::StaticClass());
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
    constexpr FLOAT Range2 = 600 * 600;
    const auto Reaches = [&](const ANavigationPoint* Point, const FVector& Goal) -> UBOOL
    {
        return (Point->Location - Goal).SizeSquared() < Range2 && IsClear(Point->Location, Goal) &&
               TestReach(Point->Location, Goal);
    };
    if (Reaches(LastPoint, Location))
        return LastPoint;

    const TArray<ANavigationPoint*> Points = GetPoints();
    const auto CanWalk = [&](const ANavigationPoint* From, const ANavigationPoint* To)
    {
        const auto [Test, IsNew] = Search.WalkTests.insert({{From, To}, 0});
        if (IsNew)
            Test->second = Reaches(From, To->Location);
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
    FLOAT BestDistance2 = Range2;
    for (ANavigationPoint* Point : Points)
    {
        const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
        if (ValidNode(LastPoint, Point) && Distance2 < BestDistance2 && Reaches(Point, Location) &&
            IsJoined(Point))
        {
            Best = Point;
            BestDistance2 = Distance2;
        }
    }
    return Best;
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
    for (INT i = 0; i < Places.Num(); i++)
    {
        GWarn->StatusUpdatef(i, Places.Num(), TEXT("Searching floors"));
        for (const FVector& Direction :
             {FVector(Step, 0, 0), FVector(0, Step, 0), FVector(-Step, 0, 0), FVector(0, -Step, 0)})
        {
            FVisitedPlace Place = Places(i);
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
            if (!std::ranges::any_of(std::array<FLOAT, 5>{0, 8, -8, 16, -16}, Walks) ||
                !Search.IsNew(Scout->Location))
                continue;
            for (const FVector& Location : Way)
            {
                ANavigationPoint* Point = FindPointTo(Location, Place.Point, Search);
                if (!Point)
                    Point = newPath(Place.Location);
                if (!Point)
                    return;
                Place = {Location, Point};
            }
            Places.AddItem(Place);
        }
    }
}

void FPathBuilder::CoverFloors()
{
    guard(FPathBuilder::CoverFloors);
    FFloorSearch Search;
    for (ANavigationPoint* Point : GetPoints())
        if (IsEntrance(Point) && findScoutStart(Point->Location) && Search.IsNew(Scout->Location))
            CoverFloor(Point, Search);
    unguard;
}

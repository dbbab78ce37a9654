#pragma once
// Navigation points near a location, and the open list of route searches.

#include "Engine.h"
#include "Path/KvNavigationPoint.h"

constexpr INT PATH_LIST_SIZE = 16; // maximum number of edges of a navigation point in each direction
constexpr INT NO_ROUTE = 10000000; // weight of a navigation point that the route search hasn't reached

// The 32 navigation points that are nearest to a location, sorted by distance. Stores squared distances until
// the real ones are needed.
class FSortedPathList
{
public:
    static constexpr INT MaxPoints = 32;
    ANavigationPoint* Points[MaxPoints];
    INT Distances[MaxPoints];
    INT Count = 0;

    void SetOnly(ANavigationPoint* Point, INT Distance);
    void InsertSorted(ANavigationPoint* Point, INT Distance);
    void RemoveAt(INT Index);

    // Fills this list with navigation points near the pawn, and DestList with those near Dest, unless they
    // were found before. If the pawn stands on its MoveTarget, the route starts there.
    void FindVisiblePaths(APawn* Pawn, const FVector& Dest, FSortedPathList& DestList, UBOOL bClearPaths,
                          UBOOL& bStartFound, UBOOL& bDestFound);
    UBOOL findEndPoint(APawn* Pawn, UBOOL& bOnTop); // finds the nearest point that the pawn can reach

    // Returns whether Dest can be reached directly from the first point of the list, on which the pawn must
    // stand. If not, removes the other points.
    UBOOL checkAnchorPath(APawn* Pawn, const FVector& Dest);
    void expandAnchor(APawn* Pawn); // lets the backward search also end at neighbours of the pawn's own point

    // Changes BestPath, the first point of the route, to another navigation point near the pawn if the route
    // is shorter from there.
    void findAltEndPoint(APawn* Pawn, AActor*& BestPath);
};

// The ends of a path network edge are always navigation points, which is checked when a level is loaded.
inline ANavigationPoint* StartOf(const FReachSpec& Spec)
{
    return static_cast<ANavigationPoint*>(Spec.Start);
}
inline ANavigationPoint* EndOf(const FReachSpec& Spec)
{
    return static_cast<ANavigationPoint*>(Spec.End);
}

// Calls a function for each edge in a navigation point's list: ForEdges(Level, Point->OutPaths, [](const
// FReachSpec& Spec) { ... }). The function returns 1 to stop; ForEdges returns whether it did.
template<class T>
UBOOL ForEdges(ULevel* Level, const INT (&List)[PATH_LIST_SIZE], T Visit)
{
    for (INT i = 0; i < PATH_LIST_SIZE && List[i] != INDEX_NONE; i++)
        if (Level->ReachSpecs.IsValidIndex(List[i]) && Visit(Level->ReachSpecs(List[i])))
            return 1;
    return 0;
}

inline UBOOL Supports(const FReachSpec& Spec, const APawn* Pawn)
{
    return Spec.supports(appRound(Pawn->CollisionRadius), appRound(Pawn->CollisionHeight),
                         Pawn->calcMoveFlags());
}

// Returns the cost of an edge for the route search. It is always positive, whatever extra cost script has
// set, because the search would never end otherwise. Huge costs are limited to avoid an overflow.
inline INT GetStepCost(const FReachSpec& Spec, const ANavigationPoint* Point)
{
    return Max(Spec.Distance + Min(Point->SearchCost, NO_ROUTE), 1);
}

// Returns whether the level has a path network
inline UBOOL HasPaths(ULevel* Level)
{
    return Level->GetLevelInfo()->NavigationPointList && Level->ReachSpecs.Num();
}

// The open list of a route search: the navigation points that were reached but not visited yet, sorted by
// weight and linked by OpenNext and OpenPrev. Insert walks along the list from its middle or from the current
// point, and fails after MaxSteps. While the list is too short to fail, the walk starts at a point with
// nearly the same weight, which is faster and gives the same list.
class FOpenList
{
public:
    // An earlier route search can have left links at Start. The length of the open list is unknown then.
    explicit FOpenList(ANavigationPoint* Start) : Middle(Start), NumOpen(Start->OpenNext ? NO_ROUTE : 1) {}

    // Inserts a navigation point that was reached from Current into the open list, or moves it within the
    // list. Returns 0 if the walk along the list is too long.
    UBOOL Insert(ANavigationPoint* Current, ANavigationPoint* Point, INT Weight);
    void AdvanceMiddle(); // updates the middle of the open list; must be called after each visited point

private:
    static constexpr INT MaxSteps = 500, NearWidth = 16;
    ANavigationPoint* FindStart(ANavigationPoint* Current, INT Weight);
    ANavigationPoint*& GetNear(INT Weight) { return Near[DWORD(Weight) / NearWidth % std::size(Near)]; }

    ANavigationPoint* Middle;
    INT Balance = 1, NumSteps = 0;
    INT NumOpen; // upper bound of the open list's length
    // The navigation points inserted last, hashed by weight. They are always valid, as visited points stay
    // linked.
    ANavigationPoint* Near[64] = {};
};

#pragma once
// Navigation points near a location, and the open list of route searches.

#include "Engine.h"
#include "Path/KvNavigationPoint.h"

constexpr INT PATH_LIST_SIZE = 16;        // maximum number of edges of a navigation point in each direction
constexpr INT INFINITE_WEIGHT = 10000000; // weight of a navigation point that the route search hasn't reached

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

    // Fills this list with navigation points near the pawn. If the pawn stands on its MoveTarget, stores only this
    // point, and returns 1: the route starts there. Fills DestList, unless it is null, with points near Dest.
    UBOOL FindVisiblePaths(APawn* Pawn, UBOOL bClearPaths, FSortedPathList* DestList = nullptr,
                           const FVector& Dest = FVector(0.f));
    // Searches this list for the navigation point that is nearest to the pawn and that it can reach directly.
    // Removes all nearer points from the list. bOnTop receives 1 if the pawn already stands on the point
    // found. Returns 0 if the pawn can't reach any point.
    UBOOL findEndPoint(APawn* Pawn, UBOOL& bOnTop);

    // Returns whether the pawn can go directly to Dest, without a route. Before the call, the list contains
    // the navigation points where a route could start, and the pawn stands on the first of them. If the pawn
    // can't go directly, its route starts at this first point, so the function removes all others.
    UBOOL checkAnchorPath(APawn* Pawn, const FVector& Dest);
    // Marks the navigation points with which the pawn's route can begin. The pawn stands on the first point
    // of this list, so these are the neighbours of that point.
    void expandAnchor(APawn* Pawn);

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
    return Max(Spec.Distance + Min(Point->SearchCost, INFINITE_WEIGHT), 1);
}

// Returns whether the level has a path network
inline UBOOL HasPaths(ULevel* Level)
{
    return Level->GetLevelInfo()->NavigationPointList && Level->ReachSpecs.Num();
}

// The open list of a route search: the navigation points that the search has reached but not visited yet. The
// list is sorted by weight, which is the cost of the route to a point. OpenNext and OpenPrev link the points.
class FOpenList
{
public:
    // Inserts Point into the open list, or moves it to its new place if the list contains it already. Current
    // is the point that the search is visiting. To find the right place, Insert walks along the list, from Current
    // or from a point that was inserted recently. If it passes more than 500 points, it returns 0, and the search
    // must end. This limits the time that a search can take.
    UBOOL Insert(ANavigationPoint* Current, ANavigationPoint* Point, INT Weight);

private:
    static constexpr INT NumRanges = 64;
    // The last point that was inserted in each range of 16 weights. Ranges at a distance of 64 share an entry.
    ANavigationPoint* Recent[NumRanges] = {};
};

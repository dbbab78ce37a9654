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

    // Fills this list with navigation points near the pawn, and DestList with those near Dest, unless they
    // were found before. If the pawn stands on its MoveTarget, the route starts there.
    void FindVisiblePaths(APawn* Pawn, const FVector& Dest, FSortedPathList& DestList, UBOOL bClearPaths,
                          UBOOL& bStartFound, UBOOL& bDestFound);
    UBOOL findEndPoint(APawn* Pawn, UBOOL& bOnTop); // finds the nearest point that the pawn can reach

    // Returns whether the pawn can go directly to Dest, without a route. Before the call, the list contains
    // the navigation points where a route could start, and the pawn stands on the first of them. If the pawn
    // can't go directly, its route starts at this first point, so the function removes all others.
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
    return Max(Spec.Distance + Min(Point->SearchCost, INFINITE_WEIGHT), 1);
}

// Returns whether the level has a path network
inline UBOOL HasPaths(ULevel* Level)
{
    return Level->GetLevelInfo()->NavigationPointList && Level->ReachSpecs.Num();
}

// The open list of a route search: the navigation points that were reached but not visited yet. They are
// linked by OpenNext and OpenPrev, and sorted by weight, which is the cost of the route to them. Insert walks
// along the list to find the place of a new point. The walk starts in the middle of the list. If the new
// point belongs before the middle, the walk starts at the point that is being visited. A walk over more than
// MaxSteps points fails, and the whole search with it. If the list is so short that no walk can fail, Insert
// takes a short cut: it starts at a recently inserted point with a slightly lower weight. This leads to the
// same place in fewer steps.
class FOpenList
{
public:
    // Creates a list that begins with Start. Script can start a search without clearing the results of an
    // earlier one. Start may then still be linked to points of that search, which become a part of this list.
    // Their number is unknown, so NumOpen gets a huge value. Insert then treats the list as a long one and
    // never takes its short cut.
    explicit FOpenList(ANavigationPoint* Start)
        : Middle(Start)
        , NumOpen(Start->OpenNext ? INFINITE_WEIGHT : 1)
    {
    }

    // Inserts a navigation point that was reached from Current into the open list, or moves it within the
    // list. Returns 0 if the walk along the list is too long.
    UBOOL Insert(ANavigationPoint* Current, ANavigationPoint* Point, INT Weight);
    // Moves the pointer Middle forwards, so that it stays near the middle of the list, where Insert starts
    // its walk. Must be called after each visited point, because the list then begins one point later.
    void AdvanceMiddle();

private:
    static constexpr INT MaxSteps = 500, BucketWidth = 16;
    ANavigationPoint* FindStart(ANavigationPoint* Current, INT Weight);
    ANavigationPoint*& GetRecentPoint(INT Weight)
    {
        return RecentPoints[DWORD(Weight) / BucketWidth % std::size(RecentPoints)];
    }

    ANavigationPoint* Middle;
    INT Balance = 1, NumSteps = 0;
    INT NumOpen; // upper bound of the open list's length
    // The navigation points that were inserted last, hashed by weight. Insert can start its walk along the
    // list at one of them. Visited points needn't be removed from this table, because they keep their links
    // to the rest of the list.
    ANavigationPoint* RecentPoints[64] = {};
};

#pragma once
// Points of the path network near a place.

#include "Engine.h"
#include "Path/KvNavigationPoint.h"

constexpr INT PATH_LIST_SIZE = 16; // edges of a point in each direction
constexpr INT NO_ROUTE = 10000000; // the weight of a point that a search hasn't come to

// The nearest 32 points, sorted by a distance, or by its square until it is needed.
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

    // Fills this list with points near the pawn, and the other one with points near a place, unless they are found already.
    // A pawn that stands on the point to which it went starts there.
    void FindVisiblePaths(APawn* Pawn, const FVector& Dest, FSortedPathList& DestList, UBOOL bClearPaths,
                          UBOOL& bStartFound, UBOOL& bDestFound);
    UBOOL findEndPoint(APawn* Pawn, UBOOL& bOnTop); // the nearest one to which the pawn can move

    // With the point on which the pawn stands as the first one
    UBOOL checkAnchorPath(APawn* Pawn,
                          const FVector& Dest); // whether a place can be reached right from there
    void expandAnchor(APawn* Pawn);             // its neighbours end routes

    // Another point near the pawn may make the way shorter than the one that the search found.
    void findAltEndPoint(APawn* Pawn, AActor*& BestPath);
};

// Both ends of an edge are points: levels are checked for it when they are loaded.
inline ANavigationPoint* StartOf(const FReachSpec& Spec)
{
    return static_cast<ANavigationPoint*>(Spec.Start);
}
inline ANavigationPoint* EndOf(const FReachSpec& Spec)
{
    return static_cast<ANavigationPoint*>(Spec.End);
}

// Walks the numbers of a point's edges: ForEdges(Level, Point->OutPaths, [](const FReachSpec& Spec) { ... }). The visitor
// returns 1 to stop; the result tells whether it did.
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

// A step costs something, whatever script says: else there would be no end. Nor does a huge cost wrap round to a small one.
inline INT GetStepCost(const FReachSpec& Spec, const ANavigationPoint* Point)
{
    return Max(Spec.Distance + Min(Point->SearchCost, NO_ROUTE), 1);
}

// Whether there is a network to search
inline UBOOL HasPaths(ULevel* Level)
{
    return Level->GetLevelInfo()->NavigationPointList && Level->ReachSpecs.Num();
}

// The open list of a search: the points that it has reached but not yet taken, sorted by weight and linked by OpenNext and
// OpenPrev. Insert walks along the list from its middle or from the current point, and fails after MaxSteps. While the list is
// too short to fail, the walk starts at a point of nearly the same weight: that saves time and gives the same list.
class FOpenList
{
public:
    // Links that an earlier search has left at Start make the list longer than is known here.
    explicit FOpenList(ANavigationPoint* Start) : Middle(Start), NumOpen(Start->OpenNext ? NO_ROUTE : 1) {}

    // Sorts a point in that was reached from Current, also if it is in the list already. Returns 0 if the walk is too long.
    UBOOL Insert(ANavigationPoint* Current, ANavigationPoint* Point, INT Weight);
    void AdvanceMiddle(); // called after each taken point

private:
    static constexpr INT MaxSteps = 500, NearWidth = 16;
    ANavigationPoint* FindStart(ANavigationPoint* Current, INT Weight);
    ANavigationPoint*& GetNear(INT Weight) { return Near[DWORD(Weight) / NearWidth % std::size(Near)]; }

    ANavigationPoint* Middle;
    INT Balance = 1, NumSteps = 0;
    INT NumOpen; // an upper bound
    // Points inserted last, hashed by weight. All are valid, as taken points stay linked.
    ANavigationPoint* Near[64] = {};
};

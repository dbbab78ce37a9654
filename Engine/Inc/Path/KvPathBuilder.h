#pragma once
// Builds the network of points by which pawns find their way.

#include "Path/KvNavigationPoint.h"
#include "Path/KvReachSpec.h"

// An edge goes into the lists of both its ends, or nowhere: else pawns would run to and fro between them. Returns 0 when one
// of the lists is full.
ENGINE_API UBOOL AddReachSpec(ULevel* Level, const FReachSpec& Spec);

// Makes the level's list of points. Those without an edge stay out, as searches begin at the nearest one.
ENGINE_API void ListNavigationPoints(ULevel* Level);

// A level whose stored network doesn't hold together has none.
ENGINE_API void CheckPaths(ULevel* Level);

// Walks a scout round the level along its walls, sets points where it can't see the last one any more, and joins them. It
// is used while a level is edited, and does nothing by itself: each operation names its level.
class ENGINE_API FPathBuilder
{
public:
    INT buildPaths(ULevel* InLevel, INT Mode = 0); // returns how many points it has set
    void undefinePaths(ULevel* InLevel);           // removes all edges
    void definePaths(ULevel* InLevel);             // joins each point with the two nearest ones of its kind

    // These return how many points there are.
    INT removePaths(ULevel* InLevel);
    INT showPaths(ULevel* InLevel);
    INT hidePaths(ULevel* InLevel);

    // The scout. Its size is that of most pawns.
    void getScout(ULevel* InLevel);
    APawn* GetScoutPawn() const { return Scout; }
    void ReleaseScout();

private:
    struct FWalk;

    // Passes of a build
    INT createPaths(INT Mode);
    void MergePoints();
    UBOOL MergeWith(ANavigationPoint* Point, ANavigationPoint* Other); // 1 when Point is gone
    void FillGaps();
    UBOOL HasPointBetween(ANavigationPoint* From, ANavigationPoint* To);

    // What the walks have missed (KvFloorSearch.cpp)
    struct FFloorSearch;
    void CoverFloors();
    void CoverFloor(ANavigationPoint* First, FFloorSearch& Search);
    ANavigationPoint* FindPointTo(const FVector& Place, ANavigationPoint* Last, FFloorSearch& Search);

    // The scout's walk (KvScoutWalk.cpp)
    UBOOL findScoutStart(FVector Start);
    void testPathsFrom(FVector Start);
    void Pass2From(FVector Start, FVector Dir, FLOAT Sign);
    void ClearMarks(); // that earlier walks left on points
    void Reanchor(FWalk& Walk, const FVector& Last);
    void PlaceAnchor(FWalk& Walk, const FVector& Last, ANavigationPoint* Nearest);
    ANavigationPoint* newPath(FVector Location);
    UBOOL ValidNode(const ANavigationPoint* Node, const AActor* Other) const;
    INT TestReach(FVector Start, FVector Dest);
    INT TestWalk(FVector Delta, FCheckResult Hit, FLOAT Threshold, UBOOL bAdjust);
    void FindBlockingNormal(FVector& Dir);

    UBOOL HasFloor() const;
    UBOOL IsClear(const FVector& From, const FVector& To) const;
    UBOOL ReachesFrom(AActor* From, const FVector& Dest); // puts the scout there
    TArray<ANavigationPoint*> GetPoints() const;          // those that are there

    ULevel* Level = nullptr;
    APawn* Scout = nullptr;
};

#pragma once
// Builds the path network.

#include "Path/KvNavigationPoint.h"
#include "Path/KvReachSpec.h"

// Adds an edge to the lists of both its nodes. If one list is full, adds it to neither and returns 0: with
// half an edge, pawns would run back and forth.
ENGINE_API UBOOL AddReachSpec(ULevel* Level, const FReachSpec& Spec);

// Builds the level's list of navigation points. It omits points without an edge, because searches start at
// the nearest point.
ENGINE_API void ListNavigationPoints(ULevel* Level);

// Clears the level's path network if the stored one is inconsistent.
ENGINE_API void CheckPaths(ULevel* Level);

// Walks a scout along the level's walls, places a node wherever it loses sight of the last one, and connects
// the nodes. Used while a level is edited. Each operation names its level.
class ENGINE_API FPathBuilder
{
public:
    INT buildPaths(ULevel* InLevel, INT Mode = 0); // returns the number of new nodes
    void undefinePaths(ULevel* InLevel);           // removes all edges
    void definePaths(ULevel* InLevel);             // connects each node with the two nearest ones of its kind

    // Both return the number of nodes.
    INT removePaths(ULevel* InLevel);
    INT showPaths(ULevel* InLevel);
    INT hidePaths(ULevel* InLevel);

    // The scout, which has the size of most pawns
    void getScout(ULevel* InLevel);
    APawn* GetScoutPawn() const { return Scout; }
    void ReleaseScout();

private:
    struct FWalk;

    // Passes of a build
    INT createPaths(INT Mode);
    void MergePoints();
    UBOOL MergeWith(ANavigationPoint* Point, ANavigationPoint* Other); // returns 1 if Point was removed
    void FillGaps();
    UBOOL HasPointBetween(ANavigationPoint* From, ANavigationPoint* To);

    // Search for areas that the walks have missed (KvFloorSearch.cpp)
    struct FFloorSearch;
    void CoverFloors();
    void CoverFloor(ANavigationPoint* First, FFloorSearch& Search);
    ANavigationPoint* FindPointTo(const FVector& Point, ANavigationPoint* Last, FFloorSearch& Search);

    // The scout's walk (KvScoutWalk.cpp)
    UBOOL findScoutStart(FVector Start);
    void testPathsFrom(FVector Start);
    void Pass2From(FVector Start, FVector Dir, FLOAT Sign);
    void ClearMarks(); // clears the marks that earlier walks left on nodes
    void Reanchor(FWalk& Walk, const FVector& Last);
    void PlaceAnchor(FWalk& Walk, const FVector& Last, ANavigationPoint* Nearest);
    ANavigationPoint* newPath(FVector Location);
    UBOOL ValidNode(const ANavigationPoint* Node, const AActor* Other) const;
    INT TestReach(FVector Start, FVector Dest);
    INT TestWalk(FVector Delta, FCheckResult Hit, FLOAT Threshold, UBOOL bAdjust);
    void FindBlockingNormal(FVector& Dir);

    UBOOL HasFloor() const;
    UBOOL IsClear(const FVector& From, const FVector& To) const;
    UBOOL ReachesFrom(AActor* From, const FVector& Dest); // moves the scout to From, and leaves it there
    TArray<ANavigationPoint*> GetPoints() const;          // all navigation points of the level

    ULevel* Level = nullptr;
    APawn* Scout = nullptr;
};

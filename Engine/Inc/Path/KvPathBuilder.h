#pragma once
// Building a level's path network.

#include "Path/KvNavigationPoint.h"
#include "Path/KvReachSpec.h"

// Adds an edge of the path network to the lists of its start and end node. If one of the lists is full,
// returns 0 and changes neither list, because an edge in only one list would make pawns run back and forth.
ENGINE_API UBOOL AddReachSpec(ULevel* Level, const FReachSpec& Spec);

// Builds the level's linked list of navigation points. Omits points without edges: a route search starts at
// the nearest point of the list, and would find no route from a point without edges.
ENGINE_API void ListNavigationPoints(ULevel* Level);

// Removes edges without a valid start or end, and lists the navigation points again. Returns whether there were
// such edges.
UBOOL RepairPaths(ULevel* Level);
// Does the same for a loaded or edited level, and warns the author if there were such edges.
ENGINE_API void CheckPaths(ULevel* Level);

// Builds the path network in the editor. A scout pawn walks along the level's walls. Wherever the scout loses
// sight of the last node, the builder places a new node. Finally, the builder connects the nodes.
class ENGINE_API FPathBuilder
{
public:
    INT buildPaths(ULevel* InLevel, INT Mode = 0); // builds the path network; returns the number of new nodes
    void undefinePaths(ULevel* InLevel);           // removes all edges of the path network
    void definePaths(ULevel* InLevel); // connects each path node with the two nearest nodes of its class

    // Remove, show or hide all path nodes, and return their number.
    INT removePaths(ULevel* InLevel);
    INT showPaths(ULevel* InLevel);
    INT hidePaths(ULevel* InLevel);

    // Functions for the scout, a pawn of average size that tries out the paths
    void getScout(ULevel* InLevel);
    APawn* GetScoutPawn() const { return Scout; }
    void ReleaseScout();

private:
    struct FScoutWalk;

    // Functions for the steps in which buildPaths builds the path network
    INT createPaths(INT Mode);
    void MergePoints();
    UBOOL MergeWith(ANavigationPoint* Point, ANavigationPoint* Other); // returns 1 if Point was removed
    void FillGaps();
    UBOOL HasPointBetween(ANavigationPoint* From, ANavigationPoint* To);

    // Functions that place path nodes on floors that the scout pawn's walks have missed (KvFloorSearch.cpp)
    struct FFloorSearch;
    struct FLedge;
    void CoverFloors();
    void CoverFloor(ANavigationPoint* First, FFloorSearch& Search);
    void CoverFloorsBeyond(const FLedge& Ledge, FFloorSearch& Search);
    void JoinFloor(const FLedge& Ledge, FFloorSearch& Search);
    void ClearPits(INT NumStartAreas, FFloorSearch& Search);
    ANavigationPoint* AddPoint(const FVector& Location, INT Area, FFloorSearch& Search);
    UBOOL IsWayTo(const FVector& Goal, const FVector& Start);
    UBOOL IsWayBetween(const FVector& A, const FVector& B);
    ANavigationPoint* FindPointTo(const FVector& Point, ANavigationPoint* LastPoint, FFloorSearch& Search);

    // Functions for the scout pawn's walk along the walls (KvScoutWalk.cpp)
    UBOOL findScoutStart(FVector Start);
    void testPathsFrom(FVector Start);
    void Pass2From(FVector Start, FVector Dir, FLOAT Sign);
    // Clears the marks that earlier walks of the scout pawn have left on navigation points. They show which
    // points it has reached.
    void ClearMarks();
    void FindFirstAnchor(FScoutWalk& Walk);
    void UpdateAnchor(FScoutWalk& Walk, const FVector& LastLocation);
    void Reanchor(FScoutWalk& Walk, const FVector& LastLocation);
    void PlaceAnchor(FScoutWalk& Walk, const FVector& LastLocation, ANavigationPoint* Nearest);
    void TurnAroundCorner(FScoutWalk& Walk, const FVector& LastLocation);
    void TurnAlongWall(FScoutWalk& Walk);
    ANavigationPoint* newPath(FVector Location);
    UBOOL ValidNode(const ANavigationPoint* Node, const AActor* Other) const;
    INT TestReach(FVector Start, FVector Dest);
    INT TestWalk(FVector Delta, FCheckResult Hit, FLOAT Threshold, UBOOL bAdjust);
    void FindBlockingNormal(FVector& Dir);

    UBOOL HasFloor() const;
    UBOOL IsClear(const FVector& From, const FVector& To) const;
    TArray<ANavigationPoint*> GetPoints() const; // returns all navigation points of the level

    ULevel* Level = nullptr;
    APawn* Scout = nullptr;
};

#pragma once
// The BSP tree of a level's space.

#include "KvWalls.h"

// A leaf of the BSP tree: a convex region that is either solid or open
struct FTreeLeaf
{
    FCell Cell;
    INT iNode, Side; // the tree node and its side that lead to this leaf
    UBOOL IsOpen;
    INT Zone = 0;
    // Additional collision planes, taken from the undivided hull. Without them, boxes would collide with the
    // leaf's edges too early.
    std::vector<INT> PlanesNearby;
};

struct FTreeNode
{
    INT Plane = INDEX_NONE;
    // All walls on Plane. The first one decides whether the node separates solid from open space.
    std::vector<FWall> Walls;
    INT Child[2] = {INDEX_NONE, INDEX_NONE}; // the nodes [0] behind the plane, [1] in front of it
    INT Leaf[2] = {INDEX_NONE, INDEX_NONE};
    FFace Section; // the plane's polygon within the node's region
    // Whether space is open [0] behind the plane, [1] in front of it, according to the walls. A leaf there
    // can differ, because thin walls are dropped.
    UBOOL Outside[2] = {0, 0};

    // Returns whether the node was added without a wall, to correct the tree. If IsCut is set, the node
    // divides a solid leaf whose hull has too many planes. Otherwise, it stores a leaf that its parent node
    // can't store, and its plane lies beyond the world.
    UBOOL IsCorrection() const { return Walls.empty(); }
    UBOOL IsCut = 0;
    FExactPlane CutPlane;
};

// A portal between two zones
struct FDoor
{
    FFace Shape;
    FExactPlane Plane;
    INT Zone[2]; // the zones [0] behind the portal's plane, [1] in front of it
};

class FSpaceTree
{
public:
    FSpaceTree(const FBrushSpace& InSpace, const FBuildOptions& InOptions);

    // Assigns zones to the leaves. Zone 0 is solid space. Open space becomes one zone, or if bSeparate,
    // several zones that are connected only by portals. Walls are cut where the adjacent zone changes.
    void MakeZones(UBOOL bSeparate);

    std::vector<FTreeNode> Nodes;
    std::vector<FTreeLeaf> Leaves;
    INT NumZones = 0;
    QWORD Connectivity[MAX_ZONES] = {}; // bit mask of the zones that share a portal with each zone
    QWORD Visibility[MAX_ZONES] = {};   // bit mask of the zones that are visible from each zone

private:
    INT Divide(FCell Cell, std::vector<FWall> Walls, UBOOL Outside, INT Depth);
    INT ChoosePlane(const std::vector<FWall>& Walls, INT Depth) const;
    void AddLeaf(INT iNode, INT Side, FCell Cell, UBOOL Outside, const FCell* Uncut = nullptr);
    UBOOL CutLeaf(INT iNode, INT Side, const FCell& Cell, UBOOL Outside, const FCell& Uncut);
    void SeparateZones();
    void FindVisibleZones(const std::vector<FDoor>& Doors);
    void CutWallsAtZones(INT iNode);

    const FBrushSpace& Space;
    const FBuildOptions& Options;
    INT NumWalls = 0, NumPlaced = 0; // numbers of walls, and of those in the tree, for the progress dialog
};

// Writes a finished tree into an empty model.
void WriteModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBrushSpace& Space,
                const FSpaceTree& Tree);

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
    // Additional planes for collision checks. Only the parts of a divided solid leaf have them, such as the
    // two halves of a sphere. Collision checks move the planes of a leaf outwards by the size of the moving
    // box. At the edge of the cut, the moved planes of one half stand out from the sphere's round surface.
    // Boxes would collide with empty space there. So this list contains planes of the other half that cut off
    // this space.
    std::vector<INT> PlanesNearby;
};

struct FTreeNode
{
    INT Plane = INDEX_NONE;
    // All walls on Plane, sorted: walls that separate solid from open space come before those that don't. So
    // the first wall tells whether the node separates solid from open space.
    std::vector<FWall> Walls;
    INT Child[2] = {INDEX_NONE, INDEX_NONE}; // the nodes [0] behind the plane, [1] in front of it
    INT Leaf[2] = {INDEX_NONE, INDEX_NONE};
    FFace Section; // the plane's polygon within the node's region
    // Whether the space behind the plane (IsOpenByWalls[0]) and in front of it (IsOpenByWalls[1]) is open, judged by the
    // walls in the tree. Very thin walls are missing from the tree, so this can be wrong for a leaf.
    // FTreeLeaf::IsOpen is always right.
    UBOOL IsOpenByWalls[2] = {0, 0};

    // Returns whether this is an extra node, which has no walls. A node with IsCut divides a solid leaf that
    // has too many planes for collision checks. Any other extra node stores one leaf that its parent can't
    // store. There are two reasons for this. The parent has room for only one solid leaf. And if its value in
    // IsOpenByWalls is wrong for the leaf, the leaf needs a node that corrects the value. The plane of such a node
    // lies outside of the world, so it divides nothing.
    UBOOL IsExtra() const { return Walls.empty(); }
    UBOOL IsCut = 0;
    FExactPlane CutPlane;
};

// A portal between two zones
struct FZonePortal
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
    INT Divide(FCell Cell, std::vector<FWall> Walls, UBOOL IsOpenByWalls, INT Depth);
    INT ChoosePlane(const std::vector<FWall>& Walls, INT Depth) const;
    void AddLeaf(INT iNode, INT Side, FCell Cell, UBOOL IsOpenByWalls, const FCell* Uncut = nullptr);
    UBOOL CutLeaf(INT iNode, INT Side, const FCell& Cell, UBOOL IsOpenByWalls, const FCell& Uncut);
    void SeparateZones();
    void FindVisibleZones(const std::vector<FZonePortal>& ZonePortals);
    void CutWallsAtZones(INT iNode);

    const FBrushSpace& Space;
    const FBuildOptions& Options;
    INT NumWalls = 0, NumPlaced = 0; // numbers of walls, and of those in the tree, for the progress dialog
};

// Writes a finished tree into an empty model.
void WriteModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBrushSpace& Space,
                const FSpaceTree& Tree);

#pragma once
// The BSP tree of a level's space.

#include "KvWalls.h"

// A leaf of the BSP tree: a convex region that is either solid or open
struct FTreeLeaf
{
    FCell Cell;
    INT iNode, Side; // the tree node and its side that lead to this leaf
    UBOOL IsOpen;
    UBOOL IsVisible; // whether the leaf belongs to a zone; true for all open leaves (FBrushSpace::IsVisible)
    INT Zone = 0;
};

struct FTreeNode
{
    INT Plane = INDEX_NONE;
    // All walls that lie on the node's plane. Most walls have solid space behind them and open space in
    // front. Others, such as the surface of water, separate nothing, and are last in this array.
    // So the first wall tells whether the plane separates solid from open space.
    std::vector<FWall> Walls;
    INT Child[2] = {INDEX_NONE, INDEX_NONE}; // the nodes [0] behind the plane, [1] in front of it
    INT Leaf[2] = {INDEX_NONE, INDEX_NONE};
    FFace Section; // the part of the plane that lies inside the region divided by this node
    // Whether the space behind the plane (IsOpenByWalls[0]) and in front of it (IsOpenByWalls[1]) is open,
    // judged by the walls in the tree. Very thin walls are missing from the tree, so this can be wrong for a
    // leaf. FTreeLeaf::IsOpen is always right.
    UBOOL IsOpenByWalls[2] = {0, 0};

    // Returns whether this is an extra node. Normal nodes divide space at the plane of their walls. An extra
    // node has no walls. It was added because of a leaf, which is a convex region of space. There are two
    // kinds:
    // - A node with IsCut divides a solid leaf that has many planes, as these would make collision checks slow.
    // - Any other extra node divides nothing, and only stores a single leaf. Its plane lies far outside
    //   of the world, so the whole leaf is on one side of it. The function AddLeaf explains when a
    //   leaf needs such a node.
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

    // Assigns zones to the leaves. Zone 0 is solid space. Visible space becomes one zone, or if SeparatesZones,
    // several zones that are connected only by portals. Walls are cut where the adjacent zone changes.
    void MakeZones(UBOOL SeparatesZones);

    std::vector<FTreeNode> Nodes;
    std::vector<FTreeLeaf> Leaves;
    INT NumZones = 0;
    QWORD Connectivity[MAX_ZONES] = {}; // bit mask of the zones that share a portal with each zone
    QWORD Visibility[MAX_ZONES] = {};   // bit mask of the zones that are visible from each zone

    // What is on one side of a node: another node that divides the space there, or else a leaf. If extra nodes divide the
    // leaf, iLeaf is one of its parts, which all have the same zone.
    struct FNeighbour
    {
        INT iNode = INDEX_NONE, iLeaf = INDEX_NONE;
    };
    FNeighbour GetNeighbour(INT iNode, INT Side) const;
    INT GetZone(INT iLeaf) const { return iLeaf == INDEX_NONE ? 0 : Leaves[iLeaf].Zone; }

private:
    INT Divide(FCell Cell, std::vector<FWall> Walls, UBOOL IsOpenByWalls, INT Depth);
    INT ChoosePlane(const std::vector<FWall>& Walls, INT Depth) const;
    void AddLeaf(INT iNode, INT Side, FCell Cell, UBOOL IsOpenByWalls);
    UBOOL CutLeaf(INT iNode, INT Side, const FCell& Cell, UBOOL IsOpenByWalls);
    void SeparateZones();
    void FindVisibleZones(const std::vector<FZonePortal>& ZonePortals);
    void CutWallsAtZones(INT iNode);

    const FBrushSpace& Space;
    const FBuildOptions& Options;
    INT NumWalls = 0, NumPlaced = 0; // numbers of walls, and of those in the tree, for the progress dialog
};

// Writes a finished BSP tree into an empty model. The game reads the level's geometry from this model.
void WriteModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBrushSpace& Space,
                const FSpaceTree& Tree);

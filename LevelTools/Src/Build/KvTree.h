#pragma once
// The tree that divides space along its walls.

#include "KvWalls.h"

// A convex piece of space that is all solid or all open
struct FTreeLeaf
{
    FCell Cell;
    INT iNode, Side; // where it hangs
    UBOOL IsOpen;
    INT Zone = 0;
    std::vector<INT> PlanesNearby; // of the hull that it was cut from. Boxes would stop early where these end
};

struct FTreeNode
{
    INT Plane = INDEX_NONE;
    std::vector<FWall> Walls;                // on this plane. The first one decides what the node parts
    INT Child[2] = {INDEX_NONE, INDEX_NONE}; // behind and in front
    INT Leaf[2] = {INDEX_NONE, INDEX_NONE};
    FFace Section;             // the share that the space here has of the plane
    UBOOL Outside[2] = {0, 0}; // the state of each side, as the walls tell it

    // A node that only sets right what the tree says about the leaf below it, with a plane beyond the world; or that cuts
    // a solid leaf in two, as its hull has more planes than traces read.
    UBOOL IsCorrection() const { return Walls.empty(); }
    UBOOL IsCut = 0;
    FExactPlane CutPlane;
};

// An opening between two zones
struct FDoor
{
    FFace Shape;
    FExactPlane Plane;
    INT Zone[2]; // behind it and in front
};

class FSpaceTree
{
public:
    FSpaceTree(const FBrushSpace& InSpace, const FBuildOptions& InOptions);

    // Number 0 is solid. Open space is one zone, or separate ones that only meet at portals: then each wall is cut where
    // the zone next to it changes.
    void MakeZones(UBOOL bSeparate);

    std::vector<FTreeNode> Nodes;
    std::vector<FTreeLeaf> Leaves;
    INT NumZones = 0;
    QWORD Connectivity[MAX_ZONES] = {}; // the zones that portals join to each,
    QWORD Visibility[MAX_ZONES] = {};   // and those that may be seen from it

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
    INT NumWalls = 0, NumPlaced = 0; // how far it is
};

// Stores a finished tree in an empty model.
void WriteModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBrushSpace& Space,
                const FSpaceTree& Tree);

// Validates a loaded model once, so that all other code can trust its indices.

#include <vector>
#include "Engine.h"

// Walks a model's nodes, surfaces, light map entries and vertices, and throws at the first index
// or count that is out of range. UModel::CheckLoaded first works out which positions in LeafHulls
// begin a complete hull list, then tests each node against that and the other arrays. After the
// node loop it follows the links from node 0 to rule out cycles and extreme depth. That order
// matters, because the walk uses the links as array indices without testing them again.
static void Require(UBOOL Condition, const UModel* Model, const TCHAR* What)
{
    if (!Condition)
        appThrowf(TEXT("%s is damaged: %s"), Model->GetFullName(), What);
}

static UBOOL IsIndexOrNone(const FArray& Array, INT Index)
{
    return Index == INDEX_NONE || Array.IsValidIndex(Index);
}

// Returns for each index of LeafHulls whether a valid collision hull starts there. A hull consists of node
// indices, an end marker, and a box.
static std::vector<bool> FindHullLists(const UModel& Model)
{
    constexpr INT BoxSize = 6;
    std::vector<bool> IsList(Model.LeafHulls.Num() + 1);
    // Runs from the end so that the answer for i + 1 is known when i is reached. The extra last
    // element of IsList stays false, which rejects a list that runs off the array without an end
    // marker.
    for (INT i = Model.LeafHulls.Num() - 1; i >= 0; i--)
    {
        const INT Entry = Model.LeafHulls(i);
        // With 10 entries, an end marker at 3 leaves room for the box (3 + 6 < 10), and one at 4
        // doesn't. HULL_FLIPPED is masked off because it shares the number with the node index.
        IsList[i] = Entry == INDEX_NONE
                        ? i + BoxSize < Model.LeafHulls.Num()
                        : Model.Nodes.IsValidIndex(Entry & ~UModel::HULL_FLIPPED) && IsList[i + 1];
    }
    return IsList;
}

// Returns whether the model's BSP nodes form a tree that is not too deep for recursion.
static UBOOL IsTree(const UModel& Model)
{
    constexpr INT MaxDepth = 4096;
    struct FPendingNode
    {
        INT iNode, Depth;
    };
    std::vector<bool> Seen(Model.Nodes.Num());
    std::vector<FPendingNode> PendingNodes;
    if (Model.Nodes.Num())
        PendingNodes.push_back({0, 1});
    while (!PendingNodes.empty())
    {
        const FPendingNode Pending = PendingNodes.back();
        PendingNodes.pop_back();
        // Reaching a node twice means a cycle or a shared child. Stopping here also guarantees
        // that the loop ends.
        if (Seen[Pending.iNode] || Pending.Depth > MaxDepth)
            return 0;
        Seen[Pending.iNode] = true;
        const FBspNode& Node = Model.Nodes(Pending.iNode);
        for (const INT iChild : Node.iChild)
            if (iChild != INDEX_NONE)
                PendingNodes.push_back({iChild, Pending.Depth + 1});
        // Nodes linked through iPlane keep the same depth, so a long chain of them doesn't count
        // towards MaxDepth.
        if (Node.iPlane != INDEX_NONE)
            PendingNodes.push_back({Node.iPlane, Pending.Depth});
    }
    return 1;
}

void UModel::CheckLoaded() const
{
    guard(UModel::CheckLoaded);
    const std::vector<bool> IsHullList = FindHullLists(*this);
    for (const FBspNode& Node : Nodes)
    {
        Require(Node.NumVertices <= FPoly::MAX_VERTICES, this, TEXT("a node has too many vertices"));
        if (Node.NumVertices)
            Require(Node.iFirstVert >= 0 && Node.iFirstVert <= Verts.Num() - Node.NumVertices, this,
                    TEXT("a node's vertices"));
        Require(Surfs.IsValidIndex(Node.iSurf) || (Node.iSurf == INDEX_NONE && !Node.NumVertices), this,
                TEXT("a node's surface"));
        Require(IsIndexOrNone(Nodes, Node.iChild[0]) && IsIndexOrNone(Nodes, Node.iChild[1]) &&
                    IsIndexOrNone(Nodes, Node.iPlane),
                this, TEXT("a node's links"));
        Require(Node.iCollisionHull == INDEX_NONE ||
                    (LeafHulls.IsValidIndex(Node.iCollisionHull) && IsHullList[Node.iCollisionHull]),
                this, TEXT("a hull"));
        Require(IsIndexOrNone(Bounds, Node.iRenderBox), this, TEXT("a node's box"));
        Require(IsIndexOrNone(Leaves, Node.iLeaf[0]) && IsIndexOrNone(Leaves, Node.iLeaf[1]), this,
                TEXT("a node's leaves"));
        Require(Node.iZone[0] < MAX_ZONES && Node.iZone[1] < MAX_ZONES, this, TEXT("a node's zones"));
    }
    Require(IsTree(*this), this, TEXT("its nodes form no tree"));
    for (const FBspSurf& Surf : Surfs)
        Require(Points.IsValidIndex(Surf.iBase) && Vectors.IsValidIndex(Surf.iNormal) &&
                    Vectors.IsValidIndex(Surf.iTextureU) && Vectors.IsValidIndex(Surf.iTextureV) &&
                    IsIndexOrNone(LightMap, Surf.iLightMap),
                this, TEXT("a surface"));
    // Two negative sizes would give a positive product, so each is tested for its sign. The
    // product is computed in 64 bits because it could overflow an INT and look small.
    for (const FLightMapIndex& Index : LightMap)
        Require(Index.IndexU > 0 && Index.IndexV > 0 &&
                    SQWORD(Index.IndexU) * Index.IndexV <= FLightMapIndex::MAX_POINTS,
                this, TEXT("a light map"));
    for (const FVert& Vert : Verts)
        Require(Points.IsValidIndex(Vert.iPoint), this, TEXT("a vertex"));
    unguard;
}

// Writes a built BSP tree into a model.

#include <algorithm>
#include <map>
#include <tuple>
#include "KvTree.h"
#include "World/KvNodeFlags.h"

// An array without duplicates. Add returns the value's index.
class FVectorPool
{
public:
    explicit FVectorPool(DOUBLE InGrid) : Grid(InGrid) {}
    INT Add(const FVector& V)
    {
        const auto [It, IsNew] = Known.emplace(
            std::make_tuple(std::llround(V.X / Grid), std::llround(V.Y / Grid), std::llround(V.Z / Grid)),
            Values.Num());
        if (IsNew)
            Values.AddItem(V);
        return It->second;
    }

    TArray<FVector> Values;

private:
    DOUBLE Grid;
    std::map<std::tuple<SQWORD, SQWORD, SQWORD>, INT> Known;
};

// Returns additional collision planes for the sharp edges of a solid region, such as the rim of a bowl, or the edge
// where a large ball was cut in half (FSpaceTree::CutLeaf).
//
// A collision check moves all planes of the region outwards by the size of the moving box. The moved planes of the
// bowl's top and of its side then meet far outside of the rim, and players would stop in front of it. The checks cut
// this empty space off (IsSeparatedByEdge), but only where both faces look in directions less than 90 degrees apart. So
// a sharper edge gets a plane in the middle between its faces, which halves the angle. Edges that no player can reach
// need none.
static std::vector<FExactPlane> FindEdgePlanes(const FBrushSpace& Space, const FCell& Cell)
{
    constexpr DOUBLE Room = 16; // about half the width of a player
    std::vector<FExactPlane> Found;
    for (size_t i = 0; i < Cell.Sides.size(); i++)
        for (size_t j = 0; j < i; j++)
        {
            const FExactVector &A = Cell.Sides[i].Plane.Normal, &B = Cell.Sides[j].Plane.Normal, Sum = A + B;
            if ((A | B) > -0.001 || Sum.Size() < 0.01)
                continue;
            FFace Edge;
            for (const FExactVector& Corner : Cell.Sides[i].Face.Corners)
                if (std::fabs(Cell.Sides[j].Plane.Distance(Corner)) <= SameDistance)
                    Edge.Corners.push_back(Corner);
            if (Edge.Corners.size() < 2)
                continue;
            const FExactVector Out = Sum * (1 / Sum.Size()), Centre = Edge.Centre();
            const auto HasRoom = [&](const FExactVector& Point)
            { return Space.IsOpen(Centre + (Point - Centre) * 0.9 + Out * Room); };
            if (HasRoom(Centre) || std::ranges::any_of(Edge.Corners, HasRoom))
                Found.push_back({Out, Centre | Out});
        }
    return Found;
}

class FModelWriter
{
public:
    FModelWriter(UModel* InModel, const TArray<FBuildBrush>& InBrushes, const FBrushSpace& InSpace,
                 const FSpaceTree& InTree)
        : Model(InModel)
        , Brushes(InBrushes)
        , Space(InSpace)
        , Tree(InTree)
        , SurfOfFace(Space.Faces.size(), INDEX_NONE)
    {
    }

    void Write()
    {
        if (Tree.Nodes.empty())
            return; // no BSP tree: all space is open, or all is solid
        // Each node of the tree becomes a node of the model with the same index. If a tree node has several
        // walls, it needs several nodes in the model. The additional ones are stored after all others, so
        // that they don't change any index.
        Nodes.Add(INT(Tree.Nodes.size()));
        for (INT i = 0; i < INT(Tree.Nodes.size()); i++)
            AddNode(i);
        AddBounds();

        Model->Points += Points.Values;
        Model->Vectors += Vectors.Values;
        Model->Verts += Verts;
        Model->Surfs += Surfs;
        Model->Nodes += Nodes;
        Model->LinkSurfNodes();
        Model->NumZones = Tree.NumZones;
        for (INT i = 0; i < Tree.NumZones; i++)
        {
            Model->Zones[i].Connectivity |= Tree.Connectivity[i];
            if (Tree.Visibility[i])
                Model->Zones[i].Visibility = Tree.Visibility[i];
        }
    }

private:
    // ---- Nodes

    static FBspNode EmptyNode(const FPlane& Plane)
    {
        FBspNode Node{};
        Node.Plane = Plane;
        Node.iSurf = Node.iPlane = Node.iCollisionHull = Node.iRenderBox = INDEX_NONE;
        Node.iChild[0] = Node.iChild[1] = Node.iLeaf[0] = Node.iLeaf[1] = INDEX_NONE;
        return Node;
    }

    void AddNode(INT iNode)
    {
        const FTreeNode& TreeNode = Tree.Nodes[iNode];
        if (TreeNode.IsExtra())
            Nodes(iNode) =
                MakeExtraNode(GetExtraPlane(TreeNode), TreeNode.IsCut ? NF_Unseen | NF_NotSolid : NF_Unseen);
        INT iLast = INDEX_NONE;
        for (const FWall& Wall : TreeNode.Walls)
            for (size_t iFirst = 1; iFirst + 1 < Wall.Shape.Corners.size(); iFirst += FPoly::MAX_VERTICES - 2)
            {
                const INT iNew = iLast == INDEX_NONE ? iNode : Nodes.Add();
                Nodes(iNew) = MakeNode(Wall, iFirst);
                if (iLast != INDEX_NONE)
                    Nodes(iLast).iPlane = iNew;
                iLast = iNew;
            }
        for (const INT Side : {0, 1})
        {
            Nodes(iNode).iChild[Side] = TreeNode.Child[Side];
            if (TreeNode.Child[Side] != INDEX_NONE)
                continue;
            if (TreeNode.Leaf[Side] != INDEX_NONE)
                SetLeaf(iNode, Side, Tree.Leaves[TreeNode.Leaf[Side]]);
            else if (TreeNode.IsOpenByWalls[Side] && !Nodes(iNode).iZone[Side])
                // This side of the node is open space, but so thin that it has no leaf. It gets the zone of
                // an open leaf nearby, because zone 0 would mean solid space.
                Nodes(iNode).iZone[Side] = BYTE(FindZone(iNode));
        }
    }

    // Creates a node for a wall, or for a part of it. A node can store only a limited number of vertices, so
    // a wall with many vertices is divided among several nodes. iFirst is the wall's corner at which this
    // part begins.
    FBspNode MakeNode(const FWall& Wall, size_t iFirst)
    {
        const FExactPlane& Plane = Space.Planes[Wall.Plane];
        const DWORD PolyFlags = Space.Faces[Wall.iFace].PolyFlags;
        FBspNode Node = EmptyNode(FPlane(Plane.Normal.ToFloat(), FLOAT(Plane.W)));
        Node.iSurf = AddSurf(Wall);
        Node.iFirstVert = Verts.Num();
        const size_t iEnd = std::min(iFirst + FPoly::MAX_VERTICES - 1, Wall.Shape.Corners.size());
        AddVert(Wall.Shape.Corners[0]);
        for (size_t i = iFirst; i < iEnd; i++)
            AddVert(Wall.Shape.Corners[i]);
        Node.NumVertices = BYTE(Verts.Num() - Node.iFirstVert);
        Node.NodeFlags = (Wall.Kind == WALL_NotSolid ? NF_NotSolid : 0) | GetNodeFlags(PolyFlags);
        Node.iZone[0] = Wall.Zone[0];
        Node.iZone[1] = Wall.Zone[1];
        Node.ZoneMask = (QWORD(1) << Wall.Zone[0]) | (QWORD(1) << Wall.Zone[1]);
        return Node;
    }

    // Returns the plane of an extra node (FTreeNode::IsExtra). If the node doesn't cut a leaf, the plane is far outside of
    // the world, so that the whole leaf is on the side to which it belongs.
    static FPlane GetExtraPlane(const FTreeNode& TreeNode)
    {
        const FLOAT W = TreeNode.Leaf[1] != INDEX_NONE ? -BeyondWorld : BeyondWorld;
        return TreeNode.IsCut ? FPlane(TreeNode.CutPlane.Normal.ToFloat(), FLOAT(TreeNode.CutPlane.W))
                              : FPlane(0.f, 0.f, 1.f, W);
    }

    // Creates a node without a visible polygon.
    FBspNode MakeExtraNode(const FPlane& Plane, BYTE NodeFlags)
    {
        if (iExtraSurf == INDEX_NONE)
        {
            FBspSurf Surf{};
            Surf.PolyFlags = PF_Invisible;
            Surf.iBase = Points.Add(FVector(0.f, 0.f, -BeyondWorld));
            Surf.iNormal = Vectors.Add(FVector(0.f, 0.f, 1.f));
            Surf.iTextureU = Vectors.Add(FVector(1.f, 0.f, 0.f));
            Surf.iTextureV = Vectors.Add(FVector(0.f, 1.f, 0.f));
            Surf.iLightMap = Surf.iBrushPoly = INDEX_NONE;
            iExtraSurf = Surfs.AddItem(Surf);
            iExtraVert = Verts.Num();
            for (INT i = 0; i < 3; i++)
                Verts.AddItem({Surf.iBase, INDEX_NONE});
        }
        FBspNode Node = EmptyNode(Plane);
        Node.iSurf = iExtraSurf;
        Node.iFirstVert = iExtraVert;
        Node.NumVertices = 3;
        Node.NodeFlags = NodeFlags;
        return Node;
    }

    // ---- Leaves

    void SetLeaf(INT iNode, INT Side, const FTreeLeaf& Leaf)
    {
        Nodes(iNode).iZone[Side] = BYTE(Leaf.Zone);
        if (Leaf.IsOpen)
            Nodes(iNode).iLeaf[Side] = Model->Leaves.AddItem({Leaf.Zone, INDEX_NONE, INDEX_NONE, 0});
        else
            AddHull(iNode, Leaf);
    }

    void AddHull(INT iNode, const FTreeLeaf& Leaf)
    {
        Nodes(iNode).iCollisionHull = Model->LeafHulls.Num();
        for (const FCell::FSide& Side : Leaf.Cell.Sides)
            if (Side.PlaneId != INDEX_NONE)
                Model->LeafHulls.AddItem(Side.PlaneId);
        for (const FExactPlane& Plane : FindEdgePlanes(Space, Leaf.Cell))
        {
            // Collision hulls refer to nodes, so the plane gets one. It isn't part of the tree.
            const FBspNode Node = MakeExtraNode(FPlane(Plane.Normal.ToFloat(), FLOAT(Plane.W)), NF_Unseen);
            Model->LeafHulls.AddItem(Nodes.AddItem(Node));
        }
        Model->LeafHulls.AddItem(INDEX_NONE);
        const FExactBox Box = Leaf.Cell.Bounds();
        for (const FExactVector& Corner : {Box.Min, Box.Max})
            for (const DOUBLE Value : {Corner.X, Corner.Y, Corner.Z})
                Model->LeafHulls.AddItem(std::bit_cast<INT>(FLOAT(Value)));
    }

    // Returns the zone of any open leaf below the node, or 0 if there is none.
    INT FindZone(INT iNode) const
    {
        for (const INT Side : {1, 0})
        {
            const INT iLeaf = Tree.Nodes[iNode].Leaf[Side], iChild = Tree.Nodes[iNode].Child[Side];
            if (iLeaf != INDEX_NONE && Tree.Leaves[iLeaf].IsOpen)
                return Tree.Leaves[iLeaf].Zone;
            if (const INT Zone = iChild != INDEX_NONE ? FindZone(iChild) : 0)
                return Zone;
        }
        return 0;
    }

    // Computes the bounding box of each node, and its zone mask, which contains the zones below the node.
    // Starts with the last node, because a node needs the results of its children, which have higher indexes.
    //
    // The box of a node contains all walls and all visible space below it. A box around the walls alone would be
    // too small: the renderer skips a node whose box is out of view, but a mover may be visible in that
    // space.
    void AddBounds()
    {
        std::vector<FExactBox> Boxes(Tree.Nodes.size());
        Model->Bounds.Add(INT(Tree.Nodes.size()));
        for (INT i = INT(Tree.Nodes.size()) - 1; i >= 0; i--)
        {
            const FTreeNode& TreeNode = Tree.Nodes[i];
            FBspNode& Node = Nodes(i);
            for (const FWall& Wall : TreeNode.Walls)
                Boxes[i].Add(Wall.Shape.Bounds());
            for (INT iPlane = Node.iPlane; iPlane != INDEX_NONE; iPlane = Nodes(iPlane).iPlane)
                Node.ZoneMask |= Nodes(iPlane).ZoneMask;
            for (const INT Side : {0, 1})
            {
                Node.ZoneMask |= QWORD(1) << Node.iZone[Side];
                if (TreeNode.Child[Side] != INDEX_NONE)
                {
                    Boxes[i].Add(Boxes[TreeNode.Child[Side]]);
                    Node.ZoneMask |= Nodes(TreeNode.Child[Side]).ZoneMask;
                }
                else if (TreeNode.Leaf[Side] != INDEX_NONE && Tree.Leaves[TreeNode.Leaf[Side]].IsVisible)
                    Boxes[i].Add(Tree.Leaves[TreeNode.Leaf[Side]].Cell.Bounds());
            }
            Node.iRenderBox = i;
            const UBOOL IsEmpty = Boxes[i].Min.X > Boxes[i].Max.X;
            Model->Bounds(i) = IsEmpty ? FBox(0) : FBox(Boxes[i].Min.ToFloat(), Boxes[i].Max.ToFloat());
        }
    }

    // ---- Surfaces and corners

    void AddVert(const FExactVector& Corner) { Verts.AddItem({Points.Add(Corner.ToFloat()), INDEX_NONE}); }

    INT AddSurf(const FWall& Wall)
    {
        INT& iSurf = SurfOfFace[Wall.iFace];
        if (iSurf != INDEX_NONE)
            return iSurf;
        const FBrushFace& Face = Space.Faces[Wall.iFace];
        const FBuildBrush& Brush = Brushes(Face.iBrush);
        const FExactPlane& Plane = Space.Planes[Wall.Plane];
        FPoly Poly = Brush.Polys(Face.iPoly);
        Poly.Normal = Plane.Normal.ToFloat();
        Poly.Finalize(1);
        const FExactVector Base(Poly.Base);
        FBspSurf Surf{};
        Surf.Texture = Poly.Texture;
        Surf.PolyFlags = Face.PolyFlags & ~PF_Cut;
        Surf.iBase = Points.Add((Base - Plane.Normal * Plane.Distance(Base)).ToFloat());
        Surf.iNormal = Vectors.Add(Poly.Normal);
        Surf.iTextureU = Vectors.Add(Poly.TextureU);
        Surf.iTextureV = Vectors.Add(Poly.TextureV);
        Surf.iLightMap = INDEX_NONE;
        Surf.iBrushPoly = Face.iPoly;
        Surf.PanU = Poly.PanU;
        Surf.PanV = Poly.PanV;
        Surf.Actor = Brush.Actor;
        return iSurf = Surfs.AddItem(Surf);
    }

    static constexpr FLOAT BeyondWorld = 1e7f;

    UModel* Model;
    const TArray<FBuildBrush>& Brushes;
    const FBrushSpace& Space;
    const FSpaceTree& Tree;

    TArray<FBspNode> Nodes;
    TArray<FVert> Verts;
    TArray<FBspSurf> Surfs;
    std::vector<INT> SurfOfFace;
    FVectorPool Points{0.002}, Vectors{1e-6};
    INT iExtraSurf = INDEX_NONE, iExtraVert = INDEX_NONE;
};

void WriteModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBrushSpace& Space,
                const FSpaceTree& Tree)
{
    FModelWriter(Model, Brushes, Space, Tree).Write();
}

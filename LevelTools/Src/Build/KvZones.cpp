// Divides open space into zones, which are connected only by portals.

#include <algorithm>
#include <numeric>
#include "KvTree.h"

// Finds the leaves that touch a face from one side. The face lies on the plane of the BSP node iNode. Side is
// 0 for the leaves behind this plane, and 1 for those in front of it. Calls Visit with each leaf and the part
// of the face that it touches.
template<class TVisit>
static void ForEachLeaf(const FSpaceTree& Tree, const FPlaneTable& Planes, const FFace& Face, INT iNode,
                        INT Side, TVisit&& Visit)
{
    const auto [iChild, iLeaf] = Tree.GetNeighbour(iNode, Side);
    if (iChild == INDEX_NONE)
        return Visit(iLeaf, Face);
    const FExactPlane& Plane = Planes[Tree.Nodes[iChild].Plane];
    const ESide FaceSide = Face.SideOf(Plane);
    if (FaceSide != SIDE_Both)
        return ForEachLeaf(Tree, Planes, Face, iChild, FaceSide == SIDE_Front, Visit);
    FFace Front, Back;
    Face.Cut(Plane, Front, Back);
    ForEachLeaf(Tree, Planes, Front, iChild, 1, Visit);
    ForEachLeaf(Tree, Planes, Back, iChild, 0, Visit);
}

// ---- Connected leaves --------------------------------------------------------------------------------------

// Removes the area of a convex face from other faces on the same plane. The array From contains these faces,
// and receives the pieces that are left.
static void Subtract(std::vector<FFace>& From, const FFace& Face)
{
    const FExactVector Normal = Face.AreaVector();
    std::vector<FFace> Rest;
    for (FFace& Part : From)
    {
        for (size_t i = 0; i < Face.Corners.size() && Part.Corners.size() >= 3; i++)
        {
            const FExactVector& Corner = Face.Corners[i];
            const FExactVector Out = (Face.Corners[(i + 1) % Face.Corners.size()] - Corner) ^ Normal;
            const FExactVector Edge = Out * (1.0 / std::max(Out.Size(), 1e-9));
            FFace Front, Back;
            Part.Cut({Edge, Edge | Corner}, Front, Back);
            if (Front.Corners.size() >= 3)
                Rest.push_back(std::move(Front));
            Part = std::move(Back);
        }
    }
    From.swap(Rest);
}

// Returns whether portals cover the opening between two leaves, apart from small gaps.
static UBOOL IsCovered(const FFace& Opening, const std::vector<FWall>& Walls)
{
    std::vector<FFace> Rest{Opening};
    for (const FWall& Wall : Walls)
        if (Wall.IsPortal)
            Subtract(Rest, Wall.Shape);
    DOUBLE Area = 0;
    for (const FFace& Part : Rest)
        Area += Part.AreaVector().Size();
    return Area <= std::max(0.01 * Opening.AreaVector().Size(), 2.0);
}

// Disjoint sets of leaves (union-find). The lowest leaf index represents its set.
class FLeafGroups
{
public:
    explicit FLeafGroups(size_t Num) : Parent(Num) { std::iota(Parent.begin(), Parent.end(), 0); }
    INT Find(INT iLeaf)
    {
        while (Parent[iLeaf] != iLeaf)
            iLeaf = Parent[iLeaf] = Parent[Parent[iLeaf]];
        return iLeaf;
    }
    void Join(INT A, INT B)
    {
        A = Find(A);
        B = Find(B);
        Parent[std::max(A, B)] = std::min(A, B);
    }

private:
    std::vector<INT> Parent;
};

// ---- Creating zones and cutting walls ----------------------------------------------------------------------

struct FZonePart
{
    FFace Shape;
    INT Zone;
};

FSpaceTree::FNeighbour FSpaceTree::GetNeighbour(INT iNode, INT Side) const
{
    INT iChild = Nodes[iNode].Child[Side], iLeaf = Nodes[iNode].Leaf[Side];
    if (iChild != INDEX_NONE && !Nodes[iChild].IsExtra())
        return {iChild, INDEX_NONE};
    for (; iChild != INDEX_NONE && iLeaf == INDEX_NONE;
         iChild = Max(Nodes[iChild].Child[0], Nodes[iChild].Child[1]))
        iLeaf = Max(Nodes[iChild].Leaf[0], Nodes[iChild].Leaf[1]);
    return {INDEX_NONE, iLeaf};
}

// Returns the zone at a point, or 0 if the point lies in solid space or in no leaf.
static INT FindZone(const FSpaceTree& Tree, const FPlaneTable& Planes, const FExactVector& Point)
{
    FSpaceTree::FNeighbour Next{0};
    while (Next.iNode != INDEX_NONE)
        Next = Tree.GetNeighbour(Next.iNode, Planes[Tree.Nodes[Next.iNode].Plane].Distance(Point) > 0);
    return Tree.GetZone(Next.iLeaf);
}

// Returns the zone from which a face is seen although its leaf has no zone, or 0 if there is none. This
// happens if a plane in front of the face is almost equal to it. For example, the heights of two floors can
// differ by a hundredth of a unit. The leaf in between is too thin to tell whether it is open. Out is the
// direction in which this gap lies.
static INT FindZoneBehindGap(const FSpaceTree& Tree, const FBrushSpace& Space, const FFace& Face,
                             const FExactVector& Out)
{
    constexpr DOUBLE MaxGap = 8 * SameDistance;
    const FExactVector Centre = Face.Centre();
    const auto FindFrom = [&](const FExactVector& Start)
    {
        for (DOUBLE Distance = SameDistance / 4; Distance <= MaxGap; Distance *= 2)
        {
            const FExactVector Point = Start + Out * Distance;
            if (!Space.IsVisible(Point))
                return 0;
            if (const INT Zone = FindZone(Tree, Space.Planes, Point))
                return Zone;
        }
        return 0;
    };
    if (const INT Zone = FindFrom(Centre))
        return Zone;
    for (const FExactVector& Corner : Face.Corners) // something else may cover the centre
        for (const DOUBLE Part : {0.5, 0.95})
            if (const INT Zone = FindFrom(Centre + (Corner - Centre) * Part))
                return Zone;
    return 0;
}

// Cuts a face where the zone beside it changes, so that each part touches only one zone. The face lies on the
// plane of the node iNode. Side selects the side of this plane on which the zones are searched, and Out is
// the direction to that side.
//
// An area of the face that touches solid space has no zone, and nobody sees it. It stays connected to any
// part beside it, because a part of its own would only cost another cut.
static void CutAtZones(const FSpaceTree& Tree, const FBrushSpace& Space, const FFace& Face, INT iNode,
                       INT Side, const FExactVector& Out, std::vector<FZonePart>& Parts)
{
    const auto [iChild, iLeaf] = Tree.GetNeighbour(iNode, Side);
    if (iChild == INDEX_NONE)
    {
        const INT Zone = Tree.GetZone(iLeaf);
        Parts.push_back({Face, Zone ? Zone : FindZoneBehindGap(Tree, Space, Face, Out)});
        return;
    }
    const FExactPlane& Plane = Space.Planes[Tree.Nodes[iChild].Plane];
    const ESide FaceSide = Face.SideOf(Plane);
    if (FaceSide != SIDE_Both)
        return CutAtZones(Tree, Space, Face, iChild, FaceSide == SIDE_Front, Out, Parts);
    FFace Front, Back;
    Face.Cut(Plane, Front, Back);
    const size_t OldNum = Parts.size();
    CutAtZones(Tree, Space, Front, iChild, 1, Out, Parts);
    CutAtZones(Tree, Space, Back, iChild, 0, Out, Parts);
    INT Zone = 0;
    for (size_t i = OldNum; i < Parts.size(); i++)
    {
        if (Zone && Parts[i].Zone && Parts[i].Zone != Zone)
            return;
        Zone = std::max(Zone, Parts[i].Zone);
    }
    Parts.resize(OldNum);
    Parts.push_back({Face, Zone});
}

// Finds visible leaves that touch each other across a node's plane. If a portal separates them, records the
// connection in ZonePortals; otherwise joins them into one zone.
class FLeafJoiner
{
public:
    FLeafJoiner(const FSpaceTree& InTree, const FPlaneTable& InPlanes)
        : Groups(InTree.Leaves.size())
        , Tree(InTree)
        , Planes(InPlanes)
    {
        for (INT i = 0; i < INT(Tree.Nodes.size()); i++)
        {
            if (i % 64 == 0)
                GWarn->StatusUpdatef(i, INT(Tree.Nodes.size()), TEXT("Building geometry: zones"));
            if (Tree.Nodes[i].IsCut)
                JoinParts(i);
            else if (!Tree.Nodes[i].IsExtra() && !Tree.Nodes[i].Section.IsSliver())
                JoinAcross(i);
        }
    }

    FLeafGroups Groups;
    std::vector<FZonePortal> ZonePortals; // Zone contains leaf indexes until the zones are numbered

private:
    void JoinParts(INT iCut)
    {
        const INT Back = Tree.GetNeighbour(iCut, 0).iLeaf, Front = Tree.GetNeighbour(iCut, 1).iLeaf;
        if (Back != INDEX_NONE && Front != INDEX_NONE)
            Groups.Join(Back, Front);
    }
    void JoinAcross(INT iNode)
    {
        const auto IsVisible = [&](INT iLeaf) { return iLeaf != INDEX_NONE && Tree.Leaves[iLeaf].IsVisible; };
        const auto VisitFront = [&](INT iFront, const FFace& FrontPart)
        {
            const auto VisitBack = [&](INT iBack, const FFace& Opening)
            {
                if (IsVisible(iBack))
                    Join(iFront, iBack, Opening, Tree.Nodes[iNode]);
            };
            if (IsVisible(iFront))
                ForEachLeaf(Tree, Planes, FrontPart, iNode, 0, VisitBack);
        };
        ForEachLeaf(Tree, Planes, Tree.Nodes[iNode].Section, iNode, 1, VisitFront);
    }
    void Join(INT iFront, INT iBack, const FFace& Opening, const FTreeNode& Node)
    {
        if (Opening.IsSliver())
            return;
        if (IsCovered(Opening, Node.Walls))
            ZonePortals.push_back({Opening, Planes[Node.Plane], {iBack, iFront}});
        else
            Groups.Join(iFront, iBack);
    }

    const FSpaceTree& Tree;
    const FPlaneTable& Planes;
};

void FSpaceTree::MakeZones(UBOOL SeparatesZones)
{
    if (SeparatesZones)
        SeparateZones();
    else
    {
        for (FTreeLeaf& Leaf : Leaves)
            Leaf.Zone = Leaf.IsVisible;
        NumZones = 2;
    }
    for (INT i = 0; i < INT(Nodes.size()); i++)
        CutWallsAtZones(i);
}

void FSpaceTree::SeparateZones()
{
    FLeafJoiner Joiner(*this, Space.Planes);
    INT NumFound = 0;
    for (INT i = 0; i < INT(Leaves.size()); i++)
        if (Leaves[i].IsVisible)
        {
            const INT iFirst = Joiner.Groups.Find(i);
            Leaves[i].Zone = iFirst == i ? Min(++NumFound, MAX_ZONES - 1) : Leaves[iFirst].Zone;
        }
    if (NumFound >= MAX_ZONES)
        GLog->Logf(NAME_Warning, TEXT("%i zones are too many: the last ones share number %i"), NumFound,
                   MAX_ZONES - 1);
    NumZones = Min(NumFound + 1, MAX_ZONES);
    for (FZonePortal& Portal : Joiner.ZonePortals)
    {
        for (INT& Side : Portal.Zone)
            Side = Leaves[Side].Zone;
        Connectivity[Portal.Zone[0]] |= QWORD(1) << Portal.Zone[1];
        Connectivity[Portal.Zone[1]] |= QWORD(1) << Portal.Zone[0];
    }
    FindVisibleZones(Joiner.ZonePortals);
}

// Cuts the walls so that each part has only one zone on each side. The back of a solid wall always has zone
// 0.
void FSpaceTree::CutWallsAtZones(INT iNode)
{
    FTreeNode& Node = Nodes[iNode];
    std::vector<FWall> Parts;
    for (const FWall& Wall : Node.Walls)
    {
        const INT Front = Wall.Plane == Node.Plane;
        std::vector<FZonePart> FrontParts;
        const FExactVector Out = Space.Planes[Wall.Plane].Normal;
        CutAtZones(*this, Space, Wall.Shape, iNode, Front, Out, FrontParts);
        for (const FZonePart& FrontPart : FrontParts)
        {
            std::vector<FZonePart> BackParts;
            if (Wall.Kind == WALL_NotSolid)
                CutAtZones(*this, Space, FrontPart.Shape, iNode, !Front, -Out, BackParts);
            else
                BackParts.push_back({FrontPart.Shape, 0});
            for (FZonePart& BackPart : BackParts)
            {
                FWall Part{std::move(BackPart.Shape), Wall.Plane, Wall.iFace, Wall.Kind, Wall.IsPortal};
                Part.Zone[0] = BYTE(BackPart.Zone);
                Part.Zone[1] = BYTE(FrontPart.Zone);
                Parts.push_back(std::move(Part));
            }
        }
    }
    Node.Walls.swap(Parts);
}

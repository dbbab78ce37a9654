#include <algorithm>
#include "KvTree.h"

FSpaceTree::FSpaceTree(const FBrushSpace& InSpace, const FBuildOptions& InOptions)
    : Space(InSpace)
    , Options(InOptions)
{
    FExactBox World;
    World.Add(FExactVector(GMath.WorldMin));
    World.Add(FExactVector(GMath.WorldMax));
    std::vector<FWall> Walls = MakeWalls(Space);
    NumWalls = INT(Walls.size());
    if (!Walls.empty())
        Divide(FCell::Box(World), std::move(Walls), Space.IsRootOpen(), 1);
}

// ---- Choice of dividing planes -----------------------------------------------------------------------------

// Chooses the plane by which a node of the BSP tree divides space. Solid walls come first, so that semisolid
// and non-solid walls don't cut them. Portals may come earlier, depending on PortalBias.
INT FSpaceTree::ChoosePlane(const std::vector<FWall>& Walls, INT Depth) const
{
    constexpr INT MaxCandidates = 32;
    // From this depth of the tree on, each plane is chosen so that about the same number of walls lies on
    // both of its sides, even if it cuts many walls in two. Otherwise the tree could become much deeper.
    constexpr INT DeepTree = 200;
    const INT Balance = Depth < DeepTree ? Clamp(Options.Balance, 0, 100) : 100;
    INT NumOf[3] = {};
    for (const FWall& Wall : Walls)
        NumOf[Wall.Kind]++;
    const EWallKind Kind = NumOf[WALL_Solid]       ? WALL_Solid
                           : NumOf[WALL_Semisolid] ? WALL_Semisolid
                                                   : WALL_NotSolid;
    const INT Step = 1 + NumOf[Kind] / MaxCandidates;

    INT Best = INDEX_NONE, Number = 0;
    DOUBLE BestScore = 1e30;
    std::vector<INT> Tried;
    for (const FWall& Candidate : Walls)
    {
        const UBOOL IsEarlyPortal = Candidate.IsPortal && Kind != WALL_NotSolid && Options.PortalBias > 0;
        if (!IsEarlyPortal && (Candidate.Kind != Kind || Number++ % Step))
            continue;
        const INT Plane = Candidate.Plane & ~1;
        if (std::find(Tried.begin(), Tried.end(), Plane) != Tried.end())
            continue;
        Tried.push_back(Plane);
        INT Cuts = 0, Parts[2] = {};
        for (const FWall& Wall : Walls)
        {
            if (FPlaneTable::AreSame(Wall.Plane, Plane))
                continue;
            const ESide Side = Wall.Shape.SideOf(Space.Planes[Plane]);
            Cuts += Side == SIDE_Both;
            Parts[0] += Side != SIDE_Front;
            Parts[1] += Side != SIDE_Back;
        }
        if (IsEarlyPortal && !(Parts[0] && Parts[1]))
            continue;
        DOUBLE Score = (100 - Balance) * Cuts + Balance * std::abs(Parts[0] - Parts[1]);
        if (IsEarlyPortal)
            Score *= (100 - Options.PortalBias) / 100.0;
        if (Score < BestScore)
        {
            Best = Plane;
            BestScore = Score;
        }
    }
    return Best;
}

// ---- Nodes and leaves --------------------------------------------------------------------------------------

INT FSpaceTree::Divide(FCell Cell, std::vector<FWall> Walls, UBOOL IsOpenByWalls, INT Depth)
{
    GWarn->StatusUpdatef(NumPlaced, NumWalls, TEXT("Building geometry: tree"));
    const INT Chosen = ChoosePlane(Walls, Depth);
    std::vector<FWall> OnPlane, Sides[2];
    for (FWall& Wall : Walls)
    {
        if (FPlaneTable::AreSame(Wall.Plane, Chosen))
        {
            OnPlane.push_back(std::move(Wall));
            continue;
        }
        const ESide Side = Wall.Shape.SideOf(Space.Planes[Chosen]);
        if (Side != SIDE_Both)
        {
            Sides[Side == SIDE_Front].push_back(std::move(Wall));
            continue;
        }
        FWall Back{{}, Wall.Plane, Wall.iFace, Wall.Kind, Wall.IsPortal}, Front = Back;
        Wall.Shape.Cut(Space.Planes[Chosen], Front.Shape, Back.Shape);
        if (!Back.Shape.IsSliver())
            Sides[0].push_back(std::move(Back));
        if (!Front.Shape.IsSliver())
            Sides[1].push_back(std::move(Front));
    }
    NumPlaced += INT(OnPlane.size());
    // Updates NumWalls, the total number of walls, which the progress dialog needs. The number has changed
    // because walls that cross the chosen plane were cut in two.
    NumWalls += INT(OnPlane.size() + Sides[0].size() + Sides[1].size()) - INT(Walls.size());
    Walls.clear();

    // Several walls can lie on the node's plane. Sorts them by kind: those between solid and open space come
    // before those inside open space, such as portals. So the first wall tells whether the node separates
    // solid from open space.
    std::stable_sort(OnPlane.begin(), OnPlane.end(),
                     [](const FWall& A, const FWall& B) { return A.Kind < B.Kind; });
    const INT Plane = OnPlane[0].Plane;
    if (Plane != Chosen)
        std::swap(Sides[0], Sides[1]);
    const UBOOL IsSolid = OnPlane[0].Kind != WALL_NotSolid;

    const INT iNode = INT(Nodes.size());
    Nodes.emplace_back();
    Nodes[iNode].Plane = Plane;
    Nodes[iNode].Walls = std::move(OnPlane);
    const FFace Section = Cell.Section(Space.Planes[Plane]);
    FCell Parts[] = {
        Cell.Behind({Section, Space.Planes[Plane], iNode}),
        Cell.Behind({Section, Space.Planes[FPlaneTable::Flip(Plane)], iNode | UModel::HULL_FLIPPED})};
    Cell.Sides.clear();
    Nodes[iNode].Section = Section;
    for (const INT Side : {1, 0})
    {
        const UBOOL IsSideOpen = Nodes[iNode].IsOpenByWalls[Side] = IsSolid ? Side : IsOpenByWalls;
        if (Sides[Side].empty())
            AddLeaf(iNode, Side, std::move(Parts[Side]), IsSideOpen);
        else
        {
            const INT iChild = Divide(std::move(Parts[Side]), std::move(Sides[Side]), IsSideOpen, Depth + 1);
            Nodes[iNode].Child[Side] = iChild;
        }
    }
    return iNode;
}

static INT CountPlanes(const FCell& Cell)
{
    return INT(std::count_if(Cell.Sides.begin(), Cell.Sides.end(),
                             [](const FCell::FSide& Side) { return Side.PlaneId != INDEX_NONE; }));
}

// Divides a solid leaf in two if it has many planes. A leaf is a convex region of space, such as a solid sphere.
// Collision checks compare each plane of a leaf's hull with all others, so a hull with many planes would make them
// slow. They also ignore planes beyond MAX_HULL_PLANES, which includes those that FindEdgePlanes adds. Returns whether the
// leaf was divided.
UBOOL FSpaceTree::CutLeaf(INT iNode, INT Side, const FCell& Cell, UBOOL IsOpenByWalls)
{
    constexpr INT MaxPlanes = 32;
    const INT NumPlanes = CountPlanes(Cell), iCut = INT(Nodes.size());
    if (NumPlanes <= MaxPlanes)
        return 0;
    const FExactVector Centre = Cell.Centre();
    FCell Best[2];
    FExactPlane BestPlane;
    INT Least = NumPlanes;
    for (const FExactVector& Axis : {FExactVector(1, 0, 0), FExactVector(0, 1, 0), FExactVector(0, 0, 1)})
    {
        const FExactPlane Plane{Axis, Axis | Centre};
        const FFace Section = Cell.Section(Plane);
        FCell Parts[] = {Cell.Behind({Section, Plane, iCut}),
                         Cell.Behind({Section, -Plane, iCut | UModel::HULL_FLIPPED})};
        const INT Num = Max(CountPlanes(Parts[0]), CountPlanes(Parts[1]));
        if (Num >= Least)
            continue;
        Least = Num;
        BestPlane = Plane;
        std::swap(Best, Parts);
    }
    if (Least == NumPlanes)
        return 0;
    Nodes[iNode].Child[Side] = iCut;
    Nodes.emplace_back();
    Nodes[iCut].IsCut = 1;
    Nodes[iCut].CutPlane = BestPlane;
    for (const INT Part : {1, 0})
    {
        Nodes[iCut].IsOpenByWalls[Part] = IsOpenByWalls;
        AddLeaf(iCut, Part, std::move(Best[Part]), IsOpenByWalls);
    }
    return 1;
}

// Adds a leaf on one side of a node. A leaf is a convex region of space that is either open or solid.
// Normally the node itself stores the leaf. In two cases, an extra node below it stores the leaf instead:
// - The node already stores a solid leaf, and the new leaf is solid, too. A node has room for the
//   collision hull of only one leaf.
// - The walls in the tree give a wrong answer for the leaf. To judge a leaf, the game uses the nearest
//   plane above it in the tree that separates solid from open space: leaves in front of this plane are
//   open, and leaves behind it are solid. But very thin walls are missing from the tree, so a solid
//   leaf can seem to be open, or an open one solid. The extra node corrects this with a plane of its
//   own, which lies far outside of the world. An open leaf is stored on the front side of this plane,
//   and a solid leaf on its back side.
void FSpaceTree::AddLeaf(INT iNode, INT Side, FCell Cell, UBOOL IsOpenByWalls)
{
    if (Cell.IsFlat())
        return;
    FTreeLeaf Leaf{std::move(Cell), iNode, Side, 0, 0, 0};
    Leaf.IsOpen = Space.IsOpen(Leaf.Cell.Centre());
    Leaf.IsVisible = Leaf.IsOpen || Space.IsVisible(Leaf.Cell.Centre());
    if (!Leaf.IsOpen && CutLeaf(iNode, Side, Leaf.Cell, IsOpenByWalls))
        return;
    const INT iOther = Nodes[iNode].Leaf[!Side];
    const UBOOL HasHull = iOther != INDEX_NONE && !Leaves[iOther].IsOpen;
    if (Leaf.IsOpen != IsOpenByWalls || (!Leaf.IsOpen && HasHull))
    {
        Nodes[iNode].Child[Side] = INT(Nodes.size());
        Leaf.iNode = INT(Nodes.size());
        Leaf.Side = Leaf.IsOpen;
        Nodes.emplace_back();
    }
    Nodes[Leaf.iNode].Leaf[Leaf.Side] = INT(Leaves.size());
    Leaves.push_back(std::move(Leaf));
}

#include <algorithm>
#include <bit>
#include <map>
#include <numeric>
#include <span>
#include "KvWalls.h"

// ---- Dividing brushes into convex cells --------------------------------------------------------------------

// Computes the winding number of faces around a point: 1 or -1 inside a closed shape, 0 outside, a fraction if the shape
// isn't closed.
//
// The winding number is the sum of the solid angles under which the point sees the triangles of the faces,
// divided by the solid angle of a whole sphere. For each triangle, X and Y form a complex number, whose angle
// is half the solid angle. Multiplying complex numbers adds their angles. So one arc tangent at the end, that
// of the product, gives the sum of all angles. It can't tell how many full turns the sum contains, so Turns
// counts them.
class FWindingSum
{
public:
    explicit FWindingSum(const FExactVector& InPoint) : Point(InPoint) {}

    void Add(const FFace& Face)
    {
        const std::vector<FExactVector>& Corners = Face.Corners;
        const FExactVector A = Corners[0] - Point;
        FExactVector B = Corners[1] - Point;
        const DOUBLE SizeA = A.Size();
        DOUBLE SizeB = B.Size();
        for (size_t j = 2; j < Corners.size(); j++)
        {
            const FExactVector C = Corners[j] - Point;
            const DOUBLE SizeC = C.Size();
            const DOUBLE Y = A | (B ^ C);
            const DOUBLE X = SizeA * SizeB * SizeC + (A | B) * SizeC + (B | C) * SizeA + (C | A) * SizeB;
            const DOUBLE NewReal = Real * X - Imaginary * Y, NewImaginary = Real * Y + Imaginary * X;
            if (const DOUBLE Size = std::fabs(NewReal) + std::fabs(NewImaginary); Size > 0)
            {
                Turns += Imaginary >= 0 && Y >= 0 && NewImaginary < 0;
                Turns -= Imaginary < 0 && Y < 0 && NewImaginary >= 0;
                Real = NewReal / Size;
                Imaginary = NewImaginary / Size;
            }
            B = C;
            SizeB = SizeC;
        }
    }
    DOUBLE Get() const { return Turns + std::atan2(Imaginary, Real) / (2 * M_PI); }

private:
    FExactVector Point;
    DOUBLE Real = 1, Imaginary = 0;
    INT Turns = 0;
};

static DOUBLE WindingNumber(const FBrushFace* Faces, size_t Num, const FExactVector& Point)
{
    FWindingSum Sum(Point);
    for (size_t i = 0; i < Num; i++)
        Sum.Add(Faces[i].Shape);
    return Sum.Get();
}

// Finds winding numbers around many points. A group of faces that is far away from a point counts as one small face.
// Adding up all faces for each point would take minutes for a large hill.
class FWindingTree
{
public:
    FWindingTree(const FBrushFace* InFaces, size_t InNum) : Faces(InFaces), Num(InNum), Order(Num)
    {
        std::iota(Order.begin(), Order.end(), size_t(0));
        AddGroup(0, Num);
    }

    DOUBLE GetWinding(const FExactVector& Point) const
    {
        constexpr DOUBLE FarAway = 3; // in radii of the group
        constexpr DOUBLE Doubt = 0.05;
        FWindingSum Near(Point);
        DOUBLE Far = 0;
        for (size_t i = 0; i < Groups.size();)
        {
            const FGroup& Group = Groups[i];
            const FExactVector Offset = Group.Centre - Point;
            if (const DOUBLE Distance = Offset.Size(); Distance > FarAway * Group.Radius)
            {
                Far += (Offset | Group.Area) / (Distance * Distance * Distance);
                i = Group.Next;
                continue;
            }
            for (size_t j = Group.iFirst; j < Group.iEnd; j++)
                Near.Add(Faces[Order[j]].Shape);
            i++;
        }
        const DOUBLE Winding = Near.Get() + Far / (4 * M_PI);
        return std::fabs(Winding - std::round(Winding)) < Doubt ? Winding : WindingNumber(Faces, Num, Point);
    }

private:
    // A node of a bounding volume hierarchy, like FBoxTree::FNode. The faces from iFirst to iEnd are those of a leaf.
    struct FGroup
    {
        FExactVector Centre, Area; // Area is the sum of all faces' normals, with their areas as lengths
        DOUBLE Radius;
        size_t Next, iFirst = 0, iEnd = 0;
    };

    void AddGroup(size_t iFirst, size_t iEnd)
    {
        constexpr size_t MaxFacesPerLeaf = 8;
        FExactBox Bounds;
        FExactVector Area;
        for (size_t i = iFirst; i < iEnd; i++)
        {
            Bounds.Add(Faces[Order[i]].Shape.Bounds());
            Area = Area + Faces[Order[i]].Shape.AreaVector() * 0.5;
        }
        const FExactVector Size = Bounds.Max - Bounds.Min;
        const size_t iGroup = Groups.size();
        Groups.push_back({(Bounds.Min + Bounds.Max) * 0.5, Area, Size.Size() * 0.5, 0});
        if (iEnd - iFirst <= MaxFacesPerLeaf)
        {
            Groups[iGroup].iFirst = iFirst;
            Groups[iGroup].iEnd = iEnd;
        }
        else
        {
            const auto Axis = Size.X >= std::max(Size.Y, Size.Z) ? &FExactVector::X
                              : Size.Y >= Size.Z                 ? &FExactVector::Y
                                                                 : &FExactVector::Z;
            const size_t iMiddle = (iFirst + iEnd) / 2;
            std::nth_element(Order.begin() + iFirst, Order.begin() + iMiddle, Order.begin() + iEnd,
                             [&](size_t A, size_t B)
                             { return Faces[A].Shape.Corners[0].*Axis < Faces[B].Shape.Corners[0].*Axis; });
            AddGroup(iFirst, iMiddle);
            AddGroup(iMiddle, iEnd);
        }
        Groups[iGroup].Next = Groups.size();
    }

    const FBrushFace* Faces;
    size_t Num;
    std::vector<size_t> Order; // indexes of the faces; each group has a range of them
    std::vector<FGroup> Groups;
};

// Returns whether the faces of a brush enclose one convex body and point outwards.
static UBOOL IsConvex(const FPlaneTable& Planes, const std::vector<FBrushFace>& Faces)
{
    FExactVector Centre;
    for (const FBrushFace& Face : Faces)
    {
        for (const FBrushFace& Other : Faces)
            if (!FPlaneTable::AreSame(Face.Plane, Other.Plane) &&
                Other.Shape.SideOf(Planes[Face.Plane]) != SIDE_Back)
                return 0;
        Centre = Centre + Face.Shape.Centre() * (1.0 / Faces.size());
    }
    return WindingNumber(Faces.data(), Faces.size(), Centre) > 0.99;
}

// Divides space along the faces of a non-convex brush into convex cells. Each cell is completely inside or
// outside of the brush.
class FBrushDivider
{
public:
    FBrushDivider(const FPlaneTable& InPlanes, const FBrushFace* Faces, size_t Num)
        : Planes(InPlanes)
        , WindingTree(Faces, Num)
    {
        FExactBox Bounds;
        std::vector<FFacePart> Parts;
        for (size_t i = 0; i < Num; i++)
        {
            Bounds.Add(Faces[i].Shape.Bounds());
            Parts.push_back({Faces[i].Shape, Faces[i].Plane});
        }
        Bounds.Min = Bounds.Min - FExactVector(1, 1, 1);
        Bounds.Max = Bounds.Max + FExactVector(1, 1, 1);
        Divide(FCell::Box(Bounds), std::move(Parts));
    }

    std::vector<FCell> Inside;
    UBOOL IsClosed = 1;

private:
    struct FFacePart
    {
        FFace Shape;
        INT Plane;
    };

    void Divide(FCell Cell, std::vector<FFacePart> Parts)
    {
        while (!Parts.empty() && IsClosed) // an open brush has no inside
        {
            const INT Plane = FindBestPlane(Parts);
            std::vector<FFacePart> Front, Back;
            for (FFacePart& Part : Parts)
            {
                if (FPlaneTable::AreSame(Part.Plane, Plane))
                    continue;
                const ESide Side = Part.Shape.SideOf(Planes[Plane]);
                if (Side != SIDE_Both)
                {
                    (Side == SIDE_Front ? Front : Back).push_back(std::move(Part));
                    continue;
                }
                FFacePart FrontPart{{}, Part.Plane}, BackPart{{}, Part.Plane};
                Part.Shape.Cut(Planes[Plane], FrontPart.Shape, BackPart.Shape);
                Front.push_back(std::move(FrontPart));
                Back.push_back(std::move(BackPart));
            }
            const FFace Cap = Cell.Section(Planes[Plane]);
            Divide(Cell.Behind({Cap, Planes[FPlaneTable::Flip(Plane)], FPlaneTable::Flip(Plane)}),
                   std::move(Front));
            Cell = Cell.Behind({Cap, Planes[Plane], Plane});
            Parts = std::move(Back);
        }
        if (Cell.IsFlat() || !IsClosed)
            return;
        const DOUBLE Winding = WindingTree.GetWinding(Cell.Centre());
        if (std::fabs(Winding - std::round(Winding)) > 0.1)
            IsClosed = 0;
        if (std::fabs(Winding) > 0.5)
            Inside.push_back(std::move(Cell));
    }

    // Returns the plane that cuts the fewest faces, out of a sample of all planes.
    INT FindBestPlane(const std::vector<FFacePart>& Parts) const
    {
        constexpr size_t NumCandidates = 16;
        INT Best = Parts[0].Plane, BestCuts = MAXINT;
        for (size_t i = 0; i < Parts.size(); i += (Parts.size() + NumCandidates - 1) / NumCandidates)
        {
            const FFacePart& Candidate = Parts[i];
            INT Cuts = 0;
            for (const FFacePart& Part : Parts)
                Cuts += !FPlaneTable::AreSame(Part.Plane, Candidate.Plane) &&
                        Part.Shape.SideOf(Planes[Candidate.Plane]) == SIDE_Both;
            if (Cuts < BestCuts)
            {
                Best = Candidate.Plane;
                BestCuts = Cuts;
            }
            if (!BestCuts)
                break;
        }
        return Best;
    }

    const FPlaneTable& Planes;
    const FWindingTree WindingTree;
};

// ---- Cache of convex brush parts ---------------------------------------------------------------------------

// A convex part of a brush. Planes lists the planes that bound the part. Each number refers to a face of the
// brush that lies on the plane. It is twice the index of the face, plus 1 if the face's normal points into
// the part. Indexes in the plane table can't be used here, because these parts are kept for later builds,
// which have other plane tables.
struct FConvexPart
{
    FExactBox Bounds;
    std::vector<INT> Planes;
};

static std::vector<FConvexPart> DivideBrush(const FPlaneTable& Planes, const std::vector<FBrushFace>& Faces)
{
    std::vector<FConvexPart> Parts;
    if (IsConvex(Planes, Faces))
    {
        FConvexPart& Whole = Parts.emplace_back();
        for (size_t i = 0; i < Faces.size(); i++)
        {
            Whole.Bounds.Add(Faces[i].Shape.Bounds());
            Whole.Planes.push_back(INT(2 * i));
        }
        return Parts;
    }
    const FBrushDivider Divider(Planes, Faces.data(), Faces.size());
    if (!Divider.IsClosed)
        return Parts;
    // Maps the index of a plane in the plane table to the number of this plane in FConvexPart::Planes.
    std::unordered_map<INT, INT> NumberOfPlane;
    for (size_t i = 0; i < Faces.size(); i++)
    {
        NumberOfPlane.emplace(Faces[i].Plane, INT(2 * i));
        NumberOfPlane.emplace(FPlaneTable::Flip(Faces[i].Plane), INT(2 * i + 1));
    }
    for (const FCell& Cell : Divider.Inside)
    {
        FConvexPart& Part = Parts.emplace_back();
        Part.Bounds = Cell.Bounds();
        for (const FCell::FSide& Side : Cell.Sides)
            if (Side.PlaneId != INDEX_NONE)
                Part.Planes.push_back(NumberOfPlane.at(Side.PlaneId));
    }
    return Parts;
}

// Caches the convex parts of large brushes between builds. The key consists of everything that the division
// depends on: the corners of all faces in world coordinates, and their planes in this build. So a changed
// brush is divided again, and undoing the change finds the old parts.
class FConvexPartCache
{
public:
    const std::vector<FConvexPart>& Find(const FPlaneTable& Planes, const std::vector<FBrushFace>& Faces)
    {
        const auto [It, IsNew] = Brushes.try_emplace(MakeKey(Planes, Faces));
        It->second.LastUse = ++NumUses;
        if (IsNew)
        {
            It->second.Parts = DivideBrush(Planes, Faces);
            Size += It->first.size();
            RemoveOldest();
        }
        return It->second.Parts;
    }

private:
    // The key of a brush in the cache: all numbers that describe the brush. The key contains the bits of
    // these numbers, so that the cache finds a brush only if it is exactly the same. Compared as numbers, 0
    // and -0 would be equal.
    using FKey = std::vector<QWORD>;
    struct FBrush
    {
        std::vector<FConvexPart> Parts;
        QWORD LastUse = 0;
    };

    static FKey MakeKey(const FPlaneTable& Planes, const std::vector<FBrushFace>& Faces)
    {
        FKey Key;
        const auto Add = [&Key](std::initializer_list<DOUBLE> Values)
        {
            for (const DOUBLE Value : Values)
                Key.push_back(std::bit_cast<QWORD>(Value));
        };
        std::unordered_map<INT, size_t> Numbers; // numbers the planes in the order of the faces
        for (const FBrushFace& Face : Faces)
        {
            const FExactPlane& Plane = Planes[Face.Plane];
            Key.push_back(2 * Numbers.emplace(Face.Plane & ~1, Numbers.size()).first->second +
                          (Face.Plane & 1));
            Key.push_back(Face.Shape.Corners.size());
            Add({Plane.Normal.X, Plane.Normal.Y, Plane.Normal.Z, Plane.W});
            for (const FExactVector& Corner : Face.Shape.Corners)
                Add({Corner.X, Corner.Y, Corner.Z});
        }
        return Key;
    }

    // Removes the least recently used brushes from the cache of convex parts while the cache is too large.
    void RemoveOldest()
    {
        // Limits the total size of the keys in this cache of brushes to 16 MB. The number counts units of 8
        // bytes. A key contains all corners and planes of a brush, about 240 KB for a hill with two thousand
        // triangles. So the cache has room for about seventy such hills.
        constexpr size_t MaxSize = 2 << 20;
        while (Size > MaxSize && Brushes.size() > 1)
        {
            const auto Oldest = std::min_element(Brushes.begin(), Brushes.end(),
                                                 [](const auto& A, const auto& B)
                                                 { return A.second.LastUse < B.second.LastUse; });
            Size -= Oldest->first.size();
            Brushes.erase(Oldest);
        }
    }

    std::map<FKey, FBrush> Brushes;
    size_t Size = 0; // total size of all keys in the cache, in units of 8 bytes
    QWORD NumUses = 0;
};

// ---- Solid and open space ----------------------------------------------------------------------------------

FBrushSpace::FBrushSpace(const TArray<FBuildBrush>& InBrushes, UBOOL bInRootOutside)
    : Brushes(InBrushes)
    , bRootOutside(bInRootOutside)
{
    AddPlanes();
    for (INT i = 0; i < Brushes.Num(); i++)
        AddBrush(i);
    MovePortalsToWalls();
    std::reverse(Bodies.begin(), Bodies.end());
    std::vector<FExactBox> Boxes;
    for (const FBody& Body : Bodies)
        Boxes.push_back(Body.Bounds);
    BodyTree.emplace(std::move(Boxes));
    FindTransparentBodies();
}

static FFace GetShape(const FPoly& Poly)
{
    FFace Shape;
    for (INT i = 0; i < Poly.NumVertices; i++)
        Shape.Corners.push_back(FExactVector(Poly.Vertex[i]));
    return Shape;
}

// Adds the planes of all faces to the plane table, beginning with the largest faces. A small face tells the direction
// of its plane less exactly, because its corners are rounded. So it may lie on the plane of a large wall beside it,
// while this wall doesn't lie on the plane of the small face.
void FBrushSpace::AddPlanes()
{
    std::vector<std::pair<DOUBLE, FFace>> Shapes;
    for (const FBuildBrush& Brush : Brushes)
        for (const FPoly& Poly : Brush.Polys)
            if (FFace Shape = GetShape(Poly); !Shape.IsSliver())
                Shapes.emplace_back(Shape.AreaVector().Size(), std::move(Shape));
    std::stable_sort(Shapes.begin(), Shapes.end(),
                     [](const auto& A, const auto& B) { return A.first > B.first; });
    for (const auto& [Size, Shape] : Shapes)
        Planes.Add(Shape);
}

void FBrushSpace::AddBrush(INT iBrush)
{
    const FBuildBrush& Brush = Brushes(iBrush);
    const size_t iFirstFace = Faces.size();
    UBOOL IsSemisolid = 0;
    for (INT i = 0; i < Brush.Polys.Num(); i++)
    {
        const FPoly& Poly = Brush.Polys(i);
        FBrushFace Face{iBrush, i, INDEX_NONE, WALL_Solid, Poly.PolyFlags | Brush.PolyFlags, GetShape(Poly)};
        if (Face.Shape.IsSliver())
            continue;
        if (Face.PolyFlags & PF_NotSolid)
            Face.Kind = WALL_NotSolid;
        else if ((Face.PolyFlags & PF_Semisolid) && Brush.Operation != BRUSH_Subtract)
            Face.Kind = WALL_Semisolid;
        IsSemisolid |= Face.Kind == WALL_Semisolid;
        Face.Plane = Planes.Add(Face.Shape);
        Faces.push_back(std::move(Face));
    }
    const size_t OldNum = Bodies.size();
    AddBodies(iBrush, iFirstFace, IsSemisolid);

    // A brush that encloses no space can't separate solid from open. Its faces are still shown, unless the
    // brush subtracts.
    if (Bodies.size() == OldNum && Brush.Operation != BRUSH_Subtract)
        for (size_t i = iFirstFace; i < Faces.size(); i++)
            Faces[i].Kind = WALL_NotSolid;
}

// Returns whether the brush is flat, such as a picture. A sheet with a concave outline has several polygons.
static UBOOL IsSheet(const FBuildBrush& Brush)
{
    return std::all_of(Brush.Polys.begin(), Brush.Polys.end(),
                       [&](const FPoly& Poly)
                       { return std::fabs(Poly.Normal | Brush.Polys(0).Normal) > 0.999f; });
}

// Moves portals that lie slightly in front of a wall onto the plane of this wall. Otherwise, space could pass through
// the slit between a portal and its doorway, and the portal would separate nothing. This concerns only sheets:
// if one side of a closed brush moved, such as of the water in a pool, there would be a slit beside it.
void FBrushSpace::MovePortalsToWalls()
{
    std::vector<FBrushFace*> Portals;
    for (FBrushFace& Face : Faces)
        if (Face.Kind == WALL_NotSolid && (Face.PolyFlags & PF_Portal) && IsSheet(Brushes(Face.iBrush)))
            Portals.push_back(&Face);
    while (!Portals.empty())
    {
        // Sheets side by side, such as the water of a large pool, move together: there must be no slit between them.
        std::vector<FBrushFace*> Group{Portals.back()};
        Portals.pop_back();
        for (size_t i = 0; i < Group.size(); i++)
        {
            const FExactBox Bounds = Group[i]->Shape.Bounds();
            const auto Others =
                std::partition(Portals.begin(), Portals.end(),
                               [&](const FBrushFace* Other) {
                                   return !FPlaneTable::AreSame(Other->Plane, Group[i]->Plane) ||
                                          !Other->Shape.Bounds().Touches(Bounds);
                               });
            Group.insert(Group.end(), Others, Portals.end());
            Portals.erase(Others, Portals.end());
        }
        MoveToWall(Group);
    }
}

void FBrushSpace::MoveToWall(const std::vector<FBrushFace*>& Portals)
{
    constexpr DOUBLE MaxGap = 1;
    constexpr DOUBLE Parallel = 1e-3; // turned brushes have rounded corners, and are never exactly parallel
    const FBrushFace* Nearest = nullptr;
    DOUBLE Least = MaxGap;
    for (const FBrushFace* Portal : Portals)
    {
        FExactBox Reach = Portal->Shape.Bounds();
        Reach.Min = Reach.Min - FExactVector(MaxGap, MaxGap, MaxGap);
        Reach.Max = Reach.Max + FExactVector(MaxGap, MaxGap, MaxGap);
        for (const FBrushFace& Face : Faces)
        {
            const FExactPlane& Plane = Planes[Face.Plane];
            const DOUBLE Gap = std::fabs(Plane.Distance(Portal->Shape.Corners[0]));
            if (Face.Kind != WALL_NotSolid && Gap < Least &&
                (Plane.Normal ^ Planes[Portal->Plane].Normal).Size() < Parallel &&
                Face.Shape.Bounds().Touches(Reach))
            {
                Nearest = &Face;
                Least = Gap;
            }
        }
    }
    if (!Nearest || FPlaneTable::AreSame(Nearest->Plane, Portals[0]->Plane))
        return;
    const FExactPlane& Plane = Planes[Nearest->Plane];
    for (FBrushFace* Portal : Portals)
    {
        const UBOOL IsSameSide = (Plane.Normal | Planes[Portal->Plane].Normal) > 0;
        for (FExactVector& Corner : Portal->Shape.Corners)
            Corner = Corner - Plane.Normal * Plane.Distance(Corner);
        Portal->Plane = IsSameSide ? Nearest->Plane : FPlaneTable::Flip(Nearest->Plane);
    }
}

void FBrushSpace::AddBodies(INT iBrush, size_t iFirstFace, UBOOL IsSemisolid)
{
    std::vector<FBrushFace> Closed;
    std::copy_if(Faces.begin() + iFirstFace, Faces.end(), std::back_inserter(Closed),
                 [](const FBrushFace& Face) { return Face.Kind != WALL_NotSolid; });
    if (Closed.size() < 4)
        return;
    const auto AddParts = [&](const std::vector<FConvexPart>& Parts)
    {
        for (const FConvexPart& Part : Parts)
        {
            FBody& Body = Bodies.emplace_back(FBody{iBrush, IsSemisolid, 0, Part.Bounds, {}});
            for (const INT Plane : Part.Planes)
                Body.Planes.push_back(Closed[Plane / 2].Plane ^ (Plane & 1));
        }
    };
    constexpr size_t ManyFaces = 32; // smaller brushes aren't cached, as dividing them again is as fast
    static FConvexPartCache Cache;
    if (Closed.size() < ManyFaces)
        AddParts(DivideBrush(Planes, Closed));
    else
        AddParts(Cache.Find(Planes, Closed));
}

// Finds the transparent brushes. Faces that touch solid space, such as the edges of a window pane, don't count: users
// can't select them, so they don't get the flags of the others.
void FBrushSpace::FindTransparentBodies()
{
    constexpr DOUBLE Gap = 0.1;
    std::vector<UBOOL> HasTransparentFace(Brushes.Num(), 0), HasOpaqueFace(Brushes.Num(), 0);
    for (const FBrushFace& Face : Faces)
        if (Face.Kind != WALL_NotSolid && (Face.PolyFlags & TransparentFlags))
            HasTransparentFace[Face.iBrush] = 1;
    for (const FBrushFace& Face : Faces)
        if (Face.Kind != WALL_NotSolid && !(Face.PolyFlags & TransparentFlags) &&
            HasTransparentFace[Face.iBrush] && !HasOpaqueFace[Face.iBrush])
            HasOpaqueFace[Face.iBrush] = IsOpen(Face.Shape.Centre() + Planes[Face.Plane].Normal * Gap);
    for (FBody& Body : Bodies)
        Body.IsTransparent =
            Body.IsSemisolid && HasTransparentFace[Body.iBrush] && !HasOpaqueFace[Body.iBrush];
}

// Returns the convex part of the last brush that contains the point, or null if no brush does.
const FBrushSpace::FBody* FBrushSpace::FindBody(const FExactVector& Point, UBOOL bIgnoreTransparent) const
{
    for (const INT i : BodyTree->FindTouching({Point, Point}))
    {
        const FBody& Body = Bodies[i];
        if (!(bIgnoreTransparent && Body.IsTransparent) && Body.Bounds.Contains(Point) &&
            std::all_of(Body.Planes.begin(), Body.Planes.end(),
                        [&](INT Plane) { return Planes[Plane].Distance(Point) <= 0; }))
            return &Body;
    }
    return nullptr;
}

UBOOL FBrushSpace::IsOpen(const FExactVector& Point) const
{
    const FBody* Body = FindBody(Point, 0);
    return IsBrushOpen(Body ? Body->iBrush : INDEX_NONE);
}

UBOOL FBrushSpace::IsVisible(const FExactVector& Point) const
{
    const FBody* Body = FindBody(Point, 1);
    return IsBrushOpen(Body ? Body->iBrush : INDEX_NONE);
}

// ---- Cutting walls out of brush faces ----------------------------------------------------------------------

// Cuts the walls out of a face of a brush. A wall is a part of the face that has solid space on one side and
// open space on the other. A wall may also cover neighbouring parts of the face that lie inside solid space.
// Nobody sees it there, and the face needs fewer cuts. Faces that aren't solid, such as portals, become walls
// where both sides are open or inside a transparent brush. Pictures also do where they lie on a solid wall.
class FWallCutter
{
    using FBody = FBrushSpace::FBody;
    using FBodies = std::span<const FBody* const>;

public:
    // Finds the walls on one face of a brush. InFace is the index of the face. A wall is a part of the face
    // that separates solid from open space.
    //
    // Semisolid brushes block players like solid ones, but must not cut the walls of solid brushes into
    // pieces. So each solid face is searched twice. The first search ignores semisolid brushes, and finds the
    // solid walls. The second search, with bInSemisolidSearch, finds the walls that exist only because of a
    // semisolid brush. They become semisolid walls. An example is a hole in a semisolid pillar. The sides of
    // the hole are faces of the brush that was subtracted there, but without the pillar they wouldn't be
    // walls.
    FWallCutter(const FBrushSpace& InSpace, INT InFace, UBOOL bInSemisolidSearch)
        : Space(InSpace)
        , iFace(InFace)
        , Face(Space.Faces[iFace])
        , bSemisolidSearch(bInSemisolidSearch)
    {
        UBOOL HasSemisolids = 0;
        std::vector<const FBody*> Bodies;
        for (const INT i : Space.BodyTree->FindTouching(Face.Shape.Bounds()))
            if (const FBody& Body = Space.Bodies[i]; CanAffectFace(Body))
            {
                Bodies.push_back(&Body);
                HasSemisolids |= Body.IsSemisolid;
            }
        if (HasSemisolids || !bSemisolidSearch)
            Divide(Face.Shape, Bodies, 0, {});
    }

    std::vector<FWall> Walls;

private:
    // The kinds of parts into which a brush's face is cut
    enum EPart : DWORD
    {
        // This part of the brush's face lies inside solid space, where nobody sees it. So a wall beside it
        // may be extended over this part. The wall then needn't be cut where the solid space begins.
        PART_Buried = 1,
        // This part of the brush's face becomes a wall. The open space is in front of the face, so the wall
        // has the same normal as the face.
        PART_Front = 2,
        // This part of the brush's face becomes a wall. The open space is behind the face, so the wall has
        // the opposite normal.
        PART_Back = 4,
        // This part of the brush's face must not become a wall, and no wall beside it may be extended over
        // it. Either there is open space on both sides, or the wall at this place is made from another face.
        PART_NoWallAllowed = 8,
    };
    // Where brushes overlap, the last one in build order decides whether space is solid. Stores the last
    // brush that contains the space behind a part of the face, and the last one that contains the space in
    // front of it. INDEX_NONE: no brush contains the space.
    struct FSideBrushes
    {
        static constexpr INT Unknown = -2;
        INT Behind = Unknown, Front = Unknown;

        UBOOL AreKnown() const { return Behind != Unknown && Front != Unknown; }
        void Add(INT iBrush, UBOOL IsBehind, UBOOL IsInFront)
        {
            if (IsBehind && Behind == Unknown)
                Behind = iBrush;
            if (IsInFront && Front == Unknown)
                Front = iBrush;
        }
        INT Last() const { return Max(Max(Behind, Front), INDEX_NONE); }
    };
    struct FPartBrushes
    {
        // The brushes that decide whether the space on each side of a part of the face is solid or open. The
        // variable All takes every brush into account. The variable Solid ignores the semisolid brushes, and
        // Visible only the transparent ones, such as window panes.
        FSideBrushes All, Solid, Visible;
    };

    // Returns whether a body (a convex part of a brush) can affect the face. Semisolid brushes don't cut
    // solid faces, except on a common plane.
    UBOOL CanAffectFace(const FBody& Body) const
    {
        return !Body.IsSemisolid || Face.Kind != WALL_Solid || bSemisolidSearch || Has(Body, Face.Plane) ||
               Has(Body, FPlaneTable::Flip(Face.Plane));
    }
    static UBOOL Has(const FBody& Body, INT Plane)
    {
        return std::find(Body.Planes.begin(), Body.Planes.end(), Plane) != Body.Planes.end();
    }

    // Finds the walls in a part of the face. Bodies contains the bodies that may still affect it. Of the first one, the
    // planes before iPlane were already used.
    DWORD Divide(const FFace& Part, FBodies Bodies, size_t iPlane, FPartBrushes PartBrushes)
    {
        const FExactBox Bounds = Part.Bounds();
        for (; !Bodies.empty() && !PartBrushes.Solid.AreKnown(); Bodies = Bodies.subspan(1), iPlane = 0)
        {
            const FBody& Body = *Bodies[0];
            if (!Body.Bounds.Touches(Bounds))
                continue;
            UBOOL ContainsPart = 1;
            for (; iPlane < Body.Planes.size() && ContainsPart; iPlane++)
            {
                const INT Plane = Body.Planes[iPlane];
                if (FPlaneTable::AreSame(Plane, Face.Plane))
                    continue;
                const ESide Side = Part.SideOf(Space.Planes[Plane]);
                if (Side == SIDE_Both)
                    return DivideAt(Part, Bodies, iPlane, PartBrushes);
                ContainsPart = Side == SIDE_Back;
            }
            if (!ContainsPart)
                continue;
            // Body is a convex piece of a brush. The polygon Part lies inside Body or on its surface. If it
            // lies on the surface, Body contains the space on only one side of the polygon. If it lies
            // inside, Body contains the space on both sides.
            const UBOOL IsBehind = !Has(Body, FPlaneTable::Flip(Face.Plane)),
                        IsInFront = !Has(Body, Face.Plane);
            PartBrushes.All.Add(Body.iBrush, IsBehind, IsInFront);
            if (!Body.IsSemisolid)
                PartBrushes.Solid.Add(Body.iBrush, IsBehind, IsInFront);
            if (!Body.IsTransparent)
                PartBrushes.Visible.Add(Body.iBrush, IsBehind, IsInFront);
        }
        const DWORD Kind = Part.IsSliver() ? PART_Buried : KindOf(PartBrushes);
        if (Kind == PART_Front || Kind == PART_Back)
            AddWall(Part, Kind);
        if (Kind == PART_Buried && !Part.IsSliver())
            BuriedParts.push_back(Part);
        return Kind;
    }

    // Returns whether an edge of a buried part lies on the surface of the solid space around it. A wall that extends to
    // this edge would show there as dots, because rounding decides which surface is in front. For example, the riser of
    // a step would show on the side of the stairs.
    UBOOL TouchesOpenSpace(const FFace& Part) const
    {
        constexpr DOUBLE Gap = 0.1;
        const FExactVector& Normal = Space.Planes[Face.Plane].Normal;
        for (size_t i = 0; i < Part.Corners.size(); i++)
        {
            const FExactVector &Start = Part.Corners[i], &End = Part.Corners[(i + 1) % Part.Corners.size()];
            const FExactVector Out = (End - Start) ^ Normal;
            const FExactVector Beside = (Start + End) * 0.5 + Out * (Gap / std::max(Out.Size(), 1e-9));
            if (Space.IsOpen(Beside + Normal * Gap) && Space.IsOpen(Beside - Normal * Gap))
                return 1;
        }
        return 0;
    }

    // Cuts the polygon Part in two, and finds the walls in both halves. Part is a piece of a brush's face. A
    // wall is a piece that has solid space on one side and open space on the other. Its normal points into
    // the open space, so two walls on the same face can have opposite normals.
    //
    // Sometimes the cut turns out to be unnecessary. For example, one half is a wall, and the other half lies
    // inside solid space, where nobody sees it. Then the whole polygon becomes a single wall. This is
    // possible only if all walls found in Part have the same normal, and the rest of Part lies inside solid
    // space.
    //
    // If the walls cover less than a quarter of Part, they stay separate. The single wall would be much
    // larger than they are, and other planes of the BSP tree would cut it many times.
    DWORD DivideAt(const FFace& Part, FBodies Bodies, size_t iPlane, const FPartBrushes& PartBrushes)
    {
        FFace Front, Back;
        Part.Cut(Space.Planes[Bodies[0]->Planes[iPlane]], Front, Back);
        // Leaves out bodies that don't touch this part, if they are many. Otherwise, each part of a floor would search
        // through all brushes that stand on it.
        std::vector<const FBody*> Near;
        const auto TouchesPart = [Bounds = Part.Bounds()](const FBody* Body)
        { return Body->Bounds.Touches(Bounds); };
        if (std::ranges::count_if(Bodies, TouchesPart) < std::ssize(Bodies) / 2)
        {
            std::ranges::copy_if(Bodies, std::back_inserter(Near), TouchesPart);
            Bodies = Near;
        }
        const size_t OldNum = Walls.size(), OldNumBuried = BuriedParts.size();
        const DWORD Kinds =
            Divide(Front, Bodies.subspan(1), 0, PartBrushes) | Divide(Back, Bodies, iPlane + 1, PartBrushes);
        const DWORD Kind = Kinds & ~PART_Buried;
        constexpr DOUBLE MinWallShare = 0.25;
        DOUBLE WallArea = 0;
        for (size_t i = OldNum; i < Walls.size(); i++)
            WallArea += Walls[i].Shape.AreaVector().Size();
        if ((Kind == PART_Front || Kind == PART_Back) && WallArea >= MinWallShare * Part.AreaVector().Size())
        {
            if (std::any_of(BuriedParts.begin() + OldNumBuried, BuriedParts.end(),
                            [this](const FFace& Buried) { return TouchesOpenSpace(Buried); }))
                return Kinds | PART_NoWallAllowed;
            BuriedParts.resize(OldNumBuried);
            Walls.resize(OldNum);
            AddWall(Part, Kind);
        }
        return Kinds;
    }

    DWORD KindOf(const FPartBrushes& PartBrushes) const
    {
        const auto IsOpen = [&](INT iBrush) { return Space.IsBrushOpen(Max(iBrush, INDEX_NONE)); };
        if (Face.Kind == WALL_NotSolid)
        {
            const UBOOL Behind = IsOpen(PartBrushes.Visible.Behind),
                        Front = IsOpen(PartBrushes.Visible.Front);
            return (Behind && Front) || IsPictureOnWall(Behind, Front) ? PART_Front
                   : Behind || Front                                   ? PART_NoWallAllowed
                                                                       : PART_Buried;
        }

        const UBOOL Behind = IsOpen(PartBrushes.All.Behind), Front = IsOpen(PartBrushes.All.Front);
        // If faces of several brushes coincide, only the face of the last brush becomes a wall.
        const UBOOL IsWall = Behind != Front, IsOurs = PartBrushes.All.Last() == Face.iBrush;
        const UBOOL SolidBehind = IsOpen(PartBrushes.Solid.Behind),
                    SolidFront = IsOpen(PartBrushes.Solid.Front);
        const UBOOL IsSolidWall = SolidBehind != SolidFront;
        if (Face.Kind == WALL_Solid && !bSemisolidSearch)
        {
            if (!IsSolidWall)
                return SolidFront ? PART_NoWallAllowed : PART_Buried;
            if (PartBrushes.Solid.Last() != Face.iBrush || (IsWall && !IsOurs))
                return PART_NoWallAllowed;
            return SolidFront ? PART_Front : PART_Back;
        }
        if (!IsWall)
            return Front ? PART_NoWallAllowed : PART_Buried;
        if (!IsOurs || (bSemisolidSearch && IsSolidWall))
            return PART_NoWallAllowed;
        return Front ? PART_Front : PART_Back;
    }

    // Returns whether a part of a non-solid face lies on a wall and is visible there, such as a picture.
    UBOOL IsPictureOnWall(UBOOL Behind, UBOOL Front) const
    {
        if (Face.PolyFlags & (PF_Portal | PF_Invisible))
            return 0;
        return Front || (Behind && (Face.PolyFlags & PF_TwoSided) && IsSheet(Space.Brushes(Face.iBrush)));
    }

    void AddWall(const FFace& Part, DWORD Kind)
    {
        FWall Wall{Part, Face.Plane, iFace, bSemisolidSearch ? WALL_Semisolid : Face.Kind,
                   Face.Kind == WALL_NotSolid && (Face.PolyFlags & PF_Portal)};
        if (Kind == PART_Back)
        {
            Wall.Plane = FPlaneTable::Flip(Wall.Plane);
            std::reverse(Wall.Shape.Corners.begin(), Wall.Shape.Corners.end());
        }
        Walls.push_back(std::move(Wall));
    }

    const FBrushSpace& Space;
    INT iFace;
    const FBrushFace& Face;
    UBOOL bSemisolidSearch;
    std::vector<FFace> BuriedParts; // parts over which a wall may still be extended
};

std::vector<FWall> FBrushSpace::MakeWalls() const
{
    std::vector<FWall> Walls;
    const auto Add = [&](INT iFace, UBOOL bSemisolidSearch)
    {
        FWallCutter Cutter(*this, iFace, bSemisolidSearch);
        std::move(Cutter.Walls.begin(), Cutter.Walls.end(), std::back_inserter(Walls));
    };
    const UBOOL HasSemisolids =
        std::any_of(Bodies.begin(), Bodies.end(), [](const FBody& Body) { return Body.IsSemisolid; });
    for (INT i = 0; i < INT(Faces.size()); i++)
    {
        if (i % 64 == 0)
            GWarn->StatusUpdatef(i, INT(Faces.size()), TEXT("Building geometry: walls"));
        Add(i, 0);
        if (HasSemisolids && Faces[i].Kind == WALL_Solid)
            Add(i, 1);
    }
    return Walls;
}

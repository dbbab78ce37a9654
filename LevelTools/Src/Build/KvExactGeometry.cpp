/*
 * Implements the boxes, polygons, planes and convex cells from which the level builder cuts its
 * space. FPlaneTable::Add gives nearly equal planes one shared number, and FFace::Cut splits a
 * polygon at a plane, with SameDistance deciding in both what counts as touching. Cells build on
 * this: Box makes a cell from six trimmed squares, Section finds the polygon where a plane crosses
 * it, and Behind trims the sides and closes the cut with that polygon. FBoxTree is separate: its
 * constructor builds the whole tree, which then answers searches by position.
 */
#include "KvExactGeometry.h"

#include <algorithm>
#include <numeric>

// ---- Bounding boxes ----------------------------------------------------------------------------------------

void FExactBox::Add(const FExactVector& P)
{
    Min = {std::min(Min.X, P.X), std::min(Min.Y, P.Y), std::min(Min.Z, P.Z)};
    Max = {std::max(Max.X, P.X), std::max(Max.Y, P.Y), std::max(Max.Z, P.Z)};
}

void FExactBox::Add(const FExactBox& Box)
{
    // An empty box is inverted, with Min at 1e30 and Max at -1e30. Adding its corners would
    // stretch this box to that size.
    if (Box.Min.X > Box.Max.X)
        return;
    Add(Box.Min);
    Add(Box.Max);
}

UBOOL FExactBox::Contains(const FExactVector& P) const
{
    return P.X >= Min.X && P.X <= Max.X && P.Y >= Min.Y && P.Y <= Max.Y && P.Z >= Min.Z && P.Z <= Max.Z;
}

FBoxTree::FBoxTree(std::vector<FExactBox> InBoxes) : Boxes(std::move(InBoxes))
{
    std::vector<INT> BoxIndexes(Boxes.size());
    std::iota(BoxIndexes.begin(), BoxIndexes.end(), 0);
    AddNode(std::move(BoxIndexes));
}

// Adds a node for the boxes with these numbers. More than eight boxes are divided into two groups of equal
// size, by their position along the longest axis of their common bounding box. Each group gets a child node.
void FBoxTree::AddNode(std::vector<INT> BoxIndexes)
{
    constexpr size_t MaxBoxesPerNode = 8;
    const size_t iNode = Nodes.size();
    FExactBox Bounds;
    for (const INT iBox : BoxIndexes)
        Bounds.Add(Boxes[iBox]);
    // The node is stored before its children and is reached by index afterwards, because the
    // recursion can reallocate Nodes. For example, 20 boxes give the root 0, its children 1 and 4,
    // and the leaves 2, 3, 5 and 6. Next is 4 for node 1 and 7 for node 4, so a search can skip a
    // whole branch.
    Nodes.push_back({Bounds, 0, {}});
    if (BoxIndexes.size() <= MaxBoxesPerNode)
        Nodes[iNode].BoxIndexes = std::move(BoxIndexes);
    else
    {
        const FExactVector Size = Bounds.Max - Bounds.Min;
        const auto Axis = Size.X >= std::max(Size.Y, Size.Z) ? &FExactVector::X
                          : Size.Y >= Size.Z                 ? &FExactVector::Y
                                                             : &FExactVector::Z;
        // Twice the centre of the box, which sorts in the same order as the centre itself.
        const auto GetPosition = [&](INT iBox) { return Boxes[iBox].Min.*Axis + Boxes[iBox].Max.*Axis; };
        const auto Middle = BoxIndexes.begin() + BoxIndexes.size() / 2;
        // Halving by count, not by position, keeps the tree shallow and ends the recursion even if
        // all boxes lie in the same place.
        std::nth_element(BoxIndexes.begin(), Middle, BoxIndexes.end(),
                         [&](INT A, INT B) { return GetPosition(A) < GetPosition(B); });
        AddNode({BoxIndexes.begin(), Middle});
        AddNode({Middle, BoxIndexes.end()});
    }
    Nodes[iNode].Next = Nodes.size();
}

std::vector<INT> FBoxTree::FindTouching(const FExactBox& Box) const
{
    std::vector<INT> Found;
    ForEachTouching(Box, [&](INT iBox) { Found.push_back(iBox); });
    std::sort(Found.begin(), Found.end());
    return Found;
}

// ---- Faces -------------------------------------------------------------------------------------------------

FExactVector FFace::AreaVector() const
{
    // Adds up the triangles of a fan around the first corner. Fewer than three corners give a zero
    // vector.
    FExactVector Sum;
    for (size_t i = 2; i < Corners.size(); i++)
        Sum = Sum + ((Corners[i - 1] - Corners[0]) ^ (Corners[i] - Corners[0]));
    return Sum;
}

FExactVector FFace::Centre() const
{
    FExactVector Sum;
    for (const FExactVector& Corner : Corners)
        Sum = Sum + Corner;
    // Needs at least one corner, because it divides by their number.
    return Sum * (1.0 / Corners.size());
}

FExactBox FFace::Bounds() const
{
    FExactBox Box;
    for (const FExactVector& Corner : Corners)
        Box.Add(Corner);
    return Box;
}

UBOOL FFace::IsSliver() const
{
    DOUBLE Length = 0;
    for (size_t i = 0; i < Corners.size(); i++)
        Length = std::max(Length, (Corners[i] - Corners[0]).Size());
    // Twice the area divided by the length is about the width. A strip of 100 by 0.004 has 0.8 as
    // twice its area, below the limit of about 1, so it is a sliver.
    return Corners.size() < 3 || AreaVector().Size() <= SameDistance * Length;
}

ESide FFace::SideOf(const FExactPlane& Plane) const
{
    DOUBLE Front = 0, Back = 0;
    for (const FExactVector& Corner : Corners)
    {
        const DOUBLE Distance = Plane.Distance(Corner);
        Front = std::max(Front, Distance);
        Back = std::max(Back, -Distance);
    }
    // Only a polygon that reaches more than SameDistance to both sides counts as cut: distances of
    // 0.005 and -0.3 give SIDE_Back. A polygon exactly on the plane also gives SIDE_Back, as does
    // an empty one.
    if (Front > SameDistance && Back > SameDistance)
        return SIDE_Both;
    return Front > Back ? SIDE_Front : SIDE_Back;
}

void FFace::Cut(const FExactPlane& Plane, FFace& Front, FFace& Back) const
{
    const auto DistanceOf = [&](const FExactVector& Corner)
    {
        const DOUBLE Distance = Plane.Distance(Corner);
        // Snapping to 0 puts the corner into both parts and prevents a new corner from being made
        // right beside it.
        return std::fabs(Distance) <= SameDistance ? 0 : Distance;
    };
    // Front and Back must not be this polygon itself, whose corners would be lost here.
    Front.Corners.clear();
    Back.Corners.clear();
    if (Corners.empty()) // an empty polygon: its brush is outside of the world
        return;
    Front.Corners.reserve(Corners.size() + 1);
    Back.Corners.reserve(Corners.size() + 1);
    // Starting with the last corner includes the edge that closes the polygon.
    const FExactVector* Last = &Corners.back();
    DOUBLE LastDistance = DistanceOf(*Last);
    for (const FExactVector& Corner : Corners)
    {
        const DOUBLE Distance = DistanceOf(Corner);
        if (Distance * LastDistance < 0)
        {
            // From distance 3 to -1 the factor is 3 / 4, so the point lies three quarters along
            // the edge. Both parts get the same point and therefore meet without a gap.
            const FExactVector Point = *Last + (Corner - *Last) * (LastDistance / (LastDistance - Distance));
            Front.Corners.push_back(Point);
            Back.Corners.push_back(Point);
        }
        if (Distance >= 0)
            Front.Corners.push_back(Corner);
        if (Distance <= 0)
            Back.Corners.push_back(Corner);
        Last = &Corner;
        LastDistance = Distance;
    }
}

UBOOL FFace::KeepBehind(const FExactPlane& Plane)
{
    FFace Front, Back;
    Cut(Plane, Front, Back);
    Corners.swap(Back.Corners);
    // A polygon in front that only touches the plane leaves one or two corners, which count as
    // nothing.
    return Corners.size() >= 3;
}

// ---- Plane table -------------------------------------------------------------------------------------------

INT FPlaneTable::Add(const FFace& Face)
{
    // The face must have an area, because the normal is divided by its length.
    const FExactVector Area = Face.AreaVector();
    FExactPlane Plane{Area * (1.0 / Area.Size()), 0};
    for (DOUBLE* Part : {&Plane.Normal.X, &Plane.Normal.Y, &Plane.Normal.Z})
        if (std::fabs(*Part) < 1e-7)
            *Part = 0; // snaps nearly axis-aligned planes to the axis
    for (const FExactVector& Corner : Face.Corners)
        Plane.W += (Corner | Plane.Normal) / Face.Corners.size();

    // Equal planes can fall on both sides of a whole number, such as 127.995 and 128.003, so the
    // neighbouring keys are searched too. The absolute value also finds reversed planes.
    const SQWORD Key = SQWORD(std::fabs(Plane.W));
    for (SQWORD Near = Key - 1; Near <= Key + 1; Near++)
        for (auto [It, End] = ByDistance.equal_range(Near); It != End; ++It)
        {
            const FExactPlane& Known = Planes[It->second];
            const DOUBLE Cosine = Known.Normal | Plane.Normal;
            if (std::fabs(Cosine) < 0.9999)
                continue;
            UBOOL LiesOnIt = 1;
            for (const FExactVector& Corner : Face.Corners)
                LiesOnIt &= std::fabs(Known.Distance(Corner)) < SameDistance;
            // Listed indexes are even, and the reversed copy follows directly. Flip and AreSame
            // rely on these pairs.
            if (LiesOnIt)
                return It->second + (Cosine < 0);
        }
    const INT Result = INT(Planes.size());
    Planes.push_back(Plane);
    Planes.push_back(-Plane);
    ByDistance.emplace(Key, Result);
    return Result;
}

// ---- Convex cells ------------------------------------------------------------------------------------------

// Returns a square on the plane that is larger than the world.
static FFace WholePlane(const FExactPlane& Plane)
{
    constexpr DOUBLE Size = 4 * 65536;
    // The helper axis must not be nearly parallel to the normal, or the cross product would almost
    // vanish.
    const FExactVector Other =
        std::fabs(Plane.Normal.Z) < 0.7 ? FExactVector(0, 0, 1) : FExactVector(1, 0, 0);
    FExactVector U = Plane.Normal ^ Other;
    U = U * (Size / U.Size());
    const FExactVector V = Plane.Normal ^ U, Middle = Plane.Normal * Plane.W;
    // In this order of corners, the polygon's AreaVector points along the plane's normal.
    return {{Middle - U - V, Middle + U - V, Middle + U + V, Middle - U + V}};
}

FCell FCell::Box(const FExactBox& Bounds)
{
    // Normals point outwards, so the lower limits are negated: a Min.X of -64 gives W = 64.
    const FExactPlane Planes[] = {{{1, 0, 0}, Bounds.Max.X}, {{-1, 0, 0}, -Bounds.Min.X},
                                  {{0, 1, 0}, Bounds.Max.Y}, {{0, -1, 0}, -Bounds.Min.Y},
                                  {{0, 0, 1}, Bounds.Max.Z}, {{0, 0, -1}, -Bounds.Min.Z}};
    FCell Cell;
    for (const FExactPlane& Plane : Planes)
    {
        FSide Side{WholePlane(Plane), Plane, INDEX_NONE};
        for (const FExactPlane& Other : Planes)
            if (&Other != &Plane)
                Side.Face.KeepBehind(Other);
        Cell.Sides.push_back(std::move(Side));
    }
    return Cell;
}

FFace FCell::Section(const FExactPlane& Plane) const
{
    FFace Result = WholePlane(Plane);
    for (const FSide& Side : Sides)
        if (!Result.KeepBehind(Side.Plane))
            return {};
    return Result;
}

FCell FCell::Behind(const FSide& Cap) const
{
    FCell Result;
    // Trimmed sides keep their plane and PlaneId. If the plane misses the cell, Cap.Face is empty
    // and no side is added for it.
    for (const FSide& Side : Sides)
        switch (Side.Face.SideOf(Cap.Plane))
        {
        case SIDE_Front: break;
        case SIDE_Back: Result.Sides.push_back(Side); break;
        case SIDE_Both:
        {
            FSide Part{{}, Side.Plane, Side.PlaneId};
            FFace Front;
            Side.Face.Cut(Cap.Plane, Front, Part.Face);
            if (!Part.Face.IsSliver())
                Result.Sides.push_back(std::move(Part));
        }
        }
    if (!Cap.Face.IsSliver())
        Result.Sides.push_back(Cap);
    return Result;
}

FExactVector FCell::Centre() const
{
    FExactVector Sum;
    for (const FSide& Side : Sides)
        Sum = Sum + Side.Face.Centre();
    // Check IsFlat first, since a cell can have lost all its sides.
    return Sum * (1.0 / Sides.size());
}

FExactBox FCell::Bounds() const
{
    FExactBox Box;
    for (const FSide& Side : Sides)
        Box.Add(Side.Face.Bounds());
    return Box;
}

UBOOL FCell::IsFlat() const
{
    // Fewer than four sides can't enclose a volume. If Behind keeps a layer only 0.002 thick of a
    // large box, the narrow sides count as in front and are dropped. Only the cap and the side
    // opposite it remain.
    return Sides.size() < 4;
}

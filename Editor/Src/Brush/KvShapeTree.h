#pragma once
// Splits polygons by planes and by closed shapes.

#include <algorithm>
#include "KvLevelBuilder.h"

// Whether the polygons face inwards, as those of a hollow shape do.
UBOOL IsInsideOut(const TArray<FPoly>& Polys);

// The BSP tree of a closed shape, by which FilterPoly splits polygons
class FShapeTree
{
public:
    explicit FShapeTree(const TArray<FPoly>& Polys);
    ~FShapeTree() noexcept(false) { delete Model; }
    FShapeTree(const FShapeTree&) = delete;
    FShapeTree& operator=(const FShapeTree&) = delete;

    const UModel& operator*() const { return *Model; }

private:
    UModel* const Model;
};

// Whether a polygon lies in a plane. It may be slightly bent: many brushes have corners that are rounded to 0.1 units.
inline UBOOL LiesIn(const FPoly& Poly, const FPlane& Plane)
{
    constexpr FLOAT MaxBend = 0.1f;
    return std::abs(FVector(Plane) | Poly.Normal) > 0.9999f &&
           std::all_of(Poly.Vertex, Poly.Vertex + Poly.NumVertices,
                       [&](const FVector& Corner) { return std::abs(Plane.PlaneDot(Corner)) < MaxBend; });
}

// Splits a polygon by a plane, and calls Visit with each part and its side. Splitting may add a corner, so a
// polygon that already has the maximum number of corners is halved first.
template<class T>
void SplitPoly(const FPoly& Poly, const FPlane& Plane, const T& Visit)
{
    if (LiesIn(Poly, Plane))
        return Visit(Poly, SR_Coplanar);
    if (Poly.NumVertices == FPoly::MAX_VERTICES)
    {
        FPoly Half = Poly, OtherHalf;
        Half.SplitInHalf(&OtherHalf);
        SplitPoly(Half, Plane, Visit);
        return SplitPoly(OtherHalf, Plane, Visit);
    }
    FPoly Front, Back;
    const INT Side = Poly.SplitWithPlane(FVector(Plane) * Plane.W, FVector(Plane), &Front, &Back, 1);
    if (Side != SR_Split)
        return Visit(Poly, ESplitResult(Side));
    Visit(Front, SR_Front);
    Visit(Back, SR_Back);
}

// Splits a polygon by a BSP tree. Calls Visit with each part, and with whether the space on one side of the
// part is open. PolySide chooses that side: 0 is behind the polygon, 1 in front.
template<class T>
void FilterPoly(const UModel& Model, INT iNode, UBOOL Outside, INT PolySide, const FPoly& Poly,
                const T& Visit)
{
    if (iNode == INDEX_NONE)
        return Visit(Poly, Outside);
    const FBspNode& Node = Model.Nodes(iNode);
    SplitPoly(
        Poly, Node.Plane,
        [&](const FPoly& Part, ESplitResult Result)
        {
            const INT Side = Result == SR_Coplanar ? ((FVector(Node.Plane) | Poly.Normal) > 0) == PolySide
                                                   : Result == SR_Front;
            FilterPoly(Model, Node.iChild[Side], Node.ChildOutside(Side, Outside), PolySide, Part, Visit);
        });
}
template<class T>
void FilterPoly(const UModel& Model, INT PolySide, const FPoly& Poly, const T& Visit)
{
    FilterPoly(Model, Model.Nodes.Num() ? 0 : INDEX_NONE, Model.RootOutside, PolySide, Poly, Visit);
}

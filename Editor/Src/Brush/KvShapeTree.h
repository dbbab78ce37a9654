#pragma once
// Parts of polygons inside of shapes, and outside.

#include "KvLevelBuilder.h"

// Some shapes look inwards.
UBOOL IsInsideOut(const TArray<FPoly>& Polys);

// A shape's tree, as long as this lives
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

// Shows the parts of a polygon on each side of a plane. A cut may add a corner: full polygons are halved before.
template<class T>
void SplitPoly(const FPoly& Poly, const FPlane& Plane, const T& Visit)
{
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

// Cuts a polygon along a tree, and shows each part with whether the space on one side of it is open: 0 is behind the polygon,
// 1 in front. A part that lies on a plane of the tree goes to that side.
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

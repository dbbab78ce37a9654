#include "KvBrushSpace.h"
#include <algorithm>

FBrushSpace::FBrushSpace(const TArray<FBuildBrush>& InBrushes, UBOOL InIsOutsideOpen)
    : Brushes(InBrushes)
    , IsOutsideOpen(InIsOutsideOpen)
{
    AddPlanes();
    for (INT i = 0; i < Brushes.Num(); i++)
        AddBrush(i);
    MovePortalsToWalls(Faces, Planes);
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

// Returns whether the brush is flat, such as a picture. A sheet with a concave outline has several polygons.
static UBOOL IsSheet(const FBuildBrush& Brush)
{
    return std::all_of(Brush.Polys.begin(), Brush.Polys.end(),
                       [&](const FPoly& Poly)
                       { return std::fabs(Poly.Normal | Brush.Polys(0).Normal) > 0.999f; });
}

void FBrushSpace::AddBrush(INT iBrush)
{
    const FBuildBrush& Brush = Brushes(iBrush);
    const size_t iFirstFace = Faces.size();
    const UBOOL IsOnSheet = IsSheet(Brush);
    UBOOL IsSemisolid = 0;
    std::vector<FPlaneFace> Shell; // the faces that can enclose space
    for (INT i = 0; i < Brush.Polys.Num(); i++)
    {
        const FPoly& Poly = Brush.Polys(i);
        const DWORD PolyFlags = Poly.PolyFlags | Brush.PolyFlags;
        FBrushFace Face{iBrush, i, INDEX_NONE, WALL_Solid, PolyFlags, GetShape(Poly), IsOnSheet};
        if (Face.Shape.IsSliver())
            continue;
        if (PolyFlags & PF_NotSolid)
            Face.Kind = WALL_NotSolid;
        else if ((PolyFlags & PF_Semisolid) && Brush.Operation != BRUSH_Subtract)
            Face.Kind = WALL_Semisolid;
        IsSemisolid |= Face.Kind == WALL_Semisolid;
        Face.Plane = Planes.Add(Face.Shape);
        if (Face.Kind != WALL_NotSolid)
            Shell.push_back({Face.Shape, Face.Plane});
        Faces.push_back(std::move(Face));
    }
    const std::vector<FConvexPart> Parts = DivideBrush(Planes, std::move(Shell));
    for (const FConvexPart& Part : Parts)
        Bodies.push_back({Part, iBrush, IsSemisolid});

    // A brush that encloses no space can't separate solid from open. Its faces are still shown, unless the
    // brush subtracts.
    if (Parts.empty() && Brush.Operation != BRUSH_Subtract)
        for (size_t i = iFirstFace; i < Faces.size(); i++)
            Faces[i].Kind = WALL_NotSolid;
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

std::vector<const FBody*> FBrushSpace::FindBodies(const FExactBox& Box) const
{
    std::vector<const FBody*> Found;
    for (const INT i : BodyTree->FindTouching(Box))
        Found.push_back(&Bodies[i]);
    return Found;
}

INT FBrushSpace::FindBrush(const FExactVector& Point, UBOOL FBody::*Ignored) const
{
    const FBody* Found = nullptr;
    BodyTree->ForEachTouching(
        {Point, Point},
        [&](INT i)
        {
            const FBody& Body = Bodies[i];
            if ((!Found || &Body < Found) && !(Ignored && Body.*Ignored) && Body.Bounds.Contains(Point) &&
                std::all_of(Body.Planes.begin(), Body.Planes.end(),
                            [&](INT Plane) { return Planes[Plane].Distance(Point) <= 0; }))
                Found = &Body;
        });
    return Found ? Found->iBrush : INDEX_NONE;
}

UBOOL FBrushSpace::IsOpen(const FExactVector& Point) const
{
    return IsBrushOpen(FindBrush(Point));
}

UBOOL FBrushSpace::IsVisible(const FExactVector& Point) const
{
    return IsBrushOpen(FindBrush(Point, &FBody::IsTransparent));
}

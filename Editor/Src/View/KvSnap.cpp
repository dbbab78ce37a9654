#include "KvSnap.h"
#include <algorithm>
#include "../Surface/KvSurfaceLook.h"
#include "KvBrushCoords.h"
#include "KvPick.h"

FSnap::FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving)
    : Editor(InEditor)
    , Viewport(InViewport)
    , Moving(InMoving.begin(), InMoving.end())
{
    if (!(Editor.SnapFlags & SNAP_Vertex))
        return;
    const UModel& Model = *Editor.EditLevel->Model;
    std::set<INT> Points;
    for (const FBspNode& Node : Model.Nodes)
        if (Node.iSurf != INDEX_NONE && !Moving.count(Model.Surfs(Node.iSurf).Actor))
            for (INT i = 0; i < Node.NumVertices; i++)
                Points.insert(Model.Verts(Node.iFirstVert + i).iPoint);
    for (const INT iPoint : Points)
        Vertices.push_back(Model.Points(iPoint));
}

constexpr FLOAT Near = 0.1f;

static UBOOL IsOnPolygon(const UModel& Model, const FBspNode& Node, const FVector& Point)
{
    if (std::abs(Node.Plane.PlaneDot(Point)) > Near)
        return 0;
    // the smallest and the greatest distance from an edge: positive on one side of it, negative on the other
    FLOAT Least = 0, Most = 0;
    for (INT i = 0; i < Node.NumVertices; i++)
    {
        const FVector From = Model.GetCorner(Node, i),
                      Edge = (Model.GetCorner(Node, i + 1) - From).SafeNormal();
        const FLOAT Distance = (Edge ^ (Point - From)) | FVector(Node.Plane);
        Least = Min(Least, Distance);
        Most = Max(Most, Distance);
    }
    return Least > -Near || Most < Near;
}

// Returns whether the polygon that a surface was built from has a corner at this point.
static UBOOL HasCorner(const FBspSurf& Surf, const FVector& Point)
{
    const FPoly* Poly = GetPolygon(Surf);
    const FBrushCoords Coords(Surf.Actor);
    return Poly &&
           std::any_of(Poly->Vertex, Poly->Vertex + Poly->NumVertices,
                       [&](const FVector& Corner) { return (Coords.ToWorld(Corner) - Point).Size() < Near; });
}

// Returns whether a vertex of the BSP tree is a corner of a brush, or a point where at least three planes meet. A build
// divides surfaces, which makes vertices on edges and within surfaces, too.
UBOOL FSnap::IsCorner(const FVector& Point) const
{
    const UModel& Model = *Editor.EditLevel->Model;
    std::vector<FVector> Normals;
    for (const FBspNode& Node : Model.Nodes)
    {
        const FBspSurf* Surf = Node.iSurf == INDEX_NONE ? nullptr : &Model.Surfs(Node.iSurf);
        if (!Surf || !Surf->Actor || Moving.count(Surf->Actor) || !IsOnPolygon(Model, Node, Point))
            continue;
        const FVector Normal(Node.Plane);
        if (std::ranges::none_of(Normals,
                                 [&](const FVector& Other) { return std::abs(Other | Normal) > 0.9999f; }))
            Normals.push_back(Normal);
        if (Normals.size() >= 3 || HasCorner(*Surf, Point))
            return 1;
    }
    return 0;
}

UBOOL FSnap::FindCorner(const FVector& Near, FVector& Found) const
{
    constexpr FLOAT Reach = 10; // maximum distance on the screen, in pixels, for snapping to a corner
    const FViewProjection Projection(Viewport);
    const FVector Here = Projection.ToPicture(Near);
    std::vector<std::pair<FLOAT, const FVector*>> Candidates; // vertices near the mouse, with their distances
    for (const FVector& Vertex : Vertices)
    {
        const FVector There = Projection.ToPicture(Vertex);
        const FLOAT Distance = std::hypot(There.X - Here.X, There.Y - Here.Y);
        if (There.Z > 0 && Distance < Reach)
            Candidates.push_back({Distance, &Vertex});
    }
    // Begins with the closest vertex, because IsCorner is slow: it visits all nodes of the level.
    std::sort(Candidates.begin(), Candidates.end());
    for (const auto& [Distance, Vertex] : Candidates)
        if ((Projection.IsOrtho || IsInSight(Editor.EditLevel, *Vertex, Projection.Coords.Origin)) &&
            IsCorner(*Vertex))
        {
            Found = *Vertex;
            return 1;
        }
    return 0;
}

FVector FSnap::SnapPoint(const FVector& Point, const FVector& Free, const FVector& OnGrid) const
{
    FVector Target = Point;
    const UBOOL IsAtCorner = FindCorner(Point, Target);
    if (!IsAtCorner && (Editor.SnapFlags & SNAP_Grid))
        Target = Point.GridSnap(Editor.DragGrid);
    FVector Result = Point;
    for (INT i = 0; i < 3; i++)
        if ((IsAtCorner ? Free : OnGrid).Component(i) != 0)
            Result.Component(i) = Target.Component(i);
    return Result;
}

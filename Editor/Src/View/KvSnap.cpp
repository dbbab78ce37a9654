#include "KvSnap.h"
#include <set>
#include "KvPick.h"

FSnap::FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving)
    : Editor(InEditor)
    , Viewport(InViewport)
{
    if (!(Editor.SnapFlags & SNAP_Vertex))
        return;
    const UModel& Model = *Editor.EditLevel->Model;
    const std::set<AActor*> Moving(InMoving.begin(), InMoving.end());
    std::set<INT> Points;
    for (const FBspNode& Node : Model.Nodes)
        if (Node.iSurf != INDEX_NONE && !Moving.count(Model.Surfs(Node.iSurf).Actor))
            for (INT i = 0; i < Node.NumVertices; i++)
                Points.insert(Model.Verts(Node.iFirstVert + i).iPoint);
    for (const INT iPoint : Points)
        Corners.push_back(Model.Points(iPoint));
}

UBOOL FSnap::FindCorner(const FVector& Near, FVector& Found) const
{
    constexpr FLOAT Reach = 10; // maximum distance on the screen, in pixels, for snapping to a corner
    const FViewProjection Projection(Viewport);
    const FVector Here = Projection.ToPicture(Near);
    FLOAT Best = Reach;
    for (const FVector& Corner : Corners)
    {
        const FVector There = Projection.ToPicture(Corner);
        const FLOAT Distance = std::hypot(There.X - Here.X, There.Y - Here.Y);
        if (There.Z <= 0 || Distance >= Best ||
            (!Projection.bOrtho && !IsInSight(Editor.EditLevel, Corner, Projection.Coords.Origin)))
            continue;
        Best = Distance;
        Found = Corner;
    }
    return Best < Reach;
}

FVector FSnap::SnapPoint(const FVector& Point, const FVector& Free, const FVector& OnGrid) const
{
    FVector Target = Point;
    const UBOOL bCorner = FindCorner(Point, Target);
    if (!bCorner && (Editor.SnapFlags & SNAP_Grid))
        Target = Point.GridSnap(Editor.DragGrid);
    FVector Result = Point;
    for (INT i = 0; i < 3; i++)
        if ((bCorner ? Free : OnGrid).Component(i) != 0)
            Result.Component(i) = Target.Component(i);
    return Result;
}

#include "KvVisibility.h"
#include <algorithm>
#include "Actor/KvBrush.h"
#include "Actor/KvZoneInfo.h"
#include "KvPicture.h"
#include "Level/KvLevel.h"
#include "View/KvViewport.h"
#include "World/KvBrushTracker.h"

FVisibility::FVisibility(const FSceneNode& InFrame, ULevel& InLevel)
    : Frame(InFrame)
    , Model(*InLevel.Model)
    , Tracker(InLevel.BrushTracker)
{
    const FVector& Eye = Frame.Coords.Origin;
    for (INT i = 0; i < 4; i++)
        Sides[i] = Frame.ViewPlanes[i];
    Sides[4] = FPlane(Eye, Frame.Coords.ZAxis);

    // If the viewer is outside of the world, all zones are visible.
    const INT EyeZone = Model.PointRegion(InLevel.GetLevelInfo(), Eye).ZoneNumber;
    if (EyeZone)
        StartInZone(EyeZone, {0.f, 0.f, Frame.FX, Frame.FY});
    else
        ShowAllZones();
}

void FVisibility::ShowAllZones()
{
    SeenZones = ~QWORD(0);
    std::fill_n(ZoneRects, MAX_ZONES, FViewRect{0.f, 0.f, Frame.FX, Frame.FY});
}

void FVisibility::StartInZone(INT iZone, const FViewRect& Rect)
{
    std::fill_n(ZoneRects, MAX_ZONES, FViewRect());
    ZoneRects[iZone] = Rect;
    SeenZones = QWORD(1) << iZone;
}

UBOOL FVisibility::IsInView(const FBox& Box) const
{
    if (Frame.Viewport->IsOrtho())
        return 1;
    for (const FPlane& Side : Sides)
    {
        const FVector Innermost(Side.X > 0.f ? Box.Max.X : Box.Min.X, Side.Y > 0.f ? Box.Max.Y : Box.Min.Y,
                                Side.Z > 0.f ? Box.Max.Z : Box.Min.Z);
        if (Side.PlaneDot(Innermost) < 0.f)
            return 0;
    }
    return 1;
}

UBOOL FVisibility::TouchesSeenZone(const FBox& Box, INT iNode) const
{
    if (!Model.Nodes.IsValidIndex(iNode))
        return 0;
    const FBspNode& Node = Model.Nodes(iNode);
    if (!(Node.ZoneMask & SeenZones))
        return 0;
    const FVector Half = (Box.Max - Box.Min) * 0.5f;
    const FLOAT Distance = Node.Plane.PlaneDot(Box.Min + Half);
    const FLOAT Reach = std::fabs(Node.Plane.X) * Half.X + std::fabs(Node.Plane.Y) * Half.Y +
                        std::fabs(Node.Plane.Z) * Half.Z;
    for (INT Side = 0; Side < 2; Side++)
        if ((Side ? Distance : -Distance) > -Reach &&
            (Node.iChild[Side] == INDEX_NONE ? IsZoneSeen(Node.iZone[Side])
                                             : TouchesSeenZone(Box, Node.iChild[Side])))
            return 1;
    return 0;
}

// Returns the side of a node's plane where the viewer is. On the plane itself, this must be the side that
// UModel::PointRegion chooses, because that function has told the viewer's zone.
INT FVisibility::GetSide(const FBspNode& Node) const
{
    return Node.Plane.PlaneDot(Frame.Coords.Origin) >= 0.f;
}

void FVisibility::WalkNode(INT iNode, const FDraw& Draw)
{
    while (iNode != INDEX_NONE)
    {
        const FBspNode& Node = Model.Nodes(iNode);
        if (!(Node.ZoneMask & SeenZones))
            return;
        // Ignores the boxes of movers' nodes, which use iRenderBox for another purpose.
        const UBOOL HasBox = Node.iRenderBox != INDEX_NONE &&
                             !(Tracker && Node.NumVertices && Tracker->IsMovingSurf(Node.iSurf));
        if (HasBox && !IsInView(Model.Bounds(Node.iRenderBox)))
            return;

        const INT Side = GetSide(Node);
        WalkNode(Node.iChild[Side], Draw);
        OnWall.clear();
        for (INT i = iNode; i != INDEX_NONE; i = Model.Nodes(i).iPlane)
            VisitPolygon(i, i == iNode, Draw);
        iNode = Node.iChild[!Side];
    }
}

// Returns whether the polygons of two nodes in the same plane overlap. Touching an edge doesn't count.
UBOOL FVisibility::DoOverlap(const FBspNode& A, const FBspNode& B) const
{
    static constexpr FLOAT Tolerance = 0.1f;
    // Returns the least and the greatest distance of a polygon's vertices along an axis
    const auto GetRange = [&](const FBspNode& Node, const FVector& Axis)
    {
        std::pair<FLOAT, FLOAT> Range(Axis | Model.GetCorner(Node, 0), Axis | Model.GetCorner(Node, 0));
        for (INT i = 1; i < Node.NumVertices; i++)
        {
            Range.first = Min(Range.first, Axis | Model.GetCorner(Node, i));
            Range.second = Max(Range.second, Axis | Model.GetCorner(Node, i));
        }
        return Range;
    };
    // If convex polygons don't overlap, an edge of one of them separates them.
    for (const FBspNode* Node : {&A, &B})
        for (INT i = 0; i < Node->NumVertices; i++)
        {
            const FVector Axis = Node->Plane ^ (Model.GetCorner(*Node, i + 1) - Model.GetCorner(*Node, i));
            const auto RangeA = GetRange(A, Axis), RangeB = GetRange(B, Axis);
            if (Min(RangeA.second, RangeB.second) - Max(RangeA.first, RangeB.first) < Tolerance * Axis.Size())
                return 0;
        }
    return 1;
}

// Returns the layer of a polygon that lies on a wall: above those that it overlaps. Their number is
// limited, because very high layers would be drawn in front of what stands before the wall.
INT FVisibility::GetLayerOnWall(INT iNode, const FViewRect& Rect)
{
    static constexpr INT MaxLayer = 16;
    INT Layer = 0;
    for (const FOnWall& Other : OnWall)
        if (Other.Layer > Layer && !(Other.Rect & Rect).IsEmpty() &&
            DoOverlap(Model.Nodes(iNode), Model.Nodes(Other.iNode)))
            Layer = Other.Layer;
    Layer = Min(Layer + 2, MaxLayer);
    OnWall.push_back({Rect, iNode, Layer});
    return Layer;
}

void FVisibility::VisitPolygon(INT iNode, UBOOL IsFirst, const FDraw& Draw)
{
    const FBspNode& Node = Model.Nodes(iNode);
    if (!Node.NumVertices)
        return;
    const FBspSurf& Surf = Model.Surfs(Node.iSurf);
    const DWORD PolyFlags = Surf.PolyFlags;
    const UBOOL IsMoving = Tracker && Tracker->IsMovingSurf(Node.iSurf);
    if (IsMoving && !GIsEditor && Surf.Actor && Surf.Actor->bHidden)
        return;
    FSeenPolygon Seen;
    Seen.iNode = iNode;
    Seen.Warp = nullptr;
    Seen.Side = GetSide(Node);
    const INT Near = Node.iZone[Seen.Side], Far = Node.iZone[!Seen.Side];
    const UBOOL IsFacing = Seen.Side || (PolyFlags & (PF_TwoSided | PF_Portal));
    if (!IsFacing || !IsZoneSeen(Near))
        return;

    Seen.NumPoints = Min<INT>(Node.NumVertices, FSeenPolygon::MaxPoints);
    for (INT i = 0; i < Seen.NumPoints; i++)
        Seen.Points[i] = Model.GetCorner(Node, i).TransformPointBy(Frame.Coords);
    const FViewRect Rect = GetRect(Seen) & ZoneRects[Near];
    if (Rect.IsEmpty())
        return;
    // Solid walls come first on their plane. Pictures and movers that are flush with a wall follow.
    const UBOOL IsOnWall = !IsFirst && ((Node.NodeFlags & NF_NotSolid) || IsMoving);
    Seen.Layer = IsOnWall ? GetLayerOnWall(iNode, Rect) : 0;
    for (INT i = 0; i < Seen.NumPoints && Seen.Layer; i++)
        Seen.Points[i] *= FSeenPolygon::GetNearness(Seen.Layer);
    if (PolyFlags & PF_Portal)
    {
        AWarpZoneInfo* Zone = Cast<AWarpZoneInfo>(Model.Zones[Far].ZoneActor);
        if (Zone && Zone->OtherZone && Frame.NumOuter < MaxOuter && !Frame.Viewport->HitTesting)
        {
            Seen.Warp = Zone;
            // Moves the portal away from the viewer if he is just passing through it, because polygons that
            // are too near aren't drawn. The portal covers the same part of the picture from there.
            static constexpr FLOAT LeastDistance = 4.f * FPicture::NearZ;
            const FLOAT Distance = std::fabs(Node.Plane.PlaneDot(Frame.Coords.Origin));
            if (Distance < LeastDistance)
                for (INT i = 0; i < Seen.NumPoints; i++)
                    Seen.Points[i] *= LeastDistance / Max(Distance, 0.01f);
            Draw(Seen);
            return;
        }
        ZoneRects[Far] = ZoneRects[Far] | Rect;
        SeenZones |= QWORD(1) << Far;
    }
    if (!(PolyFlags & PF_Invisible) && (Seen.Side || (PolyFlags & PF_TwoSided)))
        Draw(Seen);
}

// Returns the bounding rectangle of a polygon in the frame, or the whole frame if some vertices are too near
// to be projected. All of them are too near when the viewer passes through a doorway.
FViewRect FVisibility::GetRect(const FSeenPolygon& Seen) const
{
    FViewRect Rect{Frame.FX, Frame.FY, 0.f, 0.f};
    INT NumNear = 0, NumBehind = 0;
    for (INT i = 0; i < Seen.NumPoints; i++)
    {
        const FVector& P = Seen.Points[i];
        if (P.Z < FPicture::NearZ)
        {
            static constexpr FLOAT Tolerance = 0.01f;
            NumNear++;
            NumBehind += P.Z < -Tolerance;
            continue;
        }
        const FLOAT Scale = Frame.Proj.Z / P.Z, X = P.X * Scale + Frame.FX2, Y = P.Y * Scale + Frame.FY2;
        Rect = {Min(Rect.Left, X), Min(Rect.Top, Y), Max(Rect.Right, X), Max(Rect.Bottom, Y)};
    }
    if (NumBehind == Seen.NumPoints)
        return {};
    return NumNear ? FViewRect{0.f, 0.f, Frame.FX, Frame.FY} : Rect;
}

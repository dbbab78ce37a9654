// Draws the views in mirrors, warp zones and the sky. Polygons that show such a view make holes in the
// picture, and the level is drawn again behind the holes, from another viewpoint.

#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "KvPicture.h"
#include "KvViewDrawer.h"
#include "Level/KvLevel.h"
#include "View/KvViewport.h"

UBOOL FViewDrawer::AddToHole(const FSeenPolygon& Seen)
{
    if (Frame.NumOuter >= FVisibility::MaxOuter || Frame.Viewport->HitTesting)
        return 0;
    const FBspNode& Node = Model.Nodes(Seen.iNode);
    const DWORD PolyFlags = Model.Surfs(Node.iSurf).PolyFlags;
    FHole New{};
    New.Warp = Seen.Warp;
    if (Seen.Warp)
        New.Kind = FHole::HOLE_WarpZone;
    else if ((PolyFlags & PF_FakeBackdrop) && Renderer.Sky &&
             (Frame.Viewport->Actor->ShowFlags & SHOW_Backdrop))
        New.Kind = FHole::HOLE_Sky;
    else if (PolyFlags & PF_Mirror)
    {
        New.Kind = FHole::HOLE_Mirror;
        New.Plane = Seen.Side ? Node.Plane : Node.Plane.Flip();
        New.iZone = Node.iZone[Seen.Side];
    }
    else
        return 0;

    FHole* Found = nullptr;
    for (FHole& Hole : Holes)
        if (Hole.Kind == New.Kind && Hole.Warp == New.Warp && Hole.iZone == New.iZone &&
            (Hole.Kind != FHole::HOLE_Mirror || Hole.Plane == New.Plane))
            Found = &Hole;
    if (!Found)
        Found = &Holes.emplace_back(std::move(New));
    Found->Rect = Found->Rect | Visibility.GetRect(Seen);
    Found->Polygons.push_back(Seen);
    return 1;
}

// Sets the viewpoint from which the level is seen through a hole: a mirror, a warp zone or the sky
void FViewDrawer::SetViewpoint(const FHole& Hole, FSceneNode& Inner, INT& iZone) const
{
    const auto CutAt = [&Inner](const FPlane& Plane)
    {
        Inner.bHasCutPlane = 1;
        Inner.CutPlane =
            FPlane(Plane.TransformVectorBy(Inner.Coords), Plane.W - (Plane | Inner.Coords.Origin));
    };
    if (Hole.Kind == FHole::HOLE_Sky)
    {
        Inner.Coords.Origin = Renderer.Sky->Location;
        Inner.bHasCutPlane = 0;
        iZone = Renderer.Sky->Region.ZoneNumber;
    }
    else if (Hole.Kind == FHole::HOLE_Mirror)
    {
        Inner.Coords = Inner.Coords.MirrorByPlane(Hole.Plane);
        Inner.bMirrored = !Inner.bMirrored;
        CutAt(Hole.Plane);
        iZone = Hole.iZone;
    }
    else
    {
        // Moves the viewpoint from this warp zone's portal to the other warp zone's portal. The X axes of
        // both frames point out of their portals. But a line of sight that goes into one portal must come out
        // of the other. So the viewpoint is also rotated by half a turn.
        const FCoords &In = Hole.Warp->WarpFrame, &Out = Hole.Warp->OtherZone->WarpFrame;
        const auto Turn = [&](const FVector& V)
        { return Out.ZAxis * (V | In.ZAxis) - Out.XAxis * (V | In.XAxis) - Out.YAxis * (V | In.YAxis); };
        FCoords& Coords = Inner.Coords;
        Coords = FCoords(Out.Origin + Turn(Coords.Origin - In.Origin), Turn(Coords.XAxis), Turn(Coords.YAxis),
                         Turn(Coords.ZAxis));
        CutAt(FPlane(Out.Origin, Out.XAxis));
        iZone = Model.PointRegion(Level.GetLevelInfo(), Out.Origin + Out.XAxis).ZoneNumber;
    }
}

void FViewDrawer::DrawHole(const FHole& Hole)
{
    guard(FViewDrawer::DrawHole);
    // Draws the hole's polygons that have all of the flags NeededFlags
    const auto DrawPolygons = [&](FTextureInfo& Texture, DWORD PolyFlags, DWORD NeededFlags)
    {
        for (const FSeenPolygon& Seen : Hole.Polygons)
        {
            if (NeededFlags & ~Model.Surfs(Model.Nodes(Seen.iNode).iSurf).PolyFlags)
                continue;
            FLitPoint Points[FSeenPolygon::MaxPoints];
            for (INT i = 0; i < Seen.NumPoints; i++)
                Points[i] = {Seen.Points[i], 0.f, 0.f, 0.f, 0.f};
            Device.DrawLitPolygon(&Frame, Texture, nullptr, Points, Seen.NumPoints, PolyFlags | PF_TwoSided);
        }
    };
    DrawPolygons(Renderer.White.Info, PF_Hole, 0);

    FSceneNode Inner = Frame;
    Inner.Outer = &Frame;
    Inner.NumOuter++;
    Inner.DepthScale *= FPictureView::HoleDepthScale;
    INT iZone = 0;
    SetViewpoint(Hole, Inner, iZone);
    Inner.Uncoords = Inner.Coords.Transpose();
    Inner.ComputeRenderSize();
    FViewDrawer Drawer(Renderer, Inner, Level);
    if (iZone)
        Drawer.StartInZone(iZone, Hole.Rect);
    Drawer.Draw();
    Device.SetSceneNode(&Frame);
    // The view in this mirror, warp zone or sky is finished. Its pixels have depths close to 0. The depth
    // buffer contains 1/Z, so these pixels count as far away, and the view in the next mirror could be drawn
    // over them. To prevent that, this call gives them the depth of the surface that shows the view, such as
    // the mirror's glass.
    DrawPolygons(Renderer.White.Info, PF_Invisible, 0);
    if (GIsEditor)
        DrawPolygons(Renderer.Glow.Info, PF_Translucent, PF_Selected);
    if (Hole.Kind == FHole::HOLE_Mirror)
        for (const FSeenPolygon& Seen : Hole.Polygons)
            DrawDecals(Seen);
    unguard;
}

// Draws a view: first everything opaque, then the views in mirrors and warp zones, at last what is translucent.

#include <algorithm>
#include "Actor/KvPawn.h"
#include "KvViewDrawer.h"
#include "Level/KvLevel.h"
#include "View/KvViewport.h"

FViewDrawer::FViewDrawer(UWorldRenderer& InRenderer, FSceneNode& InFrame, ULevel& InLevel)
    : Renderer(InRenderer)
    , Frame(InFrame)
    , Level(InLevel)
    , Model(*InLevel.Model)
    , Device(*InFrame.Viewport->RenDev)
    , Visibility(InFrame, InLevel)
{
}

void FViewDrawer::Draw()
{
    guard(FViewDrawer::Draw);
    Renderer.Lights.BeginView(Level);
    Visibility.Walk([this](const FSeenPolygon& Seen) { DrawPolygon(Seen); });
    for (INT i = 0; i < MAX_ZONES; i++)
        if (Visibility.IsZoneSeen(i))
            Level.ZoneDrawTimes[i] = Level.TimeSeconds;
    if (Frame.Viewport->Actor->ShowFlags & SHOW_Actors)
        DrawActors();
    for (const FHole& Hole : Holes)
        DrawHole(Hole);
    DrawPostponed();
    unguard;
}

void FViewDrawer::DrawPolygon(const FSeenPolygon& Seen)
{
    if (AddToHole(Seen))
        return;
    const FBspSurf& Surf = Model.Surfs(Model.Nodes(Seen.iNode).iSurf);
    if (Surf.PolyFlags & (PF_Translucent | PF_Modulated))
    {
        FLOAT Distance = 0.f;
        for (INT i = 0; i < Seen.NumPoints; i++)
            Distance += Seen.Points[i].Z;
        DrawLater(Distance / FLOAT(Seen.NumPoints), [this, Seen] { DrawSurface(Seen); });
        return;
    }
    DrawSurface(Seen);
}

// Postpones drawing something translucent until everything opaque is drawn. During hit testing, draws it at
// once, because clicks hit the nearest polygon even if it is translucent.
void FViewDrawer::DrawLater(FLOAT Distance, std::function<void()> Draw)
{
    if (Frame.Viewport->HitTesting)
        Draw();
    else
        PostponedDraws.push_back({Distance, std::move(Draw)});
}

void FViewDrawer::DrawPostponed()
{
    std::stable_sort(PostponedDraws.begin(), PostponedDraws.end(),
                     [](const FPostponedDraw& A, const FPostponedDraw& B)
                     { return A.Distance > B.Distance; });
    for (const FPostponedDraw& Thing : PostponedDraws)
        Thing.Draw();
}

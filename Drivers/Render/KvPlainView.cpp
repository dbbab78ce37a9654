// Draws the level without textures and light: in plain colours for each zone, texture or node, or as lines.

#include "Actor/KvBrush.h"
#include "Actor/KvPawn.h"
#include "KvViewDrawer.h"
#include "Level/KvLevel.h"
#include "View/KvViewport.h"

// Returns a fixed colour for each number; consecutive numbers get clearly different ones.
static FVector GetNumberColor(DWORD Number)
{
    // The product wraps at 32 bits, which spreads neighbouring numbers. Its top byte becomes the
    // hue, the next one the brightness: 1 gives hue 158 and brightness 0.69, 2 gives hue 60 and
    // brightness 0.77.
    const DWORD Mixed = Number * 2654435761u;
    const FPlane Color = FGetHSV(BYTE(Mixed >> 24), 110, 255);
    return FVector(Color) * (0.6f + 0.4f * FLOAT(Mixed >> 16 & 255) / 255.f);
}

// In the editor, a selected surface is blue in each view mode. DrawPlainWorld shades the result
// afterwards, so even this colour varies with the direction of the surface.
static FVector GetPlainColor(const UModel& Model, const FSeenPolygon& Seen, INT ViewMode)
{
    const FBspNode& Node = Model.Nodes(Seen.iNode);
    const FBspSurf& Surf = Model.Surfs(Node.iSurf);
    if (GIsEditor && (Surf.PolyFlags & PF_Selected))
        return FVector(0.2f, 0.4f, 1.f);
    switch (ViewMode)
    {
    case VIEW_Zones:
        // Uses the zone on the viewer's side of the node, so a wall between two zones has the
        // colour of the zone it is seen from.
        return Surf.PolyFlags & PF_Portal ? FVector(1.f, 1.f, 1.f) : GetNumberColor(Node.iZone[Seen.Side]);
    case VIEW_TextureUse: return GetNumberColor(Surf.Texture ? Surf.Texture->GetIndex() : 0);
    default: return GetNumberColor(Seen.iNode);
    }
}

void UWorldRenderer::DrawPlainWorld(FSceneNode* Frame, ULevel* Level)
{
    guard(UWorldRenderer::DrawPlainWorld);
    const UModel& Model = *Level->Model;
    const INT ViewMode = Frame->Viewport->Actor->RendMap;
    URenderDevice* Device = Frame->Viewport->RenDev;
    // Walk calls this function at once for each polygon, and visits the viewer's side of a plane
    // first. A warp zone's portal arrives with Seen.Warp set, which is ignored here: the portal is
    // painted like a wall, without the view through it.
    FVisibility(*Frame, *Level)
        .Walk(
            [&](const FSeenPolygon& Seen)
            {
                // Direction towards an imaginary light, whose shading makes shapes visible.
                static const FVector ToLight(0.36f, 0.48f, 0.8f);
                const FBspNode& Node = Model.Nodes(Seen.iNode);
                // ToLight has length 1, so the factor is between 0.5 and 1 for a unit normal. A
                // plane that faces straight up gets 0.75 + 0.25 * 0.8 = 0.95, one that faces down
                // 0.55.
                const FVector Color =
                    GetPlainColor(Model, Seen, ViewMode) * (0.75f + 0.25f * (Node.Plane | ToLight));
                FTransTexture Corners[FSeenPolygon::MaxPoints];
                FTransTexture* Pointers[FSeenPolygon::MaxPoints];
                for (INT i = 0; i < Seen.NumPoints; i++)
                {
                    Corners[i] = {Seen.Points[i], 0.f, 0.f, FPlane(Color)};
                    Pointers[i] = &Corners[i];
                }
                const FHitScope Hit(Frame->Viewport, HBspSurf(Node.iSurf));
                Device->DrawGouraudPolygon(Frame, White.Info, Pointers, Seen.NumPoints, PF_TwoSided | PF_Flat,
                                           nullptr);
            });
    unguard;
}

// ---- Wireframe view ----------------------------------------------------------------------------------------

// The level's second actor is the editor's builder brush.
static constexpr INT iBuilder = 1;

static FPlane GetBrushColor(const ABrush* Brush, UBOOL IsBuilder)
{
    if (IsBuilder)
        return Brush->bSelected ? FPlane(1.f, 0.6f, 0.8f, 0.f) : FPlane(1.f, 0.25f, 0.2f, 0.f);
    if (Brush->bSelected)
        return FPlane(0.3f, 1.f, 0.35f, 0.f);
    // The first match wins: a mover keeps its colour even if it is semisolid, and a subtractive
    // brush with PF_NotSolid is shown as not solid.
    return !Brush->bStatic                           ? FPlane(0.63f, 0.28f, 0.63f, 0.f)
           : Brush->PolyFlags & PF_NotSolid          ? FPlane(0.2f, 0.5f, 0.5f, 0.f)
           : Brush->PolyFlags & PF_Semisolid         ? FPlane(0.65f, 0.45f, 0.5f, 0.f)
           : Brush->BrushOperation == BRUSH_Subtract ? FPlane(0.6f, 0.5f, 0.25f, 0.f)
                                                     : FPlane(0.28f, 0.38f, 0.66f, 0.f);
}

// Draws unselected brushes first, then selected ones, then the builder brush, because later lines cover
// earlier ones.
void FViewDrawer::DrawOutlines()
{
    guard(FViewDrawer::DrawOutlines);
    const DWORD ShowFlags = Frame.Viewport->Actor->ShowFlags;
    std::vector<const ABrush*> Brushes, Selected, Builder;
    for (INT i = 0; i < Level.Actors.Num(); i++)
    {
        const ABrush* Brush = Cast<ABrush>(Level.Actors(i));
        if (!Brush || Brush->bDeleteMe || Brush->bHiddenInEditor || !Brush->Brush || !Brush->Brush->Polys)
            continue;
        // A static brush needs no flag: with 0, the test below is always true. The builder brush
        // depends on SHOW_Brush alone, even if it isn't static.
        const DWORD Needed = i == iBuilder ? DWORD(SHOW_Brush) : !Brush->bStatic ? DWORD(SHOW_Movers) : 0;
        if ((ShowFlags & Needed) == Needed)
            (i == iBuilder ? Builder : Brush->bSelected ? Selected : Brushes).push_back(Brush);
    }
    // The builder brush doesn't count, so a level without other brushes still shows its nodes. The
    // same happens if the other brushes were all skipped above.
    if (Brushes.empty() && Selected.empty())
        DrawNodes();
    for (const auto* Group : {&Brushes, &Selected, &Builder})
        for (const ABrush* Brush : *Group)
            DrawBrush(Brush, GetBrushColor(Brush, Group == &Builder));
    if (ShowFlags & SHOW_Actors)
    {
        // No visibility walk has run for this view, so zones beyond the starting one may not be
        // marked as seen yet.
        Visibility.ShowAllZones();
        DrawActors();
        DrawPostponed();
    }
    unguard;
}

void FViewDrawer::DrawBrush(const ABrush* Brush, const FPlane& Color)
{
    const FHitScope Hit(Frame.Viewport, HActor(const_cast<ABrush*>(Brush)));
    const FCoords ToWorld = Brush->ToWorld();
    // DrawOutline asks for each corner twice, as the end of one edge and the start of another, and
    // wraps around to close the polygon.
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        DrawOutline(Poly.NumVertices, Color, [&](INT i) { return Poly.Vertex[i].TransformPointBy(ToWorld); });
}

// Draws the outlines of all BSP nodes, for levels that no longer contain their brushes
void FViewDrawer::DrawNodes()
{
    for (const FBspNode& Node : Model.Nodes)
        DrawOutline(Node.NumVertices, FPlane(0.6f, 0.6f, 0.6f, 0.f),
                    [&](INT i) { return Model.GetCorner(Node, i); });
}

// Draws the level's surfaces with their light maps and decals.

#include <algorithm>
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "KvViewDrawer.h"
#include "Level/KvLevel.h"
#include "Mesh/KvDecal.h"
#include "View/KvClient.h"
#include "View/KvViewport.h"

// ---- Textures on surfaces ----------------------------------------------------------------------------------

// Returns the current offset of a panning texture. Leaves out whole repetitions of the texture: after hours, the
// offset would be too large for a smooth movement.
static FVector GetPan(const FBspSurf& Surf, const AZoneInfo* Zone, DOUBLE Seconds,
                      const FTextureInfo& Texture)
{
    static constexpr DOUBLE UnitsPerSecond = 32; // texels per second at a pan speed of 1
    // Only the small remainder is converted to FLOAT. After 36001 seconds at speed 1, a texture
    // 256 texels wide has moved by 1152032 texels, which leaves an offset of 32.
    const auto GetOffset = [Seconds](FLOAT Speed, FLOAT TextureSize)
    { return FLOAT(std::fmod(Seconds * UnitsPerSecond * Speed, TextureSize)); };
    FVector Pan(Surf.PanU, Surf.PanV, 0.f);
    if (Surf.PolyFlags & PF_AutoUPan)
        Pan.X += GetOffset(Zone->TexUPanSpeed, FLOAT(Texture.USize) * Texture.UScale);
    if (Surf.PolyFlags & PF_AutoVPan)
        Pan.Y += GetOffset(Zone->TexVPanSpeed, FLOAT(Texture.VSize) * Texture.VScale);
    if (Surf.PolyFlags & PF_SmallWavy)
    {
        // Sways by up to 8 texels each way. As the periods differ, the whole movement repeats only
        // after 133.3 seconds.
        const auto Wave = [Seconds](DOUBLE Period)
        { return FLOAT(8 * std::sin(Seconds * 6.283185307 / Period)); };
        Pan += FVector(Wave(3.1), Wave(4.3), 0.f);
    }
    return Pan;
}

// May run long after the walk has visited the polygon, because DrawPolygon postpones translucent
// and modulated surfaces with a copy of Seen. So this function must not rely on state that the
// walk changes.
void FViewDrawer::DrawSurface(const FSeenPolygon& Seen)
{
    guard(FViewDrawer::DrawSurface);
    const FBspNode& Node = Model.Nodes(Seen.iNode);
    const FBspSurf& Surf = Model.Surfs(Node.iSurf);

    FTextureInfo& Texture = Renderer.LockTexture(Surf.Texture, Frame);
    // A modulated surface only scales the colours behind it, which are already lit.
    const UBOOL IsLightMapped =
        Frame.Viewport->Actor->RendMap != VIEW_Textured && !(Surf.PolyFlags & PF_Modulated);
    FTextureInfo* LightMap =
        IsLightMapped ? Renderer.Lights.GetLightMap(Node.iSurf, Node, Seen.Side) : nullptr;
    const FCoords Grid = LightMap ? Model.GetLightGrid(Node.iSurf) : FCoords(0.f);
    // Measures a world point from the surface's base along the texture axes: 100 units along a U
    // axis of length 2 give U = 200.
    const FCoords OnTexture(Model.Points(Surf.iBase), Model.Vectors(Surf.iTextureU),
                            Model.Vectors(Surf.iTextureV), FVector(0.f));
    const FVector Pan =
        GetPan(Surf, Level.GetZoneActor(Node.iZone[Seen.Side]), Level.TimeSeconds.GetDouble(), Texture);

    FLitPoint Points[FSeenPolygon::MaxPoints];
    for (INT i = 0; i < Seen.NumPoints; i++)
    {
        // Starts from the world corners, because Seen.Points are in view space and may be scaled
        // for a layer. Index i is the same corner in both, as VisitPolygon fills Seen.Points in
        // this order.
        const FVector& World = Model.GetCorner(Node, i);
        const FVector Point = World.TransformPointBy(OnTexture) + Pan, Light = World.TransformPointBy(Grid);
        Points[i] = {Seen.Points[i], Point.X, Point.Y, Light.X, Light.Y};
    }
    const DWORD PolyFlags = Surf.PolyFlags | Frame.Viewport->ExtraPolyFlags | PF_TwoSided |
                            (Surf.Texture ? Surf.Texture->PolyFlags & PF_Masked : 0);
    const FHitScope Hit(Frame.Viewport, HBspSurf(Node.iSurf));
    Device.DrawLitPolygon(&Frame, Texture, LightMap, Points, Seen.NumPoints, PolyFlags);
    if (Frame.Viewport->HitTesting)
        return; // skips decals, as a click on a decal must hit the surface
    if (GIsEditor && (Surf.PolyFlags & PF_Selected))
        Device.DrawLitPolygon(&Frame, Renderer.Glow.Info, nullptr, Points, Seen.NumPoints,
                              PF_Translucent | PF_TwoSided);
    // Decals directly follow their own surface, so that a postponed translucent surface doesn't
    // cover them.
    if (Surf.Decals.Num())
        DrawDecals(Seen);
    unguard;
}

// ---- Decals ------------------------------------------------------------------------------------------------

void FViewDrawer::DrawDecals(const FSeenPolygon& Seen)
{
    guard(FViewDrawer::DrawDecals);
    // Without a client there is no setting to ask, and decals are drawn.
    if (UBitmap::__Client && !UBitmap::__Client->Decals)
        return;
    const FBspSurf& Surf = Model.Surfs(Model.Nodes(Seen.iNode).iSurf);
    // Draws the oldest decal first, which is the last in the list.
    for (INT iDecal = Surf.Decals.Num() - 1; iDecal >= 0; iDecal--)
    {
        const FDecal& Decal = Surf.Decals(iDecal);
        if (!Decal.Actor || !Decal.Actor->Texture || Decal.Actor->bHidden ||
            std::find(Decal.Nodes.begin(), Decal.Nodes.end(), Seen.iNode) == Decal.Nodes.end())
            continue;
        // A decal can spread over several nodes. Each call draws only the part on this node's
        // polygon.
        const std::vector<FDecalPoint> Points = ClipDecal(Model, Decal, Seen.iNode);
        if (Points.empty())
            continue;

        FTextureInfo& Texture = Renderer.LockTexture(Decal.Actor->Texture, Frame);
        std::vector<FLitPoint> Corners;
        // GetLayerOnWall raises layers in steps of 2, which leaves room for decals between them: a
        // wall has layer 0, its decals 1, and a picture on the wall 2. The local Corners hides the
        // member that sprites use.
        for (const FDecalPoint& P : Points)
            Corners.push_back(
                {P.Location.TransformPointBy(Frame.Coords) * FSeenPolygon::GetNearness(Seen.Layer + 1),
                 P.U * FLOAT(Texture.USize) * Texture.UScale, P.V * FLOAT(Texture.VSize) * Texture.VScale,
                 0.f, 0.f});
        Device.DrawLitPolygon(&Frame, Texture, nullptr, Corners.data(), INT(Corners.size()),
                              GetStyleFlags(Decal.Actor) | PF_TwoSided);
    }
    unguard;
}

// Draws sprites and particle systems, as rectangles that face the viewer.

#include "KvViewDrawer.h"
#include "Mesh/KvParticleFX.h"
#include "Mesh/KvParticleList.h"
#include "View/KvClient.h"
#include "View/KvViewport.h"

// Adds the two triangles of a rectangle to Corners. Right and Down are the vectors from its centre to the middle of its
// right and lower edge.
void FViewDrawer::AddSprite(const FVector& Middle, const FVector& Right, const FVector& Down,
                            const FTextureInfo& Texture, const FPlane& Light)
{
    // Texture coordinates are half a texel inside of the edge, because filtering would otherwise blend in the opposite
    // edge.
    for (const auto& [X, Y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, -1}, {1, 1}, {-1, 1}})
        Corners.push_back({Middle + Right * FLOAT(X) + Down * FLOAT(Y),
                           (X < 0 ? 0.5f : FLOAT(Texture.USize) - 0.5f) * Texture.UScale,
                           (Y < 0 ? 0.5f : FLOAT(Texture.VSize) - 0.5f) * Texture.VScale, Light});
}

void FViewDrawer::DrawSprite(AActor* Actor)
{
    guard(FViewDrawer::DrawSprite);
    UTexture* Sprite = GetSprite(Actor);
    if (!Sprite)
        return;
    FTextureInfo& Texture = Renderer.LockTexture(Sprite, Frame);
    const FVector Middle = (Actor->Location + Actor->PrePivot).TransformPointBy(Frame.Coords);
    const FLOAT USize = FLOAT(Texture.USize) * Texture.UScale, VSize = FLOAT(Texture.VSize) * Texture.VScale;
    const FLOAT Width = USize * Actor->DrawScale, Height = VSize * Actor->DrawScale;
    const DWORD PolyFlags = GetStyleFlags(Actor) | (Sprite->PolyFlags & PF_Masked) | PF_TwoSided;
    if (Frame.Viewport->IsOrtho())
    {
        const FLOAT X = Middle.X / Frame.Zoom + Frame.FX2, Y = Middle.Y / Frame.Zoom + Frame.FY2;
        const FLOAT XL = Width / Frame.Zoom, YL = Height / Frame.Zoom;
        Device.DrawTile(&Frame, Texture, X - XL / 2, Y - YL / 2, XL, YL, 0, 0, USize, VSize, nullptr, 1.f,
                        FPlane(GetFullLight(Actor)), FPlane(0.f), PolyFlags);
        return;
    }
    Corners.clear();
    AddSprite(Middle, FVector(Width / 2, 0, 0), FVector(0, Height / 2, 0), Texture,
              FPlane(GetLightOn(Actor)));
    DrawTriangles(Texture, PolyFlags, Middle.Z);
    unguard;
}

// ---- Particle systems --------------------------------------------------------------------------------------

// Returns the highest detail index to draw. Each particle has a detail index from 0 to 9, and particles with
// a higher index than the result are left out. So particle systems that are only a few pixels large on the
// screen are drawn with fewer particles.
static INT GetHighestDetail(const FSceneNode& Frame, const AParticleFX* System, FLOAT Distance)
{
    constexpr FLOAT FullDetailPixels = 16;
    const FBox& Bounds = System->ParticleList->Bounds;
    const FLOAT Pixels = 0.5f * (Bounds.Max - Bounds.Min).Size() * Frame.Proj.Z / Max(Distance, 1.f);
    return appRound(System->Lod(0.25f * Pixels / FullDetailPixels) * AParticleFX::ParticleLOD * 9);
}

void FViewDrawer::DrawParticles(AParticleFX* System)
{
    guard(FViewDrawer::DrawParticles);
    if (!System->Update(0) || !System->ParticleList->Num())
        return;
    const FBox& Bounds = System->ParticleList->Bounds;
    const FVector Middle = ((Bounds.Min + Bounds.Max) * 0.5f).TransformPointBy(Frame.Coords);
    const INT HighestDetail = GetHighestDetail(Frame, System, Middle.Size());
    FTextureInfo& Texture = Renderer.LockTexture(System->Texture, Frame);
    const DWORD PolyFlags =
        GetStyleFlags(System) | (System->Texture ? System->Texture->PolyFlags & PF_Masked : 0) | PF_TwoSided;
    const FVector Glow = GetLightOn(System);

    Corners.clear();
    for (const UParticle* P = System->ParticleList->First(); P; P = System->ParticleList->Next())
    {
        if (P->DetailIndex > HighestDetail || P->Alpha <= 0 || P->Width <= 0 || P->Height <= 0)
            continue;
        const FVector Point = P->Location.TransformPointBy(Frame.Coords);
        const FLOAT Sin = GMath.SinFloat(P->Angle), Cos = GMath.CosFloat(P->Angle);
        const FVector Right = FVector(Cos, Sin, 0) * (0.5f * P->Width),
                      Down = FVector(-Sin, Cos, 0) * (0.5f * P->Height);
        // Translucent particles fade with their opacity. With any other style, a particle is drawn fully
        // until its opacity is 0.
        const FPlane Light(FVector(P->Color) * Glow *
                           (PolyFlags & PF_Translucent ? Min(P->Alpha, 1.f) : 1.f));
        AddSprite(Point, Right, Down, Texture, Light);
    }
    if (!Corners.empty())
        DrawTriangles(Texture, PolyFlags, Middle.Z);
    unguard;
}

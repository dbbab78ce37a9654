// Draws particle systems, as squares that face the viewer.

#include "Game/KvClient.h"
#include "Game/KvViewport.h"
#include "KvViewDrawer.h"
#include "Mesh/KvParticleFX.h"
#include "Mesh/KvParticleList.h"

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
        for (const auto& [X, Y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, -1}, {1, 1}, {-1, 1}})
            // Texture coordinates are half a texel inside of the edge, because filtering would otherwise
            // blend in the opposite edge.
            Corners.push_back({Point + Right * FLOAT(X) + Down * FLOAT(Y),
                               (X < 0 ? 0.5f : FLOAT(Texture.USize) - 0.5f) * Texture.UScale,
                               (Y < 0 ? 0.5f : FLOAT(Texture.VSize) - 0.5f) * Texture.VScale, Light});
    }
    if (!Corners.empty())
        DrawTriangles(Texture, PolyFlags, Middle.Z);
    unguard;
}

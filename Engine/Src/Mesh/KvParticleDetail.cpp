// Particle systems for renderers: bounding boxes and level of detail.

#include "Engine.h"

// ---- Bounding boxes ----------------------------------------------------------------------------------------

// Returns the volume in which particles are emitted
static FBox GetSourceBox(const AParticleFX* System)
{
    AActor* Owner = System->Owner;
    if (System->EmitShape == AParticleFX::EMIT_Mesh && Owner && Owner->Mesh)
        return FBox(Owner->Mesh->GetRenderBoundingBox(Owner, 0));
    const FLOAT Path = 0.5f * System->DrawScale;
    const FVector Half = System->EmitPath
                             ? FVector(0, Path, Path)
                             : FVector(System->VolumeDepth.GetLargest(), System->VolumeWidth.GetLargest(),
                                       System->VolumeHeight.GetLargest()) *
                                   0.5f;
    return FBox(Half).TransformBy(GMath.UnitCoords * System->Location * System->Rotation);
}

// Returns a box that contains all particles of the system. Usually this is an estimate, because simulating
// the particles takes longer: the box from the last simulation, enlarged by the distance that particles can
// have travelled since then. If the system itself has moved farther than the size of that box, simulates the
// particles and returns their exact box.
FCoords AParticleFX::GetRenderBoundingBox(INT Exact)
{
    guard(AParticleFX::GetRenderBoundingBox);
    if (!ParticleList)
        return FCoords(0.f);
    FBox Box = ParticleList->Bounds;
    if ((Location - LastLocation).SizeSquared() > Max((Box.Max - Box.Min).SizeSquared(), 10000.f))
        return Update(0) ? ParticleList->Bounds.GetCoords() : FCoords(0.f);
    if (TimeAlive <= TimeUpdated)
        return Box.GetCoords();

    const FLOAT HalfSize = 0.5f * Max(ParticleWidth.GetLargest(), ParticleHeight.GetLargest());
    Box += GetSourceBox(this).ExpandBy(HalfSize);
    if (bContinuous && Location == LastLocation && MaxLifetime() <= TimeUpdated)
        return Box.GetCoords();

    constexpr FLOAT SafetyFactor = 1.1f;
    const FLOAT Time = Min(TimeAlive - TimeUpdated, MaxLifetime());
    FLOAT Speed = LaunchSpeed.GetLargest();
    if (JitterInterval > 0)
        Speed += JitterStrength / JitterInterval;
    FLOAT Growth = Max(0.f, EndSizeScale.GetLargest()) * HalfSize - 1;
    const FLOAT Shortest = ParticleLifetime.GetSmallest();
    if (Shortest > Time)
        Growth *= Time / Shortest;
    Box = Box.ExpandBy(Max((Growth + Speed * Time) * SafetyFactor, 0.f));
    const FVector Fall = GetGravity() * (Time * Time * 0.5f * SafetyFactor);
    Box += FBox(Box.Min + Fall, Box.Max + Fall);
    return Box.GetCoords();
    unguard;
}

// ---- Level of detail ---------------------------------------------------------------------------------------

FLOAT AParticleFX::Lod(FLOAT X) const
{
    return EmitShape == EMIT_Path ? 1 : Min(2 * FGlobalMath::SqrtApprox(X) * LodBias, 1.f);
}

FLOAT AParticleFX::LodParticles(FLOAT X) const
{
    return ParticleList ? Lod(X) * FLOAT(ParticleList->Num()) : 0;
}

// Estimates how much of the screen the particles cover, from the size of a few of them.
FLOAT AParticleFX::LodParticleDensity(const FSceneNode* Frame, FLOAT X) const
{
    if (!ParticleList || !ParticleList->Num())
        return 0;
    const INT Level = appRound(Lod(X) * 9), Highest = Min(Level, appRound(20.f / ParticleList->Num() * 9));
    const FLOAT Scale = Frame->Proj.Z / (FLOAT(Frame->X) * FLOAT(Frame->Y));
    FLOAT Sum = 0;
    for (const UParticle* Particle = ParticleList->First(); Particle; Particle = ParticleList->Next())
        if (Particle->DetailIndex <= Highest)
        {
            const FLOAT Size = Particle->Width * Particle->Height * Scale,
                        Distance = (Particle->Location - Frame->Coords.Origin).SizeApprox();
            Sum += Size >= Distance ? 1 : Size / Distance;
        }
    return Sum * FLOAT(Level + 1) / FLOAT(Highest + 1);
}

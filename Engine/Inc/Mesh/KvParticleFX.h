#pragma once
// Particle systems.

#include "Actor/KvActor.h"

struct UParticle;

// Indices of the particle counters in GStat.Counters
enum EParticleStats
{
    STAT_ParticleUpdateCycles,
    STAT_ParticleEmitCycles,
    STAT_EmittedParticles,
};

// The random values chosen for one particle
struct FParams
{
    FLOAT VolumeWidth, VolumeHeight, VolumeDepth;
    FLOAT SpreadYaw, SpreadPitch; // in degrees
    FLOAT LaunchSpeed, Lifetime;
    FColor StartColor, EndColor;
    FLOAT StartAlpha, EndAlpha;
    FLOAT Width, Height, EndSizeScale;
    FLOAT SpinRate, Delay;
};

// A particle system. Ticks only advance its clock. The particles are simulated when the system is about to be
// drawn, so that invisible systems cost nothing.
class ENGINE_API KV_RECORD AParticleFX : public AActor
{
    KV_OBJECT_CLASS(AParticleFX, AActor, 0)
public:
#define KV_MEMBERS "Members/KvParticleFXMembers.h"
#include "KvMembers.h"

    enum EEmitShape : BYTE
    {
        EMIT_Box,
        // along EmitPath, or along the system's own movement; EmitRate is the distance between particles
        EMIT_Path,
        EMIT_Mesh, // at vertices of the owner's mesh
    };
    enum EParticleKind : BYTE
    {
        KIND_KeepsSize = 2,
        KIND_Turned = 3, // sprites with an angle of their own
    };

    static FLOAT ParticleLOD; // level of detail, from 0 to 1

    AParticleFX();
    void Destroy() override;
    void InitExecution() override;
    void PostEditChange() override {}
    INT Tick(FLOAT DeltaSeconds, ELevelTick TickType) override;

    // Simulates the particles up to the system's clock, or for DeltaTime more seconds. Returns false if the
    // system was destroyed.
    bool Update(FLOAT DeltaTime);
    void UpdateParticles(FLOAT DeltaTime);
    FLOAT MaxLifetime() const
    {
        return ParticleLifetime.Base + Max(0.f, ParticleLifetime.Rand);
    }

    // Emission (KvParticleEmission.cpp)
    INT EmitParticles(FLOAT DeltaTime); // returns how many
    bool AddParticle(INT Id, const FVector& Point, const FParams* Params);
    // after script changed a particle: adapts its rates, so that it still reaches the system's final values
    INT RecomputeDeltas(INT Id);
    const AParticleFX* GetSysParams(char* Buffer) const; // the system whose ranges apply
    void GetParams(FParams& Params) const;

    // For renderers (KvParticleDetail.cpp). X is the apparent size: full detail from 0.25 up.
    FCoords GetRenderBoundingBox(INT Exact) override;
    FLOAT Lod(FLOAT X) const;
    FLOAT LodParticles(FLOAT X) const;
    // share of the screen that the particles cover
    FLOAT LodParticleDensity(const FSceneNode* Frame, FLOAT X) const;

    // Forces that act on all particles alike
    FVector GetGravity() const;
    FVector GetWind() const;
    FLOAT GetStep(FLOAT Seconds) const; // the next simulation step; forces and collisions need short ones
    FLOAT GetDamping(FLOAT Seconds) const
    {
        return Drag > 0 ? std::exp(-Seconds * Drag) : 1.f;
    }

private:
    void CreateParticleList();
    // sets the particle's appearance
    void Launch(UParticle& Particle, const FParams& Params, FLOAT SizeStart) const;
    FVector GetLaunchDirection(const FParams& Params) const;
    FVector GetPathPlace(FLOAT Part) const;
    FLOAT GetDueCount(const FVector& Track) const;
};
static_assert(sizeof(AParticleFX) == 1052);

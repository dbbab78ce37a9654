#pragma once
// Particle systems.

#include "Actor/KvActor.h"

struct UParticle;

// The particle code's places among GStat.Counters
enum EParticleStats
{
    STAT_ParticleUpdateCycles,
    STAT_ParticleEmitCycles,
    STAT_EmittedParticles,
};

// What was drawn for one particle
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

// A particle system. Its ticks only advance a clock. The particles follow when it is about to be drawn: what nobody sees
// costs nothing.
class ENGINE_API KV_RECORD AParticleFX : public AActor
{
    KV_OBJECT_CLASS(AParticleFX, AActor, 0)
public:
#define KV_MEMBERS "Members/KvParticleFXMembers.h"
#include "KvMembers.h"

    enum EEmitShape : BYTE
    {
        EMIT_Box,
        EMIT_Path, // EmitPath, or the way that the system went. EmitRate is the distance between two particles
        EMIT_Mesh, // the owner's
    };
    enum EParticleKind : BYTE
    {
        KIND_KeepsSize = 2,
        KIND_Turned = 3, // each by an angle of its own
    };

    static FLOAT ParticleLOD; // the share of the detail that renderers show

    AParticleFX();
    void Destroy() override;
    void InitExecution() override;
    void PostEditChange() override {}
    INT Tick(FLOAT DeltaSeconds, ELevelTick TickType) override;

    // Brings the particles up to the system's clock, or on by some seconds. Returns false when the system is gone.
    bool Update(FLOAT DeltaTime);
    void UpdateParticles(FLOAT DeltaTime);
    FLOAT MaxLifetime() const
    {
        return ParticleLifetime.Base + Max(0.f, ParticleLifetime.Rand);
    }

    // Births (KvParticleEmission.cpp)
    INT EmitParticles(FLOAT DeltaTime); // returns how many
    bool AddParticle(INT Id, const FVector& Place, const FParams* Params);
    INT RecomputeDeltas(INT Id); // so that a particle changed by script still ends as the system says
    const AParticleFX* GetSysParams(char* Buffer) const; // whose ranges count; Buffer has room for a system
    void GetParams(FParams& Params) const;

    // For renderers (KvParticleDetail.cpp). X is how large it appears: 0.25 and more gets full detail.
    FCoords GetRenderBoundingBox(INT Exact) override;
    FLOAT Lod(FLOAT X) const;
    FLOAT LodParticles(FLOAT X) const;
    FLOAT LodParticleDensity(const FSceneNode* Frame, FLOAT X) const; // how much of the screen they cover

    // What moves all particles alike
    FVector GetGravity() const;
    FVector GetWind() const;
    FLOAT GetStep(FLOAT Seconds) const; // the first part of a time: pulls and collisions want short steps
    FLOAT GetDamping(FLOAT Seconds) const
    {
        return Drag > 0 ? std::exp(-Seconds * Drag) : 1.f;
    }

private:
    void CreateParticleList();
    void Launch(UParticle& Particle, const FParams& Params, FLOAT SizeStart) const; // looks
    FVector GetLaunchDirection(const FParams& Params) const;
    FVector GetPathPlace(FLOAT Part) const;
    FLOAT GetDueCount(const FVector& Track) const;
};
static_assert(sizeof(AParticleFX) == 1052);

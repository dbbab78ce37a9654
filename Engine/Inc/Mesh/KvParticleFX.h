#pragma once
// Particle systems: actors that emit many small sprites, such as sparks or smoke.

#include "Actor/KvActor.h"

struct UParticle;

// Indices of the particle counters in GStat.Counters
enum EParticleStats
{
    STAT_ParticleUpdateCycles,
    STAT_ParticleEmitCycles,
    STAT_EmittedParticles,
};

// The parameters of a new particle, chosen at random from the system's ranges
struct FParams
{
    FLOAT VolumeWidth, VolumeHeight, VolumeDepth;
    FLOAT SpreadYaw, SpreadPitch; // angles in degrees by which the direction of movement varies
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
#include "Members/KvMembers.h"

    enum EEmitShape : BYTE
    {
        EMIT_Box,
        // Emits particles along EmitPath, or along the system's own movement. EmitRate is the distance
        // between particles.
        EMIT_Path,
        EMIT_Mesh, // emits particles on the triangles of the owner's mesh
    };
    enum EParticleKind : BYTE
    {
        KIND_KeepsSize = 2,
        KIND_Turned = 3, // sprites that are rotated by the particle's Angle
    };

    static FLOAT ParticleLOD; // global level of detail for particles, from 0 to 1

    AParticleFX();
    void Destroy() override;
    void InitExecution() override;
    void PostEditChange() override {}
    INT Tick(FLOAT DeltaSeconds, ELevelTick TickType) override;

    // Simulates the particles for the time that has passed since the last update. If DeltaTime isn't 0,
    // simulates DeltaTime seconds instead. Returns false if the particle system is destroyed.
    bool Update(FLOAT DeltaTime);
    void UpdateParticles(FLOAT DeltaTime);
    FLOAT MaxLifetime() const
    {
        return ParticleLifetime.GetLargest();
    }

    // Functions that emit particles (KvParticleEmission.cpp)
    INT EmitParticles(FLOAT DeltaTime); // returns the number of new particles
    bool AddParticle(INT Id, const FVector& Point, const FParams* Params);
    // Recomputes a particle's rates of change after script has changed the particle, so that its colour and
    // size still reach the system's final values.
    INT RecomputeDeltas(INT Id);
    // Returns a particle system from which to read the value ranges for new particles. Buffer must have room
    // for an AParticleFX. The result depends on ParentBlend:
    // - at 0, this particle system
    // - at 1, the default values of its parent class
    // - in between, a mixture of both, which is written to Buffer
    const AParticleFX* GetSysParams(char* Buffer) const;
    void GetParams(FParams& Params) const;

    // Functions for renderers (KvParticleDetail.cpp). GetRenderBoundingBox returns a box around all
    // particles. The other functions tell how many of the particles to draw: a system that looks small needs
    // fewer. X is the size of the system on the screen. Each renderer chooses the unit of X, so that 0.25 is
    // the smallest size at which all particles are drawn.
    FCoords GetRenderBoundingBox(INT Exact) override;
    FLOAT Lod(FLOAT X) const;
    FLOAT LodParticles(FLOAT X) const;
    // Returns the fraction of the screen that the particles cover.
    FLOAT LodParticleDensity(const FSceneNode* Frame, FLOAT X) const;

    // Functions for the forces on the particles, and for the length of a simulation step
    FVector GetGravity() const;
    FVector GetWind() const;
    // returns the length of the next simulation step, at most Seconds; attraction and bounces need short
    // steps
    FLOAT GetStep(FLOAT Seconds) const;
    FLOAT GetDamping(FLOAT Seconds) const
    {
        return Drag > 0 ? std::exp(-Seconds * Drag) : 1.f;
    }

private:
    void CreateParticleList();
    // Sets the size, colour and alpha of a new particle, and their rates of change.
    void InitLook(UParticle& Particle, const FParams& Params, FLOAT SizeStart) const;
    FVector GetPathPoint(FLOAT Part) const;
    UParticle MakeParticle(const FParams& Params, FLOAT Part, const FCoords& Facing, UMesh* Mesh,
                           const FVector* MeshPoints) const;
    struct FBirths;
    FBirths GetBirths(FLOAT DeltaTime);
    FLOAT GetDueCount() const;
};
static_assert(sizeof(AParticleFX) == 1052);

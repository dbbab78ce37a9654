// Particle systems: their creation, simulation and end, and native functions with which script changes single
// particles.

#include "Script/KvNativeFunction.h"
#include "Engine.h"

FLOAT AParticleFX::ParticleLOD = 1;

static constexpr FLOAT LongestStep = 0.06667f;
// Maximum time in seconds that is simulated at once. Script can set the clock of a particle system,
// TimeAlive, to a huge value. Simulating all of that time would freeze the game.
static constexpr FLOAT LongestCatchUp = 120;

// ---- Construction, destruction and tick --------------------------------------------------------------------

AParticleFX::AParticleFX()
{
    ParticleList = nullptr;
    CreateParticleList();
    TimeAlive = TimeUpdated = 0;
}

void AParticleFX::CreateParticleList()
{
    guard(AParticleFX::CreateParticleList);
    checkthat(!ParticleList);
    checkthat(DrawType == DT_Particles);
    if (bDeleteMe)
        return;
    ParticleList = UParticleList::Create(this);
    checkthat(ParticleList);
    unguard;
}

void AParticleFX::Destroy()
{
    guard(AParticleFX::Destroy);
    delete ParticleList; // the particle list's destructor also sets this pointer to null
    Super::Destroy();
    unguard;
}

void AParticleFX::InitExecution()
{
    guard(AParticleFX::InitExecution);
    Super::InitExecution();
    TimeAlive = EmitTimer = 0; // discards the values that were stored in the map
    EmittedCount = 0;
    bContinuous = !TotalParticles && EmitShape != EMIT_Path;
    if (bContinuous && (bPrewarm || (XLevel && XLevel->TimeSeconds.GetFloat() == 0)))
        TimeAlive = Max(TimeAlive, MaxLifetime());
    TimeUpdated = 0;
    unguard;
}

INT AParticleFX::Tick(FLOAT DeltaSeconds, ELevelTick TickType)
{
    guard(AParticleFX::Tick);
    // The tick of an actor also ticks the actor's owner. So if this particle system owns an actor, Tick can
    // be called twice in a frame. The second call must not advance the system's time again.
    const UBOOL HadTick = bTickMark == XLevel->TickMark;
    const UBOOL CanRun = GIsEditor || TickType != LEVELTICK_ViewportsOnly;
    // A burst of particles can wait for a trigger. Its clock starts only then, or the burst could end before it begins.
    const UBOOL WaitsForTrigger = TotalParticles > 0 && !bEmitting && TimeAlive == 0;
    if (!HadTick && CanRun && ParticleList &&
        (ParticleList->Num() || (EmitRate.GetLargest() > 0 && !WaitsForTrigger)))
    {
        TimeAlive += DeltaSeconds;
        // In a network game, the bursts of a map can't be destroyed. They are switched off, so that players who come
        // later don't see them again.
        if (!GIsEditor && TotalParticles > 0 && EmitRate.Base > 0 &&
            TimeAlive > FLOAT(TotalParticles) / EmitRate.Base + MaxLifetime() && !XLevel->DestroyActor(this))
            bEmitting = 0;
    }
    return Super::Tick(DeltaSeconds, TickType);
    unguard;
}

// ---- Particle simulation -----------------------------------------------------------------------------------

// Returns how many seconds to simulate for a particle system that wasn't drawn for a while. Seconds is the
// time since its last simulation. A continuous system that hasn't moved needs at most one lifetime of a
// particle, because all older particles would be dead by now. It needs even less time if it reaches its full
// number of particles earlier. For all other systems, returns Seconds.
static FLOAT LimitCatchUp(const AParticleFX& System, FLOAT Seconds)
{
    if (!System.bContinuous || !(System.Location == System.LastLocation) || Seconds <= LongestStep)
        return Seconds;
    const FLOAT Lifetime = System.MaxLifetime(), Slowest = System.EmitRate.GetSmallest();
    FLOAT Full = System.EmitRate.GetLargest() * Lifetime;
    if (System.MaxParticles > 0)
        Full = Min(Full, FLOAT(System.MaxParticles));
    Seconds = Min(Seconds, Lifetime);
    if (Slowest > 0)
        Seconds = Min(Seconds, Max((Full - FLOAT(System.ParticleList->Num())) / Slowest, LongestStep));
    return Seconds;
}

bool AParticleFX::Update(FLOAT DeltaTime)
{
    guard(AParticleFX::Update);
    if (!ParticleList || bDeleteMe)
        return false;
    if (Owner && Owner == Base && (Owner->GetFlags() & RF_Transient))
        SetFlags(RF_Transient);
    if (TimeUpdated == 0)
    {
        LastLocation = EmitLocation = Location;
        LastRotation = Rotation;
    }
    if (DeltaTime == 0)
        DeltaTime = TimeAlive - TimeUpdated;
    // Counts the full time as simulated. The simulation below can be shorter, because LimitCatchUp leaves out
    // time that makes no visible difference.
    TimeUpdated += DeltaTime;
    // Sets the clock of a continuous system back after an hour: as the clock grows, it gets less precise, and
    // after days it would stand still. Only the difference of both times matters for such a system.
    static constexpr FLOAT LongTime = 3600;
    if (bContinuous && TimeUpdated > LongTime)
    {
        TimeAlive -= TimeUpdated - LongTime / 2;
        TimeUpdated = LongTime / 2;
    }
    DeltaTime = bFixedStep ? 0.1f : Min(LimitCatchUp(*this, DeltaTime), LongestCatchUp);
    if (DeltaTime <= 0)
        return true;

    {
        const FCycleCounter Counter(reinterpret_cast<INT&>(GStat.Counters[STAT_ParticleUpdateCycles]));
        UpdateParticles(DeltaTime);
    }
    LastLocation = Location; // new particles start at the system's current location
    LastRotation = Rotation;
    if (TotalParticles && EmittedCount >= TotalParticles)
    {
        if (!ParticleList->Num() && !GIsEditor)
        {
            XLevel->DestroyActor(this);
            return false;
        }
        if (!ParticleList->Num())
        {
            EmittedCount = 0;
            EmitTimer = 0;
        }
    }
    else if (bEmitting)
        EmitParticles(DeltaTime);
    else
        EmitLocation = Location;
    if (!ParticleList || bDeleteMe) // EmitParticles can run script that destroys this particle system
        return false;
    ParticleList->UpdateBounds();
    return true;
    unguard;
}

void AParticleFX::UpdateParticles(FLOAT DeltaTime)
{
    guard(AParticleFX::UpdateParticles);
    if (MaxLifetime() > 0 && MaxLifetime() < DeltaTime)
    {
        ParticleList->Empty();
        return;
    }
    for (const UParticle* Particle = ParticleList->First(); Particle; Particle = ParticleList->Next())
        if (Particle->Lifetime > 0 && DeltaTime + Particle->Age >= Particle->Lifetime)
            ParticleList->RemoveCurrent();
    if (!ParticleList->Num())
        return;

    const FVector Gravity = GetGravity(), Wind = GetWind();
    while (DeltaTime > 0)
    {
        const FLOAT Step = GetStep(DeltaTime), Damping = GetDamping(Step);
        for (UParticle* Particle = ParticleList->First(); Particle; Particle = ParticleList->Next())
            Particle->Update(Gravity, Damping, Wind, XLevel, Step, this);
        // The first pass of this loop has moved the particles along with the particle system. The following
        // passes must not do this again.
        LastLocation = Location;
        LastRotation = Rotation;
        DeltaTime -= Step;
    }
    unguard;
}

// ---- Gravity, wind and time step ---------------------------------------------------------------------------

FVector AParticleFX::GetGravity() const
{
    const AZoneInfo* Info = Region.Zone ? Region.Zone : Level;
    checkthat(Info);
    return Info->ZoneGravity * GravityScale + ExtraAcceleration;
}

FVector AParticleFX::GetWind() const
{
    return Drag * WindScale > 0 ? AWind::GetTotalWind(XLevel, Location) * WindScale : FVector(0.f);
}

FLOAT AParticleFX::GetStep(FLOAT Seconds) const
{
    return Attraction.IsZero() && BounceFactor <= 0.0001f ? Seconds : Min(Seconds, LongestStep);
}

// ---- Native functions --------------------------------------------------------------------------------------

KV_FUNCTION(INT, AParticleFX, NumParticles, ())
{
    return ParticleList ? ParticleList->Num() : INDEX_NONE;
}

KV_FUNCTION(void, AParticleFX, AddParticle, (INT Id, FVector Point))
{
    bContinuous = 0;
    alignas(AParticleFX) char Buffer[sizeof(AParticleFX)];
    FParams Params;
    GetSysParams(Buffer)->GetParams(Params);
    AddParticle(Id, Point, &Params);
}

KV_FUNCTION(UBOOL, AParticleFX, GetParticleParams, (INT Id, FParticleState& State))
{
    const UParticle* Particle = ParticleList ? ParticleList->FindParticle(Id) : nullptr;
    if (!Particle)
        return 0;
    State.Location = Particle->Location;
    State.Velocity = Particle->Velocity;
    State.Lifetime = Particle->Lifetime;
    State.Alpha = Particle->Alpha;
    State.Color = FColor(Particle->Color);
    State.Width = Particle->Width;
    State.Height = Particle->Height;
    State.Delay = Particle->Delay;
    State.SpinRate = Particle->SpinRate;
    return 1;
}

KV_FUNCTION(UBOOL, AParticleFX, SetParticleParams, (INT Id, FParticleState State))
{
    bContinuous = 0;
    UParticle* Particle = ParticleList ? ParticleList->FindParticle(Id) : nullptr;
    if (!Particle)
        return 0;
    Particle->Location = State.Location;
    Particle->Velocity = State.Velocity;
    Particle->Lifetime = State.Lifetime;
    Particle->Alpha = State.Alpha;
    Particle->Color = FPlane(State.Color.Plane());
    Particle->Width = State.Width;
    Particle->Height = State.Height;
    Particle->Delay = State.Delay;
    Particle->SpinRate = State.SpinRate;
    return 1;
}

KV_FUNCTION(UBOOL, AParticleFX, RecomputeDeltas, (INT Id))
{
    return RecomputeDeltas(Id);
}

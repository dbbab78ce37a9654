// Measures one simulation step of 10,000 particles. For comparison, also measures how long it takes to copy
// the memory of these particles. The simulation reads and writes the same memory, so it can hardly be faster
// than the copy.

#include <benchmark/benchmark.h>
#include "Engine.h"

static constexpr INT NumParticles = 10000;

static void StepParticles(benchmark::State& State)
{
    // Sets the default DrawType, which normally comes from the class's script. Scripts aren't loaded here.
    AParticleFX::StaticClass()->GetDefaultActor()->DrawType = DT_Particles;
    AParticleFX* System = new (UObject::GetTransientPackage()) AParticleFX;
    System->Level = new (UObject::GetTransientPackage()) ALevelInfo;
    System->bAnimate = 1;
    System->ParticleLifetime.Base = 1e6f;
    for (INT i = 0; i < NumParticles; i++)
    {
        UParticle Particle(FVector(FLOAT(i), 0, 0), FVector(0, 0, 100));
        Particle.Lifetime = 1e6f;
        System->ParticleList->Add(Particle);
    }
    for (auto _ : State)
        System->UpdateParticles(0.01f);
}

static void CopyParticles(benchmark::State& State)
{
    std::vector<UParticle> From(NumParticles), To(NumParticles);
    for (auto _ : State)
    {
        appMemcpy(To.data(), From.data(), INT(From.size() * sizeof(UParticle)));
        benchmark::ClobberMemory();
    }
}

BENCHMARK(StepParticles)->Unit(benchmark::kMicrosecond);
BENCHMARK(CopyParticles)->Unit(benchmark::kMicrosecond);

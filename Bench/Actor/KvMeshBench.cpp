// Measures how long it takes to compute the vertices of a hundred animated figures, which the game does for
// each frame. For comparison, the benchmark CopyPoints measures how long it takes just to copy about as many
// vertices.

#include <benchmark/benchmark.h>
#include "KvBenchEngine.h"
#include "KvFigure.h"
#include "KvTestLevel.h"

constexpr INT NumFigures = 100, NumBones = 30;

// Makes a figure whose bones form one long chain: each has the previous one as its parent, and the
// first has -1. Every bone carries two boxes.
static USkeletalMesh* MakeChain(UPackage* Package)
{
    FFigure Chain;
    for (INT i = 0; i < NumBones; i++)
    {
        // Static memory starts as zeros, so each name is already terminated after its single
        // letter.
        static TCHAR Names[NumBones][2];
        Names[i][0] = TCHAR('A' + i);
        Chain.Bone(Names[i], i - 1, FVector(8, 0, 0));
        Chain.Box(i, FVector(0, -3, -3), FVector(4, 3, 3));
        Chain.Box(i, FVector(4, -2, -2), FVector(8, 2, 2));
    }
    Chain.Sequence(TEXT("Wave"), 16, 16,
                   [](FLOAT Time, FPose& Pose)
                   {
                       // The sine goes through one full turn of 65536 while Time goes from 0 to 1,
                       // so the sequence ends as it began. The offset of 4000 per bone makes the
                       // bend travel along the chain.
                       for (INT i = 0; i < NumBones; i++)
                           Pose.Turn(i).Yaw = INT(2000 * GMath.SinTab(INT(65536 * Time) + i * 4000));
                   });
    return Chain.Make(Package, TEXT("Chain"));
}

static void PoseFigures(benchmark::State& State)
{
    FBenchEngine Engine;
    FTestLevel Level(Engine);
    USkeletalMesh* Mesh = MakeChain(UObject::GetTransientPackage());
    std::vector<AActor*> Actors;
    for (INT i = 0; i < NumFigures; i++)
    {
        Actors.push_back(Level.Spawn(FVector(0, 0, 0)));
        Actors.back()->Mesh = Mesh;
        Actors.back()->PlayAnim(TEXT("Wave"), 1, 1, 0, 0, ANIM_Whole, NAME_None);
    }
    // Has room for one figure; each figure overwrites the previous one's vertices.
    std::vector<FVector> Points(Mesh->FrameVerts, FVector(0.f));
    FLOAT Position = 0;
    for (auto _ : State)
    {
        // The step of 0.013 is no multiple of the 1/16 between key frames, so most positions lie
        // between two of them.
        Position = Position < 0.9f ? Position + 0.013f : 0.f;
        for (AActor* Actor : Actors)
        {
            Actor->AnimPosition = Position;
            Mesh->GetFrame(Points.data(), sizeof(FVector), GMath.UnitCoords, Actor);
        }
        benchmark::DoNotOptimize(Points.data());
    }
    State.counters["Vertices"] = Mesh->FrameVerts;
}
BENCHMARK(PoseFigures)->Unit(benchmark::kMicrosecond);

static void CopyPoints(benchmark::State& State)
{
    // Two boxes with eight corners each make 16 vertices per bone, or 48000 for all figures.
    const std::vector<FVector> From(NumFigures * NumBones * 16, FVector(1.f));
    std::vector<FVector> To = From;
    for (auto _ : State)
    {
        std::copy(From.begin(), From.end(), To.begin());
        benchmark::DoNotOptimize(To.data());
    }
}
BENCHMARK(CopyPoints)->Unit(benchmark::kMicrosecond);

// Measures how long it takes to add a brush to a level of a thousand brushes and to undo this, compared with
// building the whole level. Also measures deleting many lights.

#include "../KvRunBenchmarks.h"
#include "KvBenchHall.h"
#include "KvGrowth.h"
#include "KvMakeScriptsBench.h"

static constexpr INT NumPillars = 1023; // the pillars and the hall itself are 1024 brushes

static void BuildAlone(benchmark::State& State)
{
    MakeHall(NumPillars);
    for (auto _ : State)
        BuildLevel(GEditor->EditLevel);
}
BENCHMARK(BuildAlone)->Unit(benchmark::kMillisecond);

static void AddAndUndo(benchmark::State& State)
{
    const UBOOL MeasuresUndo = State.range(0) != 0;
    MakeHall(NumPillars);
    for (auto _ : State)
    {
        if (MeasuresUndo)
            State.PauseTiming();
        Run(TEXT("BRUSH ADD"));
        if (MeasuresUndo)
            State.ResumeTiming();
        else
            State.PauseTiming();
        Run(TEXT("TRANSACTION UNDO"));
        if (!MeasuresUndo)
            State.ResumeTiming();
    }
}
BENCHMARK(AddAndUndo)->ArgName("Undo")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// Measures deleting lights. The time should grow no faster than their number.
static void DeleteLights(benchmark::State& State)
{
    Run(TEXT("MAP NEW"));
    for (INT i = 0; i < State.range(0); i++)
        GEditor->EditLevel->SpawnActor(ALight::StaticClass(), NAME_None, nullptr, nullptr, FVector(i, 0, 0),
                                       FRotator(0, 0, 0), nullptr, 1);
    Run(TEXT("ACTOR SELECT ALL"));
    MeasureGrowth(
        State, "Delete", [] { Run(TEXT("ACTOR DELETE")); }, [] { Run(TEXT("TRANSACTION UNDO")); });
}
BENCHMARK(DeleteLights)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

int main(int ArgCount, char** Args)
{
    GIsClient = GIsServer = GIsEditor = 1;
    MeasureCompilerAlone();
    return RunBenchmarks(ArgCount, Args,
                         []
                         {
                             UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
                             GEditor = new (UObject::GetTransientPackage()) UEditorEngine;
                             GEditor->AddToRoot();
                             GEditor->Init();
                         });
}

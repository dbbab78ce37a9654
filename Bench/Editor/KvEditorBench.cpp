// What changes cost in a level of a thousand brushes, beside building it alone, and deleting many lights.

#include <benchmark/benchmark.h>
#include "KvEditorEngine.h"
#include "KvProgram.h"

static UEditorEngine* Editor;

static void Run(const TCHAR* Command)
{
    Editor->Exec(Command);
    checkthat(!Editor->LastError.Len());
}

static ABrush* AddBrush(const FVector& Min, const FVector& Max, BYTE Operation)
{
    ULevel* Level = Editor->EditLevel;
    ABrush* Brush = static_cast<ABrush*>(Level->SpawnActor(ABrush::StaticClass(), NAME_None, nullptr, nullptr,
                                                           FVector(0, 0, 0), FRotator(0, 0, 0), nullptr, 1));
    UModel* Model = new (Level->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1);
    Model->Polys->PolyArray += MakeBox(Min, Max);
    Brush->BrushOperation = Operation;
    return Brush;
}

// A hall with pillars of all heights
static void MakeHall()
{
    constexpr INT NumPillars = 1023;
    Run(TEXT("MAP NEW"));
    AddBrush(FVector(-4096, -4096, 0), FVector(4096, 4096, 512), BRUSH_Subtract);
    appSRand(1);
    for (INT i = 0; i < NumPillars; i++)
    {
        const FVector Place(250 * (i % 32) - 3900 + appFrand(0, 100),
                            250 * (i / 32) - 3900 + appFrand(0, 100), 0);
        AddBrush(Place, Place + FVector(64, 64, appFrand(32, 512)), BRUSH_Add);
    }
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
}

static void BuildAlone(benchmark::State& State)
{
    MakeHall();
    for (auto _ : State)
        BuildLevel(Editor->EditLevel);
}
BENCHMARK(BuildAlone)->Unit(benchmark::kMillisecond);

static void AddAndUndo(benchmark::State& State)
{
    const UBOOL bMeasuresUndo = State.range(0) != 0;
    MakeHall();
    for (auto _ : State)
    {
        if (bMeasuresUndo)
            State.PauseTiming();
        Run(TEXT("BRUSH ADD"));
        if (bMeasuresUndo)
            State.ResumeTiming();
        else
            State.PauseTiming();
        Run(TEXT("TRANSACTION UNDO"));
        if (!bMeasuresUndo)
            State.ResumeTiming();
    }
}
BENCHMARK(AddAndUndo)->ArgName("Undo")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

static void DeleteLights(benchmark::State& State)
{
    Run(TEXT("MAP NEW"));
    for (INT i = 0; i < State.range(0); i++)
        Editor->EditLevel->SpawnActor(ALight::StaticClass(), NAME_None, nullptr, nullptr, FVector(i, 0, 0),
                                      FRotator(0, 0, 0), nullptr, 1);
    Run(TEXT("ACTOR SELECT ALL"));
    for (auto _ : State)
    {
        Run(TEXT("ACTOR DELETE"));
        State.PauseTiming();
        Run(TEXT("TRANSACTION UNDO"));
        State.ResumeTiming();
    }
}
BENCHMARK(DeleteLights)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

int main(int ArgCount, char** Args)
{
    GIsClient = GIsServer = GIsEditor = 1;
    return RunProgram({.CommandLine = TEXT("bench"),
                       .Main = [&]
                       {
                           UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
                           Editor = GEditor = new (UObject::GetTransientPackage()) UEditorEngine;
                           Editor->AddToRoot();
                           Editor->Init();
                           benchmark::Initialize(&ArgCount, Args);
                           benchmark::RunSpecifiedBenchmarks();
                           return 0;
                       }});
}

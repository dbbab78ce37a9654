// Measures relighting a level with many rooms after a pillar has moved, compared with lighting the whole
// level.

#include "KvBenchHall.h"
#include "KvGrowth.h"

// Makes rooms with a pillar and two lights each. Returns the last pillar.
static AActor* MakeRooms(INT NumRooms)
{
    Run(TEXT("MAP NEW"));
    AActor* Pillar = nullptr;
    for (INT i = 0; i < NumRooms; i++)
    {
        // Rooms stand in rows of 16. They are 600 units apart and 512 wide, so 88 solid units
        // separate them. Room 17, for example, is in column 1 of row 1, with its corner at (-4200,
        // -4200).
        const FVector Corner(600 * (i % 16) - 4800, 600 * (i / 16) - 4800, 0);
        AddBrush(Corner, Corner + FVector(512, 512, 256), BRUSH_Subtract);
        Pillar = AddBrush(Corner + FVector(200, 200, 0), Corner + FVector(264, 264, 200), BRUSH_Add);
        for (const FLOAT Y : {100.f, 400.f})
            GEditor->EditLevel->SpawnActor(ALight::StaticClass(), NAME_None, nullptr, nullptr,
                                           Corner + FVector(100, Y, 128), FRotator(0, 0, 0), nullptr, 1);
    }
    // The level is rebuilt first, because lighting needs the surfaces that this creates.
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    Run(TEXT("LIGHT APPLY"));
    return Pillar;
}

static void MovePillar(benchmark::State& State)
{
    AActor* Pillar = MakeRooms(INT(State.range(0)));
    const UBOOL LightsAll = State.range(1) != 0;
    // Each mode has its own name, so Growth compares 128 rooms with 64 rooms of the same mode.
    MeasureGrowth(State, LightsAll ? "All" : "Reached",
                  [&]
                  {
                      FUndoStep Step(GEditor->UndoTracker, TEXT("Move"));
                      // Modify must come before the change, so that the undo step records the old
                      // place.
                      Pillar->Modify();
                      // A pillar at X = 0 moves to 16, and one at 16 moves back to 0.
                      Pillar->Location.X += Pillar->Location.X > 0 ? -16 : 16;
                      GEditor->NoteBrushChange();
                      if (LightsAll)
                          GEditor->ApplyLight();
                      Step.Keep();
                  });
    State.counters["Surfaces"] = GEditor->EditLevel->Model->Surfs.Num();
}
BENCHMARK(MovePillar)
    ->ArgNames({"Rooms", "LightsAll"})
    ->ArgsProduct({{64, 128}, {1, 0}})
    ->Unit(benchmark::kMillisecond);

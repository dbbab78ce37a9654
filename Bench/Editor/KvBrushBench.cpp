// Measures building large concave brushes, compared with building Wyldmoor, the sample game's map. The
// editor's user waits for this after each change. The brush "Ring" should take at most 50 times as long as
// the map, the brush "Hills" at most 30 times.

#include <cmath>
#include <benchmark/benchmark.h>
#include "KvBenchHall.h"
#include "KvGrowth.h"

// Times BuildLevel on a loaded map and on a hall that holds one generated brush. BuildRing and
// BuildHills compute the brush's faces and pass them to BuildInHall, which puts them into a
// placeholder brush and measures rebuilding the level. The corners of each face are ordered so
// that the cross product of its first two edges points out of the brush. Sizes are registered from
// small to large, because MeasureGrowth divides by the time of a smaller size that already ran
// under the same name.
static void BuildWyldmoor(benchmark::State& State)
{
    Run(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
    for (auto _ : State)
        BuildLevel(GEditor->EditLevel);
}
BENCHMARK(BuildWyldmoor)->Unit(benchmark::kMillisecond);

static void AddFace(TArray<FPoly>& Polys, std::initializer_list<FVector> Corners)
{
    FPoly Poly(Corners);
    Poly.CalcNormal();
    Polys.AddItem(Poly);
}

// Measures building a hall with this brush.
static void BuildInHall(benchmark::State& State, const char* Name, const TArray<FPoly>& Polys)
{
    MakeHall(0);
    ABrush* Brush = AddBrush(FVector(0, 0, 0), FVector(1, 1, 1), BRUSH_Add);
    // The box of 1 x 1 x 1 is a placeholder. These faces replace its own before the first build.
    Brush->Brush->Polys->PolyArray = Polys;
    MeasureGrowth(State, Name, [] { BuildLevel(GEditor->EditLevel); });
    State.counters["Nodes"] = GEditor->EditLevel->Model->Nodes.Num();
}

static void BuildRing(benchmark::State& State)
{
    const INT Sides = INT(State.range(0));
    const auto At = [&](INT Step, INT Side)
    {
        // The remainder makes the last step land exactly on the first: with 12 sides, step 12
        // gives angle 0 again instead of a rounded full turn. So neighbouring faces share equal
        // corners and the ring closes without gaps.
        const FLOAT RingAngle = 2 * FLOAT(M_PI) / Sides * (Step % Sides),
                    TubeAngle = 2 * FLOAT(M_PI) / Sides * (Side % Sides);
        const FLOAT Radius = 1024 + 192 * std::cos(TubeAngle);
        return FVector(Radius * std::cos(RingAngle), Radius * std::sin(RingAngle),
                       256 + 192 * std::sin(TubeAngle));
    };
    TArray<FPoly> Polys;
    for (INT Step = 0; Step < Sides; Step++)
        for (INT Side = 0; Side < Sides; Side++)
            AddFace(Polys, {At(Step, Side), At(Step + 1, Side), At(Step + 1, Side + 1), At(Step, Side + 1)});
    BuildInHall(State, "Ring", Polys);
}
BENCHMARK(BuildRing)->ArgName("Sides")->Arg(12)->Arg(24)->Unit(benchmark::kMillisecond);

static void BuildHills(benchmark::State& State)
{
    constexpr INT MaxCells = 32;
    constexpr FLOAT Cell = 128;
    const INT Cells = INT(State.range(0));
    // The array has room for 32 cells per side, so no larger Arg may be registered without raising
    // MaxCells.
    FVector Top[MaxCells + 1][MaxCells + 1];
    appSRand(1);
    for (INT X = 0; X <= Cells; X++)
        for (INT Y = 0; Y <= Cells; Y++)
            Top[X][Y] = FVector(Cell * X, Cell * Y, appFrand(32, 160));
    const auto Foot = [&](INT X, INT Y) { return FVector(Cell * X, Cell * Y, 0); };

    TArray<FPoly> Polys;
    for (INT X = 0; X < Cells; X++)
        for (INT Y = 0; Y < Cells; Y++)
        {
            // Four random heights rarely lie in one plane, so each cell becomes two triangles that
            // share the diagonal from (X, Y) to (X + 1, Y + 1).
            AddFace(Polys, {Top[X][Y], Top[X + 1][Y + 1], Top[X][Y + 1]});
            AddFace(Polys, {Top[X][Y], Top[X + 1][Y], Top[X + 1][Y + 1]});
        }
    for (INT i = 0; i < Cells; i++)
    {
        AddFace(Polys, {Foot(i, 0), Foot(i + 1, 0), Top[i + 1][0], Top[i][0]});
        AddFace(Polys, {Foot(i + 1, Cells), Foot(i, Cells), Top[i][Cells], Top[i + 1][Cells]});
        AddFace(Polys, {Foot(0, i + 1), Foot(0, i), Top[0][i], Top[0][i + 1]});
        AddFace(Polys, {Foot(Cells, i), Foot(Cells, i + 1), Top[Cells][i + 1], Top[Cells][i]});
    }
    AddFace(Polys, {Foot(0, 0), Foot(0, Cells), Foot(Cells, Cells), Foot(Cells, 0)});
    BuildInHall(State, "Hills", Polys);
}
BENCHMARK(BuildHills)->ArgName("Cells")->Arg(8)->Arg(16)->Arg(32)->Unit(benchmark::kMillisecond);

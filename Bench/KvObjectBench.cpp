// Measures creating, finding and collecting objects. The cost per object should hardly depend on the number
// of objects.

#include <benchmark/benchmark.h>
#include <unordered_map>
#include "Core.h"

static UPackage* GetPackage()
{
    return UObject::CreatePackage(nullptr, TEXT("Bench"));
}

// Makes objects with numbered names. The numbers start again at each call, so that every call uses the same
// names.
static TArray<UObject*> MakeObjects(UPackage* Package, INT Count)
{
    // The counter belongs to the class, so it also affects text buffers made elsewhere. The
    // benchmarks here free their objects before the next call, which makes the numbers available
    // again.
    UTextBuffer::StaticClass()->UniqueNameCounter = 0;
    TArray<UObject*> Objects;
    for (INT i = 0; i < Count; i++)
        Objects.AddItem(new (Package) UTextBuffer(TEXT("")));
    return Objects;
}

// Deletes the objects directly, without a garbage collection, so the array's pointers are invalid
// afterwards.
static void DeleteObjects(const TArray<UObject*>& Objects)
{
    for (UObject* Object : Objects)
        delete Object;
}

static void ObjectCreation(benchmark::State& State)
{
    UPackage* Package = GetPackage();
    const INT Count = INT(State.range(0));
    for (auto _ : State)
    {
        const TArray<UObject*> Objects = MakeObjects(Package, Count);
        // Deletion is needed before the next turn but isn't part of creation, so the clock stops
        // for it.
        State.PauseTiming();
        DeleteObjects(Objects);
        State.ResumeTiming();
    }
    State.SetItemsProcessed(State.iterations() * Count);
}
BENCHMARK(ObjectCreation)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void ObjectLookup(benchmark::State& State)
{
    UPackage* Package = GetPackage();
    const TArray<UObject*> Objects = MakeObjects(Package, INT(State.range(0)));
    INT i = 0;
    for (auto _ : State)
    {
        benchmark::DoNotOptimize(FindObject<UTextBuffer>(Package, Objects(i)->GetName()));
        // The step has no common factor with 10000 or 100000, so the loop reaches all objects, in
        // a scattered order: 0, 7919, 5838 and so on for 10000.
        i = (i + 7919) % Objects.Num();
    }
    DeleteObjects(Objects);
}
BENCHMARK(ObjectLookup)->Arg(10000)->Arg(100000);

// Measures a garbage collection in which every object is reachable
static void ObjectCollection(benchmark::State& State)
{
    UPackage* Package = GetPackage();
    // This is a copy, which later restores the root list after the new objects were appended to
    // it.
    const TArray<UObject*> OldRoots = UObject::GObjRoot;
    UObject::GObjRoot += MakeObjects(Package, INT(State.range(0)));
    for (auto _ : State)
        UObject::CollectGarbage(RF_Native);
    // The roots must be restored before the last collection. Only then are the objects
    // unreachable, so that it frees them, outside the timed loop.
    UObject::GObjRoot = OldRoots;
    UObject::CollectGarbage(RF_Native);
    State.SetItemsProcessed(State.iterations() * State.range(0));
}
BENCHMARK(ObjectCollection)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

// Measures a garbage collection that frees every object
static void ObjectPurge(benchmark::State& State)
{
    for (auto _ : State)
    {
        State.PauseTiming();
        // The returned array is dropped at once and nothing is added to the roots, so the objects
        // are garbage when the clock starts again.
        MakeObjects(GetPackage(), INT(State.range(0)));
        State.ResumeTiming();
        UObject::CollectGarbage(RF_Native);
    }
    State.SetItemsProcessed(State.iterations() * State.range(0));
}
BENCHMARK(ObjectPurge)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void PlainMapLookup(benchmark::State& State)
{
    std::unordered_map<std::u16string, INT> Map;
    std::vector<std::u16string> Keys;
    for (INT i = 0; i < State.range(0); i++)
    {
        // The keys are numbered from 0, like the objects of MakeObjects. They are kept in a
        // separate array, so that the timed loop formats no text.
        Keys.push_back(*FString::Printf(TEXT("TextBuffer%i"), i));
        Map[Keys.back()] = i;
    }
    size_t i = 0;
    for (auto _ : State)
    {
        benchmark::DoNotOptimize(Map.find(Keys[i].c_str()));
        i = (i + 7919) % Keys.size();
    }
}
BENCHMARK(PlainMapLookup)->Arg(10000)->Arg(100000);

// Measures loading packages, compared with reading the same file.

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>
#include "Host/FFileManagerWindows.h"
#include "Script/KvAssembler.h"

static constexpr INT ObjectCount = 50000;

// A temporary folder, which is removed when the program ends.
struct FBenchFolder
{
    // mkdtemp creates the folder and replaces the six X characters in place. Path already has its
    // value here, because members are initialised before the constructor's body runs.
    FBenchFolder() { mkdtemp(Path.data()); }
    ~FBenchFolder() { std::filesystem::remove_all(Path); }

    std::string Path = std::filesystem::temp_directory_path() / "kv-bench-XXXXXX";
};

// Makes objects like those of levels: each has some values and a reference to a neighbour.
static void MakeObjects(UPackage* World, UClass* Class)
{
    // The offsets are the same for all objects of the class, so they are looked up once instead of
    // 50000 times.
    const INT Health = FindField(Class, TEXT("Health"))->Offset,
              Title = FindField(Class, TEXT("Title"))->Offset;
    const INT Position = FindField(Class, TEXT("Place"))->Offset,
              Next = FindField(Class, TEXT("Next"))->Offset;
    // Holds the object made before the current one. The exchange below stores it in Next and puts
    // the new object in its place, so object 0 refers to null, object 1 to object 0, and so on.
    UObject* Last = nullptr;
    for (INT i = 0; i < ObjectCount; i++)
    {
        // GetWorldFile passes the same RF_KeepUnref to SavePackage, which thus selects these
        // objects for saving.
        UObject* Object = UObject::StaticConstructObject(Class, World, NAME_None, RF_Public | RF_KeepUnref);
        BYTE* Data = reinterpret_cast<BYTE*>(Object);
        *reinterpret_cast<INT*>(Data + Health) = i + 1;
        // Object 4 gets the place (5, 6, 7). The + 1 keeps the numbers from being zero, even for
        // object 0.
        for (INT k = 0; k < 3; k++)
            reinterpret_cast<FLOAT*>(Data + Position)[k] = FLOAT(i + k + 1);
        *reinterpret_cast<FString*>(Data + Title) = FString::Printf(TEXT("Thing number %i"), i);
        *reinterpret_cast<UObject**>(Data + Next) = std::exchange(Last, Object);
    }
}

// Deletes the objects directly inside the package, but not the package itself. The loaders are
// reset first, while the objects still exist.
static void DeleteObjects(UPackage* World)
{
    UObject::ResetLoaders(World, 0, 0);
    for (FObjectCursor It; It; ++It)
        if (It->GetOuter() == World)
            delete *It;
}

// Starts the required parts of the core, and saves the package that the benchmarks load. Returns the name of
// the package's file.
static const TCHAR* GetWorldFile()
{
    // The function runs only at the first call, so both benchmarks read the same file and it is
    // saved once.
    static const FString File = []
    {
        static FFileManagerWindows Files;
        GFileManager = &Files;
        GIsEditor = GIsClient = GIsServer = 1;
        GSys = ConstructObject<USystem>(USystem::StaticClass());
        // Static, because the folder must outlive this function: the benchmarks read from it
        // later.
        static const FBenchFolder Scratch;
        const FString Folder = appFromHostPath(Scratch.Path) + TEXT("\\");
        // Loading BenchWorld also needs the class Thing from BenchTypes, so the search paths must
        // cover this folder.
        GSys->Paths.AddItem(Folder + TEXT("*.kv"));

        UPackage* Types = UObject::CreatePackage(nullptr, TEXT("BenchTypes"));
        UPackage* World = UObject::CreatePackage(nullptr, TEXT("BenchWorld"));
        UClass* Class = DeclareClass(
            Types, TEXT("Thing"), UObject::StaticClass(),
            {TEXT("int Health"), TEXT("float Place[3]"), TEXT("string Title"), TEXT("object Next")});
        MakeObjects(World, Class);
        for (UPackage* Package : {UObject::CreatePackage(nullptr, TEXT("Core")), Types, World})
            UObject::SavePackage(Package, nullptr, RF_KeepUnref,
                                 *(Folder + Package->GetName() + TEXT(".kv")));
        // The objects in memory must go, so that loading has to make them anew from the file.
        DeleteObjects(World);
        return Folder + TEXT("BenchWorld.kv");
    }();
    return *File;
}

static void PackageLoading(benchmark::State& State)
{
    const TCHAR* File = GetWorldFile();
    const INT Size = GFileManager->FileSize(File);
    for (auto _ : State)
    {
        UObject* World = UObject::LoadPackage(nullptr, File);
        // Removing the loaded objects isn't timed, but it must happen in each iteration, or the
        // next load would find them still there.
        State.PauseTiming();
        DeleteObjects(static_cast<UPackage*>(World));
        State.ResumeTiming();
    }
    State.SetBytesProcessed(State.iterations() * Size);
    State.SetItemsProcessed(State.iterations() * ObjectCount);
}
BENCHMARK(PackageLoading)->Unit(benchmark::kMillisecond);

static void PlainReading(benchmark::State& State)
{
    // The first call may have to build and save the packages, so it stays outside the timed loop.
    const TCHAR* File = GetWorldFile();
    const INT Size = GFileManager->FileSize(File);
    TArray<BYTE> Bytes;
    for (auto _ : State)
        appLoadFileToArray(Bytes, File);
    State.SetBytesProcessed(State.iterations() * Size);
}
BENCHMARK(PlainReading)->Unit(benchmark::kMillisecond);

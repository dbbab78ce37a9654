// Measures compiling all scripts in the editor, compared with compiling them in a separate process.

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>
#include "Host/KvProgram.h"
#include "KvBenchHall.h"
#include "KvCompiler.h"
#include "KvMakeScriptsBench.h"
#include "Script/KvClassTable.h"

static constexpr const TCHAR* Packages[] = {TEXT("Engine"), TEXT("Editor"), TEXT("VGame")};

// ---- Compiling in a separate process -----------------------------------------------------------------------

static TArray<FClassSource> LoadTexts(const TCHAR* Package)
{
    TArray<FClassSource> Sources;
    const FString Folder = FString(appFromHostPath(TEXTS)) * Package;
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*.kvc")), 1, 0))
        appLoadFileToString(Sources(Sources.AddItem({Name, {}})).Text, *(Folder * Name));
    return Sources;
}

static DOUBLE CompileAll()
{
    UObject::LoadPackage(nullptr, TEXT("Core"), LOAD_Fatal);
    TArray<UPackage*> All;
    TArray<TArray<FClassSource>> Texts;
    for (const TCHAR* Name : Packages)
    {
        All.AddItem(UObject::CreatePackage(nullptr, Name));
        Texts.AddItem(LoadTexts(Name));
    }
    const FTime Start = appSeconds();
    for (INT i = 0; i < All.Num(); i++)
    {
        DeclareNativeClasses(All(i));
        CompileClasses(All(i), Texts(i), {All.GetData(), size_t(All.Num())});
    }
    return (appSeconds() - Start).GetDouble();
}

// The seconds that compiling all scripts takes in a separate process, without the editor.
// MeasureCompilerAlone makes this process as a copy of the current one. The copy must start the engine's core
// itself, which is possible only once in a process. So the copy is made before the current process starts the
// core.
static DOUBLE SecondsAlone = 0;

void MeasureCompilerAlone()
{
    int Ends[2];
    if (pipe(Ends) != 0)
        return;
    if (fork() == 0)
    {
        RunProgram({.CommandLine = TEXT("bench"),
                    .Main = [&]
                    {
                        const DOUBLE Seconds = CompileAll();
                        _exit(write(Ends[1], &Seconds, sizeof(Seconds)) != sizeof(Seconds));
                        return 0;
                    }});
        _exit(1);
    }
    close(Ends[1]);
    if (read(Ends[0], &SecondsAlone, sizeof(SecondsAlone)) != sizeof(SecondsAlone))
        SecondsAlone = 0;
    close(Ends[0]);
    wait(nullptr);
}

static void CompileAlone(benchmark::State& State)
{
    for (auto _ : State)
        State.SetIterationTime(SecondsAlone);
}
BENCHMARK(CompileAlone)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- Compiling in the editor -------------------------------------------------------------------------------

static void MakeAllScripts(benchmark::State& State)
{
    Run(TEXT("CLASS LOAD FILE=VGame"));
    Run(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
    for (auto _ : State)
        Run(TEXT("SCRIPT MAKE ALL"));
}
BENCHMARK(MakeAllScripts)->Unit(benchmark::kMillisecond);

// Measures compiling many copies of the game's classes. The time should grow linearly with the number of
// copies. Also measures loading the engine's package, compared with reading its file.

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include "../KvRunBenchmarks.h"
#include "KvCompiler.h"

TCHAR GPackage[64] = TEXT("CompilerBench");

// Returns a copy of a source text in which all names of classes end with the number Copy. For example, "Pawn"
// becomes "Pawn3". The benchmark compiles many copies of the same source texts into one package, so the
// classes of each copy need names of their own.
static std::string NumberClasses(const std::string& Text, const std::map<std::string, std::string>& Classes,
                                 INT Copy)
{
    std::string Result;
    for (size_t i = 0; i < Text.size();)
    {
        size_t End = i;
        while (End < Text.size() && (isalnum(Text[End]) || Text[End] == '_'))
            End++;
        const std::string Word = Text.substr(i, std::max<size_t>(End - i, 1));
        Result += Word + (Classes.count(Word) ? std::to_string(Copy) : "");
        i += Word.size();
    }
    return Result;
}

static TArray<FClassSource> MakeSources(INT Copies)
{
    std::map<std::string, std::string> Texts;
    for (const auto& File : std::filesystem::directory_iterator(TEXTS))
    {
        std::ifstream Stream(File.path());
        Texts[File.path().stem()] = std::string(std::istreambuf_iterator<char>(Stream), {});
    }
    TArray<FClassSource> Sources;
    for (INT Copy = 0; Copy < Copies; Copy++)
        for (const auto& [Name, Text] : Texts)
            Sources.AddItem({appFromUtf8(Name), appFromUtf8(NumberClasses(Text, Texts, Copy))});
    return Sources;
}

static void Compiling(benchmark::State& State)
{
    const TArray<FClassSource> Sources = MakeSources(INT(State.range(0)));
    INT LineCount = 0;
    for (const FClassSource& Source : Sources)
        for (const TCHAR* c = *Source.Text; *c; c++)
            LineCount += *c == '\n';
    INT Run = 0;
    for (auto _ : State)
    {
        UPackage* Package = UObject::CreatePackage(nullptr, *FString::Printf(TEXT("Copies%i"), Run++));
        if (HasErrors(CompileClasses(Package, Sources)))
        {
            State.SkipWithError("the texts have mistakes");
            break;
        }
        State.PauseTiming();
        UObject::CollectGarbage(RF_Native);
        State.ResumeTiming();
    }
    State.SetItemsProcessed(State.iterations() * LineCount);
}
BENCHMARK(Compiling)->Arg(5)->Arg(50)->Unit(benchmark::kMillisecond);

static void LoadingEngine(benchmark::State& State)
{
    for (auto _ : State)
    {
        State.PauseTiming();
        UObject::ResetLoaders(UObject::CreatePackage(nullptr, TEXT("Engine")), 0, 1);
        State.ResumeTiming();
        UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    }
}
BENCHMARK(LoadingEngine)->Unit(benchmark::kMillisecond);

static void ReadingEngine(benchmark::State& State)
{
    TArray<BYTE> Bytes;
    for (auto _ : State)
        appLoadFileToArray(Bytes, *(FString(appBaseDir()) + TEXT("Engine.kv")));
}
BENCHMARK(ReadingEngine)->Unit(benchmark::kMillisecond);

int main(int ArgCount, char** Args)
{
    GIsClient = GIsServer = GIsEditor = 1;
    return RunBenchmarks(ArgCount, Args, [] { UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal); });
}

// The main function of benchmarks that need only parts of the engine's core.

#include <benchmark/benchmark.h>
#include "Host/FFeedbackContextWindows.h"
#include "Host/FMallocWindows.h"

int main(int ArgCount, char** Args)
{
    static FMallocWindows Malloc;
    GMalloc = &Malloc;
    Malloc.Init();
    static FFeedbackContextWindows Warn; // the level builder reports its progress to it
    GWarn = &Warn;
    appInitChecksums();
    FName::StaticInit();
    GMem.Init(65536, TEXT("GMem"));
    UObject::StaticInit();

    benchmark::Initialize(&ArgCount, Args);
    if (benchmark::ReportUnrecognizedArguments(ArgCount, Args))
        return 1;
    benchmark::RunSpecifiedBenchmarks();
}

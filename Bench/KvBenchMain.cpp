// Starts as much of the core as the benchmarks use.

#include <benchmark/benchmark.h>
#include "FMallocWindows.h"

int main(int ArgCount, char** Args)
{
    static FMallocWindows Malloc;
    GMalloc = &Malloc;
    Malloc.Init();
    appInitChecksums();
    FName::StaticInit();
    UObject::StaticInit();

    benchmark::Initialize(&ArgCount, Args);
    if (benchmark::ReportUnrecognizedArguments(ArgCount, Args))
        return 1;
    benchmark::RunSpecifiedBenchmarks();
}

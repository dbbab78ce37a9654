#pragma once
// Runs the benchmarks of programs that need the whole engine. Prepare loads what they measure.

#include <benchmark/benchmark.h>
#include "Host/KvProgram.h"

inline INT RunBenchmarks(INT ArgCount, char** Args, void (*Prepare)())
{
    return RunProgram({.CommandLine = TEXT("bench"),
                       .Main = [&]
                       {
                           Prepare();
                           benchmark::Initialize(&ArgCount, Args);
                           benchmark::RunSpecifiedBenchmarks();
                           return 0;
                       }});
}

#pragma once
// Measures how the time of some work grows with its size, which is the benchmark's first argument.

#include <benchmark/benchmark.h>
#include <map>
#include <string>
#include "Engine.h"

// The counter "Growth" is the time divided by the time for the next smaller size with the same Name.
template<class T>
void MeasureGrowth(benchmark::State& State, const std::string& Name, const T& Work)
{
    const FTime Start = appSeconds();
    for (auto _ : State)
        Work();
    const DOUBLE Time = (appSeconds() - Start).GetDouble() / DOUBLE(State.iterations());
    static std::map<std::string, std::map<int64_t, DOUBLE>> Known;
    std::map<int64_t, DOUBLE>& Times = Known[Name];
    Times[State.range(0)] = Time;
    if (const auto It = Times.find(State.range(0)); It != Times.begin())
        State.counters["Growth"] = Time / std::prev(It)->second;
}

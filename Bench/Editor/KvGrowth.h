#pragma once
// Measures how the time of some work grows with its size, which is the benchmark's first argument.

#include <benchmark/benchmark.h>
#include <functional>
#include <map>
#include <string>
#include "Engine.h"

// The counter "Growth" is the time divided by the time for the next smaller size with the same Name. Reset
// undoes the work after each pass, and isn't measured.
inline void MeasureGrowth(
    benchmark::State& State, const std::string& Name, const std::function<void()>& Work,
    const std::function<void()>& Reset = [] {})
{
    DOUBLE Time = 0;
    for (auto _ : State)
    {
        const FTime Start = appSeconds();
        Work();
        Time += (appSeconds() - Start).GetDouble();
        State.PauseTiming();
        Reset();
        State.ResumeTiming();
    }
    Time /= DOUBLE(State.iterations());
    static std::map<std::string, std::map<int64_t, DOUBLE>> Known;
    std::map<int64_t, DOUBLE>& Times = Known[Name];
    Times[State.range(0)] = Time;
    if (const auto It = Times.find(State.range(0)); It != Times.begin())
        State.counters["Growth"] = Time / std::prev(It)->second;
}

#pragma once
// Measures how the time of some work grows with its size, which is the benchmark's first argument.

#include <benchmark/benchmark.h>
#include <functional>
#include <map>
#include <string>
#include "Engine.h"

// Measures the time that Work takes. A benchmark runs with several sizes, such as 1000 and 10000 lights, and
// calls this function with the same Name for each size. The counter "Growth" is the time for the current
// size, divided by the time for the next smaller size. Reset undoes the work after each iteration, and its
// time isn't counted.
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

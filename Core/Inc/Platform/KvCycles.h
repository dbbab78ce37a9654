#pragma once
// Measures running time in processor cycles.

#include "Platform/KvPlatform.h"

// Adds the processor cycles that a scope takes to a total, without those that the measurement itself takes.
class FCycleCounter
{
public:
    explicit FCycleCounter(INT& Total) : Total(Total) { Total -= INT(__builtin_ia32_rdtsc()); }
    ~FCycleCounter() { Total += INT(__builtin_ia32_rdtsc()) - CYCLES_TO_MEASURE; }
    FCycleCounter(const FCycleCounter&) = delete;
    FCycleCounter& operator=(const FCycleCounter&) = delete;

private:
    INT& Total;
};

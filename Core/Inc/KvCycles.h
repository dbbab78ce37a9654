#pragma once
// Measures running time in processor cycles.

#include "KvPlatform.h"

// Adds the processor cycles of a scope to a total, without the cost of measuring.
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

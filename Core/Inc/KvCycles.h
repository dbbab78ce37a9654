#pragma once
// Measures of what something costs, in cycles of the processor.

#include "KvPlatform.h"

// Adds the cycles of its life to a total, less those that it takes itself.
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

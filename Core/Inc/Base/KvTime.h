/*
 * Holds times as 64-bit integers, so sums, differences and comparisons involve no rounding; only
 * conversions from and to floating point do.
 */
#pragma once
// Points in time.

#include "Base/KvTypes.h"

// A point in time: seconds in 32.32 fixed point.
class CORE_API FTime
{
public:
    FTime() = default;
    FTime(DOUBLE Seconds) : Fixed(SQWORD(Seconds * 4294967296.0)) {}
    // Takes a count that is already scaled; the constructor would multiply it by 4294967296 again.
    static FTime FromFixed(SQWORD Fixed)
    {
        FTime Result;
        Result.Fixed = Fixed;
        return Result;
    }

    // From 131072 seconds on, a FLOAT's steps are 1/64 second or coarser.
    FLOAT GetFloat() const { return FLOAT(DOUBLE(Fixed) / 4294967296.0); }
    DOUBLE GetDouble() const { return DOUBLE(Fixed) / 4294967296.0; }

    FTime operator+(FTime Other) const { return FromFixed(Fixed + Other.Fixed); }
    FTime operator-(FTime Other) const { return FromFixed(Fixed - Other.Fixed); }
    auto operator<=>(const FTime&) const = default;

    friend CORE_API FArchive& operator<<(FArchive& Ar, FTime& Time);

private:
    SQWORD Fixed = 0;
};

#pragma once
// Wrappers of C library functions: memory, math, random numbers, time, sorting.

#include <cmath>
#include "Base/KvTypes.h"

// Functions that compare, copy, fill and sort memory. A bad pointer causes a hardware fault in them, which is
// thrown as an exception. They are not inline, so that a guard (KvGuard.h) in the calling function can catch
// this exception. The compiler assumes that the memory functions of the C library never throw. If it inlined
// their calls into the guarded code, it could remove the guard.
CORE_API INT appMemcmp(const void* A, const void* B, INT Count);
CORE_API UBOOL appMemIsZero(const void* Data, INT Count);
CORE_API void* appMemmove(void* Dest, const void* Src, INT Count);
CORE_API void appMemcpy(void* Dest, const void* Src, INT Count);
CORE_API void appMemset(void* Dest, INT Value, INT Count);
CORE_API void appMemzero(void* Dest, INT Count);
CORE_API void appMemswap(void* Ptr1, void* Ptr2, DWORD Size);
CORE_API void appQsort(void* Base, INT Num, INT Size, INT (*Compare)(const void*, const void*));

// Mathematical functions
CORE_API DOUBLE appExp(DOUBLE Value);
CORE_API DOUBLE appLoge(DOUBLE Value);
CORE_API DOUBLE appFmod(DOUBLE Y, DOUBLE X);
CORE_API DOUBLE appSin(DOUBLE Value);
CORE_API DOUBLE appCos(DOUBLE Value);
CORE_API DOUBLE appAcos(DOUBLE Value);
CORE_API DOUBLE appTan(DOUBLE Value);
CORE_API DOUBLE appAtan(DOUBLE Value);
CORE_API DOUBLE appAtan2(DOUBLE Y, DOUBLE X);
CORE_API DOUBLE appSqrt(DOUBLE Value);
CORE_API DOUBLE appPow(DOUBLE A, DOUBLE B);
CORE_API UBOOL appIsNan(DOUBLE Value);
CORE_API INT appCeil(FLOAT Value);
CORE_API BYTE appCeilLogTwo(DWORD Arg); // returns how many bits a number below Arg needs

// Converts to int, towards zero. Values out of range and NaN give the smallest int, as the processor's
// conversion does; the plain cast is undefined for them.
inline INT appTrunc(DOUBLE Value)
{
    return Value > -2147483649.0 && Value < 2147483648.0 ? INT(Value) : MININT;
}
// Rounds to the nearest int, ties to even. Values out of range and NaN give the smallest int.
inline INT appRound(DOUBLE Value)
{
    return INT(std::lrint(Value));
}

// Functions for random numbers
CORE_API INT appRand(); // returns a random number from 0 to 32767
CORE_API FLOAT appFrand();
CORE_API FLOAT appFrand(FLOAT Min, FLOAT Max);
CORE_API FLOAT appRandRange(FLOAT Min, FLOAT Max);
CORE_API INT appRandRange(INT Min, INT Max);
CORE_API void appSRand(DWORD Seed);

// Functions for date and time
CORE_API const TCHAR* appTimestamp();
CORE_API FString appGetGMTRef();

// Wrappers of C library functions.

#include <bit>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include "Base/KvPictureRandom.h"
#include "Core.h"

// Memory functions. Unlike those of the C library, they accept a null pointer if the number of bytes is 0:
// empty arrays have no memory.

INT appMemcmp(const void* A, const void* B, INT Count)
{
    if (!Count)
        return 0;
    // memcmp promises only the sign of its result. Callers get exactly -1, 0 or 1.
    const INT Difference = std::memcmp(A, B, Count);
    return (Difference > 0) - (Difference < 0);
}

UBOOL appMemIsZero(const void* Data, INT Count)
{
    const BYTE* Bytes = static_cast<const BYTE*>(Data);
    for (INT i = 0; i < Count; i++)
        if (Bytes[i])
            return 0;
    return 1;
}

// Copies Size bytes without calling the C library. Its copy routines lack unwind information, so a hardware
// fault inside them couldn't be unwound.
template<INT Size>
static inline void CopyPiece(BYTE* Dest, const BYTE* Src)
{
    // Reads the whole piece before writing any of it. appMemmove relies on this when source and
    // destination are less than Size bytes apart.
    BYTE Piece[Size];
    std::memcpy(Piece, Src, Size);
    std::memcpy(Dest, Piece, Size);
    asm volatile(""); // keeps the compiler from replacing the loop with a call of memcpy
}
template<INT Size>
static inline void CopyNext(BYTE*& Dest, const BYTE*& Src)
{
    CopyPiece<Size>(Dest, Src);
    Dest += Size;
    Src += Size;
}

void* appMemmove(void* InDest, const void* InSrc, INT Count)
{
    BYTE* Dest = static_cast<BYTE*>(InDest);
    const BYTE* Src = static_cast<const BYTE*>(InSrc);
    // Copying upward is right if Dest lies below Src, because each write then hits only bytes that
    // were already read. It is also right if the ranges don't overlap.
    if (Dest <= Src || Dest >= Src + Count)
    {
        appMemcpy(Dest, Src, Count);
        return Dest;
    }
    // Here Dest lies inside the source, so the copy runs from the end down. Otherwise it would
    // overwrite source bytes before reading them. For Count = 35 it moves bytes 19 to 34, then 3
    // to 18, then 2, 1 and 0.
    for (; Count >= 16; Count -= 16)
        CopyPiece<16>(Dest + Count - 16, Src + Count - 16);
    while (Count-- > 0)
        CopyPiece<1>(Dest + Count, Src + Count);
    return Dest;
}

void appMemcpy(void* InDest, const void* InSrc, INT Count)
{
    BYTE* Dest = static_cast<BYTE*>(InDest);
    const BYTE* Src = static_cast<const BYTE*>(InSrc);
    for (; Count >= 16; Count -= 16)
        CopyNext<16>(Dest, Src);
    // Must come before the bit tests: a negative Count has bits set that they would take for bytes
    // to copy.
    if (Count <= 0)
        return;
    // The bits of Count add up to the 0 to 15 bytes that are left, for example 13 = 8 + 4 + 1.
    if (Count & 8)
        CopyNext<8>(Dest, Src);
    if (Count & 4)
        CopyNext<4>(Dest, Src);
    if (Count & 2)
        CopyNext<2>(Dest, Src);
    if (Count & 1)
        CopyNext<1>(Dest, Src);
}

void appMemset(void* Dest, INT Value, INT Count)
{
    if (Count)
        std::memset(Dest, Value, Count);
}
void appMemzero(void* Dest, INT Count)
{
    appMemset(Dest, 0, Count);
}

void appQsort(void* Base, INT Num, INT Size, INT (*Compare)(const void*, const void*))
{
    std::qsort(Base, Num, Size, Compare);
}

// Swaps in steps that fit the buffer on the stack: 10000 bytes take steps of 4096, 4096 and 1808.
// The two blocks must not overlap.
void appMemswap(void* Ptr1, void* Ptr2, DWORD Size)
{
    BYTE* A = static_cast<BYTE*>(Ptr1);
    BYTE* B = static_cast<BYTE*>(Ptr2);
    BYTE Temp[4096];
    while (Size)
    {
        const DWORD Step = Min<DWORD>(Size, sizeof(Temp));
        std::memcpy(Temp, A, Step);
        std::memcpy(A, B, Step);
        std::memcpy(B, Temp, Step);
        A += Step;
        B += Step;
        Size -= Step;
    }
}

// Mathematical functions

DOUBLE appExp(DOUBLE Value)
{
    return std::exp(Value);
}
DOUBLE appLoge(DOUBLE Value)
{
    return std::log(Value);
}
DOUBLE appFmod(DOUBLE Y, DOUBLE X)
{
    return std::fmod(Y, X);
}
DOUBLE appSin(DOUBLE Value)
{
    return std::sin(Value);
}
DOUBLE appCos(DOUBLE Value)
{
    return std::cos(Value);
}
DOUBLE appAcos(DOUBLE Value)
{
    return std::acos(Value);
}
DOUBLE appTan(DOUBLE Value)
{
    return std::tan(Value);
}
DOUBLE appAtan(DOUBLE Value)
{
    return std::atan(Value);
}
DOUBLE appAtan2(DOUBLE Y, DOUBLE X)
{
    return std::atan2(Y, X);
}
DOUBLE appSqrt(DOUBLE Value)
{
    return std::sqrt(Value);
}
DOUBLE appPow(DOUBLE A, DOUBLE B)
{
    return std::pow(A, B);
}
UBOOL appIsNan(DOUBLE Value)
{
    return std::isnan(Value);
}
INT appCeil(FLOAT Value)
{
    return appTrunc(std::ceil(Value));
}
BYTE appCeilLogTwo(DWORD Arg)
{
    // Gives the smallest n for which 2^n is at least Arg: 8 gives bit_width(7) = 3, and 9 gives 4.
    // Zero is a separate case, because Arg - 1 would wrap around and give 32.
    return Arg ? BYTE(std::bit_width(Arg - 1)) : 0;
}

// 15-bit random numbers. Each thread has a sequence of its own, and no other library draws from it, so that
// replaying recorded input gives the same numbers.

static constexpr INT RandomMax = 32767;

struct FRandomState
{
    // The C library keeps pointers into Table, so an object must stay at its address. Data must be
    // zero before this call. A thread that sets no seed starts with seed 1.
    FRandomState() { initstate_r(1, Table, sizeof(Table), &Data); }

    random_data Data = {};
    char Table[128];
};
static thread_local FRandomState GameRandom, PictureRandom;
static thread_local UBOOL UsesPictureRandom = 0;

// Remembers the previous flag instead of assuming 0, so that objects can be nested: after the
// inner one ends, the thread still draws from PictureRandom.
FPictureRandom::FPictureRandom() : UsedPictureRandom(std::exchange(UsesPictureRandom, 1)) {}
FPictureRandom::~FPictureRandom()
{
    UsesPictureRandom = UsedPictureRandom;
}

void appSRand(DWORD Seed)
{
    // Seeds only the calling thread's game sequence. Its picture sequence goes on unchanged.
    srandom_r(Seed, &GameRandom.Data);
}
INT appRand()
{
    int32_t Value;
    random_r(&(UsesPictureRandom ? PictureRandom : GameRandom).Data, &Value);
    // random_r gives 31 bits. The shift keeps the upper 15, so the result is 0 to RandomMax.
    return Value >> 16;
}
FLOAT appFrand()
{
    // Both ends are possible: 0 gives 0 and 32767 gives 1.
    return FLOAT(appRand()) * (1.f / RandomMax);
}
FLOAT appFrand(FLOAT Min, FLOAT Max)
{
    return Min + (Max - Min) * appFrand();
}
FLOAT appRandRange(FLOAT Min, FLOAT Max)
{
    return appFrand(Min, Max);
}
INT appRandRange(INT Min, INT Max)
{
    const INT Range = Max - Min;
    // Max itself is never returned: 3 and 6 give 3, 4 or 5. An empty or reversed range gives Min
    // without drawing a number, so the sequence doesn't advance.
    return Range > 0 ? Min + appRand() % Range : Min;
}

// Functions for date and time

static tm LocalTime()
{
    const time_t Now = time(nullptr);
    tm Local{};
    localtime_r(&Now, &Local);
    return Local;
}

const TCHAR* appTimestamp()
{
    // The next call overwrites this buffer, so callers must copy a text that they want to keep.
    static TCHAR Result[1024];
    const tm Now = LocalTime();
    appSprintf(Result, TEXT("%02i/%02i/%02i %02i:%02i:%02i"), Now.tm_mon + 1, Now.tm_mday, Now.tm_year % 100,
               Now.tm_hour, Now.tm_min, Now.tm_sec);
    return Result;
}

FString appGetGMTRef()
{
    // tm_gmtoff counts seconds east of UTC. 7200 gives "+2.0"; a negative number brings its own
    // sign, as in "-5.0".
    const INT Hours = INT(LocalTime().tm_gmtoff / 3600);
    return FString::Printf(Hours > 0 ? TEXT("+%1.1f") : TEXT("%1.1f"), DOUBLE(Hours));
}

#include <pthread.h>

#include "KvLimits.h"

INT GJumpCount = 0;
INT GRepeatCount = 0;
INT GScriptDepth = 0;

void GInitRunaway()
{
    GJumpCount = 0;
    GRepeatCount = 0;
    GScriptDepth = 0;
}

static void Stop(FFrame& Stack, INT& Count, INT Limit)
{
    Count = 0;
    if (!ParseParam(appCmdLine(), TEXT("norunaway")))
        Stack.Logf(NAME_Critical, TEXT("Runaway loop detected (over %i iterations)"), Limit);
}

void StopRunaway(FFrame& Stack)
{
    Stop(Stack, GJumpCount, MAX_JUMPS);
}

void StopRepeats(FFrame& Stack)
{
    Stop(Stack, GRepeatCount, MAX_REPEATS);
}

static void* FindStackEnd()
{
    constexpr size_t Reserve = 512 * 1024;
    pthread_attr_t Attributes;
    void* Lowest = nullptr;
    size_t Size = 0;
    if (pthread_getattr_np(pthread_self(), &Attributes) == 0)
    {
        pthread_attr_getstack(&Attributes, &Lowest, &Size);
        pthread_attr_destroy(&Attributes);
    }
    return static_cast<BYTE*>(Lowest) + Min(Reserve, Size / 2);
}

const void* GNativeStackEnd = reinterpret_cast<void*>(UINTPTR_MAX);

void MeasureNativeStack(FFrame& Stack)
{
    static const void* const End = FindStackEnd();
    GNativeStackEnd = End;
    if (__builtin_frame_address(0) < End)
        Stack.Logf(NAME_Critical, TEXT("The script is nested too deep"));
}

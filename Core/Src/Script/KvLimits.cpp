#include <pthread.h>

#include "KvLimits.h"
#include "Script/KvVisit.h"

INT GJumpCount = 0;
INT GRepeatCount = 0;
INT GScriptDepth = 0;

static void* const AnyAddress = reinterpret_cast<void*>(UINTPTR_MAX);
const void* GNativeStackEnd = AnyAddress;

// ---- Limits for loops and running time ---------------------------------------------------------------------

// The number of jumps after which the running time of script is checked while the player visits a server. The
// same number applies to repeats, which are counted separately. A repeat is a function call or one pass of an
// iterator loop.
//
// The numbers of jumps and repeats have limits of their own (KvLimits.h). But these limits aren't enough to
// stop slow script, because a single native function can take long.
constexpr INT TIME_CHECK_INTERVAL = 1000;
constexpr DOUBLE MAX_SECONDS = 10; // most processor time that script may use between two ticks
// Between two ticks, script may make at most MAX_JUMPS jumps and MAX_REPEATS repeats. While the player visits
// a server, script doesn't get this whole allowance at once, but in portions of TIME_CHECK_INTERVAL. When a
// portion is used up, the running time is checked before script gets the next one. These variables contain
// the part of the allowance that is left for later portions.
//
// At other times, the running time isn't limited. Script then gets the whole allowance at once, and both
// variables are 0.
static INT JumpsLeft = 0, RepeatsLeft = 0;
static DOUBLE StartSeconds = 0;
// The error text for script that StopRunningScript has stopped. Script reports this error at its next jump or
// call.
static const TCHAR* StopReason = nullptr;

static void Reset(INT& Count, INT& Left, INT Limit)
{
    Left = FVisit::IsActive() ? Limit - TIME_CHECK_INTERVAL : 0;
    Count = Left;
}

void GInitRunaway()
{
    Reset(GJumpCount, JumpsLeft, MAX_JUMPS);
    Reset(GRepeatCount, RepeatsLeft, MAX_REPEATS);
    GScriptDepth = 0;
    StopReason = nullptr;
    if (FVisit::IsActive())
        StartSeconds = appProcessSeconds().GetDouble();
}

void StopRunningScript(const TCHAR* Reason)
{
    JumpsLeft = RepeatsLeft = 0;
    GJumpCount = MAX_JUMPS + 1;
    GRepeatCount = MAX_REPEATS + 1;
    // All running script must stop as soon as possible. Jumps and calls of script functions check the two
    // counters above, which now exceed their limits. Calls of native functions don't check these counters.
    // But they check whether the native stack has grown below the address GNativeStackEnd, and call
    // MeasureNativeStack if it has. This line sets GNativeStackEnd to the highest possible address, so that
    // the next check calls MeasureNativeStack. That function looks at the counters, and stops the script.
    GNativeStackEnd = AnyAddress;
    if (Reason)
        StopReason = Reason;
}

static void Stop(FFrame& Stack, INT& Count, INT& Left, INT Limit)
{
    if (Left > 0 && appProcessSeconds().GetDouble() - StartSeconds > MAX_SECONDS)
        StopRunningScript(TEXT("Script runs for too long"));
    if (Left > 0)
    {
        Left -= TIME_CHECK_INTERVAL;
        Count -= TIME_CHECK_INTERVAL;
        return;
    }
    if (!FVisit::IsActive())
        Count = 0;
    if (StopReason)
        Stack.Log(NAME_Critical, StopReason);
    else if (FVisit::IsActive() || !ParseParam(appCmdLine(), TEXT("norunaway")))
        Stack.Logf(NAME_Critical, TEXT("Runaway loop detected (over %i iterations)"), Limit);
}

void ReportStopped()
{
    GError->Log(StopReason ? StopReason : TEXT("Script was stopped"));
}

void StopRunaway(FFrame& Stack)
{
    Stop(Stack, GJumpCount, JumpsLeft, MAX_JUMPS);
}

void StopRepeats(FFrame& Stack)
{
    Stop(Stack, GRepeatCount, RepeatsLeft, MAX_REPEATS);
}

// ---- Native stack limit ------------------------------------------------------------------------------------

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

void MeasureNativeStack(FFrame& Stack)
{
    if (GRepeatCount > MAX_REPEATS)
        StopRepeats(Stack);
    static const void* const End = FindStackEnd();
    GNativeStackEnd = End;
    if (__builtin_frame_address(0) < End)
        Stack.Logf(NAME_Critical, TEXT("The script is nested too deep"));
}

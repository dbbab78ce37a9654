#pragma once
// Limits that end scripts which would run forever: for jumps, nested calls and the native stack.

#include "Core.h"

// Maximum number of jumps that script may make between two ticks
constexpr INT MAX_JUMPS = 10000000;
extern INT GJumpCount;
void StopRunaway(FFrame& Stack);
inline void CountJump(FFrame& Stack, BYTE* Code)
{
    if (++GJumpCount <= MAX_JUMPS) [[likely]]
        return;
    Stack.Code = Code;
    StopRunaway(Stack);
}

// Maximum number of repeats between two ticks. A repeat is a call of a script function or one pass of an
// iterator loop. Repeats are limited in addition to jumps (MAX_JUMPS), because recursive functions and
// iterator loops can keep script running without any jump.
constexpr INT MAX_REPEATS = 10000000;
extern INT GRepeatCount;
void StopRepeats(FFrame& Stack);
inline void CountRepeat(FFrame& Stack)
{
    if (++GRepeatCount > MAX_REPEATS) [[unlikely]]
        StopRepeats(Stack);
}

// Stops all running script at its next jump or call. Reason is the text of the error.
void StopRunningScript(const TCHAR* Reason = nullptr);

// CheckStopped reports a fatal error if StopRunningScript was called, or if script has made more than
// MAX_REPEATS repeats. Script checks this at each jump and call. Code that runs long without these, for
// example because it copies large arrays, must do it itself.
void ReportStopped();
inline void CheckStopped()
{
    if (GRepeatCount > MAX_REPEATS) [[unlikely]]
        ReportStopped();
}

// Maximum nesting of script function calls
constexpr INT MAX_CALLS = 250;
extern INT GScriptDepth;

// The lowest address that scripts may use on the native stack. A script that goes below it is ended while
// enough of the stack is left to report the error: deeply nested expressions can use up the stack before
// MAX_CALLS is reached.
// At first, this is the highest possible address. So the first check fails and calls MeasureNativeStack,
// which finds the real limit.
extern const void* GNativeStackEnd;
void MeasureNativeStack(FFrame& Stack);
inline void CheckNativeStack(FFrame& Stack)
{
    if (__builtin_frame_address(0) < GNativeStackEnd) [[unlikely]]
        MeasureNativeStack(Stack);
}

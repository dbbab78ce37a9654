#pragma once
// Limits that end a script which would go on for ever: of jumps, of nested calls, of the native stack.

#include "Core.h"

// Jumps since the last tick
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

// Calls of script functions, and turns of loops over elements, since the last tick: both repeat code without a jump.
constexpr INT MAX_REPEATS = 10000000;
extern INT GRepeatCount;
void StopRepeats(FFrame& Stack);
inline void CountRepeat(FFrame& Stack)
{
    if (++GRepeatCount > MAX_REPEATS) [[unlikely]]
        StopRepeats(Stack);
}

// Bodies of script functions that are running
constexpr INT MAX_CALLS = 250;
extern INT GScriptDepth;

// Calls inside of deep expressions can use up the native stack before they are too many. Ends the script while there is
// enough left to report it.
extern const void* GNativeStackEnd; // above any stack until somebody asks for the first time
void MeasureNativeStack(FFrame& Stack);
inline void CheckNativeStack(FFrame& Stack)
{
    if (__builtin_frame_address(0) < GNativeStackEnd) [[unlikely]]
        MeasureNativeStack(Stack);
}

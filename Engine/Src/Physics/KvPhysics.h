#pragma once
// Helpers that the movement steps share.
//
// A step moves the actor through its level, which raises events. Any of them may destroy the actor, place it elsewhere
// (bFarMoved) or change how it moves: what is left of a step counts only while all that is as before.

#include "Engine.h"

constexpr INT MAX_STEPS = 8;           // of an actor in a frame, whatever its ways of moving
constexpr FLOAT MIN_FLOOR_Z = 0.7f;    // of the normal of ground that one can stand on
constexpr FLOAT MIN_SLOPE_Z = 0.01f;   // and of ground that is only too steep for that
constexpr FLOAT MIN_GRIP = 3.3f;       // normal Z * friction: below that one slides
constexpr FLOAT MIN_TIME_LEFT = 0.01f; // worth a step of another kind
constexpr DWORD TRACE_Solid = TRACE_Movers | TRACE_Level;
constexpr DWORD TRACE_Ground = TRACE_Solid | TRACE_Blocking;

inline FLOAT Square(FLOAT Value)
{
    return Value * Value;
}

// The rest of a move that a wall stopped, along the wall
inline FVector SlideAlong(const FVector& Delta, const FCheckResult& Hit)
{
    return (Delta - Hit.Normal * (Delta | Hit.Normal)) * (1.f - Hit.Time);
}

inline UBOOL IsTooSteep(const FCheckResult& Hit)
{
    return Hit.Time < 1 && Hit.Normal.Z >= MIN_SLOPE_Z && Hit.Normal.Z < MIN_FLOOR_Z;
}

inline FLOAT HorizontalDistance(const FVector& A, const FVector& B)
{
    return (A - B).Size2D();
}

// What a move would have taken from here on, given back because the ground ended: the part that didn't lead anywhere.
inline FLOAT TimeNotUsed(const FVector& Delta, const FVector& Start, const FVector& End, FLOAT TimeTick)
{
    const FLOAT Length = Delta.Size();
    return Length > 0 ? (1.f - Min(HorizontalDistance(Start, End) / Length, 1.f)) * TimeTick : 0.f;
}

// The push that gravity gives along a slope too slippery to stand on; zero where it would lead upwards.
FVector SlipOf(const AActor* Actor, const FVector& Normal, FLOAT DeltaTime);

// Sees where a fall or a jump ends. Hit gets the place.
void PredictLanding(FCheckResult& Hit, APawn* Pawn, FVector Start, FVector Velocity, const FVector& Extent,
                    FLOAT MaxTime);

#pragma once
// Helpers for the physics steps, which move actors.
//
// A step moves the actor through the level, which raises events. These can destroy the actor, place it
// elsewhere (bFarMoved) or change its physics mode. The rest of the step must be skipped then.

#include "Engine.h"

constexpr INT MAX_STEPS = 8; // maximum number of steps of an actor per frame, in all physics modes together
constexpr FLOAT MIN_FLOOR_Z = 0.7f;  // minimum Z of the normal of ground that pawns can stand on
constexpr FLOAT MIN_SLOPE_Z = 0.01f; // minimum Z of the normal of slopes that pawns slide down
constexpr FLOAT MIN_GRIP = 3.3f;     // minimum of normal Z * ground friction; below it, actors slip
// When a pawn changes its physics mode within a frame, for example because it lands, the new mode moves it
// for the rest of the frame. If this rest is shorter than MIN_TIME_LEFT, in seconds, it is skipped.
constexpr FLOAT MIN_TIME_LEFT = 0.01f;
constexpr DWORD TRACE_Solid = TRACE_Movers | TRACE_Level;
constexpr DWORD TRACE_Ground = TRACE_Solid | TRACE_Blocking;

inline FLOAT Square(FLOAT Value)
{
    return Value * Value;
}

// Returns the rest of a blocked move, projected onto the wall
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

// Returns the unused time of a step that ended early because the ground ended.
inline FLOAT GetUnusedTime(const FVector& Delta, const FVector& Start, const FVector& End, FLOAT TimeTick)
{
    const FLOAT Length = Delta.Size();
    return Length > 0 ? (1.f - Min(HorizontalDistance(Start, End) / Length, 1.f)) * TimeTick : 0.f;
}

// Returns the movement caused by gravity on a slippery slope; zero if it would lead upwards.
FVector GetSlipMovement(const AActor* Actor, const FVector& Normal, FLOAT DeltaTime);

// Simulates a fall or a jump. Hit receives the landing point.
void PredictLanding(FCheckResult& Hit, APawn* Pawn, FVector Start, FVector Velocity, const FVector& Extent,
                    FLOAT MaxTime);

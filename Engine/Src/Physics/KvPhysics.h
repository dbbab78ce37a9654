#pragma once
// Helpers for the functions that simulate the physics of actors, in short time steps.
//
// In each step, the actor moves through the level, which raises events. These can destroy the actor, place it
// elsewhere (bFarMoved) or change its physics mode. The rest of the step must be skipped then.

#include "Engine.h"

// The movement of an actor in one frame is simulated in at most this many time steps. If the actor changes
// its physics mode during the frame, the time steps of all modes count together.
constexpr INT MAX_STEPS = 8;
// An actor usually bounces in the middle of a time step, so the rest of the step is simulated afterwards. This is done
// for the first MAX_BOUNCES bounces in a frame. After any further bounce, the actor stays where it is for the rest of the
// step.
constexpr INT MAX_BOUNCES = 2;

constexpr FLOAT MIN_FLOOR_Z = 0.7f;  // minimum Z of the normal of ground that pawns can stand on
constexpr FLOAT MIN_SLOPE_Z = 0.01f; // minimum Z of the normal of slopes that pawns slide down
// Actors slip on a slope if the Z of its normal, multiplied by the zone's ground friction, is less than this.
constexpr FLOAT MIN_GRIP = 3.3f;
// When a pawn changes its physics mode within a frame, for example because it lands, the new mode moves it
// for the rest of the frame. If this rest is shorter than MIN_TIME_LEFT, in seconds, it is skipped.
constexpr FLOAT MIN_TIME_LEFT = 0.01f;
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

// Lets a blocked actor slide along the wall that Hit describes. If it then hits a second wall, calls RaiseHit for its
// event, and lets it slide along both. Movement is the blocked move. The function Move moves the actor and updates Hit.
// CanContinue returns 0 if this has ended the movement, for example because the actor has landed.
template<class TMove, class TCanContinue, class TRaiseHit = void (*)()>
void SlideAlongWalls(
    const FVector& Movement, FCheckResult& Hit, TMove Move, TCanContinue CanContinue,
    TRaiseHit RaiseHit = [] {})
{
    const FVector OldNormal = Hit.Normal;
    FVector Delta = SlideAlong(Movement, Hit);
    if ((Delta | Movement) < 0)
        return;
    Move(Delta);
    if (Hit.Time == 1 || !CanContinue())
        return;
    RaiseHit();
    if (!CanContinue())
        return;
    AActor::TwoWallAdjust(Movement.SafeNormal(), Delta, Hit.Normal, OldNormal, Hit.Time);
    Move(Delta);
}

// Takes the next time step off the time that is left in this frame, and returns its duration. Steps are at most MaxTime
// long. The last two are equally long, so that none is very short.
inline FLOAT TakeTimeStep(FLOAT& RemainingTime, FLOAT MaxTime)
{
    const FLOAT Time = RemainingTime > MaxTime ? Min(RemainingTime * 0.5f, MaxTime) : RemainingTime;
    RemainingTime -= Time;
    return Time;
}

inline UBOOL IsMover(const AActor* Actor)
{
    return Actor && Actor->IsA(AMover::StaticClass());
}

inline UBOOL IsTooSteep(const FCheckResult& Hit)
{
    return Hit.Time < 1 && Hit.Normal.Z >= MIN_SLOPE_Z && Hit.Normal.Z < MIN_FLOOR_Z;
}

inline FLOAT HorizontalDistance(const FVector& A, const FVector& B)
{
    return (A - B).Size2D();
}

// Returns how much of a time step is left after an actor has moved only a part of the way Delta, because the
// ground ended there. TimeTick is the duration of the whole step.
inline FLOAT GetUnusedTime(const FVector& Delta, const FVector& Start, const FVector& End, FLOAT TimeTick)
{
    const FLOAT Length = Delta.Size();
    return Length > 0 ? (1.f - Min(HorizontalDistance(Start, End) / Length, 1.f)) * TimeTick : 0.f;
}

// Returns whether the actor is outside of the world. If so, logs this and raises an event: don't move the actor any further.
UBOOL FallsOutOfWorld(AActor* Actor);

// Returns how far gravity moves an actor down a slippery slope in the time DeltaTime. On almost level ground,
// rounding errors could make this tiny movement point upwards. The result is zero then.
FVector GetSlipMovement(const AActor* Actor, const FVector& Normal, FLOAT DeltaTime);

// Returns the velocity with which wind or water carries a pawn that doesn't fall. Weak currents carry only players, and not on
// walls. Walking and swimming pawns are moved by this velocity, multiplied by CURRENT_RATE and the duration of the frame.
FVector GetCurrent(const APawn* Pawn);
constexpr FLOAT CURRENT_RATE = 25;

// Simulates a fall or a jump. Hit receives the landing point.
void PredictLanding(FCheckResult& Hit, APawn* Pawn, FVector Start, FVector Velocity, const FVector& Extent,
                    FLOAT MaxTime);

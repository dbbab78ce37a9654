#pragma once
// Actors that mark a location, and the points of interpolation paths.

#include "Actor/KvInfo.h"

// The base of actors that mark a location.
class ENGINE_API KV_RECORD AKeypoint : public AActor
{
    KV_OBJECT_CLASS(AKeypoint, AActor, 0)
};
static_assert(sizeof(AKeypoint) == 684);

// Marks a boundary that stops actors.
class ENGINE_API KV_RECORD AClipMarker : public AKeypoint
{
    KV_OBJECT_CLASS(AClipMarker, AKeypoint, 0)
};
static_assert(sizeof(AClipMarker) == 684);

// Gives the surrounding area a name.
class ENGINE_API KV_RECORD ALocationID : public AKeypoint
{
    KV_OBJECT_CLASS(ALocationID, AKeypoint, 0)
public:
#define KV_MEMBERS "Members/KvLocationIDMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ALocationID) == 704);

// A point of a path that the camera or an actor follows.
class ENGINE_API KV_RECORD AInterpolationPoint : public AKeypoint
{
    KV_OBJECT_CLASS(AInterpolationPoint, AKeypoint, 0)
public:
#define KV_MEMBERS "Members/KvInterpolationPointMembers.h"
#include "Members/KvMembers.h"

    // Returns the position and rotation on the curve that leads from the previous interpolation point to this
    // one. Alpha is 0 at the previous point and 1 at this one. On the way, a camera already turns towards the
    // actor at which it looks when it stops at this point. Position is the number of that stop.
    FCoords GetInterpolatedPosition(FCoords Prev, FVector PrevOutTangent, FLOAT Alpha, INT Position);

    // Returns the rotation of a camera at Location during one of its stops. A camera can stop several times
    // at this point of its path, and looks at another actor each time. Position is the number of such a stop,
    // starting at 0. Offset selects this stop (0), a later one (1 is the next stop), or an earlier one (-1 is
    // the previous stop). The stops at the neighbouring points of the path count, too.
    FRotator GetDesiredRotationAtPosition(INT Offset, INT Position, FVector Location);
    FRotator GetDesiredRotationAtPause(INT Position, FVector Location);
    AActor* FindLookActor(INT Position);
};
static_assert(sizeof(AInterpolationPoint) == 1368);

// Moves its owner along a path of interpolation points.
class ENGINE_API KV_RECORD AInterpolationManager : public AInfo
{
    KV_OBJECT_CLASS(AInterpolationManager, AInfo, 0)
public:
#define KV_MEMBERS "Members/KvInterpolationManagerMembers.h"
#include "Members/KvMembers.h"

    void performPhysics(FLOAT DeltaSeconds) override;

private:
    UBOOL IsInterpolating(const AActor* MovedActor) const;
    FLOAT GetDesiredSpeed(FLOAT OldSpeed) const;
    FLOAT GetRateFactor(FLOAT Speed) const;
    FCoords GetTargetFrame(struct FPathStep& Step);
    FCoords GetPauseFrame() const;
    void SmoothRotation(FCoords& Frame, FLOAT Seconds);
    UBOOL MoveAlongSegment(FPathStep& Step);
    void LimitSpeed(AActor* MovedActor, FLOAT Speed, const FVector& StepStart, const FVector& OldVelocity,
                    FLOAT DeltaSeconds);
};
static_assert(sizeof(AInterpolationManager) == 796);

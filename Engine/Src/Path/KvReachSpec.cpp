// The edges of the path network.

#include "Path/KvReachSpec.h"

#include "Actor/KvActor.h"

void FReachSpec::Init()
{
    *this = {};
}

UBOOL FReachSpec::supports(INT Radius, INT Height, INT MoveFlags) const
{
    return CollisionRadius >= Radius && CollisionHeight >= Height && (ReachFlags & MoveFlags) == ReachFlags;
}

UBOOL FReachSpec::MonsterPath() const
{
    return CollisionRadius >= 18 && CollisionHeight >= 39 && !(ReachFlags & REACH_Fly);
}

UBOOL FReachSpec::BotOnlyPath() const
{
    return CollisionRadius < 18;
}

FReachSpec FReachSpec::operator+(const FReachSpec& Other) const
{
    return {.Distance = Distance + Other.Distance,
            .Start = nullptr,
            .End = nullptr,
            .CollisionRadius = Min(CollisionRadius, Other.CollisionRadius),
            .CollisionHeight = Min(CollisionHeight, Other.CollisionHeight),
            .ReachFlags = ReachFlags | Other.ReachFlags,
            .bPruned = 0};
}

UBOOL FReachSpec::operator<=(const FReachSpec& Other) const
{
    return CollisionRadius >= Other.CollisionRadius && CollisionHeight >= Other.CollisionHeight &&
           (ReachFlags | Other.ReachFlags) == Other.ReachFlags;
}

UBOOL FReachSpec::operator==(const FReachSpec& Other) const
{
    return Distance == Other.Distance && CollisionRadius == Other.CollisionRadius &&
           CollisionHeight == Other.CollisionHeight && ReachFlags == Other.ReachFlags;
}

FArchive& operator<<(FArchive& Ar, FReachSpec& Spec)
{
    guardtext("FReachSpec<<");
    return Ar << Spec.Distance << Spec.Start << Spec.End << Spec.CollisionRadius << Spec.CollisionHeight
              << Spec.ReachFlags << Spec.bPruned;
    unguard;
}

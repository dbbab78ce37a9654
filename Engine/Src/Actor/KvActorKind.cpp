// Basic queries of actors: whether an actor is a brush or a player, whether it blocks another one, and its
// coordinate system.

#include "Actor/KvBrush.h"
#include "Actor/KvDecoration.h"
#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Path/KvReachSpec.h"

UBOOL AActor::IsBrush() const
{
    return Brush && IsA(ABrush::StaticClass());
}

UBOOL AActor::IsPlayer() const
{
    return IsA(APawn::StaticClass()) && static_cast<const APawn*>(this)->bIsPlayer;
}

APlayerPawn* AActor::GetPlayerPawn()
{
    APlayerPawn* Pawn = Cast<APlayerPawn>(this);
    return Pawn && Pawn->Player ? Pawn : nullptr;
}

FRotator AActor::GetViewRotation() const
{
    return IsA(APawn::StaticClass()) ? static_cast<const APawn*>(this)->ViewRotation : Rotation;
}

// Returns whether the actor is in the zone. Where the map has no zone info, the actor's zone is the level
// info, and the actor counts as being in every zone.
UBOOL AActor::IsInZone(const AZoneInfo* Zone) const
{
    return Region.Zone == Level || Region.Zone == Zone;
}

UBOOL AActor::NeedsBase() const
{
    return bCollideWorld && (Physics == PHYS_None || Physics == PHYS_Rotating) &&
           (IsA(ADecoration::StaticClass()) || IsA(AInventory::StaticClass()) || IsA(APawn::StaticClass()));
}

FLOAT AActor::LifeFraction() const
{
    const FLOAT Fraction = 1 - TimeToLive / GetClass()->GetDefaultActor()->TimeToLive;
    return Fraction >= 1 ? 1 : Fraction >= 0 ? Fraction : 0;
}

// ---- Blocking and movement ---------------------------------------------------------------------------------

// Returns whether Other blocks this actor. A brush blocks actors that collide with the world, if the brush's
// blocking flags say so. Two actors that aren't brushes block each other only if the blocking flags of both
// say so.
UBOOL AActor::IsBlockedBy(AActor* Other)
{
    const auto Blocks = [](const AActor* Actor, UBOOL IsForPlayers)
    { return IsForPlayers ? Actor->bBlockPlayers : Actor->bBlockActors; };

    if (Other == Level)
        return bCollideWorld;
    if (Other->IsBrush())
        return bCollideWorld && Blocks(Other, GetPlayerPawn() != nullptr);
    if (IsBrush())
        return Other->bCollideWorld && Blocks(this, Other->GetPlayerPawn() != nullptr);

    const auto IsLikePlayer = [](AActor* Actor)
    { return Actor->IsA(AProjectile::StaticClass()) || Actor->GetPlayerPawn(); };
    return Blocks(Other, IsLikePlayer(this)) && Blocks(this, IsLikePlayer(Other));
}

// Called when an actor that slides along a wall hits a second wall. Changes the movement Delta, so that the
// actor slides along the second wall, or along the crease between both walls.
void AActor::TwoWallAdjust(const FVector& DesiredDir, FVector& Delta, const FVector& HitNormal,
                           const FVector& OldHitNormal, FLOAT HitTime)
{
    if ((OldHitNormal | HitNormal) > 0)
    {
        Delta = (Delta - HitNormal * (Delta | HitNormal)) * (1 - HitTime);
        if ((DesiredDir | Delta) <= 0)
            Delta = FVector(0, 0, 0);
    }
    else
    {
        const FVector Crease = (HitNormal ^ OldHitNormal).SafeNormal();
        Delta = Crease * ((Delta | Crease) * (1 - HitTime));
        if ((DesiredDir | Delta) < 0)
            Delta = -Delta;
    }
}

INT APawn::calcMoveFlags() const
{
    return (bCanWalk ? REACH_Walk : 0) | (bCanFly ? REACH_Fly : 0) | (bCanSwim ? REACH_Swim : 0) |
           (bCanJump ? REACH_Jump : 0) | (bCanOpenDoors ? REACH_Door : 0) |
           (bCanDoSpecial ? REACH_Special : 0) | (bIsPlayer ? REACH_PlayerOnly : 0);
}

// ---- Coordinate systems ------------------------------------------------------------------------------------

FCoords AActor::ToWorld() const
{
    return FCoords(-Location) * Rotation;
}

FCoords AActor::ToLocal() const
{
    FCoords Result = GMath.UnitCoords / Rotation;
    Result.Origin += Location;
    return Result;
}

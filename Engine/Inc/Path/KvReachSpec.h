#pragma once
// The edges of the path network.

#include "KvEngineTypes.h"

// What a way asks of a pawn, and what a pawn can do
enum EReachFlags : INT
{
    REACH_Walk = 1,
    REACH_Fly = 2,
    REACH_Swim = 4,
    REACH_Jump = 8,
    REACH_Door = 16,
    REACH_Special = 32,
    REACH_PlayerOnly = 64,
};

// Who can get from one navigation point to another, and how far it is. Levels store them, and navigation points name
// them by number.
struct ENGINE_API FReachSpec
{
    INT Distance;
    AActor* Start;
    AActor* End;
    INT CollisionRadius; // of the largest pawn that fits
    INT CollisionHeight;
    INT ReachFlags; // what it takes
    BYTE bPruned;   // other edges lead there as well

    void Init();

    // Who can use it?
    UBOOL supports(INT Radius, INT Height, INT MoveFlags) const;
    UBOOL MonsterPath() const;
    UBOOL BotOnlyPath() const;

    // Edges compared and joined
    FReachSpec operator+(const FReachSpec& Other) const;
    UBOOL operator<=(const FReachSpec& Other) const; // asks no more of a pawn
    UBOOL operator==(const FReachSpec& Other) const;

    // Measuring, with the scout
    UBOOL defineFor(AActor* Begin, AActor* Dest, APawn* Scout);
    UBOOL findBestReachable(FVector& Start, FVector& Destination, APawn* Scout);

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FReachSpec& Spec);
};

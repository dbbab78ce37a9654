#pragma once
// The edges of the path network.

#include "KvEngineTypes.h"

// Abilities that an edge requires of a pawn, or that a pawn has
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

// An edge of the path network: its length, and which pawns can use it. Levels store the edges, and navigation
// points refer to them by index.
struct ENGINE_API FReachSpec
{
    INT Distance;
    AActor* Start;
    AActor* End;
    INT CollisionRadius; // size of the largest pawn that fits
    INT CollisionHeight;
    INT ReachFlags; // required abilities
    BYTE bPruned;   // redundant: a route over other edges is about as short

    void Init();

    // Returns whether a pawn with this size and these abilities can use the edge.
    UBOOL supports(INT Radius, INT Height, INT MoveFlags) const;
    UBOOL MonsterPath() const;
    UBOOL BotOnlyPath() const;

    // Comparing and concatenating edges
    FReachSpec operator+(const FReachSpec& Other) const;
    // whether every pawn that can use Other can use this edge, too
    UBOOL operator<=(const FReachSpec& Other) const;
    UBOOL operator==(const FReachSpec& Other) const;

    // Measuring, with the scout
    UBOOL defineFor(AActor* Begin, AActor* Dest, APawn* Scout);
    UBOOL findBestReachable(FVector& Start, FVector& Destination, APawn* Scout);

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FReachSpec& Spec);
};

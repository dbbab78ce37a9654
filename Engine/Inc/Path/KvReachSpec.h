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
    INT CollisionRadius; // radius and height of the largest pawn that can use the edge
    INT CollisionHeight;
    INT ReachFlags; // EReachFlags that a pawn needs to use the edge
    BYTE bPruned;   // the edge is redundant, because a route over other edges is hardly longer

    void Init();

    // Returns whether a pawn with this size and these abilities can use the edge.
    UBOOL supports(INT Radius, INT Height, INT MoveFlags) const;
    UBOOL MonsterPath() const;
    UBOOL BotOnlyPath() const;

    // Comparing and concatenating edges
    FReachSpec operator+(const FReachSpec& Other) const;
    // Returns whether every pawn that can use Other can also use this edge.
    UBOOL operator<=(const FReachSpec& Other) const;
    UBOOL operator==(const FReachSpec& Other) const;

    // Measure the edge by moving the scout between its ends.
    UBOOL defineFor(AActor* Begin, AActor* Dest, APawn* Scout);
    UBOOL findBestReachable(FVector& Start, FVector& Destination, APawn* Scout);

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FReachSpec& Spec);
};

#pragma once
// The edges of the path network.

#include "KvEngineTypes.h"

// Abilities that an edge of the path network requires of a pawn, or that a pawn has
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
    INT CollisionRadius; // radius and height of the largest pawn that can use this edge of the path network
    INT CollisionHeight;
    INT ReachFlags; // EReachFlags that a pawn needs to use the edge
    BYTE bPruned;   // this path network edge is redundant, as a route over other edges is hardly longer

    void Init();

    // Returns whether a pawn with this size and these abilities can use this edge of the path network.
    UBOOL supports(INT Radius, INT Height, INT MoveFlags) const;
    UBOOL MonsterPath() const;
    UBOOL BotOnlyPath() const;

    // Functions that compare and concatenate edges of the path network
    FReachSpec operator+(const FReachSpec& Other) const;
    // Returns whether every pawn that can use the edge Other can also use this edge.
    UBOOL operator<=(const FReachSpec& Other) const;
    UBOOL operator==(const FReachSpec& Other) const;

    // Measure this edge of the path network by moving the scout pawn between its ends.
    UBOOL defineFor(AActor* Begin, AActor* Dest, APawn* Scout);
    UBOOL findBestReachable(FVector& Start, FVector& Destination, APawn* Scout);

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FReachSpec& Spec);
};

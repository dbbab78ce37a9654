#pragma once

#include "Actor/KvPawn.h"

// The view of a player, which his pawn's script chooses in PlayerCalcView.
struct FPlayerView
{
    explicit FPlayerView(APlayerPawn* Player);

    AActor* Actor; // the actor from which the player sees: his own pawn, unless script chooses another actor
    FVector Location;
    FRotator Rotation;
};

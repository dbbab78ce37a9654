#pragma once
// The secret by which the statistics of servers know a player: StatsSecret in his settings

#include "Actor/KvPawn.h"

// Gives the secret to the pawns and their classes, or takes it from them while the player is joined to a server: its script
// reads all members and default values. A local game hides it, too, as long as a server's class is still loaded.
void ShowStatsSecret(UBOOL IsGuest);

// What a server with statistics gets at the login: a checksum of the player's name and his secret
FString GetLoginChecksum(const APlayerPawn* Player);

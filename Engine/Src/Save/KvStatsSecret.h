#pragma once
// The secret that identifies a player in the statistics of servers: StatsSecret in his settings

#include "Actor/KvPawn.h"

// Gives the secret to the pawns and their classes, or takes it from them while the player is joined to a
// server: its script reads all members and default values. A local game hides it, too, as long as a server's
// class is still loaded.
void ShowStatsSecret(UBOOL IsGuest);

// Returns a checksum of the player's name and secret, which a server with statistics receives at the login
FString GetLoginChecksum(const APlayerPawn* Player);

#pragma once
// The secret that identifies a player in the statistics of servers: StatsSecret in his settings

#include "Actor/KvPawn.h"

// Copies the player's StatsSecret from the settings to all player pawns and their classes. Clears these
// copies while the player is a guest on a server, because the server's script can read all members and
// default values. A local game clears them, too, as long as a class from a server is still loaded.
void UpdateStatsSecret(UBOOL IsGuest);

// Returns a checksum of the player's name and secret. If a server keeps statistics, the client sends it this
// checksum at the login. The server can then recognise the player without knowing the secret.
FString GetLoginChecksum(const APlayerPawn* Player);

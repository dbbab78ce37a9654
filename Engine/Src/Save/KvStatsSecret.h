#pragma once
// The player's secrets in his settings: StatsSecret, which identifies him in the statistics of servers, and the
// GamePassword of the games that he hosts

#include "Actor/KvPawn.h"

// Copies the player's StatsSecret from the settings to all player pawns and their classes. Clears these
// copies while the player is a guest on a server, because the server's script can read all members and
// default values. A local game clears them, too, as long as a class from a server is still loaded. Also clears
// GamePassword while the player is a guest, but never in a local game, which could otherwise be joined by anyone. The
// passwords in commands that he has typed are hidden at the same time.
void UpdateSecrets(UBOOL IsGuest);

// Returns a checksum of the player's name and secret. If a server keeps statistics, the client sends it this
// checksum at the login. The server can then recognise the player without knowing the secret.
FString GetLoginChecksum(const APlayerPawn* Player);

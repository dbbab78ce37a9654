#pragma once
// The secret by which the statistics of servers know a player: StatsSecret in his settings

#include "Actor/KvPawn.h"

// Script of a server reads all members and default values. So pawns and their classes have the secret only while the player
// is no guest.
void ShowStatsSecret(UBOOL IsGuest);

// What a server with statistics gets at the login: a checksum of the player's name and his secret
FString GetLoginChecksum(const APlayerPawn* Player);

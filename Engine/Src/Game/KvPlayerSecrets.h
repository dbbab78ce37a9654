#pragma once
// The player's secrets, which servers must not learn. Script from a server can read all members of objects and all
// default values of classes. So in a level that isn't the player's own, these members are empty:
// - StatsSecret, which identifies him in the statistics of servers. He sends them only a checksum of it.
// - GamePassword, the password of the games that he hosts himself
// - the passwords in commands that he has typed at the console, such as "open ADDRESS?Password=TEXT"
// They return with the player's next own level. The settings file keeps the first two all the time.

#include "Level/KvLevel.h"

// Hides or restores the secrets for a level. Call after the last level's classes are freed, and before script of
// this level runs. Call again when the player leaves a server for another one: the old level runs on meanwhile, and
// its script could read the command that he has just typed.
void UpdateSecrets(const ULevel* Level);

FString GetStatsSecret(); // from the settings, so never hidden

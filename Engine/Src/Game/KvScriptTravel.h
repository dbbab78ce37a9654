#pragma once
// Limits of travel that script requests.

#include "Level/KvLevel.h"

// Returns whether script may send the level's player to an address. Script from a server may not open local
// files and web pages, change the player's options, or start a server on this machine.
UBOOL MayScriptOpen(ULevel* Level, const TCHAR* Address, ETravelType Type);

#pragma once
// Functions for loading saved levels.

#include "Net/KvURL.h"

// Returns whether the URL names the file of a saved game, or of a level on the level stack.
UBOOL IsSavedLevel(const FURL& URL);
void CheckSavedLevel(const TCHAR* Filename); // throws an error message if the saved level's file is damaged
void ResetLoadedLevel(ULevel* Level);
void DeletePersistentActors(); // forgets the actors' states in all maps of the current game, but not in saved games

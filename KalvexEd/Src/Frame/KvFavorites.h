#pragma once
// A list of the actor classes that the user adds most often. It has FavoriteCount slots, each for one class.
// The list isn't saved.

#include "Engine.h"

constexpr INT FavoriteCount = 5;

void CountFavoriteUse(const UClass* Class);
FString GetFavoriteName(INT Slot); // the favourite class's name; empty if the slot is free
// Returns the actor class in a slot of the list, and counts one more use of it. Returns null if the slot is
// free. Throws a message if the class can't be loaded.
UClass* UseFavorite(INT Slot);

#pragma once
// The actor classes that the user adds most often. The list isn't saved.

#include "Engine.h"

constexpr INT FavoriteCount = 5;

void CountFavoriteUse(const UClass* Class);
FString GetFavoriteName(INT Slot); // the favourite class's name; empty if the slot is free
UClass* UseFavorite(INT Slot);     // null if the slot is free; throws a message if loading the class fails

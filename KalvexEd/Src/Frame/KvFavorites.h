#pragma once
// Classes of actors that were added often, for as long as the program runs.

#include "Engine.h"

constexpr INT FavoriteCount = 5;

void NoteFavorite(const UClass* Class);
FString GetFavoriteName(INT Slot); // empty: there is none
UClass* UseFavorite(INT Slot);     // loads it again if it has gone meanwhile; null: it can't be found

#pragma once
// The actor classes that the user adds most often. The list isn't saved.

#include "Engine.h"

constexpr INT FavoriteCount = 5;

void NoteFavorite(const UClass* Class);
FString GetFavoriteName(INT Slot); // empty if the slot is free
UClass* UseFavorite(INT Slot); // counts the use; loads the class if it was freed; null if it can't be found

/*
 * Keeps a path and a use count for each slot, at the same index of two arrays. CountFavoriteUse
 * fills the slots, and UseFavorite turns a stored path back into a class. A slot number must be
 * from 0 to FavoriteCount - 1.
 */
#include "KvFavorites.h"
#include <algorithm>

// The paths of the user's favourite actor classes. Pointers could become invalid, because the garbage
// collector may free these classes.
static FString GFavoriteClasses[FavoriteCount];
static INT GFavoriteUses[FavoriteCount];

void CountFavoriteUse(const UClass* Class)
{
    const FString Path = Class->GetPathName();
    for (INT i = 0; i < FavoriteCount; i++)
        if (GFavoriteClasses[i] == Path)
        {
            GFavoriteUses[i]++;
            return;
        }
    for (FString& Favorite : GFavoriteClasses)
        if (!Favorite)
        {
            Favorite = Path;
            return;
        }
    // Of equal counts, the first slot gives way: with 3, 0, 2, 0, 1 the new class takes slot 1 and
    // starts at 0.
    const auto Least = std::ranges::min_element(GFavoriteUses) - GFavoriteUses;
    GFavoriteClasses[Least] = Path;
    GFavoriteUses[Least] = 0;
}

FString GetFavoriteName(INT Slot)
{
    const FString& Path = GFavoriteClasses[Slot];
    // In "Engine.Light", the last dot is at 6, so Mid(7) gives "Light".
    return Path.Mid(Path.InStr(TEXT("."), 1) + 1);
}

UClass* UseFavorite(INT Slot)
{
    if (!GFavoriteClasses[Slot])
        return nullptr;
    GFavoriteUses[Slot]++;
    return UObject::StaticLoadClass(AActor::StaticClass(), nullptr, *GFavoriteClasses[Slot], nullptr,
                                    LOAD_ThrowText);
}

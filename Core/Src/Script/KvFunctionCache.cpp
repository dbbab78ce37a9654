/*
 * Stores the look-up table and empties it.
 */
#include "KvFunctionCache.h"

FFunctionCache::FEntry FFunctionCache::Entries[Size];
UBOOL FFunctionCache::IsUsed = 0;

void FFunctionCache::Clear()
{
    if (!IsUsed)
        return;
    IsUsed = 0;
    // Stale keys may still match, but Find then returns null.
    for (FEntry& Entry : Entries)
        Entry.Function = nullptr;
}

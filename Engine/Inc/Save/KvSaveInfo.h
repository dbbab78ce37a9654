#pragma once
// What saved games and maps tell of themselves.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// What a save slot shows of its game.
class ENGINE_API KV_RECORD UGameSaveInfo : public UObject
{
    KV_OBJECT_CLASS(UGameSaveInfo, UObject, 0)
public:
#define KV_MEMBERS "Members/KvGameSaveInfoMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(UGameSaveInfo) == 68);

// What a map tells of itself before it is loaded.
class ENGINE_API KV_RECORD ULevelSummary : public UObject
{
    KV_OBJECT_CLASS(ULevelSummary, UObject, 0)
public:
#define KV_MEMBERS "Members/KvLevelSummaryMembers.h"
#include "KvMembers.h"

    void PostLoad() override; // takes the texts in the user's language
};
static_assert(sizeof(ULevelSummary) == 96);

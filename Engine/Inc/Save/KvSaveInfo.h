#pragma once
// Descriptions of saved games and maps.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

// Four numbers and a text that script can store in a file of the save slot, by SaveGameSaveInfo. The engine
// itself doesn't use them.
class ENGINE_API KV_RECORD UGameSaveInfo : public UObject
{
    KV_OBJECT_CLASS(UGameSaveInfo, UObject, 0)
public:
#define KV_MEMBERS "Members/KvGameSaveInfoMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(UGameSaveInfo) == 68);

// The description of a map, which can be read without loading the map.
class ENGINE_API KV_RECORD ULevelSummary : public UObject
{
    KV_OBJECT_CLASS(ULevelSummary, UObject, 0)
public:
#define KV_MEMBERS "Members/KvLevelSummaryMembers.h"
#include "Members/KvMembers.h"

    void PostLoad() override; // loads the map's title and other texts in the user's language
};
static_assert(sizeof(ULevelSummary) == 96);

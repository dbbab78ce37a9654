#pragma once
// The audio device, echo and sound collections.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// The echo of a zone.
class ENGINE_API KV_RECORD UI3DL2Listener : public UObject
{
    KV_OBJECT_CLASS(UI3DL2Listener, UObject, 0)
public:
#define KV_MEMBERS "Members/KvI3DL2ListenerMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(UI3DL2Listener) == 100);

// The base of sound collections.
class ENGINE_API KV_RECORD USoundContainer : public UObject
{
    KV_OBJECT_CLASS(USoundContainer, UObject, 0)
};
static_assert(sizeof(USoundContainer) == 40);

// The sounds of one thing striking another.
class ENGINE_API KV_RECORD UImpactSoundSet : public USoundContainer
{
    KV_OBJECT_CLASS(UImpactSoundSet, USoundContainer, 0)
public:
#define KV_MEMBERS "Members/KvImpactSoundSetMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(UImpactSoundSet) == 1320);

#pragma once
// Players and viewports.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Somebody who plays: at a viewport of this machine, or at the other end of a connection.
class ENGINE_API KV_RECORD UPlayer : public UObject, public FOutputDevice, public FExec
{
    KV_ABSTRACT_CLASS(UPlayer, UObject, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(UPlayer) == 84);

// A player's view on this machine.
class ENGINE_API KV_RECORD UViewport : public UPlayer
{
    KV_ABSTRACT_CLASS(UViewport, UPlayer, CLASS_Abstract | CLASS_Transient)
};

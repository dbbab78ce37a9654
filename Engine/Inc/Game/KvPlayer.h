#pragma once
// Players.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Somebody who plays: at a viewport of this machine, or at the other end of a connection.
class ENGINE_API KV_RECORD UPlayer : public UObject, public FOutputDevice, public FExec
{
    KV_ABSTRACT_CLASS(UPlayer, UObject, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(UPlayer) == 84);

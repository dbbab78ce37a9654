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

    // What every object and command executor does. Text that is written to a player goes where he reads it.
    void Destroy() override;
    using FOutputDevice::Serialize;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    virtual void ReadInput(FLOAT DeltaSeconds) = 0; // once a tick of the level

    // Somebody wants to destroy the pawn. A viewport keeps it; a connection closes instead, and destroys it then.
    virtual UBOOL LetsPawnGo()
    {
        return 0;
    }
};
static_assert(sizeof(UPlayer) == 84);

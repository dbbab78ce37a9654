#pragma once
// Players.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// A player: either at a viewport of this machine, or at the other end of a network connection.
class ENGINE_API KV_RECORD UPlayer : public UObject, public FOutputDevice, public FExec
{
    KV_ABSTRACT_CLASS(UPlayer, UObject, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "KvMembers.h"

    // Overrides of UObject, FOutputDevice and FExec. Text written to a player is shown to him.
    void Destroy() override;
    using FOutputDevice::Serialize;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    virtual void ReadInput(FLOAT DeltaSeconds) = 0; // called once in each tick of the level

    // Returns whether the player's pawn may be destroyed. A viewport never allows it. A connection starts to
    // close instead, and destroys the pawn at its end.
    virtual UBOOL LetsPawnGo()
    {
        return 0;
    }
};
static_assert(sizeof(UPlayer) == 84);

#pragma once
// The base class of players, who are users on this machine or on another one.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

// A player: either at a viewport of this machine, or at the other end of a network connection.
class ENGINE_API KV_RECORD UPlayer : public UObject, public FOutputDevice, public FExec
{
    KV_ABSTRACT_CLASS(UPlayer, UObject, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "Members/KvMembers.h"

    // Overrides of UObject, FOutputDevice and FExec. Text written to a player is shown to him.
    void Destroy() override;
    using FOutputDevice::Serialize;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    // reads the player's input; called once in each tick of the level
    virtual void ReadInput(FLOAT DeltaSeconds) = 0;

    // Called when the player's pawn is to be destroyed. The result 0 refuses that, because the player still
    // uses the pawn. A network connection refuses it, too, but starts to close. When it has closed, it
    // destroys the pawn itself.
    virtual UBOOL RequestPawnRelease()
    {
        return 0;
    }
};
static_assert(sizeof(UPlayer) == 84);

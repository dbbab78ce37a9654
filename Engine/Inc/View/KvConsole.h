#pragma once
// The player's console.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

// The player's console: shows messages, and handles typed commands and key events. Script draws it. Text
// written to this output device appears as a message.
class ENGINE_API KV_RECORD UConsole : public UObject, public FOutputDevice
{
    KV_OBJECT_CLASS(UConsole, UObject, 0)
public:
#define KV_MEMBERS "Members/KvConsoleMembers.h"
#include "Members/KvMembers.h"

    virtual void _Init(UViewport* InViewport);

    // Called before and after the world is drawn. PreRender shrinks the view by the console's border, and
    // PostRender restores the full size.
    virtual void PreRender(FSceneNode* Frame);
    virtual void PostRender(FSceneNode* Frame);
    virtual INT GetDrawWorld()
    {
        return !bHideWorld;
    }

    INT IsTimeDemo() const
    {
        return bTimeDemoRunning;
    }
    INT DrewWorld() const
    {
        return bWorldDrawn;
    }

    using UObject::Serialize;
    void Serialize(const TCHAR* Data, EName Event) override;
};
static_assert(sizeof(UConsole) == 2072);

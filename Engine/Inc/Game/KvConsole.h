#pragma once
// The console.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// The player's console: messages, typed commands, key events.
class ENGINE_API KV_RECORD UConsole : public UObject, public FOutputDevice
{
    KV_OBJECT_CLASS(UConsole, UObject, 0)
public:
#define KV_MEMBERS "Members/KvConsoleMembers.h"
#include "KvMembers.h"

    using UObject::Serialize;
    void Serialize(const TCHAR* Data, EName Event) override;
};
static_assert(sizeof(UConsole) == 2072);

#pragma once

#include "Object/KvClass.h"

// A part of the engine that is ticked every frame and handles console commands.
class CORE_API KV_RECORD USubsystem : public UObject, public FExec
{
    KV_ABSTRACT_CLASS(USubsystem, UObject, CLASS_Transient | CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvSubsystemMembers.h"
#include "Members/KvMembers.h"

    virtual void Tick(FLOAT DeltaTime) {}

protected:
    USubsystem() {}
};
static_assert(sizeof(USubsystem) == 44);

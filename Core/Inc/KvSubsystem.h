#pragma once

#include "KvClass.h"

// Part of the running program: gets time every frame and takes console commands.
class CORE_API KV_RECORD USubsystem : public UObject, public FExec
{
    KV_ABSTRACT_CLASS(USubsystem, UObject, CLASS_Transient | CLASS_Abstract)
public:
    virtual void Tick(FLOAT DeltaTime) {}

protected:
    USubsystem() {}
};
static_assert(sizeof(USubsystem) == 44); // the second base takes 4 bytes at its place

#pragma once

#include "Object/KvSubsystem.h"

// The system settings: GSys is the one object of this class.
class CORE_API KV_RECORD USystem : public USubsystem
{
    KV_OBJECT_CLASS(USystem, USubsystem, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvSystemMembers.h"
#include "Members/KvMembers.h"

    void StaticConstructor();
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

protected:
    USystem() {}
};

#pragma once

#include "KvSubsystem.h"

// The system settings: GSys is the one object of this class.
class CORE_API KV_RECORD USystem : public USubsystem
{
    KV_OBJECT_CLASS(USystem, USubsystem, CLASS_Config)
public:
    INT PurgeCacheDays; // age at which files leave the download cache; 0: never
    FStringNoInit SavePath;
    FString SaveSlotPath;
    FString MapPath;
    FStringNoInit CachePath;
    FStringNoInit CacheExt;
    TArrayNoInit<FString> Paths;  // search patterns of package files
    TArrayNoInit<FName> Suppress; // log events that are not written

    void StaticConstructor();
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

protected:
    USystem() {}
};

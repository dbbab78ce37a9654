#pragma once

#include "KvEngineTypes.h"
#include "Object/KvCommandlet.h"

// Prints the checksum by which statistics logs identify a package.
class ENGINE_API KV_RECORD UCheckSumCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UCheckSumCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor()
    {
        HelpSummary = TEXT("Prints the checksum by which statistics identify a package");
        HelpUsage = TEXT("checksum FILE");
    }
    INT Main(const TCHAR* Parms) override;
};
static_assert(sizeof(UCheckSumCommandlet) == 476);

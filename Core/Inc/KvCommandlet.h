#pragma once

#include "KvClass.h"

// A tool that runs from the command line.
class CORE_API KV_RECORD UCommandlet : public UObject
{
    KV_OBJECT_CLASS(UCommandlet, UObject, CLASS_Transient | CLASS_Abstract | CLASS_Localized)
public:
#include "KvCommandletMembers.h"

    void StaticConstructor();
    virtual INT Main(const TCHAR* Parms);
    INT eventMain(const FString& Parms);
    void execMain(FFrame& Stack, void* Result);

protected:
    UCommandlet() {}
};
static_assert(sizeof(UCommandlet) == 476);

/*
 * Gives tools an abstract base: the member table supplies its fields, subclasses override Main.
 */
#pragma once

#include "KvEvent.h"

// A tool that runs from the command line.
class CORE_API KV_RECORD UCommandlet : public UObject
{
    KV_OBJECT_CLASS(UCommandlet, UObject, CLASS_Transient | CLASS_Abstract | CLASS_Localized)
public:
#define KV_MEMBERS "Members/KvCommandletMembers.h"
#include "KvMembers.h"

    void StaticConstructor();
    virtual INT Main(const TCHAR* Parms);

protected:
    UCommandlet() {}
};
// Another string row in the member table changes this size and stops the build.
static_assert(sizeof(UCommandlet) == 476);

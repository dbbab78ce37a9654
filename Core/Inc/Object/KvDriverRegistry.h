#pragma once
// Registration of installable modules, for UObject::GetRegistryObjects and GetPreferences.

#include "Object/KvClass.h"

// An entry of the driver registry: a class or object that an installed module offers.
struct FRegistryObjectInfo
{
    FString Name;
    FString Class;
    FString MetaClass;
    FString Description;
    FString Autodetect;
};

// An entry of the preferences tree.
struct FPreferencesInfo
{
    FString Caption;
    FString Parent; // caption of the entry that contains this one in the preferences tree
    FString Class;
    FName Category = NAME_None;
    UBOOL Immediate = 0;
};

// Represents the installed languages in the driver registry. The registry lists what is installed, such as
// render devices and languages, and each entry names a class that tells its kind. ULanguage exists only for
// this purpose, so no objects of it are created. To get the installed languages, call GetRegistryObjects with
// this class as MetaClass.
class CORE_API KV_RECORD ULanguage : public UObject
{
    KV_ABSTRACT_CLASS(ULanguage, UObject, CLASS_Transient | CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvLanguageMembers.h"
#include "Members/KvMembers.h"

protected:
    ULanguage() {}
};

#pragma once
// Registration of installable modules, for UObject::GetRegistryObjects and GetPreferences.

#include "KvClass.h"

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

// Marks the languages in the driver registry, which lists what is installed. To get the installed languages,
// call GetRegistryObjects with this class as MetaClass. No objects of the class are created.
class CORE_API KV_RECORD ULanguage : public UObject
{
    KV_ABSTRACT_CLASS(ULanguage, UObject, CLASS_Transient | CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvLanguageMembers.h"
#include "KvMembers.h"

protected:
    ULanguage() {}
};

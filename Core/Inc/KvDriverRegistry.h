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
    FString Parent; // the parent entry's caption
    FString Class;
    FName Category = NAME_None;
    UBOOL Immediate = 0;
};

// Stands for a language in the driver registry.
class CORE_API KV_RECORD ULanguage : public UObject
{
    KV_ABSTRACT_CLASS(ULanguage, UObject, CLASS_Transient | CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvLanguageMembers.h"
#include "KvMembers.h"

protected:
    ULanguage() {}
};

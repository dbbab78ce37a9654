#pragma once
// Objects that script can't make

#include "KvClass.h"

// A class whose objects need more behind them than their values, such as a level or a viewport. Script's "new" refuses it,
// and all classes built on it. The constructor registers the class; modules have static objects of this.
class CORE_API FNativeMadeClass
{
public:
    FNativeMadeClass(const UClass* InClass) : Class(InClass), Next(Last) { Last = this; }
    FNativeMadeClass(const FNativeMadeClass&) = delete;
    FNativeMadeClass& operator=(const FNativeMadeClass&) = delete;

    static UBOOL Includes(const UClass* Class);

private:
    const UClass* Class;
    const FNativeMadeClass* Next;
    static const FNativeMadeClass* Last;
};

#pragma once
// Objects that script can't make

#include "Object/KvClass.h"

// Registers a class whose objects only native code can make, because they need more than property values,
// such as a level or a viewport. Script's "new" refuses the class and its subclasses. Modules define static
// objects of this type.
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

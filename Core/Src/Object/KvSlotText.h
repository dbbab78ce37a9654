#pragma once
// Access to native objects that aren't registered yet: their name and outer fields hold pointers to texts.

#include <cstring>
#include "Core.h"

template<class T>
void StoreTextPointer(T& Slot, const TCHAR* Text)
{
    static_assert(sizeof(Slot) == sizeof(Text));
    std::memcpy(static_cast<void*>(&Slot), &Text, sizeof(Text));
}

template<class T>
const TCHAR* LoadTextPointer(const T& Slot)
{
    const TCHAR* Text;
    static_assert(sizeof(Slot) == sizeof(Text));
    std::memcpy(&Text, &Slot, sizeof(Text));
    return Text;
}

// Returns the name of a class, even if the class isn't registered yet. Until then, its name field contains a
// pointer to the text instead of an FName.
inline const TCHAR* ClassNameText(const UClass* Class)
{
    return Class->GetIndex() == INDEX_NONE ? LoadTextPointer(Class->GetFName()) : Class->GetName();
}

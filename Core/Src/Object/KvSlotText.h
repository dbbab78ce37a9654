#pragma once
// A native object that waits for its registration holds texts where others have names and an outer.

#include <cstring>
#include "Core.h"

template<class T>
void PutText(T& Slot, const TCHAR* Text)
{
    static_assert(sizeof(Slot) == sizeof(Text));
    std::memcpy(static_cast<void*>(&Slot), &Text, sizeof(Text));
}

template<class T>
const TCHAR* GetText(const T& Slot)
{
    const TCHAR* Text;
    static_assert(sizeof(Slot) == sizeof(Text));
    std::memcpy(&Text, &Slot, sizeof(Text));
    return Text;
}

// The name of a class, registered or not.
inline const TCHAR* ClassNameText(const UClass* Class)
{
    return Class->GetIndex() == INDEX_NONE ? GetText(Class->GetFName()) : Class->GetName();
}

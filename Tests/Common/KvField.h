#pragma once

#include "Core.h"

// Returns a reference to the value of an object's property.
template<class T>
T& Field(UObject* Object, const TCHAR* Name, INT Index = 0)
{
    const UProperty* Property = FindField(Object->GetClass(), Name);
    return *reinterpret_cast<T*>(reinterpret_cast<BYTE*>(Object) + Property->Offset +
                                 Index * Property->ElementSize);
}

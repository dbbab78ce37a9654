#pragma once

#include "Core.h"

// A reference to a property's value in an object
template<class T>
T& Field(UObject* Object, const TCHAR* Name, INT Index = 0)
{
    const UProperty* Property = FindField(Object->GetClass(), Name);
    return *reinterpret_cast<T*>(reinterpret_cast<BYTE*>(Object) + Property->Offset +
                                 Index * Property->ElementSize);
}

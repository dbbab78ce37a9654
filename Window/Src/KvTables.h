#pragma once
// Searches a module's tables by number.

#include "KvDialog.h"

template<class T>
const T* FindTable(const FWindowTables* Module, std::span<const T> FWindowTables::*Kind, INT Id,
                   INT T::*Number = &T::Id)
{
    for (const FWindowTables* Tables = Module; Tables; Tables = Tables->Next)
        for (const T& Each : Tables->*Kind)
            if (Each.*Number == Id)
                return &Each;
    return nullptr;
}

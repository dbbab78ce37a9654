#pragma once
// Searches a module's tables of dialogs, menus and other window parts by number.

#include "KvDialog.h"

template<class T>
const T* FindTableEntry(const FWindowTables* Module, std::span<const T> FWindowTables::*Kind, INT Id,
                        INT T::*Number = &T::Id)
{
    for (const FWindowTables* Tables = Module; Tables; Tables = Tables->Next)
        for (const T& Each : Tables->*Kind)
            if (Each.*Number == Id)
                return &Each;
    return nullptr;
}

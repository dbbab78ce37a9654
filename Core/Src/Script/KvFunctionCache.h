#pragma once
// Functions that were found by name lately. Which one a name stands for depends on the object's class and state.

#include "Core.h"

class FFunctionCache
{
public:
    // Null if it isn't known
    static UFunction* Find(const UObject* Object, FName Name, UBOOL Global)
    {
        const UState* State = GetState(Object, Global);
        const FEntry& Entry = GetEntry(Object, Name, State);
        const UBOOL IsKnown = Entry.Name == Name && Entry.Class == Object->GetClass() && Entry.State == State;
        return IsKnown ? Entry.Function : nullptr;
    }
    static void Add(const UObject* Object, FName Name, UBOOL Global, UFunction* Function)
    {
        const UState* State = GetState(Object, Global);
        GetEntry(Object, Name, State) = {Name, Object->GetClass(), State, Function};
        IsUsed = 1;
    }

    // Linking a class changes its functions, and destroying one frees them.
    static void Clear();

private:
    struct FEntry
    {
        FName Name;
        const UClass* Class;
        const UState* State; // whose functions come first; null when none's do
        UFunction* Function;
    };
    static const UState* GetState(const UObject* Object, UBOOL Global)
    {
        const FStateFrame* Frame = Global ? nullptr : Object->GetStateFrame();
        return Frame ? Frame->StateNode : nullptr;
    }
    static FEntry& GetEntry(const UObject* Object, FName Name, const UState* State)
    {
        const uintptr_t Class = reinterpret_cast<uintptr_t>(Object->GetClass());
        const uintptr_t Place = reinterpret_cast<uintptr_t>(State);
        return Entries[(std::bit_cast<uintptr_t>(Name) >> 4 ^ Class >> 6 ^ Place >> 5) % Size];
    }

    static constexpr INT Size = 1024;
    static FEntry Entries[Size];
    static UBOOL IsUsed;
};

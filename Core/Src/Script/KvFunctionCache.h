#pragma once
// A cache for functions that were looked up by name. The result depends on the object's class and state.

#include "Core.h"

class FFunctionCache
{
public:
    // Returns a function that was looked up before, or null if the cache doesn't contain it.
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

    // Empties the cache. Call this after linking a class, which changes its functions, and after destroying a
    // function.
    static void Clear();

private:
    struct FEntry
    {
        FName Name;
        const UClass* Class;
        // The script state in which the object was during the look-up, because a state can override
        // functions. Null if the look-up ignored the state.
        const UState* State;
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
        const uintptr_t Bits = reinterpret_cast<uintptr_t>(State);
        return Entries[(std::bit_cast<uintptr_t>(Name) >> 4 ^ Class >> 6 ^ Bits >> 5) % Size];
    }

    static constexpr INT Size = 1024;
    static FEntry Entries[Size];
    static UBOOL IsUsed;
};

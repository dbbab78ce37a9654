#pragma once
// Functions that were found by name lately. Which one a name stands for depends on the object's class and state.

#include "Core.h"

class FFunctionCache
{
public:
    // The function's place; what it holds counts if IsKnown says so.
    struct FEntry
    {
        FName Name;
        const UClass* Class;
        const UState* State; // whose functions come first; null when they don't count
        UFunction* Function;

        UBOOL IsKnown(FName InName, const UClass* InClass, const UState* InState) const
        {
            return Name == InName && Class == InClass && State == InState && Function;
        }
    };
    static FEntry& Get(FName Name, const UClass* Class)
    {
        const uintptr_t Key = std::bit_cast<uintptr_t>(Name) >> 4 ^ reinterpret_cast<uintptr_t>(Class) >> 6;
        return Entries[Key % Size];
    }

    static void Set(FEntry& Entry, const FEntry& Found)
    {
        Entry = Found;
        IsUsed = 1;
    }

    // Linking a class changes its functions, and destroying one frees them.
    static void Clear();

private:
    static constexpr INT Size = 1024;
    static FEntry Entries[Size];
    static UBOOL IsUsed;
};

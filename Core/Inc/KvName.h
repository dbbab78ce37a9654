#pragma once
// Names: handles into one global table that ignores letter case.

#include "KvTypes.h"
#include "KvMemory.h"

constexpr INT NAME_SIZE = 128; // characters of a name, terminator included: a package can hold no more

// Numbers of the hardcoded names.
enum EName : INT
{
#define KV_NAME(Number, Text) NAME_##Text = Number,
#include "KvHardcodedNames.h"
#undef KV_NAME
    NAME_HardcodedCount
};

// The result of a look-up by text when the name is missing, or is spelled with other letter case.
enum EFindName
{
    NAMEFIND_Find,      // a missing name gives NAME_None
    NAMEFIND_Add,       // a missing name is added
    NAMEFIND_AddNative, // a missing name is added for good
    NAMEFIND_AddLowest, // as Add; of two spellings the one that sorts first is kept
};

// One name of the table. Entries other than the hardcoded ones are allocated to fit their text.
struct FNameEntry
{
    INT Index;
    DWORD Flags;
    FNameEntry* HashNext;
    TCHAR Name[NAME_SIZE];
};

CORE_API FNameEntry* AllocateNameEntry(const TCHAR* Text, INT Index, DWORD Flags, FNameEntry* HashNext);
CORE_API FArchive& operator<<(FArchive& Ar, FNameEntry& Entry);

class CORE_API FName
{
public:
    FName() = default;
    FName(EName Number) : Entry(Number == NAME_None ? nullptr : GetHardcoded(Number)) {}
    FName(const TCHAR* Text, EFindName FindType = NAMEFIND_Add);

    // The entry; NAME_None's for a null handle
    const TCHAR* operator*() const { return GetEntry()->Name; }
    INT GetIndex() const { return Entry ? Entry->Index : 0; }
    DWORD GetFlags() const { return GetEntry()->Flags; }
    void SetFlags(DWORD Bits) const { GetEntry()->Flags |= Bits; }
    void ClearFlags(DWORD Bits) const { GetEntry()->Flags &= ~Bits; }
    FNameEntry* GetEntry() const { return Entry ? Entry : &HardcodedNames[NAME_None]; }

    bool operator==(const FName& Other) const { return Entry == Other.Entry; }
    bool operator==(EName Number) const { return *this == FName(Number); }
    UBOOL IsValid() const;
    void Respell(const TCHAR* Text) const; // in other letter case; the names of native code keep theirs

    // The table
    static void StaticInit();
    static void StaticExit();
    static void Hardcode(FNameEntry* Entry);
    static void DeleteEntry(INT Index);
    static void DisplayHash(FOutputDevice& Ar);
    static INT GetMaxNames();
    static FNameEntry* GetEntry(INT Index);
    static FName FromEntry(FNameEntry* Entry);
    static UBOOL GetInitialized() { return Initialized; }

    // The flag of events whose lines are not written
    static constexpr DWORD Suppressed = 0x00001000;

    // Of an event, for code that may run before the table exists. Script logs under any name.
    static const TCHAR* SafeString(EName Number)
    {
        return Initialized ? GetEntry(Number)->Name : TEXT("Uninitialized");
    }
    static UBOOL SafeSuppressed(EName Number)
    {
        return Initialized && (GetEntry(Number)->Flags & Suppressed) != 0;
    }

private:
    static FNameEntry* GetHardcoded(EName Number) { return &HardcodedNames[Number]; }

    FNameEntry* Entry;

    static FNameEntry HardcodedNames[NAME_HardcodedCount];
    static UBOOL Initialized;
};
static_assert(sizeof(FName) == 4);

inline DWORD GetTypeHash(const FName& Name)
{
    return Name.GetIndex();
}

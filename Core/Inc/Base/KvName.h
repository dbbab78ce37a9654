#pragma once
// Names: handles into one global table that ignores letter case.

#include "Base/KvTypes.h"
#include "Base/KvMemory.h"

constexpr INT NAME_SIZE = 128; // maximum length of a name and its terminator: package files can't store more

// Numbers of the hardcoded names.
enum EName : INT
{
#define KV_NAME(Number, Text) NAME_##Text = Number,
#include "Base/KvHardcodedNames.h"
#undef KV_NAME
    NAME_HardcodedCount
};

// What a look-up by text does if the name is missing, or is stored with other letter case.
enum EFindName
{
    NAMEFIND_Find,      // a missing name gives NAME_None
    NAMEFIND_Add,       // a missing name is added to the name table
    NAMEFIND_AddNative, // a missing name is added permanently
    // Like NAMEFIND_Add. If the name is already stored in other letter case, keeps the spelling that sorts
    // first, such as "LOW" before "Low". So the result doesn't depend on the order of the look-ups.
    NAMEFIND_AddLowest,
};

// An entry of the name table. Dynamic entries are allocated with just enough room for their text.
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

    // Returns the name's text, which is "None" for NAME_None.
    const TCHAR* operator*() const { return GetEntry()->Name; }
    INT GetIndex() const { return Entry ? Entry->Index : 0; }
    DWORD GetFlags() const { return GetEntry()->Flags; }
    void SetFlags(DWORD Bits) const { GetEntry()->Flags |= Bits; }
    void ClearFlags(DWORD Bits) const { GetEntry()->Flags &= ~Bits; }
    FNameEntry* GetEntry() const { return Entry ? Entry : &HardcodedNames[NAME_None]; }

    bool operator==(const FName& Other) const { return Entry == Other.Entry; }
    bool operator==(EName Number) const { return *this == FName(Number); }
    UBOOL IsValid() const;
    // Stores the name in the letter case of Text, which must be the same name otherwise. Names that are
    // hardcoded or were added with NAMEFIND_AddNative don't change, because C++ code decides how they are
    // written.
    void Respell(const TCHAR* Text) const;

    // Manage the name table, which all names share
    static void StaticInit();
    static void StaticExit();
    static void Hardcode(FNameEntry* Entry);
    static void DeleteEntry(INT Index);
    static void DisplayHash(FOutputDevice& Ar);
    static INT GetMaxNames();
    static FNameEntry* GetEntry(INT Index);
    static FName FromEntry(FNameEntry* Entry);
    static UBOOL GetInitialized() { return Initialized; }

    // Each type of log message has a name, such as "DevNet". While this flag is set for the name, messages of
    // that type aren't written to the log.
    static constexpr DWORD Suppressed = 0x00001000;

    // Returns the text of a hardcoded name, such as the type of a log message. Unlike the operator *, works
    // even before the name table exists, and then returns "Uninitialized".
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

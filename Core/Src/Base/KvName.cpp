// The name table: an array of entries, and a hash to find them by text.

#include <span>
#include "Core.h"

static constexpr DWORD RF_NativeName = 0x04000000;    // flag of a name that must not be deleted
static constexpr DWORD RF_ScriptKeyword = 0x00000400; // flag of a name that is a word of the script language
static constexpr INT MinBucketCount = 4096;

static FNameEntry** NameHash;
static INT BucketCount; // number of hash chains: 4096 at first; grows with the number of names
static TArrayNoInit<FNameEntry*> Names; // all names, indexed by their number; null for deleted names
static TArrayNoInit<INT> Available;     // numbers of deleted names, for reuse

UBOOL FName::Initialized = 0;

static constexpr DWORD HardcodedFlags(INT Number)
{
    const bool Keyword = Number == 0 || (Number >= 21 && Number <= 31) || (Number >= 33 && Number <= 43) ||
                         (Number >= 57 && Number <= 129);
    return RF_NativeName | (Keyword ? RF_ScriptKeyword : 0);
}

FNameEntry FName::HardcodedNames[NAME_HardcodedCount] = {
#define KV_NAME(Number, Text) {Number, HardcodedFlags(Number), nullptr, TEXT_OF(Text)},
#include "Base/KvHardcodedNames.h"
#undef KV_NAME
};

// The hash of a name is a checksum (CRC) of its characters, which are first converted to upper case. A
// character has two bytes. Normally, the table lookup for the second byte must wait for the result of the
// first one.
//
// This table avoids the wait. The CRC of two bytes A, B is the CRC of the bytes A, 0, combined by XOR with
// the CRC of the bytes 0, B. FirstByteTable contains the first of these values for each A, and GCRCTable
// contains the second one for each B. So both can be looked up at the same time.
static DWORD FirstByteTable[256];

static void FillHashTable()
{
    for (INT i = 0; i < 256; i++)
        FirstByteTable[i] = GCRCTable[i] >> 8 ^ GCRCTable[GCRCTable[i] & 255];
}

static FNameEntry*& Bucket(const TCHAR* Text)
{
    DWORD Hash = 0;
    for (; *Text; Text++)
    {
        const DWORD Bytes = Hash ^ appToUpper(*Text);
        Hash = Hash >> 16 ^ FirstByteTable[Bytes & 255] ^ GCRCTable[Bytes >> 8 & 255];
    }
    return NameHash[Hash & (BucketCount - 1)];
}

static void ResizeHash(INT NewCount)
{
    BucketCount = NewCount;
    NameHash =
        static_cast<FNameEntry**>(appRealloc(NameHash, NewCount * sizeof(FNameEntry*), TEXT("NameHash")));
    appMemzero(NameHash, NewCount * sizeof(FNameEntry*));
}

// Enlarges the hash of the name table, so that its chains stay short.
static void GrowHash()
{
    ResizeHash(BucketCount * 4);
    for (FNameEntry* Entry : Names)
    {
        if (!Entry)
            continue;
        FNameEntry*& First = Bucket(Entry->Name);
        Entry->HashNext = First;
        First = Entry;
    }
}

FNameEntry* AllocateNameEntry(const TCHAR* Text, INT Index, DWORD Flags, FNameEntry* HashNext)
{
    const INT Length = Min(appStrlen(Text), NAME_SIZE - 1);
    const size_t Size = offsetof(FNameEntry, Name) + (Length + 1) * sizeof(TCHAR);
    FNameEntry* Entry = static_cast<FNameEntry*>(appMalloc(DWORD(Size), TEXT("NameEntry")));
    Entry->Index = Index;
    Entry->Flags = Flags;
    Entry->HashNext = HashNext;
    std::memcpy(Entry->Name, Text, Length * sizeof(TCHAR));
    Entry->Name[Length] = 0;
    return Entry;
}

static INT NewIndex()
{
    if (Available.Num())
        return Available.Pop();
    return Names.AddItem(nullptr);
}

FName::FName(const TCHAR* Text, EFindName FindType) : Entry(nullptr)
{
    checktext(Text, "Name");
    if (!Initialized)
    {
        GError->Log(TEXT("FName constructed before FName::StaticInit"));
        return; // reached only before appInit: later, GError->Log doesn't return
    }
    if (!*Text)
        return;

    TCHAR Truncated[NAME_SIZE];
    if (appStrlen(Text) >= NAME_SIZE)
        Text = appStrncpy(Truncated, Text, NAME_SIZE);

    FNameEntry*& First = Bucket(Text);
    for (FNameEntry* Found = First; Found; Found = Found->HashNext)
    {
        if (appStricmp(Found->Name, Text) != 0)
            continue;
        if (FindType == NAMEFIND_AddLowest && appStrcmp(Text, Found->Name) < 0)
            appStrcpy(Found->Name, appStrlen(Found->Name) + 1, Text);
        if (Found->Index != NAME_None)
            Entry = Found;
        return;
    }
    if (FindType == NAMEFIND_Find)
        return;
    const INT Index = NewIndex();
    Entry = First = Names(Index) =
        AllocateNameEntry(Text, Index, FindType == NAMEFIND_AddNative ? RF_NativeName : 0, First);
    if (Index > 2 * BucketCount)
        GrowHash();
}

void FName::Respell(const TCHAR* Text) const
{
    FNameEntry& Known = *GetEntry();
    if (!(Known.Flags & RF_NativeName) && appStricmp(Known.Name, Text) == 0)
        appStrcpy(Known.Name, appStrlen(Known.Name) + 1, Text);
}

FName FName::FromEntry(FNameEntry* Entry)
{
    FName Result(NAME_None);
    Result.Entry = Entry && Entry->Index != NAME_None ? Entry : nullptr;
    return Result;
}

UBOOL FName::IsValid() const
{
    return !Entry || (Entry->Index > 0 && Entry->Index < Names.Num());
}
INT FName::GetMaxNames()
{
    return Names.Num();
}
FNameEntry* FName::GetEntry(INT Index)
{
    return Names(Index);
}

void FName::StaticInit()
{
    guard(FName::StaticInit);
    checktext(Initialized == 0, "Initialized==0");
    FillHashTable();
    ResizeHash(MinBucketCount);
    for (INT i = 0; i < NAME_HardcodedCount; i++)
    {
        HardcodedNames[i].Index = i;
        Hardcode(&HardcodedNames[i]);
    }
    for (FNameEntry* First : std::span(NameHash, BucketCount))
        for (FNameEntry* A = First; A; A = A->HashNext)
            for (FNameEntry* B = A->HashNext; B; B = B->HashNext)
                if (appStricmp(A->Name, B->Name) == 0)
                    GError->Logf(TEXT("Name '%s' was duplicated"), A->Name);
    Initialized = 1;
    GLog->Log(NAME_Init, TEXT("Name subsystem initialized"));
    unguard;
}

void FName::StaticExit()
{
    guard(FName::StaticExit);
    checkthat(Initialized);
    for (INT i = NAME_HardcodedCount; i < Names.Num(); i++)
        if (Names(i))
            appFree(Names(i));
    Names.Empty();
    Available.Empty();
    appFree(std::exchange(NameHash, nullptr));
    Initialized = 0;
    GLog->Log(NAME_Exit, TEXT("Name subsystem shut down"));
    unguard;
}

void FName::Hardcode(FNameEntry* Entry)
{
    FNameEntry*& First = Bucket(Entry->Name);
    Entry->HashNext = First;
    First = Entry;
    if (Names.Num() <= Entry->Index)
        Names.AddZeroed(Entry->Index + 1 - Names.Num());
    if (Names(Entry->Index))
        GError->Logf(TEXT("Hardcoded name %i was duplicated"), Entry->Index);
    Names(Entry->Index) = Entry;
}

void FName::DeleteEntry(INT Index)
{
    guard(FName::DeleteEntry);
    FNameEntry* NameEntry = Names(Index);
    checkthat(NameEntry);
    checktext(!(NameEntry->Flags & RF_NativeName), "!(NameEntry->Flags & RF_Native)");

    FNameEntry** Link = &Bucket(NameEntry->Name);
    while (*Link && *Link != NameEntry)
        Link = &(*Link)->HashNext;
    if (!*Link)
        GError->Logf(TEXT("Unhashed name '%s'"), NameEntry->Name);
    *Link = NameEntry->HashNext;
    appFree(NameEntry);
    Names(Index) = nullptr;
    Available.AddItem(Index);
    unguard;
}

void FName::DisplayHash(FOutputDevice& Ar)
{
    INT UsedBins = 0, NameCount = 0;
    for (FNameEntry* First : std::span(NameHash, BucketCount))
    {
        UsedBins += First != nullptr;
        for (FNameEntry* Entry = First; Entry; Entry = Entry->HashNext)
            NameCount++;
    }
    Ar.Logf(TEXT("Hash: %i names, %i/%i hash bins"), NameCount, UsedBins, BucketCount);
}

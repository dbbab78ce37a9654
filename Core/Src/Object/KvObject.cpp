// The table of all objects, the hash that finds objects by name, and functions that name and find objects.

#include "KvSlotText.h"
#include "../Script/KvFunctionCache.h"

// Keeps objects in one table and finds them by name through a hash. AddObject gives an object a
// slot in GObjObjects and links it into a chain of GObjHash, chosen by its name and the index of
// its outer. Both must therefore stay the same while the object is linked, which is why Rename
// unlinks it first. StaticFindObject and MakeUniqueObjectName search the chains through
// FindByName. Other methods build path names from the chain of outers, or look up script fields in
// the current state before the class.
UClass UObject::PrivateStaticClass(E_NativeConstructor, sizeof(UObject), StaticClassFlags, StaticClass(),
                                   StaticClass(), FGuid(), TEXT("Object"), GPackage, StaticConfigName(),
                                   RF_Public | RF_Transient | RF_KeepUnref | RF_Native, InternalConstructor,
                                   &UObject::StaticConstructor);
KV_EXPORT UClass* autoclassUObject = &UObject::PrivateStaticClass;

TArray<UObject*> UObject::GObjObjects;
// Indices of empty slots in GObjObjects, which AddObject reuses before it extends the table.
TArray<INT> UObject::GObjAvailable;
// The first object of each chain; the others follow through HashNext.
UObject** UObject::GObjHash = nullptr;
INT UObject::GObjHashSize = 0;
// Objects that the garbage collector keeps even if nothing refers to them.
TArray<UObject*> UObject::GObjRoot;
TArray<UObject*> UObject::GObjLoaded;
TArray<UObject*> UObject::GObjLoaders;
INT UObject::GObjBeginLoadCount = 0;
INT UObject::GImportCount = 0;
TArray<UObject*> UObject::GObjRegistrants;
UObject* UObject::GAutoRegister = nullptr;
INT UObject::GObjRegisterCount = 0;
UBOOL UObject::GObjNoRegister = 0;
TArray<FRegistryObjectInfo> UObject::GObjDrivers;
TArray<FPreferencesInfo> UObject::GObjPreferences;
TCHAR UObject::GObjCachedLanguage[64];
TCHAR UObject::GLanguage[64] = TEXT("int");
UBOOL UObject::GObjInitialized = 0;
// While this is set, PurgeGarbage returns without destroying anything.
UBOOL UObject::GObjNoPurge = 0;
UBOOL UObject::GObjCollectAtTick = 0;
// Lets the garbage collector call Destroy on unreachable native objects too. Their memory still
// isn't freed.
UBOOL UObject::GObjPurgeNatives = 0;
UBOOL UObject::GObjLogConflicts = 0;
UPackage* UObject::GObjTransientPkg = nullptr;
TMultiMap<FName, FName>* UObject::GObjPackageRemap = nullptr;

// Size in characters of the buffers for path names. A buffer that a caller passes to GetPathName
// or GetFullName must be this large.
static constexpr INT PathSize = 1024;

void appFailCast(const UObject* Object, const UClass* Class)
{
    GError->Logf(TEXT("Cast of %s to %s failed"), Object ? Object->GetFullName() : TEXT("NULL"),
                 Class->GetName());
}

// ---- Object table and name hash ----------------------------------------------------------------------------

void UObject::HashObject()
{
    // The object goes to the front of its chain, so FindByName meets the newest of several matches
    // first.
    UObject*& First = GObjHash[GetObjectHash(Name, GetOuterIndex())];
    HashNext = First;
    First = this;
}

// Removes the object from the name hash. The caller passes the outer's index, as the outer itself may be
// destroyed already.
void UObject::UnhashObject(INT OuterIndex)
{
    INT Removed = 0;
    // Link points to the pointer that leads to the current object, so the first object of a chain
    // needs no special case. The loop goes on after a match, so that the checks can tell a missing
    // object from one linked twice.
    for (UObject** Link = &GObjHash[GetObjectHash(Name, OuterIndex)]; *Link;)
    {
        if (*Link == this)
        {
            *Link = HashNext;
            Removed++;
        }
        else
            Link = &(*Link)->HashNext;
    }
    checktext(Removed != 0, "Removed!=0");
    checktext(Removed == 1, "Removed==1");
}

// Doubles the number of chains of the name hash, which finds objects by name. Each chain is split into two,
// in which the objects keep their order.
void UObject::GrowHash()
{
    const INT OldSize = GObjHashSize;
    GObjHashSize *= 2;
    GObjHash =
        static_cast<UObject**>(appRealloc(GObjHash, GObjHashSize * sizeof(UObject*), TEXT("ObjectHash")));
    // Chain i is split into chains i and i + OldSize. With 4096 old chains, the objects of chain 5
    // go to 5 or 4101. Both heads are set even if a chain ends up empty, so the new half of the
    // array needs no clearing.
    for (INT i = 0; i < OldSize; i++)
    {
        UObject** Ends[] = {&GObjHash[i], &GObjHash[i + OldSize]};
        for (UObject* Object = GObjHash[i]; Object; Object = Object->HashNext)
        {
            const UBOOL IsDestroyed = (Object->ObjectFlags & RF_DestroyRouted) != 0;
            // The outer of a destroyed object may be gone, so its index is taken from _LinkerIndex
            // instead.
            const INT OuterIndex = IsDestroyed ? Object->_LinkerIndex : Object->GetOuterIndex();
            // End is a reference to one of the two tail pointers, so assigning to it below
            // advances that tail in Ends.
            UObject**& End = Ends[GetObjectHash(Object->Name, OuterIndex) >= OldSize];
            *End = Object;
            End = &Object->HashNext;
        }
        *Ends[0] = *Ends[1] = nullptr;
    }
}

void UObject::AddObject(INT InIndex)
{
    // INDEX_NONE asks for any free slot. Any other index is used as it is.
    if (InIndex == INDEX_NONE)
    {
        if (GObjAvailable.Num())
        {
            InIndex = GObjAvailable.Pop();
            checktext(GObjObjects(InIndex) == nullptr, "GObjObjects(InIndex)==NULL");
        }
        else
            InIndex = GObjObjects.AddItem(nullptr);
    }
    GObjObjects(InIndex) = this;
    Index = InIndex;
    // Keeps the average chain at two objects or fewer. With 4096 chains, the hash grows when the
    // table reaches 8193 slots, empty ones included. This object isn't linked yet, so it is hashed
    // just once, with the new size.
    if (GObjObjects.Num() > 2 * GObjHashSize)
        GrowHash();
    HashObject();
}

// An object is valid if the slot at its Index points back to it. Each failure logs its own
// warning.
UBOOL UObject::IsValid() const
{
    if (!this)
    {
        GLog->Log(NAME_Warning, TEXT("NULL object"));
        return 0;
    }
    if (!GObjObjects.IsValidIndex(Index))
    {
        GLog->Logf(NAME_Warning, TEXT("Invalid object index %i"), Index);
        GLog->Logf(NAME_Warning, TEXT("This is: %s"), GetFullName());
        return 0;
    }
    const UObject* Occupant = GObjObjects(Index);
    if (!Occupant)
    {
        GLog->Log(NAME_Warning, TEXT("Empty slot"));
        GLog->Logf(NAME_Warning, TEXT("This is: %s"), GetFullName());
        return 0;
    }
    if (Occupant != this)
    {
        GLog->Log(NAME_Warning, TEXT("Other object in slot"));
        GLog->Logf(NAME_Warning, TEXT("This is: %s"), GetFullName());
        GLog->Logf(NAME_Warning, TEXT("Other is: %s"), Occupant->GetFullName());
        return 0;
    }
    return 1;
}

// ---- Object names and paths --------------------------------------------------------------------------------

FName UObject::MakeUniqueObjectName(UObject* Outer, UClass* Class)
{
    guard(UObject::MakeUniqueObjectName);
    checkthat(Class);

    TCHAR Candidate[NAME_SIZE];
    appStrcpy(Candidate, ClassNameText(Class));
    // Drops the digits at the end of the class name, so that a class Foo2 gives Foo7 rather than
    // Foo27.
    INT BaseLength = appStrlen(Candidate);
    while (BaseLength > 0 && appIsDigit(Candidate[BaseLength - 1]))
        BaseLength--;

    constexpr INT MaxLength = NAME_SIZE - 2;
    FName Result;
    // The counter belongs to the class and never goes back, so the numbers within one outer can
    // have gaps. A long class name is cut to make room for the number: if MaxLength is 62, a
    // number of three digits starts at index 59 at the latest.
    do
    {
        TCHAR Number[16];
        const INT Length = appSprintf(Number, TEXT("%i"), Class->UniqueNameCounter++);
        appStrcpy(Candidate + Min(BaseLength, MaxLength - Length), Length + 1, Number);
        Result = FName(Candidate);
    } while (FindByName(nullptr, Outer, Result));
    return Result;
    unguard;
}

void UObject::Rename(const TCHAR* NewName)
{
    guard(UObject::Rename);
    const FName NewFName = NewName ? FName(NewName) : MakeUniqueObjectName(Outer, Class);
    // Must come before the name changes, because the old name leads to the chain that holds the
    // object. Objects inside this one needn't be hashed again, as their hash uses its index, not
    // its name.
    UnhashObject(GetOuterIndex());
    GNull->Logf(TEXT("Renaming %s to %s"), *Name, *NewFName);
    Name = NewFName;
    HashObject();
    unguard;
}

// Appends to Str, which must already hold a terminated string. The recursion writes the outermost
// name first: C in B in A gives A.B.C, or B.C if StopOuter is A.
static void AppendPathName(const UObject* Object, const UObject* StopOuter, TCHAR* Str)
{
    if (const UObject* Outer = Object->GetOuter(); Outer && Outer != StopOuter)
    {
        AppendPathName(Outer, StopOuter, Str);
        appStrncat(Str, TEXT("."), PathSize);
    }
    appStrncat(Str, Object->GetName(), PathSize);
}

const TCHAR* UObject::GetPathName(UObject* StopOuter, TCHAR* Str) const
{
    // Without Str, the text goes to a static buffer, so a caller that wants to keep it should copy
    // it.
    TCHAR* Result = Str ? Str : appStaticString1024();
    *Result = 0;
    if (this == StopOuter)
        return appStrcpy(Result, PathSize, TEXT("None"));
    AppendPathName(this, StopOuter, Result);
    return Result;
}

const TCHAR* UObject::GetFullName(TCHAR* Str) const
{
    TCHAR* Result = Str ? Str : appStaticString1024();
    if (!this)
        return appStrcpy(Result, PathSize, TEXT("None"));
    appSprintf(Result, PathSize, TEXT("%s "), ClassNameText(Class));
    AppendPathName(this, nullptr, Result);
    return Result;
}

// ---- Finding objects ---------------------------------------------------------------------------------------

static UBOOL IsOfClass(const UObject* Object, const UClass* Class, UBOOL ExactClass)
{
    return ExactClass && Class ? Object->GetClass() == Class : Object->IsA(Class);
}

UObject* UObject::FindByName(UClass* Class, UObject* Outer, FName ObjectName, UBOOL ExactClass)
{
    // Different names and outers can share a chain, so both are compared again for each object.
    // Index 0 stands for no outer here, as it must when the object is hashed.
    for (UObject* Object = GObjHash[GetObjectHash(ObjectName, Outer ? Outer->Index : 0)]; Object;
         Object = Object->HashNext)
        if (Object->Name == ObjectName && Object->Outer == Outer && IsOfClass(Object, Class, ExactClass))
            return Object;
    return nullptr;
}

UObject* UObject::StaticFindObject(UClass* Class, UObject* InOuter, const TCHAR* Name, UBOOL ExactClass)
{
    guard(UObject::StaticFindObject);
    // ANY_OUTER is a marker and not a real object, so it must be replaced before anything uses the
    // outer.
    const UBOOL AnyOuter = InOuter == ANY_OUTER;
    UObject* Outer = AnyOuter ? nullptr : InOuter;
    if (!ResolveName(Outer, Name, 0, 0))
        return nullptr;
    // Looks the name up without adding it to the name table. If the name doesn't exist, no object
    // can have it.
    const FName ObjectName(Name, NAMEFIND_Find);
    if (ObjectName == NAME_None)
        return nullptr;

    if (UObject* Object = FindByName(Class, Outer, ObjectName, ExactClass))
        return Object;
    // The hash needs a known outer, so this slower search goes through all objects and takes the
    // first match, whatever its outer.
    if (AnyOuter)
        for (FObjectCursor It; It; ++It)
            if (It->Name == ObjectName && IsOfClass(*It, Class, ExactClass))
                return *It;
    return nullptr;
    unguard;
}

UObject* UObject::StaticFindObjectChecked(UClass* Class, UObject* InOuter, const TCHAR* Name,
                                          UBOOL ExactClass)
{
    UObject* Result = StaticFindObject(Class, InOuter, Name, ExactClass);
    if (!Result)
    {
        // The marker must be tested first, as GetName can't be called on it.
        const TCHAR* OuterName = InOuter == ANY_OUTER ? TEXT("Any")
                                 : InOuter            ? InOuter->GetName()
                                                      : TEXT("None");
        GError->Logf(LocalizeError("ObjectNotFound", TEXT("Core")), Class ? Class->GetName() : TEXT("None"),
                     OuterName, Name);
    }
    return Result;
}

UBOOL UObject::IsIn(const UObject* SomeOuter) const
{
    // Null stands for the outermost level, which contains everything. The loop starts at Outer, so
    // an object isn't in itself.
    if (!SomeOuter)
        return 1;
    for (const UObject* It = Outer; It; It = It->Outer)
        if (It == SomeOuter)
            return 1;
    return 0;
}

// ---- Finding script functions and states -------------------------------------------------------------------

UField* UObject::FindObjectField(FName FieldName, UBOOL Global)
{
    // A field of the current state hides one of the same name in the class, unless Global is set.
    if (StateFrame && StateFrame->StateNode && !Global)
        if (UField* Field = StateFrame->StateNode->FindInHash(FieldName))
            return Field;
    return Class->FindInHash(FieldName);
}

UFunction* UObject::FindFunction(FName FunctionName, UBOOL Global)
{
    if (UFunction* Known = FFunctionCache::Find(this, FunctionName, Global))
        return Known;
    UFunction* Function = Cast<UFunction>(FindObjectField(FunctionName, Global));
    // Only successful searches are cached, so a missing function is searched for again on each
    // call.
    if (Function)
        FFunctionCache::Add(this, FunctionName, Global, Function);
    return Function;
}

UFunction* UObject::FindFunctionChecked(FName FunctionName, UBOOL Global)
{
    // Returns null without an error while scripts are off, so callers must still expect null.
    if (!GIsScriptable)
        return nullptr;
    UFunction* Result = FindFunction(FunctionName, Global);
    if (!Result)
        GError->Logf(TEXT("Failed to find function %s in %s"), *FunctionName, GetFullName());
    return Result;
}

UState* UObject::FindState(FName StateName)
{
    return Cast<UState>(FindObjectField(StateName, 1));
}

UBOOL UObject::IsProbing(FName ProbeName) const
{
    const INT Number = ProbeName.GetIndex();
    // Names outside the probe range, and objects without a state frame, count as probing.
    if (Number < PROBE_First || Number > PROBE_Last || !StateFrame)
        return 1;
    // Each probe name has one bit, counted from PROBE_First. For PROBE_First + 2, a mask of 5
    // gives 1 and a mask of 3 gives 0.
    return (StateFrame->ProbeMask >> (Number - PROBE_First)) & 1;
}

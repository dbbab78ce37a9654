// Loads packages, objects and classes by name. Objects read their data when the outermost BeginLoad/EndLoad
// pair closes.

#include <compare>
#include <map>
#include <optional>
#include "Core.h"
#include "Package/KvPackageVersions.h"

// ---- Load errors -------------------------------------------------------------------------------------------

// Reports a failed load in the way that the caller's flags choose.
void UObject::SafeLoadErrorText(DWORD LoadFlags, const TCHAR* Error, const TCHAR* Format,
                                const FFormatArgs& Args)
{
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    if (GIsStrict)
        LoadFlags = LOAD_Fatal;
    if (!(LoadFlags & LOAD_NoLogLine))
        GLog->Log(NAME_Warning, Text);
    if (LoadFlags & LOAD_ThrowText)
        appThrowf(TEXT("%s"), Error);
    if (LoadFlags & LOAD_Fatal)
        GError->Log(Text);
    if (!(LoadFlags & LOAD_NoWarnDevice))
        GWarn->Log(Text);
}

// ---- Package files and linkers -----------------------------------------------------------------------------

ULinkerLoad* UObject::GetLoader(INT i)
{
    return CastChecked<ULinkerLoad>(GObjLoaders(i));
}

void UObject::VerifyLinker(ULinkerLoad* Linker)
{
    Linker->Verify();
}

FString GetPackageName(const TCHAR* Filename)
{
    const TCHAR* Name = appGetFilePart(Filename);
    const TCHAR* Dot = appStrchr(Name, '.');
    return Dot ? FString(INT(Dot - Name), Name) : FString(Name);
}

// Finds a package's file. Throws if there are only files with another GUID.
static UBOOL FindFile(const TCHAR* Name, const FGuid* CompatibleGuid, TCHAR (&Path)[256])
{
    if (appFindPackageFile(Name, CompatibleGuid, Path))
        return 1;
    if (CompatibleGuid && appFindPackageFile(Name, nullptr, Path))
        appThrowf(LocalizeError("PackageVersion", TEXT("Core")), Name);
    return 0;
}

// Finds a file by name. If Package is null, it becomes the package that the file is named after.
static void LocateFile(const TCHAR* Filename, FGuid* CompatibleGuid, UObject*& Package, TCHAR (&Path)[256])
{
    if (!FindFile(Filename, CompatibleGuid, Path))
        appThrowf(LocalizeError("FileNotFound", TEXT("Core")), *appToDisplayPath(Filename));
    const FString Name = GetPackageName(Filename);
    if (!Name)
        appThrowf(LocalizeError("FilenameToPackage", TEXT("Core")), *appToDisplayPath(Filename));
    UPackage* Named = UObject::CreatePackage(nullptr, *Name);
    if (!Package)
        Package = Named;
    if (Package == Named)
        return;
    GLog->Logf(TEXT("New File, Existing Package (%s, %s)"), Package->GetFullName(), Named->GetFullName());
    UObject::ResetLoaders(Package, 0, 1);
}

// Finds the file of a package. If there is none, returns 0 if the caller accepts a package that has only
// native code, and throws an error otherwise.
static UBOOL LocatePackage(const UObject* Package, DWORD LoadFlags, FGuid* CompatibleGuid, TCHAR (&Path)[256])
{
    if (!Package)
        appThrowf(TEXT("%s"), LocalizeError("PackageResolveFailed", TEXT("Core")));
    if (FindFile(Package->GetName(), CompatibleGuid, Path))
        return 1;
    const UPackage* Native = Cast<UPackage>(Package);
    if (!(LoadFlags & LOAD_AllowCodeOnly) || !Native || !Native->DllHandle)
        appThrowf(LocalizeError("PackageNotFound", TEXT("Core")), Package->GetName());
    return 0;
}

static UBOOL IsInMemory(const UObject* Object)
{
    const UPackage* Package = Cast<UPackage>(Object);
    return Package && (Package->PackageFlags & PKG_InMemory);
}

// Returns the linker of a package, and opens the file if necessary. Must be called between BeginLoad and
// EndLoad, because opening a package creates objects whose data is read later.
ULinkerLoad* UObject::GetPackageLinker(UObject* InOuter, const TCHAR* Filename, DWORD LoadFlags,
                                       UPackageMap* Sandbox, FGuid* CompatibleGuid)
{
    guard(UObject::GetPackageLinker);
    checkthat(GObjBeginLoadCount);
    ULinkerLoad* Result = InOuter ? FindLoader(InOuter) : nullptr;
    try
    {
        TCHAR Path[256] = {};
        if (!Result && Filename)
        {
            LocateFile(Filename, CompatibleGuid, InOuter, Path);
            Result = FindLoader(InOuter);
        }
        if (!Result &&
            (IsInMemory(InOuter) || (!Path[0] && !LocatePackage(InOuter, LoadFlags, CompatibleGuid, Path))))
            return nullptr;
        if (!Result)
            Result = new (GObjTransientPkg) ULinkerLoad(InOuter, Path, LoadFlags);
        if (CompatibleGuid && *CompatibleGuid != Result->Summary.Guid)
            appThrowf(LocalizeError("PackageVersion", TEXT("Core")), InOuter->GetName());
    }
    catch (const TCHAR* Error)
    {
        const TCHAR* Name = Filename ? Filename : InOuter ? InOuter->GetName() : TEXT("NULL");
        SafeLoadError(LoadFlags, Error, LocalizeError("FailedLoad", TEXT("Core")), Name, Error);
    }
    if (Sandbox && InOuter && !Sandbox->SupportsPackage(InOuter))
    {
        GLog->Logf(LocalizeError("Sandbox", TEXT("Core")), InOuter->GetName());
        return nullptr;
    }
    return Result;
    unguard;
}

static void DetachDynamicExports(ULinkerLoad* Linker)
{
    for (INT i = 0; i < Linker->ExportMap.Num(); i++)
    {
        const UObject* Object = Linker->ExportMap(i)._Object;
        if (Object && !(Object->GetClass()->ClassFlags & CLASS_StaysLinked))
            Linker->DetachExport(i);
    }
}

void UObject::ResetLoaders(UObject* InPkg, UBOOL DynamicOnly, UBOOL ForceLazyLoad)
{
    guard(UObject::ResetLoaders);
    for (INT i = GObjLoaders.Num() - 1; i >= 0; i--)
    {
        ULinkerLoad* Linker = GetLoader(i);
        if (InPkg && Linker->LinkerRoot != InPkg)
            continue;
        if (DynamicOnly)
        {
            DetachDynamicExports(Linker);
            continue;
        }
        if (ForceLazyLoad)
            Linker->DetachAllLazyLoaders(1);
        delete Linker;
    }
    unguard;
}

// ---- Loading objects, classes and packages -----------------------------------------------------------------

UObject* UObject::StaticLoadObject(UClass* ObjectClass, UObject* InOuter, const TCHAR* InName,
                                   const TCHAR* Filename, DWORD LoadFlags, UPackageMap* Sandbox)
{
    guard(UObject::StaticLoadObject);
    checkthat(ObjectClass);
    checkthat(InName);
    FString Name = InName, Error;
    BeginLoad();
    try
    {
        // copies the name, because InName can be in a static text buffer that creating a package overwrites
        const TCHAR* Resolved = *Name;
        ResolveName(InOuter, Resolved, 1, 1);
        Name = FString(Resolved);
        UObject* const Group = InOuter;
        if (InOuter)
            InOuter = InOuter->GetOutermost();
        ULinkerLoad* Linker = nullptr;
        if (!(LoadFlags & LOAD_InMemoryOnly))
            Linker =
                GetPackageLinker(InOuter, Filename, LoadFlags | LOAD_ThrowText | LOAD_AllowCodeOnly, Sandbox);
        UObject* Result = Linker ? Linker->Create(ObjectClass, *Name, LoadFlags, 0, Group) : nullptr;
        if (!Result)
            Result = StaticFindObject(ObjectClass, Group, *Name);
        if (!Result)
            Result = StaticFindObject(ObjectClass, InOuter, *Name);
        if (!Result)
            appThrowf(LocalizeError("ObjectNotFound", TEXT("Core")), ObjectClass->GetName(),
                      InOuter ? InOuter->GetPathName() : TEXT("None"), *Name);
        EndLoad();
        return Result;
    }
    catch (const TCHAR* Text)
    {
        Error = Text;
    }
    EndLoad();

    if (InOuter && !(LoadFlags & LOAD_NoRemap) && !Filename)
    {
        const FName PackageName = InOuter->GetFName();
        for (const auto& Other : *GObjPackageRemap)
        {
            if (Other.Key != PackageName)
                continue;
            InOuter = CreatePackage(nullptr, *Other.Value);
            if (UObject* Result =
                    StaticLoadObject(ObjectClass, InOuter, *Name, nullptr, LoadFlags | LOAD_NoRemap, Sandbox))
                return Result;
        }
    }
    SafeLoadError(LoadFlags, *Error, LocalizeError("FailedLoadObject", TEXT("Core")), ObjectClass->GetName(),
                  InOuter ? InOuter->GetName() : TEXT("None"), *Name, *Error);
    return nullptr;
    unguardf((TEXT("(%s %s.%s %s)"), ObjectClass->GetPathName(),
              InOuter ? InOuter->GetPathName() : TEXT("None"), InName, Filename ? Filename : TEXT("NULL")));
}

UClass* UObject::StaticLoadClass(UClass* BaseClass, UObject* InOuter, const TCHAR* InName,
                                 const TCHAR* Filename, DWORD LoadFlags, UPackageMap* Sandbox)
{
    guard(UObject::StaticLoadClass);
    checkthat(BaseClass);
    try
    {
        UClass* Class = static_cast<UClass*>(StaticLoadObject(UClass::StaticClass(), InOuter, InName,
                                                              Filename, LoadFlags | LOAD_ThrowText, Sandbox));
        if (Class && Class != FOUND_OBJECT && !Class->IsChildOf(BaseClass))
            appThrowf(LocalizeError("LoadClassMismatch", TEXT("Core")), Class->GetFullName(),
                      BaseClass->GetFullName());
        return Class;
    }
    catch (const TCHAR* Error)
    {
        SafeLoadError(LoadFlags, Error, TEXT("%s"), Error);
        return nullptr;
    }
    unguard;
}

UObject* UObject::LoadPackage(UObject* InOuter, const TCHAR* Filename, DWORD LoadFlags)
{
    guard(UObject::LoadPackage);
    checkthat(InOuter || Filename);
    FString Error;
    BeginLoad();
    try
    {
        ULinkerLoad* Linker =
            GetPackageLinker(InOuter, Filename ? Filename : InOuter->GetName(), LoadFlags | LOAD_ThrowText);
        if (Linker && !(LoadFlags & LOAD_CheckOnly))
            Linker->LoadAllObjects();
        UObject* Result = Linker    ? Linker->LinkerRoot
                          : InOuter ? InOuter
                                    : FindObject<UPackage>(nullptr, *GetPackageName(Filename));
        EndLoad();
        return Result;
    }
    catch (const TCHAR* Text)
    {
        Error = Text;
    }
    EndLoad();
    SafeLoadError(LoadFlags, *Error, LocalizeError("FailedLoadPackage", TEXT("Core")), *Error);
    return nullptr;
    unguard;
}

// ---- Deferred loading of object data -----------------------------------------------------------------------

void UObject::BeginLoad()
{
    guard(UObject::BeginLoad);
    if (++GObjBeginLoadCount != 1)
        return;
    checktext(GObjLoaded.Num() == 0, "GObjLoaded.Num()==0");
    checkthat(!GAutoRegister);
    for (INT i = 0; i < GObjLoaders.Num(); i++)
        checkthat(GetLoader(i)->Success);
    unguard;
}

// File and offset of an object's data
struct FDataPosition
{
    INT Reader = 0;
    INT Offset = 0;
    INT Export = 0;

    FDataPosition() = default;
    explicit FDataPosition(const UObject* Object)
    {
        if (ULinkerLoad* Linker = Object->GetLinker())
        {
            Reader = Linker->GetIndex();
            Export = Object->GetLinkerIndex();
            Offset = Linker->ExportMap(Export).SerialOffset;
        }
    }
    auto operator<=>(const FDataPosition&) const = default;
};
using FPendingObjects = std::multimap<FDataPosition, UObject*>;

// Chooses the object whose data is read next, so that each file is read from beginning to end. Last is the
// position of the data that was read last. Chooses the object whose data follows next in the same file. If
// there is none, starts again at the beginning of this file, because new objects can have been added there.
// If the file has no more objects to read, continues with another file.
static FPendingObjects::iterator FindNext(FPendingObjects& Pending, const FDataPosition& Last)
{
    FDataPosition Start;
    Start.Reader = Last.Reader;
    for (const FDataPosition& From : {Last, Start})
        if (const auto Next = Pending.lower_bound(From);
            Next != Pending.end() && Next->first.Reader == Last.Reader)
            return Next;
    return Pending.begin();
}

// Calls Work, which reads the data of one new object or calls its PostLoad. An error in Work normally ends
// the program. While the player is in a server's level, an error ends only the stay in that level:
// GError->Log then throws the message, which is caught here. So EndLoad can finish the other objects and
// empty its list of objects. Otherwise, later loads would fail.
template<class T>
static void FinishObject(T Work)
{
    try
    {
        try
        {
            Work();
        }
        catch (const TCHAR* Error)
        {
            GError->Log(Error);
        }
    }
    catch (const TCHAR*)
    {
    }
}

// Reads the data of all pending objects, including those that are created meanwhile. Sorts GObjLoaded into
// the order in which the objects were read.
static void PreloadObjects()
{
    TArray<UObject*>& Loaded = UObject::GObjLoaded;
    FPendingObjects Pending;
    std::optional<FDataPosition> Last;
    INT Taken = 0; // number of entries of GObjLoaded that were moved to Pending
    for (INT i = 0; i < Loaded.Num(); i++)
    {
        if (Last)
        {
            for (Taken = Max(Taken, i); Taken < Loaded.Num(); Taken++)
                Pending.emplace_hint(Pending.end(), FDataPosition(Loaded(Taken)), Loaded(Taken));
            const auto Next = FindNext(Pending, *Last);
            Loaded(i) = Next->second;
            Pending.erase(Next);
        }
        UObject* Object = Loaded(i);
        if (!(Object->GetFlags() & RF_NeedLoad))
            continue;
        checktext(Object->GetLinker(), "Obj->GetLinker()");
        Last = FDataPosition(Object);
        FinishObject([&] { Object->GetLinker()->Preload(Object); });
    }
}

static void PostLoadObjects()
{
    TArray<UObject*>& Loaded = UObject::GObjLoaded;
    const INT OriginalNum = Loaded.Num();
    for (INT i = 0; i < OriginalNum; i++)
    {
        FMallocTag Tag(Loaded(i)->GetClass()->GetName());
        FinishObject([&] { Loaded(i)->ConditionalPostLoad(); });
    }
    checktext(Loaded.Num() == OriginalNum, "GObjLoaded.Num()==OriginalNum");
}

// Clears the linkers' pointers to imported objects that could be garbage collected before the next load.
// Keeps pointers to native objects, which are never collected.
static void DropImportedObjects()
{
    for (INT i = 0; i < UObject::GObjLoaders.Num(); i++)
        for (FObjectImport& Import : UObject::GetLoader(i)->ImportMap)
            if (Import.XObject && !(Import.XObject->GetFlags() & RF_Native))
            {
                Import.XObject = nullptr;
                Import.MustResolveAgain = Import.SourceIndex == INDEX_NONE;
            }
}

// Ends a section of code that BeginLoad has begun. Such sections can be nested. The end of the outermost one
// reads the data of all objects that were created meanwhile.
//
// Reading can create more objects, which calls BeginLoad and EndLoad again. These calls must not start to
// read, too: their objects are added to the list that is already being read. GObjBeginLoadCount is therefore
// decremented only after reading, so that they count as nested.
void UObject::EndLoad()
{
    guard(UObject::EndLoad);
    checktext(GObjBeginLoadCount > 0, "GObjBeginLoadCount>0");
    if (GObjBeginLoadCount == 1)
    {
        guard(PreLoadObjects);
        PreloadObjects();
        unguard;
        guard(PostLoadObjects);
        PostLoadObjects();
        unguard;
        GObjLoaded.Empty();
        if (GImportCount)
            DropImportedObjects();
        GImportCount = 0;
    }
    GObjBeginLoadCount--;
    unguard;
}

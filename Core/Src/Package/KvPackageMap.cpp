// Assigns network indices to the objects and names of packages.

#include <algorithm>
#include "Core.h"
#include "Package/KvPackageVersions.h"

// ---- Package list ------------------------------------------------------------------------------------------

FPackageInfo::FPackageInfo(ULinkerLoad* InLinker)
    : Linker(InLinker)
    , Package(nullptr)
    , FileSize(0)
    , ObjectBase(INDEX_NONE)
    , ObjectCount(INDEX_NONE)
    , NameBase(INDEX_NONE)
    , NameCount(INDEX_NONE)
    , LocalGeneration(0)
    , RemoteGeneration(0)
    , PackageFlags(0)
{
    if (!Linker)
        return;
    Package = Linker->LinkerRoot;
    Guid = Linker->Summary.Guid;
    FileSize = Linker->FileReader->TotalSize();
    PackageFlags = Linker->Summary.PackageFlags;
    if (PackageFlags & PKG_Downloadable)
        FileName = Linker->Filename;
}

FArchive& operator<<(FArchive& Ar, FPackageInfo& Info)
{
    return Ar << Info.Package << Info.Linker;
}

// Adds a package's linker to the package map, and the linkers of the packages that it imports. The network
// indices of objects and names depend on the order of the packages in List. So a package keeps its position
// if its linker was closed and opened again. Otherwise, the other end of the connection would use different
// indices.
INT UPackageMap::AddLinker(ULinkerLoad* Linker)
{
    if (Linker->Summary.PackageFlags & PKG_NotMapped)
        return INDEX_NONE;
    FPackageInfo* Known = std::ranges::find(List, Linker->LinkerRoot, &FPackageInfo::Package);
    const INT Result = INT(Known - List.begin());
    if (Known == List.end())
        List.AddItem(FPackageInfo(Linker));
    else if (!Known->Linker)
    {
        const INT RemoteGeneration = Known->RemoteGeneration;
        *Known = FPackageInfo(Linker);
        Known->RemoteGeneration = RemoteGeneration;
    }
    else
        return Result;

    for (const FObjectImport& Import : Linker->ImportMap)
        if (Import.ClassName == NAME_Package && Import.PackageIndex == 0)
            // Several versions of a package can be in memory, and all have the same name. FindObject returns
            // the version that the game currently uses.
            if (ULinkerLoad* Loader = FindLoader(FindObject<UPackage>(nullptr, *Import.ObjectName)))
                AddLinker(Loader);
    return Result;
}

void UPackageMap::ForgetLinker(ULinkerLoad* Linker)
{
    LinkerLookup.Remove(Linker);
    for (FPackageInfo& Info : List)
        if (Info.Linker == Linker)
            Info.Linker = nullptr;
}

UBOOL UPackageMap::SupportsPackage(UObject* InOuter)
{
    return std::ranges::find(List, InOuter, &FPackageInfo::Package) != List.end();
}

void UPackageMap::Copy(UPackageMap* Other)
{
    guard(UPackageMap::Copy);
    List = Other->List;
    LinkerLookup = Other->LinkerLookup;
    ClassCaches = Other->ClassCaches;
    NetNameIndex = Other->NetNameIndex;
    MaxObjectIndex = Other->MaxObjectIndex;
    MaxNameIndex = Other->MaxNameIndex;
    unguard;
}

void UPackageMap::CopyLinkers(UPackageMap* Other)
{
    guard(UPackageMap::CopyLinkers);
    for (INT i = 0; i < Other->List.Num(); i++)
        if (Other->List(i).Linker)
            AddLinker(Other->List(i).Linker);
    Compute();
    unguard;
}

// ---- Assignment of network indices -------------------------------------------------------------------------

// Counts the objects and names of a package that get network indices. The other end of the connection can
// have an older version of the file, which is called a generation. In this case, counts only the contents of
// the older version. They come first in the tables of the newer one.
static void CountContents(FPackageInfo& Info)
{
    const ULinkerLoad* Linker = Info.Linker;
    const TArray<FGenerationInfo>& Generations = Linker->Summary.Generations;
    Info.ObjectCount = Linker->ExportMap.Num();
    Info.NameCount = Linker->NameMap.Num();
    Info.LocalGeneration = Generations.Num();
    if (Info.RemoteGeneration < 1)
        Info.RemoteGeneration = Info.LocalGeneration;
    if (Info.RemoteGeneration >= Info.LocalGeneration)
        return;
    const FGenerationInfo& Common = Generations(Info.RemoteGeneration - 1);
    Info.ObjectCount = Min(Info.ObjectCount, Common.ExportCount);
    Info.NameCount = Min(Info.NameCount, Common.NameCount);
}

void UPackageMap::Compute()
{
    guard(UPackageMap::Compute);
    for (const FPackageInfo& Info : List)
        checktext(Info.Linker != nullptr, "List(i).Linker");
    NetNameIndex = TArray<INT>(FName::GetMaxNames());
    std::ranges::fill(NetNameIndex, INDEX_NONE);
    LinkerLookup.Empty();
    MaxObjectIndex = MaxNameIndex = 0;
    for (INT i = 0; i < List.Num(); i++)
    {
        FPackageInfo& Info = List(i);
        CountContents(Info);
        Info.ObjectBase = MaxObjectIndex;
        Info.NameBase = MaxNameIndex;
        MaxObjectIndex += Info.ObjectCount;
        MaxNameIndex += Info.NameCount;
        LinkerLookup.Set(Info.Linker, i);
        for (INT j = 0; j < Info.NameCount; j++)
        {
            INT& Number = NetNameIndex(Info.Linker->NameMap(j).GetIndex());
            if (Number == INDEX_NONE)
                Number = Info.NameBase + j;
        }
    }
    // The name None must have no network index. SerializeName then sends a special number for it, which
    // always arrives as None.
    //
    // But the loop above can have given None an index. When a package is loaded, None replaces each name that
    // this kind of program doesn't use. On a client, for example, it replaces the names that only servers
    // need. None would then be sent with the index of such a name, and the server would receive that name
    // instead.
    NetNameIndex(NAME_None) = INDEX_NONE;
    unguard;
}

// Returns the package to which a network index belongs, or null if there is none or its linker was closed.
static const FPackageInfo* FindPackage(const TArray<FPackageInfo>& List, INT Number, INT FPackageInfo::*Base,
                                       INT FPackageInfo::*Count)
{
    for (const FPackageInfo& Info : List)
        if (Number >= Info.*Base && Number < Info.*Base + Info.*Count)
            return Info.Linker ? &Info : nullptr;
    return nullptr;
}

// ---- Network indices of objects ----------------------------------------------------------------------------

INT UPackageMap::ObjectToIndex(UObject* Object)
{
    if (!Object || !Object->GetLinker() || Object->GetLinkerIndex() == INDEX_NONE)
        return INDEX_NONE;
    const INT* Position = LinkerLookup.Find(Object->GetLinker());
    if (!Position || Object->GetLinkerIndex() >= List(*Position).ObjectCount)
        return INDEX_NONE;
    return List(*Position).ObjectBase + Object->GetLinkerIndex();
}

UObject* UPackageMap::IndexToObject(INT Index, UBOOL Load)
{
    const FPackageInfo* Info =
        FindPackage(List, Index, &FPackageInfo::ObjectBase, &FPackageInfo::ObjectCount);
    if (!Info)
        return nullptr;
    ULinkerLoad* Linker = Info->Linker;
    const INT ExportIndex = Index - Info->ObjectBase;
    if (Linker->ExportMap(ExportIndex)._Object || !Load)
        return Linker->ExportMap(ExportIndex)._Object;

    guard(UPackageMap::PairToObject);
    BeginLoad();
    try
    {
        UObject* Object = Linker->CreateExport(ExportIndex);
        EndLoad();
        return Object;
    }
    catch (const TCHAR*)
    {
        EndLoad();
        throw;
    }
    unguard;
}

UBOOL UPackageMap::CanSerializeObject(UObject* Object)
{
    guard(UPackageMap::SerializeObject);
    GError->Log(TEXT("Unexpected UPackageMap::CanSerializeObject"));
    return 0;
    unguard;
}

UBOOL UPackageMap::SerializeObject(FArchive& Ar, UClass* Class, UObject*& Object)
{
    guard(UPackageMap::SerializeObject);
    GError->Log(TEXT("Unexpected UPackageMap::SerializeObject"));
    return 0;
    unguard;
}

// ---- Network indices of names ------------------------------------------------------------------------------

// Serialises a name as its network index. Names without an index are sent as MaxNameIndex, and arrive as
// None.
UBOOL UPackageMap::SerializeName(FArchive& Ar, FName& Name)
{
    guard(UPackageMap::SerializeName);
    const DWORD Unknown = MaxNameIndex;
    const INT Known = NetNameIndex.IsValidIndex(Name.GetIndex()) ? NetNameIndex(Name.GetIndex()) : INDEX_NONE;
    DWORD Value = Known == INDEX_NONE ? Unknown : Known;
    Ar.SerializeInt(Value, Unknown + 1);
    if (!Ar.IsLoading())
        return Value != Unknown || Name == NAME_None;

    Name = NAME_None;
    if (Value < Unknown && !Ar.IsError())
        if (const FPackageInfo* Info =
                FindPackage(List, Value, &FPackageInfo::NameBase, &FPackageInfo::NameCount))
            Name = Info->Linker->NameMap(Value - Info->NameBase);
    return 1;
    unguard;
}

// ---- Package map serialisation and destruction -------------------------------------------------------------

// Does nothing, because caches of replicated fields aren't stored: they are built again when they are needed.
static FArchive& operator<<(FArchive& Ar, std::shared_ptr<FClassNetCache>&)
{
    return Ar;
}

// Passes the references of the package map to Ar, which is the garbage collector or counts memory. Package
// maps are never stored in files, so the other members are left out.
void UPackageMap::Serialize(FArchive& Ar)
{
    guard(UPackageMap::Serialize);
    UObject::Serialize(Ar);
    Ar << List << LinkerLookup << ClassCaches;
    unguard;
}

void UPackageMap::Destroy()
{
    guard(UPackageMap::Destroy);
    UObject::Destroy();
    ClassCaches.Empty();
    unguard;
}

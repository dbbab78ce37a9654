// Resolves imports: finds the objects of other packages that a file refers to.

#include <algorithm>
#include "Core.h"
#include "Script/KvServerScript.h"

void ULinkerLoad::Verify()
{
    guard(ULinkerLoad::Verify);
    if (ImportsVerified)
        return;
    if (UPackage* Package = Cast<UPackage>(LinkerRoot))
        Package->PackageFlags &= ~PKG_HasBrokenImports;
    guard(ValidateImports);
    try
    {
        for (INT i = 0; i < Summary.ImportCount; i++)
            VerifyImport(i);
    }
    catch (const TCHAR*)
    {
        GObjLoaders.RemoveItem(this);
        throw;
    }
    unguard;
    ImportsVerified = 1;
    unguard;
}

// Returns whether the import's package is complete in memory, so that its file needn't be read. If it is,
// also looks up the imported object in memory.
UBOOL ULinkerLoad::FindInWholePackage(INT i)
{
    INT Top = i;
    FString Path = *ImportMap(i).ObjectName;
    while (ImportMap(Top).PackageIndex)
    {
        Top = -1 - ImportMap(Top).PackageIndex;
        Path = FString(*ImportMap(Top).ObjectName) + TEXT(".") + Path;
    }
    UPackage* Package = FindObject<UPackage>(nullptr, *ImportMap(Top).ObjectName);
    if (!Package || !(Package->PackageFlags & PKG_InMemory))
        return 0;
    UClass* Class = FindObject<UClass>(ANY_OUTER, *ImportMap(i).ClassName);
    ImportMap(i).XObject = Top == i ? Package : Class ? StaticFindObject(Class, nullptr, *Path) : nullptr;
    GImportCount++;
    return 1;
}

// Finds the object that an import refers to. This can append to ImportMap, so don't keep references into it
// across a call.
void ULinkerLoad::VerifyImport(INT i)
{
    guard(ULinkerLoad::VerifyImport);
    const FObjectImport& Import = ImportMap(i);
    if (Import.SourceIndex != INDEX_NONE || Import.IsMissing || Import.ClassPackage == NAME_None ||
        Import.ClassName == NAME_None || Import.ObjectName == NAME_None)
        return;
    if (!FindInWholePackage(i))
    {
        FindSourceLinker(i);
        if (!ImportMap(i).SourceLinker)
            // The package is missing, or this program doesn't need the object. For example, the game doesn't
            // load objects that only the editor uses.
            return;
        if (ImportMap(i).PackageIndex == 0 || FindInSource(i))
            return;
    }
    if (ImportMap(i).XObject)
        return;

    INT Depth = 1, Top = -1 - ImportMap(i).PackageIndex;
    for (; ImportMap(Top).PackageIndex; Top = -1 - ImportMap(Top).PackageIndex)
        Depth++;
    UPackage* Package = CreatePackage(nullptr, *ImportMap(Top).ObjectName);
    const UBOOL IsTolerated = FindInMemory(i, Package);
    if (ImportMap(i).XObject)
        return;

    if (Package->GetFName() == NAME_KalvexI && Depth == 1)
    {
        // Objects of KalvexI may have moved to KalvexShare: repeats the search in that package.
        const INT Other = ImportMap.AddZeroed();
        ImportMap(Other).ClassPackage = NAME_Core;
        ImportMap(Other).ClassName = NAME_Package;
        ImportMap(Other).ObjectName = NAME_KalvexShare;
        ImportMap(i).PackageIndex = -1 - Other;
        ImportMap(i).SourceLinker = nullptr;
        VerifyImport(i);
    }
    else if (!IsTolerated)
    {
        GLog->Logf(TEXT("Failed import: %s %s (file %s)"), *ImportMap(i).ClassName, *GetImportFullName(i),
                   *GetSourceName(i));
        FailImport(i, "FailedImport");
    }
    else if (LoadFlags & LOAD_Tolerant)
        MarkBroken(i);
    unguard;
}

// Opens a package. If KalvexI can't be opened, tries KalvexShare, to which its objects were moved.
static ULinkerLoad* OpenPackage(FName Name, DWORD LoadFlags)
{
    try
    {
        return UObject::GetPackageLinker(UObject::CreatePackage(nullptr, *Name), nullptr, LoadFlags);
    }
    catch (const TCHAR*)
    {
        if (Name != NAME_KalvexI)
            throw;
        return OpenPackage(NAME_KalvexShare, LoadFlags);
    }
}

// Opens the package that contains the imported object, unless it is already open. Stores the package's
// linker, which reads its file, in the import's SourceLinker.
void ULinkerLoad::FindSourceLinker(INT i)
{
    if (ImportMap(i).SourceLinker)
        return;
    if (const INT PackageIndex = ImportMap(i).PackageIndex)
    {
        VerifyImport(-1 - PackageIndex);
        ImportMap(i).SourceLinker = ImportMap(-1 - PackageIndex).SourceLinker;
        return;
    }

    const FName PackageName = ImportMap(i).ObjectName;
    try
    {
        ULinkerLoad* Linker = OpenPackage(PackageName, LOAD_ThrowText | (LoadFlags & LOAD_Tolerant));
        ImportMap(i).SourceLinker = Linker;
    }
    catch (const TCHAR*)
    {
        if (!(LoadFlags & LOAD_Tolerant))
            throw;
        ImportMap(i).IsMissing = 1;
        MarkBroken(i);
    }
}

// Returns whether an import is a state to which only objects refer that are in this state, such as the monsters of
// a saved game. Scripts can also derive from a state, or call its functions.
static UBOOL IsStateOfObjects(const ULinkerLoad& Linker, INT i)
{
    const INT Reference = -1 - i;
    return Linker.ImportMap(i).ClassName == NAME_State &&
           std::ranges::count(Linker.ExportMap, Reference, &FObjectExport::SuperIndex) == 0 &&
           std::ranges::count(Linker.ImportMap, Reference, &FObjectImport::PackageIndex) == 0;
}

// Searches for the import among the exports of its package. Returns 1 if the caller must not search
// elsewhere. This is the case if the object was found. It is also the case if the object is private: other
// packages can't use it, so the import has failed.
UBOOL ULinkerLoad::FindInSource(INT i)
{
    FObjectImport& Import = ImportMap(i);
    ULinkerLoad& Source = *Import.SourceLinker;
    const auto Matches = [&](INT j)
    {
        if (Source.ExportMap(j).ObjectName != Import.ObjectName ||
            Source.GetExportClassName(j) != Import.ClassName)
            return false;
        const FName ClassPackage = Source.GetExportClassPackage(j);
        return ClassPackage == Import.ClassPackage ||
               (Import.ClassPackage == NAME_KalvexI && ClassPackage == NAME_KalvexShare);
    };
    const auto FindIn = [&](INT PackageIndex)
    {
        INT j = Source.GetBucket(Import.ClassName, Import.ClassPackage, Import.ObjectName);
        while (j != INDEX_NONE && !(Source.ExportMap(j).PackageIndex == PackageIndex && Matches(j)))
            j = Source.ExportMap(j)._NextInBucket;
        return j;
    };

    const INT Outer = ImportMap(-1 - Import.PackageIndex).SourceIndex;
    INT j = FindIn(Outer + 1);
    if (j == INDEX_NONE)
        // The object may have been moved out of the object that contained it. So this line searches for it
        // directly in the package.
        j = FindIn(0);
    if (j == INDEX_NONE && Outer != INDEX_NONE && IsStateOfObjects(*this, i))
        // The state was removed or renamed. Takes its class instead, so that old saved games can be loaded.
        // Objects that were in this state then begin anew (KvObjectSerialize.cpp).
        j = Outer;
    if (j != INDEX_NONE && !(Source.ExportMap(j).ObjectFlags & RF_Public))
    {
        FailImport(i, "FailedImportPrivate");
        return 1;
    }
    if (j != INDEX_NONE)
        Import.SourceIndex = j;
    if (appStricmp(*Import.ClassName, TEXT("Mesh")) == 0)
    {
        Import.ClassName = TEXT("LodMesh");
        return FindInSource(i);
    }
    return Import.SourceIndex != INDEX_NONE;
}

// Searches for the imported object among the native and loaded objects. If it is found, stores it in the
// import's XObject. If not, returns whether the package can be used without it.
UBOOL ULinkerLoad::FindInMemory(INT i, UPackage* Package)
{
    constexpr DWORD NativeFlags = RF_Public | RF_Native | RF_Transient;
    FObjectImport& Import = ImportMap(i);
    UObject* ClassPackage = FindByName(UPackage::StaticClass(), nullptr, Import.ClassPackage);
    UClass* Class =
        ClassPackage ? static_cast<UClass*>(FindByName(UClass::StaticClass(), ClassPackage, Import.ClassName))
                     : nullptr;
    if (!Class)
        return 0;

    UObject* Found = FindByName(Class, Package, Import.ObjectName);
    if (!Found || (Found->GetFlags() & NativeFlags) != NativeFlags)
    {
        if (Class->ClassFlags & CLASS_SafeReplace)
        {
            if (GObjLogConflicts)
                GLog->Logf(TEXT("Missing %s %s"), Class->GetName(), *GetImportFullName(i));
            return 1;
        }
        Found = StaticFindObject(Class, ANY_OUTER, *Import.ObjectName);
        if (Found && appIsDownloaded(*Filename) && Found->IsIn(GetTransientPackage()))
            Found = nullptr; // a file from a server must not get access to the program's own objects
    }
    if (Found)
    {
        Import.XObject = Found;
        GImportCount++;
    }
    return 0;
}

// Returns the name of the file in which the import was searched, for messages.
FString ULinkerLoad::GetSourceName(INT i)
{
    const ULinkerLoad* Source = ImportMap(i).SourceLinker;
    return Source ? Source->Filename : FString(TEXT("none"));
}

void ULinkerLoad::FailImport(INT i, const ANSICHAR* Error)
{
    if (!(LoadFlags & LOAD_Tolerant))
        appThrowf(LocalizeError(Error, TEXT("Core")), *ImportMap(i).ClassName, *GetImportFullName(i));
    MarkBroken(i);
}

void ULinkerLoad::MarkBroken(INT i)
{
    if (UPackage* Package = Cast<UPackage>(LinkerRoot))
        Package->PackageFlags |= PKG_HasBrokenImports;
    GLog->Logf(TEXT("Broken import: %s %s (file %s)"), *ImportMap(i).ClassName, *GetImportFullName(i),
               *GetSourceName(i));
}

// Finding the objects of other packages that a file refers to.

#include "Core.h"
#include "KvServerScript.h"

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

// What was changed in memory is newer than its file.
static UObject* FindEdited(const ULinkerLoad& Linker, INT i)
{
    const FObjectImport& Import = Linker.ImportMap(i);
    INT Top = i;
    FString Path = *Import.ObjectName;
    while (Linker.ImportMap(Top).PackageIndex)
    {
        Top = -1 - Linker.ImportMap(Top).PackageIndex;
        Path = FString(*Linker.ImportMap(Top).ObjectName) + TEXT(".") + Path;
    }
    UPackage* Package = FindObject<UPackage>(nullptr, *Linker.ImportMap(Top).ObjectName);
    if (!Package || !(Package->PackageFlags & PKG_Edited))
        return nullptr;
    if (Top == i)
        return Package;
    UClass* Class = FindObject<UClass>(ANY_OUTER, *Import.ClassName);
    return Class ? UObject::StaticFindObject(Class, nullptr, *Path) : nullptr;
}

// Finding an import can add another one to ImportMap: no reference into it outlives such a call.
void ULinkerLoad::VerifyImport(INT i)
{
    guard(ULinkerLoad::VerifyImport);
    const FObjectImport& Import = ImportMap(i);
    if (Import.SourceIndex != INDEX_NONE || Import.ClassPackage == NAME_None ||
        Import.ClassName == NAME_None || Import.ObjectName == NAME_None)
        return;
    if (UObject* Edited = FindEdited(*this, i))
    {
        ImportMap(i).XObject = Edited;
        return;
    }
    FindSourceLinker(i);
    if (!ImportMap(i).SourceLinker)
        return; // its package doesn't exist for this program
    if (ImportMap(i).PackageIndex == 0 || FindInSource(i))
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
        // The object may have moved to the other package.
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
                   *ImportMap(i).SourceLinker->Filename);
        FailImport(i, "FailedImport");
    }
    unguard;
}

// The reader of the package that the import lies in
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
    const auto Open = [](FName Name)
    { return GetPackageLinker(CreatePackage(nullptr, *Name), nullptr, LOAD_ThrowText); };
    ULinkerLoad* Linker = nullptr;
    try
    {
        Linker = Open(PackageName);
    }
    catch (const TCHAR*)
    {
        if (LoadFlags & LOAD_Tolerant)
        {
            GLog->Logf(NAME_Warning, TEXT("Package %s is missing"), *PackageName);
            return;
        }
        if (PackageName != NAME_KalvexI)
            throw;
        Linker = Open(NAME_KalvexShare);
    }
    ImportMap(i).SourceLinker = Linker;
}

// Among the exports of that package. Returns whether the search is over.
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

    INT j = FindIn(ImportMap(-1 - Import.PackageIndex).SourceIndex + 1);
    if (j == INDEX_NONE)
        j = FindIn(0); // it has left its group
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

// Among the objects that native code made, or that are loaded. Returns whether the import may be missing.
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
            Found = nullptr; // the running game's own objects are nothing for a server
    }
    if (Found)
    {
        Import.XObject = Found;
        GImportCount++;
    }
    return 0;
}

void ULinkerLoad::FailImport(INT i, const ANSICHAR* Error)
{
    const FObjectImport& Import = ImportMap(i);
    if (!(LoadFlags & LOAD_Tolerant))
        appThrowf(LocalizeError(Error, TEXT("Core")), *Import.ClassName, *GetImportFullName(i));
    if (UPackage* Package = Cast<UPackage>(LinkerRoot))
        Package->PackageFlags |= PKG_HasBrokenImports;
    GLog->Logf(TEXT("Broken import: %s %s (file %s)"), *Import.ClassName, *GetImportFullName(i),
               *Import.SourceLinker->Filename);
}

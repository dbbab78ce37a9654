// Decides which packages source texts may use.

#include "KvUsablePackages.h"

FUsablePackages::FUsablePackages(UPackage* CompiledPackage, std::span<UPackage* const> OtherCompiledPackages)
{
    const auto AddCompiled = [this](const UPackage* Package)
    { Known.Set(Package->GetFName(), Package->PackageFlags & PKG_Edited ? Recompiled : Excluded); };
    AddCompiled(CompiledPackage);
    for (const UPackage* Package : OtherCompiledPackages)
        AddCompiled(Package);
}

UBOOL FUsablePackages::Contains(FName Package)
{
    const EUse Use = GetUse(Package);
    return Use == Usable || Use == ResourcesOnly;
}

FUsablePackages::EUse FUsablePackages::GetUse(FName Package)
{
    if (const EUse* Use = Known.Find(Package))
        return *Use;
    FTables Tables;
    if (!ReadTables(Package, Tables))
        return Known.Set(Package, Missing);
    Known.Set(Package, Usable); // temporary value that ends the recursion if packages import each other
    EUse Worst = Usable;
    for (const FName Import : Tables.Imports)
        Worst = Max(Worst, GetUse(Import));
    if (Worst != Usable)
        return Known.Set(Package, Worst == Excluded || Tables.Types.Num() ? Excluded : ResourcesOnly);
    // Several files can declare the same class if the user keeps copies of a package, such as "VGame (copy).kv". The
    // original usually has the shortest name.
    const auto Claim = [&](TMap<FName, FName>& AllOwners, FName Type)
    {
        const FName* Other = AllOwners.Find(Type);
        if (!Other || appStrlen(*Package) < appStrlen(**Other))
            AllOwners.Set(Type, Package);
    };
    for (const FName Type : Tables.Types)
        Claim(Owners, Type);
    for (const FName Class : Tables.Classes)
        Claim(ClassOwners, Class);
    return Usable;
}

// Reads only the import and export tables of a package file, into a temporary package. That package has no
// name, because a named one would load the native code module of that name.
UBOOL FUsablePackages::ReadTables(FName Name, FTables& Tables)
{
    TCHAR Path[256];
    if (!appFindPackageFile(*Name, nullptr, Path))
        return 0;
    try
    {
        UPackage* Root = new (UObject::GetTransientPackage(), NAME_None, 0) UPackage;
        ULinkerLoad* Linker = new (UObject::GetTransientPackage()) ULinkerLoad(Root, Path, LOAD_SkipVerify);
        for (const FObjectImport& Import : Linker->ImportMap)
            if (Import.PackageIndex == 0 && Import.ClassName == NAME_Package)
                Tables.Imports.AddItem(Import.ObjectName);
        for (INT i = 0; i < Linker->ExportMap.Num(); i++)
        {
            const FName Kind = Linker->GetExportClassName(i);
            if (Kind == NAME_Class || Kind == NAME_Struct || Kind == NAME_Enum)
                Tables.Types.AddItem(Linker->ExportMap(i).ObjectName);
            if (Kind == NAME_Class)
                Tables.Classes.AddItem(Linker->ExportMap(i).ObjectName);
        }
        delete Linker;
        return 1;
    }
    catch (const TCHAR*)
    {
        return 0; // the package file is damaged
    }
}

void FUsablePackages::FindTypes()
{
    if (std::exchange(HasTypes, 1))
        return;
    for (const FString& File : GFileManager->FindFiles(*(FString(appBaseDir()) + TEXT("*.kv")), 1, 0))
        GetUse(*File.LeftChop(3));
}

UObject* FUsablePackages::LoadOwner(FName Type)
{
    FindTypes();
    const FName* Package = ClassOwners.Find(Type);
    if (!Package)
        Package = Owners.Find(Type);
    return Package ? UObject::LoadPackage(nullptr, **Package, LOAD_NoWarnDevice) : nullptr;
}

FName FUsablePackages::FindOwnerOfClass(FName Class)
{
    FindTypes();
    const FName* Package = ClassOwners.Find(Class);
    return Package ? *Package : FName(NAME_None);
}

FName FindPackageOfClass(FName Class)
{
    return FUsablePackages().FindOwnerOfClass(Class);
}

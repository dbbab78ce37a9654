// The packages that texts may use.

#include <algorithm>
#include "KvCompiler.h"
#include "KvUsablePackages.h"

FUsablePackages::FUsablePackages(std::span<UPackage* const> Made)
{
    for (const UPackage* Package : Made)
        Known.Set(Package->GetFName(), BuiltOnMade);
}

UBOOL FUsablePackages::Contains(FName Package)
{
    return GetUse(Package) == Usable;
}

FUsablePackages::EUse FUsablePackages::GetUse(FName Package)
{
    if (const EUse* Use = Known.Find(Package))
        return *Use;
    TArray<FName> Imports;
    if (!ReadImports(Package, Imports))
        return Known.Set(Package, Missing);
    Known.Set(Package, Usable); // while its own imports are looked at
    for (const FName Import : Imports)
        if (GetUse(Import) == BuiltOnMade)
            return Known.Set(Package, BuiltOnMade);
    return Usable;
}

// Opens the file for its tables alone.
UBOOL FUsablePackages::ReadImports(FName Name, TArray<FName>& Imports)
{
    UPackage* Package = UObject::CreatePackage(nullptr, *Name);
    UObject::BeginLoad();
    const ULinkerLoad* Linker = UObject::GetPackageLinker(
        Package, nullptr, LOAD_SkipVerify | LOAD_NoWarnDevice | LOAD_NoLogLine, nullptr, nullptr);
    if (Linker)
    {
        for (const FObjectImport& Import : Linker->ImportMap)
            if (Import.PackageIndex == 0 && Import.ClassName == NAME_Package)
                Imports.AddItem(Import.ObjectName);
        if (std::ranges::find(Linker->ExportMap, 0, &FObjectExport::ClassIndex) != Linker->ExportMap.end())
            ClassPackages.AddItem(Name);
    }
    UObject::EndLoad();
    return Linker != nullptr;
}

void LoadClassPackages(const TArray<UPackage*>& Made)
{
    FUsablePackages Packages(Made);
    for (const FString& File : GFileManager->FindFiles(*(FString(appBaseDir()) + TEXT("*.kv")), 1, 0))
    {
        const FString Name = File.LeftChop(3);
        if (Packages.Contains(*Name) && Packages.HaveClasses(*Name))
            UObject::LoadPackage(nullptr, *Name, LOAD_NoWarnDevice);
    }
}

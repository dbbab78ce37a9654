// The packages that texts may use.

#include <algorithm>
#include "KvCompiler.h"
#include "KvPackageUsers.h"

// Finds out which package files depend on the packages being made, and loads the others that
// contain classes. Contains follows the imports recursively and stores each answer in Known, which
// starts with the made packages themselves. On the way, ReadImports notes in ClassPackages which
// files have classes.
FPackageUsers::FPackageUsers(std::span<UPackage* const> Made)
{
    for (const UPackage* Package : Made)
        Known.Set(Package->GetFName(), 1);
}

UBOOL FPackageUsers::Contains(FName Package)
{
    if (const UBOOL* IsUser = Known.Find(Package))
        return *IsUser;
    Known.Set(Package, 0); // while its own imports are looked at
    for (const FName Import : ReadImports(Package))
        if (Contains(Import))
            return Known.Set(Package, 1);
    return 0;
}

// Opens the file for its tables alone.
TArray<FName> FPackageUsers::ReadImports(FName Name)
{
    TArray<FName> Imports;
    UPackage* Package = UObject::CreatePackage(nullptr, *Name);
    UObject::BeginLoad();
    if (const ULinkerLoad* Linker = UObject::GetPackageLinker(
            Package, nullptr, LOAD_SkipVerify | LOAD_NoWarnDevice | LOAD_NoLogLine, nullptr, nullptr))
    {
        // An import without an outer object is a whole package, not something inside one.
        for (const FObjectImport& Import : Linker->ImportMap)
            if (Import.PackageIndex == 0 && Import.ClassName == NAME_Package)
                Imports.AddItem(Import.ObjectName);
        // In a package file, an export with class index 0 is itself a class.
        if (std::ranges::find(Linker->ExportMap, 0, &FObjectExport::ClassIndex) != Linker->ExportMap.end())
            ClassPackages.AddItem(Name);
    }
    UObject::EndLoad();
    if (!Package->GetLinker())
        UObject::ResetLoaders(Package, 0, 0);
    return Imports;
}

void LoadClassPackages(const TArray<UPackage*>& Made)
{
    FPackageUsers Users(Made);
    for (const FString& File : GFileManager->FindFiles(*(FString(appBaseDir()) + TEXT("*.kv")), 1, 0))
    {
        const FString Name = File.LeftChop(3);
        // Contains must be asked first, because it reads the file and thereby fills the list that
        // HasClasses searches.
        if (!Users.Contains(*Name) && Users.HasClasses(*Name))
            UObject::LoadPackage(nullptr, *Name, LOAD_NoWarnDevice);
    }
}

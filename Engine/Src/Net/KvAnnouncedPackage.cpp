/*
 * Checks announced package names and maintains the package list of a UPackageMap. A line's name
 * must pass the check before a package is created and listed; entries are then found by name or
 * removed by GUID.
 */
#include "KvAnnouncedPackage.h"

#include "Core.h"

UBOOL IsPackageName(const FString& Name)
{
    // Refuses backslash, slash, colon and dot, so Maps/Town fails and Town passes.
    for (const TCHAR* Character = *Name; *Character; Character++)
        if (appStrchr(TEXT("\\/:."), *Character))
            return 0;
    return Name.Len() > 0 && Name.Len() < NAME_SIZE;
}

FString QuoteIfNeeded(const TCHAR* Name)
{
    const UBOOL IsOneWord = !appStrchr(Name, ' ') && !appStrchr(Name, ',');
    return IsOneWord ? FString(Name) : FString::Printf(TEXT("\"%s\""), Name);
}

FPackageInfo* AddAnnouncedPackage(UPackageMap* Map, const TCHAR* Line)
{
    FString Name;
    if (!Parse(Line, TEXT("PKG="), Name) || !IsPackageName(Name))
        return nullptr;
    UPackage* Package = UObject::CreatePackage(nullptr, *Name);
    if (Package == UObject::GetTransientPackage())
        return nullptr;
    // Info refers to the element inside the list, so the returned pointer holds only until the
    // list next grows or shrinks.
    FPackageInfo& Info = Map->List(Map->List.AddItem(FPackageInfo()));
    Info.Package = Package;
    Parse(Line, TEXT("GUID="), Info.Guid);
    Parse(Line, TEXT("GEN="), Info.RemoteGeneration);
    Parse(Line, TEXT("SIZE="), Info.FileSize);
    Parse(Line, TEXT("FLAGS="), Info.PackageFlags);
    Info.PackageFlags &= ~PKG_Need; // ignores this package flag, which only the client itself may set
    return &Info;
}

UBOOL IsAnnounced(const UPackageMap* Map, const FString& Name)
{
    for (const FPackageInfo& Info : Map->List)
        if (Name == Info.Package->GetName())
            return 1;
    return 0;
}

void SkipPackage(UPackageMap* Map, const FGuid& Guid)
{
    for (INT i = 0; i < Map->List.Num(); i++)
        if (Map->List(i).Guid == Guid)
        {
            GLog->Logf(TEXT("User skipped download of '%s'"), *Map->List(i).FileName);
            // Later entries move down one place and keep their order, so the loop can't simply go
            // on with the next index.
            Map->List.Remove(i);
            return;
        }
}

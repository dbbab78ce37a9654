/*
 * Lists the packages whose classes have source text, dependencies first, and picks those to
 * compile after a change. The constructor records the references of all these packages before it
 * sorts them, because the depth-first walk looks them up. GetAffected then relies on the sorted
 * order.
 */
#include "KvScriptPackages.h"

#include <algorithm>

// Collects the packages that a package's classes and their members refer to. Default values don't count: a compile
// doesn't need them. They may refer to objects of a package that itself depends on this one.
class FPackageReferences final : public FArchive
{
public:
    explicit FPackageReferences(UPackage* Package)
    {
        for (FObjectCursor It(UField::StaticClass()); It; ++It)
        {
            if (!It->IsIn(Package))
                continue;
            if (UClass* Class = Cast<UClass>(*It))
            {
                // The class's own Serialize would also visit the default values, so this calls the
                // parent's and adds the remaining references by hand.
                Class->UState::Serialize(*this);
                *this << Class->Dependencies << Class->ClassWithin;
            }
            else
                It->Serialize(*this);
        }
    }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Reference) override
    {
        const UObject* Object = LoadReference(Reference);
        if (UPackage* Package = Object ? Cast<UPackage>(Object->GetOutermost()) : nullptr)
            Packages.Set(Package, 1);
        return *this;
    }

    TMap<UPackage*, INT> Packages;
};

FScriptPackages::FScriptPackages()
{
    TArray<UPackage*> Found;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (const UClass* Class = static_cast<UClass*>(*It); Class->ScriptText)
            Found.AddUnique(Class->GetOuterUPackage());
    for (UPackage* Package : Found)
        Dependencies.Set(Package, FPackageReferences(Package).Packages);
    for (UPackage* Package : Found)
        Add(Package);
}

void FScriptPackages::Add(UPackage* Package)
{
    if (Visited.Find(Package))
        return;
    // Set before the recursion, which would otherwise never end for packages that refer to
    // themselves or each other.
    Visited.Set(Package, 1);
    // Packages without source text have no entry here and are skipped.
    for (const auto& Other : *Dependencies.Find(Package))
        if (Dependencies.Find(Other.Key))
            Add(Other.Key);
    Packages.AddItem(Package);
}

TArray<UPackage*> FScriptPackages::GetAffected(const TArray<UPackage*>& Changed) const
{
    TArray<UPackage*> Affected;
    for (UPackage* Package : Packages)
    {
        const auto IsUsed = [&](UPackage* Other)
        { return Dependencies.Find(Package)->Find(Other) != nullptr; };
        // One pass also finds indirect users: if C refers to B and B to A, a change in A adds A,
        // then B, then C.
        if (Changed.IndexOf(Package) != INDEX_NONE || std::ranges::any_of(Affected, IsUsed))
            Affected.AddItem(Package);
    }
    return Affected;
}

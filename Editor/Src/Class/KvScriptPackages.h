#pragma once

#include "Engine.h"

// The packages in memory whose classes have source text, and their dependencies on each other
class FScriptPackages
{
public:
    FScriptPackages();
    // sorted: each package comes after the packages that it depends on
    const TArray<UPackage*>& GetAll() const { return Packages; }

    // Returns the packages to compile after changes in some packages: the changed ones and all that depend on
    // them
    TArray<UPackage*> GetAffected(const TArray<UPackage*>& Changed) const;

private:
    void Add(UPackage* Package);

    TArray<UPackage*> Packages;
    TMap<UPackage*, TMap<UPackage*, INT>> Dependencies; // for each package, the packages that it refers to
    TMap<UPackage*, INT> Visited;
};

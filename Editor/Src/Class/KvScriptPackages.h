#pragma once

#include "Engine.h"

// The packages in memory whose classes have source text, and their dependencies on each other
class FScriptPackages
{
public:
    FScriptPackages();
    const TArray<UPackage*>& GetAll() const { return Packages; } // each after the packages that it depends on

    // Returns the packages to compile after changes in some of them: these and all that depend on them
    TArray<UPackage*> GetAffected(const TArray<UPackage*>& Changed) const;

private:
    void Add(UPackage* Package);

    TArray<UPackage*> Packages;
    TMap<UPackage*, TMap<UPackage*, INT>> Used; // the packages that each one refers to
    TMap<UPackage*, INT> Entered;
};

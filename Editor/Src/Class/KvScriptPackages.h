#pragma once

#include "Engine.h"

// The packages in memory whose classes have texts, and which of them are built on which
class FScriptPackages
{
public:
    FScriptPackages();
    const TArray<UPackage*>& GetAll() const { return Packages; } // each behind those that it is built on

    // Those that have to be compiled when these have changed: they, and all that are built on them
    TArray<UPackage*> GetAffected(const TArray<UPackage*>& Changed) const;

private:
    void Add(UPackage* Package);

    TArray<UPackage*> Packages;
    TMap<UPackage*, TMap<UPackage*, INT>> Used; // by each
    TMap<UPackage*, INT> Entered;
};

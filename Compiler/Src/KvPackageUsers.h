#pragma once

#include <span>
#include "Core.h"

// The packages whose files refer to some that are being made, directly or through others: loading one would bring back
// the old classes.
class FPackageUsers
{
public:
    explicit FPackageUsers(std::span<UPackage* const> Made);

    UBOOL Contains(FName Package);
    UBOOL HasClasses(FName Package) const { return ClassPackages.IndexOf(Package) != INDEX_NONE; }

private:
    TArray<FName> ReadImports(FName Package);

    TMap<FName, UBOOL> Known;
    TArray<FName> ClassPackages; // of those that were asked for
};

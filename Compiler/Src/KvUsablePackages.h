#pragma once

#include <span>
#include "Core.h"

// Tells which packages texts may use. Files that refer to packages that are being made, directly or through others, are
// left alone: loading one would bring back the old classes.
class FUsablePackages
{
public:
    explicit FUsablePackages(std::span<UPackage* const> Made);

    UBOOL Contains(FName Package); // and it has a file
    UBOOL HaveClasses(FName Package) const { return ClassPackages.IndexOf(Package) != INDEX_NONE; }

private:
    enum EUse
    {
        Missing,
        Usable,
        BuiltOnMade
    };
    EUse GetUse(FName Package);
    UBOOL ReadImports(FName Package, TArray<FName>& Imports);

    TMap<FName, EUse> Known;
    TArray<FName> ClassPackages; // of those that were asked for
};

#pragma once

#include <span>
#include "Core.h"

// Decides which package files may be loaded while packages are compiled. Excludes files that depend on a
// package being compiled, directly or through other packages, because loading them would bring back the old
// classes. If the packages are recompiled in memory (FClassSwap), files without types may still be used,
// because they contain only resources.
class FUsablePackages
{
public:
    FUsablePackages() = default; // for use while no package is being compiled
    FUsablePackages(UPackage* Made, std::span<UPackage* const> OthersMade);

    UBOOL Contains(FName Package); // whether the package has a file and may be used

    // Find the package that declares a class, struct or enumeration of this name. If there is none, FindOwner
    // returns NAME_None, and LoadOwner returns null.
    FName FindOwner(FName Type);
    UObject* LoadOwner(FName Type);

private:
    enum EUse : BYTE // whether a package can be used; later values are more restrictive
    {
        Missing,
        Usable,
        // Usable, although the package depends on one that is being recompiled in memory. This package
        // contains only resources, and no types that were compiled against the old classes.
        Things,
        Whole, // the package is being recompiled in memory
        BuiltOnMade
    };
    EUse GetUse(FName Package);
    static UBOOL ReadTables(FName Package, TArray<FName>& Imports, TArray<FName>& Types);
    void FindTypes();

    TMap<FName, EUse> Known;
    TMap<FName, FName> Owners; // maps the name of each type to the name of its package
    UBOOL HasTypes = 0;
};

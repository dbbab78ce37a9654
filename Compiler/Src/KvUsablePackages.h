#pragma once

#include <span>
#include "Core.h"

// Tells which packages texts may use. Files that refer to packages that are being made, directly or through others, are
// left alone: loading one would bring back the old classes.
class FUsablePackages
{
public:
    FUsablePackages(UPackage* Made, std::span<UPackage* const> OthersMade);

    UBOOL Contains(FName Package); // and it has a file

    // Loads the script package that has a class, struct or enumeration of that name; null without one.
    UObject* LoadOwner(FName Type);

private:
    enum EUse
    {
        Missing,
        Usable,
        BuiltOnMade
    };
    EUse GetUse(FName Package);
    static UBOOL ReadTables(FName Package, TArray<FName>& Imports, TArray<FName>& Types);
    void FindTypes();

    TMap<FName, EUse> Known;
    TMap<FName, FName> Owners; // packages, by the types in them
    UBOOL HasTypes = 0;
};

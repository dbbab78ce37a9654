#pragma once

#include <span>
#include "Core.h"

// Tells which packages texts may use. Files that refer to packages that are being made, directly or through others, are
// left alone: loading one would bring back the old classes. That can't happen where the packages are whole in memory. Then
// those without classes may be used: what these derive from isn't ready.
class FUsablePackages
{
public:
    FUsablePackages() = default; // nothing is being made
    FUsablePackages(UPackage* Made, std::span<UPackage* const> OthersMade);

    UBOOL Contains(FName Package); // and it has a file

    // The script package that has a class, struct or enumeration of that name: None or null without one
    FName FindOwner(FName Type);
    UObject* LoadOwner(FName Type);

private:
    enum EUse : BYTE // of a package, the best first
    {
        Missing,
        Usable,
        Things, // has no class, and needs packages that are whole in memory
        Whole,  // is made anew in memory
        BuiltOnMade
    };
    EUse GetUse(FName Package);
    static UBOOL ReadTables(FName Package, TArray<FName>& Imports, TArray<FName>& Types);
    void FindTypes();

    TMap<FName, EUse> Known;
    TMap<FName, FName> Owners; // packages, by the types in them
    UBOOL HasTypes = 0;
};

#pragma once

#include <span>
#include "Core.h"

// Decides which package files may be loaded while other packages are compiled. Excludes each file that
// depends on a package being compiled, directly or through other packages. Loading such a file would also
// load the old version of that package, with its old classes.
//
// There is one exception. FClassSwap recompiles packages that are already in memory, so their old files
// aren't loaded again. A file that depends on them may then be used if it contains only resources, such as
// textures. It is still excluded if it contains classes, structs or enumerations, because these were compiled
// against the old classes.
class FUsablePackages
{
public:
    // Use this constructor while no package is being compiled. All package files may be loaded then, because
    // only files that depend on a package being compiled are excluded.
    FUsablePackages() = default;
    FUsablePackages(UPackage* CompiledPackage, std::span<UPackage* const> OtherCompiledPackages);

    UBOOL Contains(FName Package); // whether the package has a file and may be used

    // Loads the package that declares a class, struct or enumeration of this name, preferably a class. Returns
    // null if there is none.
    UObject* LoadOwner(FName Type);
    FName FindOwnerOfClass(FName Class); // returns the package that declares the class, or NAME_None

private:
    // How a package can be used. The values are sorted by how much they restrict the packages that depend on
    // this one. To find out whether a package can be used, GetUse looks for the highest value among its
    // dependencies.
    enum EUse : BYTE
    {
        Missing,
        Usable,
        // The package may be used, although it depends on another package that is being recompiled in memory.
        // It contains only resources, such as textures. Classes, structs and enumerations would not be
        // usable, because they were compiled against the old classes.
        ResourcesOnly,
        Recompiled, // the package is being recompiled in memory
        Excluded
    };
    EUse GetUse(FName Package);
    struct FTables
    {
        TArray<FName> Imports; // the packages that this one needs
        TArray<FName> Types;   // classes, structs and enumerations
        TArray<FName> Classes;
    };
    static UBOOL ReadTables(FName Package, FTables& Tables);
    void FindTypes();

    TMap<FName, EUse> Known;
    // Map the name of each type, and of each class, to the name of its package
    TMap<FName, FName> Owners, ClassOwners;
    UBOOL HasTypes = 0;
};

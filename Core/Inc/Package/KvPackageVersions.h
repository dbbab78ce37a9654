#pragma once
// Keeps several versions of a package in memory. During a network game, a client uses the server's versions,
// while the installed files stay unchanged.
//
//     FPackageVersions Versions(Server->PackageMap);
//     if (LoadGame())
//         Versions.Commit();
//
// The constructor makes package names refer to the server's versions. If the game can't be loaded, Commit
// isn't called, and the destructor makes the names refer to the previous versions again.
//
// Each version is a package object of its own, and all versions have the same name. Looking up the name finds
// only one of them. The others stay in memory for objects that use them already. Packages with native code
// have only one version.

#include "Package/KvCoreNet.h"

class CORE_API FPackageVersions
{
public:
    // Makes the names of packages refer to the versions that the server uses. Server is the list of packages
    // that the server has announced. Each entry of the list points to a package in memory, which can be
    // another version than the server's. The constructor corrects these pointers, too.
    //
    // If Server is null, the names refer to the installed files again, also if these have changed since they were
    // opened.
    explicit FPackageVersions(UPackageMap* Server);
    // Undoes the work of the constructor, unless Commit was called: each package name refers to the same
    // version of its package as before.
    ~FPackageVersions();
    FPackageVersions(const FPackageVersions&) = delete;
    FPackageVersions& operator=(const FPackageVersions&) = delete;

    void Commit() { Replaced.Empty(); }

private:
    // Packages that the constructor has replaced: their names now refer to other versions. The destructor
    // makes the names refer to these packages again.
    TArray<UPackage*> Replaced;
};

// Returns the linker that reads this version of a package; null if its file isn't open
CORE_API ULinkerLoad* FindLoader(const UObject* Package);

// Read and write the GUID in a package's file. Each save of the package changes the GUID. Reading returns
// zeros if the file isn't a package. Writing throws a message if it fails.
CORE_API FGuid appReadPackageGuid(const TCHAR* Filename);
CORE_API void appWritePackageGuid(const TCHAR* Filename, FGuid Guid);

// Saves a package that a tool has made, like UObject::SavePackage. First copies the file of an old package to
// NAME.old if the user may have made it by other means, and tells him so: if it has objects that the new package
// lacks, or if it was edited in the level editor. Tells the user what goes wrong, and returns 0 then.
CORE_API UBOOL appSaveToolPackage(UPackage* Package, UObject* Base, DWORD TopLevelFlags,
                                  const FString& Filename);

// Returns whether a file is the package with this GUID
CORE_API UBOOL appIsPackageFile(const TCHAR* Filename, const FGuid& Guid);

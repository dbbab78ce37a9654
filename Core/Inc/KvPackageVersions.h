#pragma once
// Several versions of a package in memory: who joins a game uses the server's files, while his own stay as they are.
//
//     FPackageVersions Versions(Server->PackageMap);
//     if (LoadGame())
//         Versions.Keep();
//
// Each version has a package object of its own, with the same name. The name leads to one of them, and the others serve
// the objects that use them already. Packages with native code have one version.

#include "KvCoreNet.h"

class CORE_API FPackageVersions
{
public:
    // Makes the names of packages lead to the versions that a server announced, and updates its list. Without a list they
    // lead to the installed files.
    explicit FPackageVersions(UPackageMap* Server);
    // Gives the names back, unless Keep was called.
    ~FPackageVersions();
    FPackageVersions(const FPackageVersions&) = delete;
    FPackageVersions& operator=(const FPackageVersions&) = delete;

    void Keep() { Replaced.Empty(); }

private:
    TArray<UPackage*> Replaced; // their names lead to other versions now
};

// Whether a file is the package with this GUID
CORE_API UBOOL appIsPackageFile(const TCHAR* Filename, const FGuid& Guid);

#pragma once
// Several versions of a package in memory: a guest uses the server's files, while the installed ones stay
// unchanged.
//
//     FPackageVersions Versions(Server->PackageMap);
//     if (LoadGame())
//         Versions.Keep();
//
// Each version has a package object of its own, all with the same name. Looking up the name finds one of
// them; the others serve the objects that use them already. Packages with native code have only one version.

#include "KvCoreNet.h"

class CORE_API FPackageVersions
{
public:
    // Makes package names refer to the versions that a server announced, and updates its list. With null,
    // they refer to the installed files.
    explicit FPackageVersions(UPackageMap* Server);
    // Undoes that, unless Keep was called.
    ~FPackageVersions();
    FPackageVersions(const FPackageVersions&) = delete;
    FPackageVersions& operator=(const FPackageVersions&) = delete;

    void Keep() { Replaced.Empty(); }

private:
    TArray<UPackage*> Replaced; // their names lead to other versions now
};

// Whether a file is the package with this GUID
CORE_API UBOOL appIsPackageFile(const TCHAR* Filename, const FGuid& Guid);

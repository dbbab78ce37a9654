#pragma once
// Packages announced by a server, or at the start of a demo.

#include "Package/KvCoreNet.h"

// Returns whether a name is a plain package name. Other names could make the loader read settings or open
// other files.
UBOOL IsPackageName(const FString& Name);

// Returns a package's name as the value of a key in a text message, such as PKG=. Adds quotes if the name
// contains a blank or a comma.
FString QuoteIfNeeded(const TCHAR* Name);

// Parses a line "USES GUID=... PKG=..." and adds the package to the list. Returns null for an invalid line.
// Ignores the line's FNAME.
FPackageInfo* AddAnnouncedPackage(UPackageMap* Map, const TCHAR* Line);

// Returns whether the server or the demo has announced a package of this name.
UBOOL IsAnnounced(const UPackageMap* Map, const FString& Name);

// Removes an optional package from the list of packages that a server uses with one client, because this
// client doesn't want to download it. The client removes the package from its own list, too. Both lists must
// be the same: the objects in their packages are numbered in the order of the list, and network packets refer
// to objects by these numbers.
void SkipPackage(UPackageMap* Map, const FGuid& Guid);

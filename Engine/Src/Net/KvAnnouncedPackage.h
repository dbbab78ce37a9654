#pragma once
// Packages announced by a server, or at the start of a demo.

#include "KvCoreNet.h"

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

// Removes an optional package that the client doesn't want to download. Client and server must both call
// this, because the list determines the indices of all objects in network packets.
void SkipPackage(UPackageMap* Map, const FGuid& Guid);

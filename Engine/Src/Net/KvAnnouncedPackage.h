#pragma once
// The packages that a server announces, and a recording at its beginning.

#include "KvCoreNet.h"

// Only a plain name means a package: others make the loaders read settings, or open files elsewhere.
UBOOL IsPackageName(const FString& Name);

// A name behind a key such as PKG=. Readers would take only the first word of one with blanks, unless it is quoted.
FString ToValue(const TCHAR* Name);

// Adds what the line "USES GUID=... PKG=..." announces to the list; null if that is no package. FNAME isn't read.
FPackageInfo* AddAnnouncedPackage(UPackageMap* Map, const TCHAR* Line);

// Whether a package of this name is on the list
UBOOL IsAnnounced(const UPackageMap* Map, const FString& Name);

// A client goes without an optional package. Both ends take it off their lists, as these number everything.
void SkipPackage(UPackageMap* Map, const FGuid& Guid);

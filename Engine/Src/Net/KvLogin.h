#pragma once
// Logins: their versions, and the steps that both ends take.

#include "Net/KvNetConnection.h"

constexpr INT NET_VERSION = ENGINE_VERSION;
constexpr INT MIN_NET_VERSION = ENGINE_NET_VERSION;
constexpr INT LAST_STAYING_VERSION = 420; // clients up to this one don't leave when they are refused

// Tells the other end that this is over. The connection ends once it has heard.
void CloseControlChannel(UNetConnection* Connection);

// Ends a login that fails.
void RefuseLogin(UNetConnection* Connection);

// Opens the files of all packages in the list that have none open, each by its GUID: a downloaded one isn't found by name.
// LoadFlags tell what a failure does; a batch of loading must be open.
void OpenPackages(UPackageMap* Map, DWORD LoadFlags);

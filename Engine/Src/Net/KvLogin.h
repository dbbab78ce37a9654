#pragma once
// Logins: protocol versions, and steps that client and server share.

#include "Net/KvNetConnection.h"

constexpr INT NET_VERSION = ENGINE_VERSION;
constexpr INT MIN_NET_VERSION = ENGINE_NET_VERSION;
// Clients up to this version don't disconnect when they are refused.
constexpr INT LAST_VERSION_WITHOUT_DISCONNECT = 420;

// Closes the control channel. The connection ends when the other end has acknowledged that.
void CloseControlChannel(UNetConnection* Connection);

// Refuses a client's login, and closes its control channel.
void RefuseLogin(UNetConnection* Connection);

// The reason that DismissGuests gives to the guests
constexpr const TCHAR* SERVER_ENDED = TEXT("The server has ended");

// Tells a server's guests that it ends. Without that, guests who are still logging in would try again (CanLogInAgain).
void DismissGuests(const UNetDriver* Driver);

// Returns whether a server has closed the connection during the login or just after it, without refusing the client.
// That happens when the server changes its level. The client can log in again, and joins in the next level.
UBOOL CanLogInAgain(const UNetConnection* Server);

// Opens the files of all packages in the list by their GUID, because downloaded files aren't found by name.
// LoadFlags decide what a failure does. Call it between BeginLoad and EndLoad.
void OpenPackages(UPackageMap* Map, DWORD LoadFlags);

#pragma once
// Script that came from a server. Whoever joins a game runs the server's packages, so their code reaches no files,
// programs, settings or clipboard.

#include "KvScript.h"

constexpr DWORD PKG_Downloaded = 0x4000; // the package's file lay in the download cache; never stored

// Marks a member that tells what the player has typed: whatever a server's script does, it stays. Never stored
constexpr DWORD PROP_Typed = 0x01000000;

// Whether a package file lies in the download cache
CORE_API UBOOL appIsDownloaded(const TCHAR* PackageFile);

// Whether an object belongs to such a package
CORE_API UBOOL appIsFromServer(const UObject* Object);

// For natives that only installed script may call: when the code that calls, or any caller of it, came from a server,
// this warns and answers 1.
CORE_API UBOOL appRefuseServerScript(FFrame& Stack, const TCHAR* Native);

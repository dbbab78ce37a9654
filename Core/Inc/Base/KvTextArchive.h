#pragma once
// Functions that save text to an archive.

#include "Core.h"

// Returns whether each of Count characters fits into one byte.
CORE_API UBOOL appIsPureAnsi(const TCHAR* Text, INT Count);
// Saves a text in the same form as an FString, without creating one.
CORE_API void appSaveText(FArchive& Ar, const TCHAR* Text);

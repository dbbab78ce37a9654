#pragma once

#include "Base/KvString.h"

// Returns a name for the copy of a file that is about to be replaced: NAME.old, NAME.old2, and so on. It is free, or
// that of an older copy with the same content.
CORE_API FString appGetOldName(const FString& Filename);

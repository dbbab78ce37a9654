#pragma once

#include "KvString.h"

// Returns a free name for the copy of a file that is about to be replaced: NAME.old, NAME.old2, and so on.
CORE_API FString appGetOldName(const FString& Filename);

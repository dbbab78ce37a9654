#pragma once

#include "Base/KvString.h"

// Returns the text of an address for the log, with the value of "Password=" replaced by stars.
CORE_API FString appHidePasswords(const FString& Text);

#pragma once

#include "KvString.h"

// A text with addresses in it, as the log may show it: "Password=..." has stars.
CORE_API FString appHidePasswords(const FString& Text);

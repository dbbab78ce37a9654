#pragma once

#include "KvClass.h"

// Returns the script offset of a label in the state's own code, or INDEX_NONE.
CORE_API INT FindLabel(const UState* State, FName Label);

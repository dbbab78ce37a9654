#pragma once

#include "KvClass.h"

// The place in the script behind a label of the state's own code; INDEX_NONE if it has no such label
CORE_API INT FindLabel(const UState* State, FName Label);

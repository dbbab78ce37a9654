#pragma once
// Compiles the code of functions and states, and replication conditions.

#include "KvExpressions.h"

// Compile the tokens from First up to, but not including, Last. Errors are added to the messages; each error
// skips one statement.
FCode CompileBody(const FCodeContext& Context, INT First, INT Last);
FCode CompileCondition(const FCodeContext& Context, INT First, INT Last);

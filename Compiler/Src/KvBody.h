#pragma once
// Compiles the code of functions and states, and replication conditions.

#include "KvExpressions.h"

// Both compile the tokens from First up to Last. Errors are added to the messages; each skips one statement.
FCode CompileBody(const FCodeContext& Context, INT First, INT Last);
FCode CompileCondition(const FCodeContext& Context, INT First, INT Last);

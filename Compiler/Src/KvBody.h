#pragma once
// Compiles the code of functions and states, and replication conditions.

#include "KvExpressions.h"

// Compile the tokens from First up to, but not including, Last. Errors are added to the messages; each error
// skips one statement.
FCode CompileBody(const FCodeContext& Context, INT First, INT Last);
FCode CompileCondition(const FCodeContext& Context, INT First, INT Last);

// Returns whether the word begins a statement, such as "switch". A function of this name can't be called.
UBOOL BeginsStatement(FName Word);

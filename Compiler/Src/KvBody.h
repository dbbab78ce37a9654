#pragma once
// The code of functions, states and replication conditions.

#include "KvExpressions.h"

// Mistakes are noted, and cost a statement each.
FCode CompileBody(const FCodeContext& Context, INT First, INT Last);
FCode CompileCondition(const FCodeContext& Context, INT First, INT Last);

#pragma once

#include "Object/KvClass.h"

// Returns the script offset of a label in the state's own code, or INDEX_NONE.
CORE_API INT FindLabel(const UState* State, FName Label);

// Returns the probe events that objects of the class handle in a state, as bits of FStateFrame::ProbeMask.
QWORD GetProbeMask(const UClass* Class, const UState* State);

// Lets an object continue in the state in which it began, without calling BeginState. Its old state no longer exists.
void BeginInitialState(UObject* Object);

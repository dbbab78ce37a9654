#pragma once
// Objects of a class that gives way to one that is loaded again.

#include "Core.h"

// Their state code waits from here on: its script goes with the class. FinishReload lets it go on in the new one.
void StopStateCode(UClass* Class);

#pragma once
// Suspends the state code of objects while their class is being reloaded.

#include "Core.h"

// Suspends the state code of all objects of the class, because its script is about to be replaced.
// FinishReload resumes it in the new script.
void StopStateCode(UClass* Class);

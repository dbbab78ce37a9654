#pragma once

#include "Core.h"

// Advice for the user, such as where unsaved work was stored. If a fatal error ends the program, the advice
// is shown before the error's message. Empty if there is no advice.
extern CORE_API TCHAR GErrorAdvice[4096];

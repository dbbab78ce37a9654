#pragma once

#include "Core.h"

// Advice for the user in case the program ends by an error now, such as where his work was saved. It is shown
// before the error's message. Empty: no advice.
extern CORE_API TCHAR GErrorAdvice[4096];

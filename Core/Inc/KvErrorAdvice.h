#pragma once

#include "Core.h"

// What the user should know if the program ends by an error now. Stands before the error's own message. Empty: nothing.
extern CORE_API TCHAR GErrorAdvice[4096];

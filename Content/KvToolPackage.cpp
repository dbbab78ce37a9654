/*
 * Sets GPackage from the macro TOOL_PACKAGE, at most 63 characters plus the terminator.
 */
#include "Core.h"

TCHAR GPackage[64] = TEXT(TOOL_PACKAGE);

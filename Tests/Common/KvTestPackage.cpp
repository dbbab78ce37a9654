/*
 * Defines GPackage from the macro TEST_PACKAGE, with room for 63 characters and the terminator.
 */
#include "Core.h"

TCHAR GPackage[64] = TEXT(TEST_PACKAGE);

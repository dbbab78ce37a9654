/*
 * Defines the global package name, "Editor", for this module's code.
 */
#include "Core.h"

TCHAR GPackage[64] = TEXT("Editor");

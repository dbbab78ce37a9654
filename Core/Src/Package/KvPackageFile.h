#pragma once

#include "Core.h"

// The name of the package that a file is named after
FString GetPackageName(const TCHAR* Filename);

#pragma once
// The script packages that ship. There is no script source: each package is declared here, in native code, and
// "kvcc make" saves it.

#include "Core.h"
#include "KvAssembler.h"
#include "KvMemberTable.h"

#define SCRIPT_PACKAGE(Name) void Declare##Name(UPackage* Package);
#include "KvPackageList.h" // made from the names in Content/CMakeLists.txt
#undef SCRIPT_PACKAGE

void MakeEngineFonts(UPackage* Package);

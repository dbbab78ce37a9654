#pragma once
// The script packages that ship. There is no script source: each package is declared here, in native code, and
// "kvcc make" saves it. A package may use the classes of those that are declared before it.

#include "Core.h"
#include "KvAssembler.h"
#include "KvMemberTable.h"

void DeclareCore(UPackage* Package);
void DeclareEngine(UPackage* Package);
void DeclareSamples(UPackage* Package);

void MakeEngineFonts(UPackage* Package);

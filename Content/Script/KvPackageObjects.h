#pragma once
// Objects other than classes in script packages, such as fonts. "kvcc make" creates them before it compiles
// the class texts, which may refer to them.

#include "Core.h"
#include "KvAssembler.h"

void MakeEngineFonts(UPackage* Package);

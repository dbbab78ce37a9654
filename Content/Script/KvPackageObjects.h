#pragma once
// Objects that script packages hold beside their classes. "kvcc make" adds them before it reads the texts, which may name
// them.

#include "Core.h"
#include "KvAssembler.h"

void MakeEngineFonts(UPackage* Package);

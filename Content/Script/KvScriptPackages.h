#pragma once
// What script packages hold beside the classes of their texts. "kvcc make" adds it before it reads the texts, which may
// name it.

#include "Core.h"
#include "KvAssembler.h"
#include "KvMemberTable.h"

void DeclareCore(UPackage* Package);
void DeclareEngine(UPackage* Package);
void MakeEngineFonts(UPackage* Package);

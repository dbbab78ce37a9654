#pragma once
// Calls of script functions that run on another machine.

#include "KvEngineTypes.h"

class UPackageMap;

// The parameters of a call, into a bunch or out of one. Parms is their block, empty before it is read.
void SerializeCall(FArchive& Ar, UPackageMap* Map, const UFunction* Function, BYTE* Parms);

#pragma once
// Calls of script functions on another machine.

#include "KvEngineTypes.h"

class UPackageMap;

// Writes the parameters of a remote function call to a bunch, or reads them. Parms is their memory, initially
// empty when reading.
void SerializeCall(FArchive& Ar, UPackageMap* Map, const UFunction* Function, BYTE* Parms);

#pragma once
// Calls of script functions on another machine.

#include "KvEngineTypes.h"

class UPackageMap;

// Writes the parameters of a remote function call to a network message, or reads them from one. Parms is the
// memory of the parameters. Fill it with zeros before reading, because parameters that are zero aren't sent.
void SerializeCall(FArchive& Ar, UPackageMap* Map, const UFunction* Function, BYTE* Parms);

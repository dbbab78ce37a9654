#pragma once

#include "Base/KvTypes.h"

// Returns whether the process that had this id at this time, in seconds since 1970, is still running. The
// time is needed because another process can get the same id later, especially after a restart of the system.
CORE_API UBOOL IsRunning(INT Process, SQWORD Time);

#pragma once

#include "KvTypes.h"

CORE_API UBOOL IsRunning(INT Process); // Process is the id of any process on this machine

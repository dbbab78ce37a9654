#pragma once

#include "KvTypes.h"

CORE_API UBOOL IsRunning(INT Process); // any process of this machine

#pragma once

#include "KvTypes.h"

UBOOL IsRunning(INT Process); // any process of this machine

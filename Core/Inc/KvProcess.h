#pragma once

#include "KvTypes.h"

CORE_API UBOOL IsRunning(INT Process); // whether a process with this id runs on this machine

#pragma once
// Steps of appPlatformInit that are implemented in other files.

#include "Core.h"

void MeasureProcessor();
void InstallBreakHandler();

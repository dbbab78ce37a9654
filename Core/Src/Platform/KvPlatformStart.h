#pragma once
// The steps of appPlatformInit that have files of their own.

#include "Core.h"

void MeasureProcessor();
void InstallBreakHandler();

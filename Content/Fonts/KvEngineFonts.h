#pragma once

#include "Core.h"

// Creates the canvas's bitmap fonts in the package Engine. "kvcc make" calls this before it compiles the package's class texts,
// which refer to the fonts.
void MakeEngineFonts(UPackage* Package);

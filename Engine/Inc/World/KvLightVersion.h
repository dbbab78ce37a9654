#pragma once
#include "Engine.h"

// Returns a new number for FLightMapIndex::Version, which no other light map has had since the program
// started. A cached copy of a light map is up to date if it was made with the light map's current number.
ENGINE_API INT NewLightVersion();

#pragma once
#include "Engine.h"

// Returns a new number for FLightMapIndex::Version, which no other light map has had since the program
// started. A cached copy of a light map is up to date if its number is equal.
ENGINE_API INT NewLightVersion();

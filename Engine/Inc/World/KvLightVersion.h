#pragma once
#include "Engine.h"

// A number for the member Spare of a light map that was computed or loaded. No two light maps of a run share one, also after a
// build or an undo: a copy that was made under the same number is up to date.
ENGINE_API INT NewLightVersion();

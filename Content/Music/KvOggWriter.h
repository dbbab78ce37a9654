#pragma once

#include <vector>
#include "KvTypes.h"

// Packs samples from -1 to 1, left and right, as an Ogg Vorbis file. False: it can't be written.
bool WriteOgg(const char* Name, const std::vector<FLOAT> (&Sides)[2], INT SampleRate);

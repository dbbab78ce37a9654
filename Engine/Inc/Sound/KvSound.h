#pragma once
// Sounds.

#include "KvEngineTypes.h"

// A sound.
class ENGINE_API KV_RECORD USound : public UObject
{
    KV_OBJECT_CLASS(USound, UObject, 0)
};

#pragma once
// Levels.

#include "KvEngineTypes.h"

// A level: its actors and the world around them.
class ENGINE_API KV_RECORD ULevel : public UObject
{
    KV_OBJECT_CLASS(ULevel, UObject, 0)
};

#pragma once
// The particles of a system.

#include "KvEngineTypes.h"

// The particles of a system.
class ENGINE_API KV_RECORD UParticleList : public UObject
{
    KV_OBJECT_CLASS(UParticleList, UObject, 0)
};

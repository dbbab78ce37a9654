#pragma once
// The particles of a system.

#include "World/KvPrimitive.h"

// The particles of a system.
class ENGINE_API KV_RECORD UParticleList : public UPrimitive
{
    KV_OBJECT_CLASS(UParticleList, UPrimitive, 0)
};

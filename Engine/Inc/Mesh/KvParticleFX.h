#pragma once
// Particle systems.

#include "Actor/KvActor.h"

// A particle system.
class ENGINE_API KV_RECORD AParticleFX : public AActor
{
    KV_OBJECT_CLASS(AParticleFX, AActor, 0)
public:
#define KV_MEMBERS "Members/KvParticleFXMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AParticleFX) == 1052);

#pragma once
// Wind.

#include "Actor/KvActor.h"

// Moves particles.
class ENGINE_API KV_RECORD AWind : public AActor
{
    KV_OBJECT_CLASS(AWind, AActor, 0)
public:
#define KV_MEMBERS "Members/KvWindMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AWind) == 724);

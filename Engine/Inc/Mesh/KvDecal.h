#pragma once
// Marks on surfaces.

#include "Actor/KvActor.h"

// A mark on the surfaces of the world.
class ENGINE_API KV_RECORD ADecal : public AActor
{
    KV_OBJECT_CLASS(ADecal, AActor, 0)
public:
#define KV_MEMBERS "Members/KvDecalMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(ADecal) == 704);

#pragma once
// Gestures, which the player draws with the mouse.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

// The shape of a gesture that the player can draw with the mouse. Particle systems can emit particles along
// such a shape.
class ENGINE_API KV_RECORD UGesture : public UObject
{
    KV_OBJECT_CLASS(UGesture, UObject, 0)
public:
#define KV_MEMBERS "Members/KvGestureMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(UGesture) == 64);

#pragma once
// Mouse gestures.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// A sign that can be drawn with the mouse.
class ENGINE_API KV_RECORD UGesture : public UObject
{
    KV_OBJECT_CLASS(UGesture, UObject, 0)
public:
#define KV_MEMBERS "Members/KvGestureMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(UGesture) == 64);

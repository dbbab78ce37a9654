#pragma once
// The canvas.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Draws texts and pictures over the view.
class ENGINE_API KV_RECORD UCanvas : public UObject
{
    KV_OBJECT_CLASS(UCanvas, UObject, 0)
public:
#define KV_MEMBERS "Members/KvCanvasMembers.h"
#include "KvMembers.h"
};

#pragma once
// The world's geometry.

#include "KvEngineTypes.h"

// The faces and the space of a level or a brush.
class ENGINE_API KV_RECORD UModel : public UObject
{
    KV_OBJECT_CLASS(UModel, UObject, 0)
};

#pragma once
// Palettes.

#include "KvEngineTypes.h"

// 256 colours.
class ENGINE_API KV_RECORD UPalette : public UObject
{
    KV_OBJECT_CLASS(UPalette, UObject, 0)
};

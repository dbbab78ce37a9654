#pragma once
// Fonts.

#include "KvEngineTypes.h"

// The characters of a font, on pages.
class ENGINE_API KV_RECORD UFont : public UObject
{
    KV_OBJECT_CLASS(UFont, UObject, 0)
};

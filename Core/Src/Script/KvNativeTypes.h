#pragma once
// What the numbered natives return. Those of the root class are known from the start, others when a script
// function declares them.

#include "Core.h"

struct FNativeType
{
    BYTE Kind; // EValueKind: VALUE_None for nothing, VALUE_Unknown until a declaration tells
    BYTE Size;
};
FNativeType GetNativeType(INT iNative);

#pragma once
// Defines the handlers of conversion tokens, which have one operand. For example:
//
//     KV_CONVERSION(FVector, RotatorToVector, (FRotator R), R.Vector())

#include "Script/KvNativeFunction.h"

#define KV_CONVERSION(Type, Name, Parms, ...)                                                                \
    KV_NATIVE_BODY(Conversion, Type, UObject, Name, Parms)                                                   \
    {                                                                                                        \
        return __VA_ARGS__;                                                                                  \
    }

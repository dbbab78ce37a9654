#pragma once
// Stands in for operations whose code isn't written yet, so that their callers run: each notes its name in the log
// once and gives an empty value. The real body replaces it without a change here.
//
//     KV_UNWRITTEN(UBOOL, APawn::PickWallAdjust, ())

#include "KvEngineTypes.h"

#define KV_UNWRITTEN(TResult, Name, Parms)                                                                   \
    __attribute__((weak)) TResult Name Parms                                                                 \
    {                                                                                                        \
        static UBOOL IsNoted = 0;                                                                            \
        if (!std::exchange(IsNoted, 1))                                                                      \
            GLog->Log(TEXT(#Name) TEXT(" isn't written yet"));                                               \
        return std::type_identity_t<TResult>();                                                              \
    }

#pragma once
// A string parameter that a native only reads.

#include "Core.h"

// Refers to the caller's variable instead of copying it, as long as the parameters behind it can't change that.
class FTextParm
{
public:
    explicit FTextParm(FFrame& Stack);
    FTextParm(const FTextParm&) = delete;
    FTextParm& operator=(const FTextParm&) = delete;

    const FString& operator*() const { return Variable ? *Variable : Value; }

private:
    const FString* Variable = nullptr;
    FString Value;
};

#pragma once

#include "Core.h"
#include "KvTrim.h"

// Returns the text of a value in the form that ImportText reads. People type blanks in lists, and a decimal comma.
inline FString appGetTypedValue(const UProperty* Property, const FString& Typed)
{
    if (Property->IsA(UFloatProperty::StaticClass()))
        return appGetNumberText(Typed);
    if (Property->IsA(UStrProperty::StaticClass()))
        return Typed; // only texts can begin with a blank
    return appTrimList(Typed);
}

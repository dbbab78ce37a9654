#pragma once

#include <algorithm>
#include "Core.h"
#include "KvTrim.h"

// Returns the text of a value in the form that ImportText reads. People type blanks in lists, and a decimal comma.
inline FString appGetTypedValue(const UProperty* Property, const FString& Typed)
{
    if (Property->IsA(UFloatProperty::StaticClass()))
        return appGetNumberText(Typed);
    if (Property->IsA(UStrProperty::StaticClass()))
        return Typed; // only texts can begin with a blank
    const FString Text = appTrimList(Typed);
    const auto IsSpecial = [](TCHAR c) { return appStrchr(TEXT("\"\\;"), c) != nullptr; };
    if (Property->IsA(UNameProperty::StaticClass()) && std::none_of(*Text, *Text + Text.Len(), IsSpecial))
        return FString(TEXT("\"")) + Text + TEXT("\""); // without quotes, a name ends at a blank or a dot
    return Text;
}

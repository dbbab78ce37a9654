#pragma once

#include <algorithm>
#include "Core.h"
#include "KvTrim.h"

// Returns the text of a value in the form that ImportText reads. People type blanks in lists, a decimal comma, and names
// as in scripts, such as 'Door'.
inline FString appGetTypedValue(const UProperty* Property, const FString& Typed)
{
    if (Property->IsA(UFloatProperty::StaticClass()))
        return appGetNumberText(Typed);
    if (Property->IsA(UStrProperty::StaticClass()))
        return Typed; // only texts can begin with a blank
    if (!Property->IsA(UNameProperty::StaticClass()))
        return appTrimList(Typed);
    FString Name = appTrimBlanks(Typed);
    if (Name.Len() > 1 && Name.Left(1) == TEXT("'") && Name.Right(1) == TEXT("'"))
        Name = Name.Mid(1, Name.Len() - 2);
    const auto IsSpecial = [](TCHAR c) { return appStrchr(TEXT("\"\\;"), c) != nullptr; };
    if (std::any_of(*Name, *Name + Name.Len(), IsSpecial))
        return Name;
    return FString(TEXT("\"")) + Name + TEXT("\""); // without quotes, a name ends at a blank or a dot
}

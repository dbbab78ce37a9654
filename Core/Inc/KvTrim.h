#pragma once

#include "KvString.h"

// Returns the text without the spaces and tabs at its ends.
inline FString appTrimBlanks(const FString& Text)
{
    const auto IsBlank = [](TCHAR c) { return c == ' ' || c == '\t'; };
    INT Begin = 0, End = Text.Len();
    while (Begin < End && IsBlank((*Text)[Begin]))
        Begin++;
    while (End > Begin && IsBlank((*Text)[End - 1]))
        End--;
    return Text.Mid(Begin, End - Begin);
}

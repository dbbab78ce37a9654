#pragma once

#include "Base/KvString.h"

inline UBOOL appIsBlank(TCHAR c)
{
    return c == ' ' || c == '\t';
}

// Returns the text without the spaces and tabs at its ends.
inline FString appTrimBlanks(const FString& Text)
{
    INT Begin = 0, End = Text.Len();
    while (Begin < End && appIsBlank((*Text)[Begin]))
        Begin++;
    while (End > Begin && appIsBlank((*Text)[End - 1]))
        End--;
    return Text.Mid(Begin, End - Begin);
}

// Returns the text of a number with a decimal point. Number pads type a comma where the language has a decimal
// comma.
inline FString appGetNumberText(const FString& Typed)
{
    const FString Text = appTrimBlanks(Typed);
    const INT Comma = Text.InStr(TEXT(","));
    return Comma == INDEX_NONE ? Text : Text.Left(Comma) + TEXT(".") + Text.Mid(Comma + 1);
}

#pragma once

#include "KvString.h"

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

// Returns the text of a list or a struct without the blanks beside its punctuation, such as that in "(X=1, Y=2)".
// Blanks in quotes stay.
inline FString appTrimList(const FString& Text)
{
    const auto IsPunctuation = [](TCHAR c) { return !c || appStrchr(TEXT("(),="), c); };
    FString Result;
    UBOOL IsQuoted = 0;
    TCHAR Last = 0; // the last character that isn't a blank
    for (const TCHAR* Cursor = *Text; *Cursor; Cursor++)
    {
        if (IsQuoted && Cursor[0] == '\\' && Cursor[1]) // in quotes, a backslash escapes the next character
            Result += FString::Chr(*Cursor++);
        else
            IsQuoted ^= *Cursor == '"';
        if (IsQuoted || !appIsBlank(*Cursor))
            Last = *Cursor;
        else
        {
            const TCHAR* Next = Cursor;
            while (appIsBlank(*Next))
                Next++;
            if (IsPunctuation(Last) || IsPunctuation(*Next))
                continue;
        }
        Result += FString::Chr(*Cursor);
    }
    return Result;
}

// Returns the text of a number with a decimal point. Number pads type a comma where the language has a decimal
// comma.
inline FString appGetNumberText(const FString& Typed)
{
    const FString Text = appTrimBlanks(Typed);
    const INT Comma = Text.InStr(TEXT(","));
    return Comma == INDEX_NONE ? Text : Text.Left(Comma) + TEXT(".") + Text.Mid(Comma + 1);
}

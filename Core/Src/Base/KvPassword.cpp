/*
 * Masks the values of PASSWORD= options in a text, so that it can be logged.
 */
#include "Base/KvPassword.h"

FString appHidePasswords(const FString& Text)
{
    const FString Key = TEXT("PASSWORD=");
    FString Result, Rest = Text;
    // Searches an uppercase copy, so any case matches; its positions also apply to Rest.
    for (INT Position; (Position = Rest.Caps().InStr(Key)) >= 0;)
    {
        Position += Key.Len();
        Result += Rest.Left(Position) + TEXT("***");
        while (Position < Rest.Len() && !appStrchr(TEXT("?# \""), (*Rest)[Position]))
            Position++;
        Rest = Rest.Mid(Position);
    }
    return Result + Rest;
}

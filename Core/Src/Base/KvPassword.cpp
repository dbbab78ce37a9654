#include "KvPassword.h"

FString appHidePasswords(const FString& Text)
{
    const FString Key = TEXT("PASSWORD=");
    FString Result, Rest = Text;
    for (INT Place; (Place = Rest.Caps().InStr(Key)) >= 0;)
    {
        Place += Key.Len();
        Result += Rest.Left(Place) + TEXT("***");
        while (Place < Rest.Len() && !appStrchr(TEXT("?# \""), (*Rest)[Place]))
            Place++;
        Rest = Rest.Mid(Place);
    }
    return Result + Rest;
}

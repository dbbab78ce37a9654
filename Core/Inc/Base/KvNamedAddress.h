#pragma once

#include "Base/KvParse.h"
#include "Base/KvTrim.h"

// Returns the map or address that a command line names: its first word that is neither a switch, such as -LOG, nor a
// setting, such as LOG="a b.log". Moves Line behind it. Returns an empty text if there is none.
inline FString appGetNamedAddress(const TCHAR*& Line)
{
    while (*Line)
    {
        const TCHAR* Key = Line;
        while (appIsAlnum(*Key))
            Key++;
        if (!appIsBlank(*Line) && *Line != '-' && *Key != '=')
            return ParseToken(Line, 0);
        for (UBOOL IsQuoted = 0; *Line && (IsQuoted || !appIsBlank(*Line)); Line++)
            IsQuoted ^= *Line == '"';
        while (appIsBlank(*Line))
            Line++;
    }
    return FString();
}

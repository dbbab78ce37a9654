// Small utilities on texts.

#include "Core.h"

// Splits Src at each percent sign, so pieces are in turn outside and inside a pair of them. With
// b=X, "a %b% c" gives "a X c". A name that isn't in Map stays as it was, with its percent signs,
// and so does a last one without a partner: "50%" stays "50%".
FString appFormat(const FString& Src, const TMultiMap<FString, FString>& Map)
{
    FString Result;
    const TCHAR* Rest = *Src;
    for (UBOOL Inside = 0;; Inside = !Inside)
    {
        const TCHAR* Percent = appStrchr(Rest, '%');
        const FString Piece(Percent ? INT(Percent - Rest) : appStrlen(Rest), Rest);
        const FString* Value = Inside ? Map.Find(Piece) : &Piece;
        if (Value)
            Result += *Value;
        else
            Result += FString(TEXT("%")) + Piece + (Percent ? TEXT("%") : TEXT(""));
        if (!Percent)
            return Result;
        Rest = Percent + 1;
    }
}

const TCHAR* appSpc(INT Num)
{
    // All callers share this one buffer, so a later call with another Num changes the text that an
    // earlier call returned.
    constexpr INT MaxSpaces = 256;
    static TCHAR Spaces[MaxSpaces + 1];
    static INT Count = 0;
    Num = Clamp(Num, 0, MaxSpaces);
    if (Num != Count)
    {
        for (INT i = 0; i < Num; i++)
            Spaces[i] = ' ';
        Spaces[Num] = 0;
        Count = Num;
    }
    return Spaces;
}

void appTrimSpaces(ANSICHAR* Text)
{
    // Stops at one character, so a text of blanks only keeps one.
    for (size_t Length = std::strlen(Text); Length > 1 && Text[Length - 1] == ' '; Length--)
        Text[Length - 1] = 0;
}

const TCHAR* appFExt(const TCHAR* Filename)
{
    if (const TCHAR* Drive = appStrchr(Filename, ':'))
        Filename = Drive + 1;
    // Without a dot, the whole name after the last slash is returned.
    for (const TCHAR Separator : {'/', '.'})
        while (const TCHAR* Found = appStrchr(Filename, Separator))
            Filename = Found + 1;
    return Filename;
}

UBOOL appIsPureAnsi(const TCHAR* Text)
{
    for (; *Text; Text++)
        if (*Text > 255)
            return 0;
    return 1;
}

// Vectors and rotators from text.

#include "World/KvVectorText.h"

// Reads vectors and rotators from text, either directly or from the parentheses after a name. The
// named variants cut out the text in parentheses into a local buffer of this size, and then call
// the direct variants. Both types share one parser, which hands each number to a callback that
// stores it.
constexpr INT MaxVectorText = 80;

UBOOL GetSUBSTRING(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, INT MaxLen)
{
    guard(GetSUBSTRING);
    const TCHAR* Found = appStrfind(Stream, Match);
    // The parenthesis must follow Match at once, so a Match of "POS=" finds "POS=(1,2,3)" but not
    // "POS= (1,2,3)".
    if (!Found || Found[appStrlen(Match)] != '(')
        return 0;
    appStrncpy(Value, Found + appStrlen(Match) + 1, MaxLen);
    if (TCHAR* End = appStrchr(Value, ')'))
        *End = 0;
    return 1;
    unguard;
}

// Parses three numbers, either with keys ("X=1 Y=2 Z=3") or separated by commas. Stores each number as soon
// as it is read, even if a later one is missing.
template<class TStore>
static UBOOL GetTriple(const TCHAR* Stream, const TCHAR* const (&Keys)[3], TStore&& Store)
{
    INT NumFound = 0;
    for (INT i = 0; i < 3; i++)
        if (FLOAT Value; Parse(Stream, Keys[i], Value))
        {
            Store(i, Value);
            NumFound++;
        }
    // A single key rules out the comma format: "X=1 Z=3" returns 0 and leaves Y unchanged.
    if (NumFound)
        return NumFound == 3;
    for (INT i = 0; i < 3; i++)
    {
        Store(i, appAtof(Stream));
        Stream = appStrchr(Stream, ',');
        // The last number needs no comma after it. "1,2" ends here with i == 1 and fails, but
        // "1,2,3" ends with i == 2 and succeeds.
        if (!Stream)
            return i == 2;
        Stream++;
    }
    return 1;
}

UBOOL GetFVECTOR(const TCHAR* Stream, FVector& Value)
{
    guard(GetFVECTOR);
    return GetTriple(Stream, {TEXT("X="), TEXT("Y="), TEXT("Z=")},
                     [&](INT i, FLOAT Number) { Value.Component(i) = Number; });
    unguard;
}

UBOOL GetFVECTOR(const TCHAR* Stream, const TCHAR* Match, FVector& Value)
{
    guard(GetFVECTOR);
    TCHAR Text[MaxVectorText];
    return GetSUBSTRING(Stream, Match, Text, MaxVectorText) && GetFVECTOR(Text, Value);
    unguard;
}

UBOOL GetFROTATOR(const TCHAR* Stream, FRotator& Rotation, INT ScaleFactor)
{
    guard(GetFROTATOR);
    INT* const Angles[] = {&Rotation.Pitch, &Rotation.Yaw, &Rotation.Roll};
    // Scales before rounding, so that fractions count: 0.5 with a ScaleFactor of 100 gives 50.
    return GetTriple(Stream, {TEXT("PITCH="), TEXT("YAW="), TEXT("ROLL=")},
                     [&](INT i, FLOAT Number) { *Angles[i] = appRound(Number * ScaleFactor); });
    unguard;
}

UBOOL GetFROTATOR(const TCHAR* Stream, const TCHAR* Match, FRotator& Rotation, INT ScaleFactor)
{
    guard(GetFROTATOR);
    TCHAR Text[MaxVectorText];
    return GetSUBSTRING(Stream, Match, Text, MaxVectorText) && GetFROTATOR(Text, Rotation, ScaleFactor);
    unguard;
}

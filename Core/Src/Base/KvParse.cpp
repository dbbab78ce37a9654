// Reading command lines, console commands, URL options and the text forms of objects.

#include "Core.h"

const TCHAR* appStrfind(const TCHAR* Text, const TCHAR* Find)
{
    const INT Length = appStrlen(Find);
    if (Length == 0)
        return nullptr;
    for (UBOOL InsideWord = 0; *Text; Text++)
    {
        if (!InsideWord && appStrnicmp(Text, Find, Length) == 0)
            return Text;
        InsideWord = appIsAlnum(*Text);
        if (const TCHAR* End = *Text == '"' ? appStrchr(Text + 1, '"') : nullptr)
            Text = End; // skips a quoted value: a word inside it isn't the option that the caller looks for
    }
    return nullptr;
}

// Returns a pointer to the value that follows Match in the text, or null if the text doesn't contain Match.
static const TCHAR* FindValue(const TCHAR* Stream, const TCHAR* Match)
{
    const TCHAR* Found = appStrfind(Stream, Match);
    return Found ? Found + appStrlen(Match) : nullptr;
}

// Functions that find a key such as "Name=" and read the text behind it

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, INT MaxLen)
{
    const TCHAR* Text = FindValue(Stream, Match);
    if (!Text)
        return 0;
    const UBOOL Quoted = *Text == '"';
    const TCHAR* Delimiters = Quoted ? TEXT("\"") : TEXT(" \r\n\t,");
    if (Quoted)
        Text++;
    INT Length = 0;
    for (; Length < MaxLen - 1 && Text[Length] && !appStrchr(Delimiters, Text[Length]); Length++)
        Value[Length] = Text[Length];
    Value[Length] = 0;
    return 1;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FString& Value)
{
    TCHAR Text[4096];
    if (!Parse(Stream, Match, Text))
        return 0;
    Value = Text;
    return 1;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FName& Value)
{
    TCHAR Text[NAME_SIZE];
    if (!Parse(Stream, Match, Text))
        return 0;
    Value = FName(Text, NAMEFIND_Add);
    return 1;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FGuid& Value)
{
    TCHAR Text[256];
    if (!Parse(Stream, Match, Text))
        return 0;
    Value = FGuid();
    if (appStrlen(Text) != 32)
        return 1;
    DWORD* Words[] = {&Value.A, &Value.B, &Value.C, &Value.D};
    for (INT i = 0; i < 4; i++)
    {
        TCHAR Digits[9];
        *Words[i] = appStrtoi(appStrncpy(Digits, Text + i * 8, 9), nullptr, 16);
    }
    return 1;
}

UBOOL ParseUBOOL(const TCHAR* Stream, const TCHAR* Match, UBOOL& OnOff)
{
    TCHAR Text[16];
    if (!Parse(Stream, Match, Text))
        return 0;
    OnOff = 0;
    for (const TCHAR* Word : {TEXT("On"), TEXT("True"), static_cast<const TCHAR*>(GTrue), TEXT("1")})
        OnOff |= appStricmp(Text, Word) == 0;
    return 1;
}

UBOOL ParseObject(const TCHAR* Stream, const TCHAR* Match, UClass* Class, UObject*& DestRes,
                  UObject* InParent)
{
    TCHAR Text[128];
    if (!Parse(Stream, Match, Text))
        return 0;
    UObject* Object = nullptr;
    if (appStricmp(Text, TEXT("NONE")) != 0)
    {
        Object = UObject::StaticFindObject(Class, InParent, Text);
        if (!Object)
            return 0;
    }
    DestRes = Object;
    return 1;
}

// Functions that find a key such as "Size=" and read the number behind it

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, INT& Value)
{
    const TCHAR* Text = FindValue(Stream, Match);
    if (Text)
        Value = appAtoi(Text);
    return Text != nullptr;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, DWORD& Value)
{
    const TCHAR* Text = FindValue(Stream, Match);
    if (Text)
        Value = appStrtoi(Text, nullptr, 10);
    return Text != nullptr;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FLOAT& Value)
{
    const TCHAR* Text = FindValue(Stream, Match);
    if (Text)
        Value = appAtof(Text);
    return Text != nullptr;
}

// Parses an integer of a type smaller than INT. Fails if there is no number behind Match, although appAtoi
// then returns 0.
template<class T>
static UBOOL ParseSmall(const TCHAR* Stream, const TCHAR* Match, T& Value)
{
    const TCHAR* Text = FindValue(Stream, Match);
    if (!Text)
        return 0;
    Value = T(appAtoi(Text));
    return Value != 0 || appIsDigit(*Text);
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, BYTE& Value)
{
    return ParseSmall(Stream, Match, Value);
}
UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SBYTE& Value)
{
    return ParseSmall(Stream, Match, Value);
}
UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, _WORD& Value)
{
    return ParseSmall(Stream, Match, Value);
}
UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SWORD& Value)
{
    return ParseSmall(Stream, Match, Value);
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, QWORD& Value)
{
    TCHAR Text[4096];
    if (!Parse(Stream, Match, Text))
        return 0;
    const UBOOL Negative = Text[0] == '-';
    Value = 0;
    for (const TCHAR* Digit = Text + Negative; appIsDigit(*Digit); Digit++)
        Value = Value * 10 + (*Digit - '0');
    if (Negative)
        Value = 0 - Value;
    return 1;
}

UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SQWORD& Value)
{
    return Parse(Stream, Match, reinterpret_cast<QWORD&>(Value));
}

UBOOL ParseParam(const TCHAR* Stream, const TCHAR* Param)
{
    for (const TCHAR* Found = appStrfind(Stream, Param); Found; Found = appStrfind(Found + 1, Param))
        if (Found > Stream && (Found[-1] == '-' || Found[-1] == '/'))
            return 1;
    return 0;
}

// Functions that read the next word or line of a text, and advance the pointer to the text

static void SkipBlanks(const TCHAR*& Str)
{
    while (*Str == ' ' || *Str == '\t')
        Str++;
}

static UBOOL IsLineEnd(TCHAR Character)
{
    return Character == '\r' || Character == '\n';
}

UBOOL ParseCommand(const TCHAR** Stream, const TCHAR* Match)
{
    SkipBlanks(*Stream);
    const INT Length = appStrlen(Match);
    if (appStrnicmp(*Stream, Match, Length) != 0 || appIsAlnum((*Stream)[Length]))
        return 0;
    *Stream += Length;
    SkipBlanks(*Stream);
    return 1;
}

void ParseNext(const TCHAR** Stream)
{
    const TCHAR*& Str = *Stream;
    for (;;)
    {
        while (*Str == ' ' || *Str == '\t' || IsLineEnd(*Str))
            Str++;
        if (*Str != ';')
            return;
        while (*Str && !IsLineEnd(*Str))
            Str++;
    }
}

UBOOL ParseToken(const TCHAR*& Str, TCHAR* Result, INT MaxLen, UBOOL UseEscape)
{
    INT Length = 0;
    SkipBlanks(Str);
    if (*Str == '"')
    {
        for (Str++; *Str && *Str != '"' && Length < MaxLen - 1; Str++)
        {
            if (*Str == '\\' && UseEscape && !*++Str)
                break;
            Result[Length++] = *Str;
        }
        if (*Str == '"')
            Str++;
    }
    else
    {
        for (; *Str && *Str != ' ' && *Str != '\t'; Str++)
            if (Length < MaxLen - 1)
                Result[Length++] = *Str;
    }
    Result[Length] = 0;
    return Length != 0;
}

UBOOL ParseToken(const TCHAR*& Str, FString& Result, UBOOL UseEscape)
{
    TCHAR Token[1024];
    if (!ParseToken(Str, Token, 1024, UseEscape))
        return 0;
    Result = Token;
    return 1;
}

FString ParseToken(const TCHAR*& Str, UBOOL UseEscape)
{
    FString Result;
    ParseToken(Str, Result, UseEscape);
    return Result;
}

// Reads the next line. Outside of quotes, "//" starts a comment and '|' ends the line, unless Exact is set.
UBOOL ParseLine(const TCHAR** Stream, TCHAR* Result, INT MaxLen, UBOOL Exact)
{
    const TCHAR*& Str = *Stream;
    const TCHAR* Start = Str;
    UBOOL Quoted = 0, Comment = 0;
    INT Length = 0;
    for (; *Str && !IsLineEnd(*Str) && Str - Start < MaxLen - 1; Str++)
    {
        if (!Exact && !Quoted)
        {
            if (*Str == '|')
                break;
            Comment |= Str[0] == '/' && Str[1] == '/';
        }
        Quoted ^= *Str == '"';
        if (!Comment)
            Result[Length++] = *Str;
    }
    Result[Length] = 0;

    const UBOOL Taken = Str != Start;
    if (Exact)
    {
        Str += *Str == '\r';
        Str += *Str == '\n';
    }
    else
        while (IsLineEnd(*Str) || *Str == '|')
            Str++;
    return Taken || *Str;
}

UBOOL ParseLine(const TCHAR** Stream, FString& Result, UBOOL Exact)
{
    TCHAR Line[4096];
    const UBOOL Found = ParseLine(Stream, Line, 4096, Exact);
    Result = Line;
    return Found;
}

// Functions on 16-bit text.

#include <charconv>
#include <string>
#include "Base/KvTextArchive.h"

TCHAR* appStrcpy(TCHAR* Dest, INT MaxLen, const TCHAR* Src)
{
    // MaxLen includes the terminator and must be at least 1. With MaxLen 4, "Kalvex" becomes
    // "Kal".
    INT Length = Min(appStrlen(Src), MaxLen - 1);
    std::memmove(Dest, Src, Length * sizeof(TCHAR));
    Dest[Length] = 0;
    return Dest;
}

TCHAR* appStrncpy(TCHAR* Dest, const TCHAR* Src, INT MaxLen)
{
    if (MaxLen <= 0)
        return Dest;
    INT i = 0;
    for (; i < MaxLen - 1 && Src[i]; i++)
        Dest[i] = Src[i];
    // Clears the whole rest of the buffer, so Dest must really have room for MaxLen characters,
    // even if Src is short. Unlike with strncpy, the result always has a terminator.
    std::memset(Dest + i, 0, (MaxLen - i) * sizeof(TCHAR));
    return Dest;
}

TCHAR* appStrncat(TCHAR* Dest, const TCHAR* Src, INT MaxLen)
{
    INT Length = appStrlen(Dest);
    // MaxLen is the size of the whole buffer, not the number of characters to append as in
    // strncat. If Dest already fills it, nothing changes.
    if (Length < MaxLen)
        appStrncpy(Dest + Length, Src, MaxLen - Length);
    return Dest;
}

INT appStrcmp(const TCHAR* A, const TCHAR* B)
{
    for (; *A && *A == *B; A++, B++)
        ;
    return INT(*A) - INT(*B);
}

INT appStrncmp(const TCHAR* A, const TCHAR* B, INT Count)
{
    for (; Count > 0; A++, B++, Count--)
        if (*A != *B || !*A)
            return INT(*A) - INT(*B);
    return 0;
}

INT appStricmp(const TCHAR* A, const TCHAR* B)
{
    for (;; A++, B++)
    {
        // Equal characters need no conversion to uppercase, which makes the common case fast.
        if (*A != *B)
        {
            INT Difference = INT(appToUpper(*A)) - INT(appToUpper(*B));
            if (Difference)
                return Difference;
        }
        if (!*A)
            return 0;
    }
}

INT appStrnicmp(const TCHAR* A, const TCHAR* B, INT Count)
{
    for (; Count > 0; A++, B++, Count--)
    {
        INT Difference = INT(appToUpper(*A)) - INT(appToUpper(*B));
        if (Difference || !*A)
            return Difference;
    }
    return 0;
}

const TCHAR* appStrstr(const TCHAR* Text, const TCHAR* Find)
{
    const INT Length = appStrlen(Find);
    // An empty Find matches at the start. The loop would search for its terminator instead and
    // return the end of Text.
    if (Length == 0)
        return Text;
    for (; (Text = appStrchr(Text, *Find)) != nullptr; Text++)
        if (appStrncmp(Text, Find, Length) == 0)
            return Text;
    return nullptr;
}

const TCHAR* appStrchr(const TCHAR* Text, TCHAR Character)
{
    for (;; Text++)
    {
        // Comes before the test for the end, so that a search for character 0 finds the
        // terminator.
        if (*Text == Character)
            return Text;
        if (!*Text)
            return nullptr;
    }
}

TCHAR* appStrupr(TCHAR* Text)
{
    for (TCHAR* P = Text; *P; P++)
        *P = appToUpper(*P);
    return Text;
}

static const TCHAR* SkipBlanks(const TCHAR* Text)
{
    while (*Text == ' ' || (*Text >= '\t' && *Text <= '\r'))
        Text++;
    return Text;
}

static INT DigitValue(TCHAR c)
{
    c = appToUpper(c);
    // MAXINT is no digit in any base, so it ends the loop in ReadDigits.
    return appIsDigit(c) ? c - '0' : appIsAlpha(c) ? c - 'A' + 10 : MAXINT;
}

// Parses an unsigned number in the given base. Returns Limit if the number is larger.
static QWORD ReadDigits(const TCHAR*& Text, INT Base, QWORD Limit)
{
    QWORD Value = 0;
    // Limiting the value after each digit keeps the product from overflowing 64 bits, however many
    // digits follow. Once Limit is reached, the value stays there.
    for (; DigitValue(*Text) < Base; Text++)
        Value = Min(Value * Base + DigitValue(*Text), Limit);
    return Value;
}

INT appAtoi(const TCHAR* Text)
{
    Text = SkipBlanks(Text);
    const UBOOL Negative = *Text == '-';
    if (*Text == '-' || *Text == '+')
        Text++;
    // The negative range is larger by one, so "-2147483648" keeps its value. Numbers out of range
    // give the nearest INT.
    const QWORD Value = ReadDigits(Text, 10, Negative ? 0x80000000u : 0x7FFFFFFFu);
    return INT(DWORD(Negative ? 0 - Value : Value));
}

FLOAT appAtof(const TCHAR* Text)
{
    Text = SkipBlanks(Text);
    // from_chars accepts a minus sign but no plus sign. The plus in "+-5" stays, so that this text
    // gives 0 and not -5.
    if (*Text == '+' && Text[1] != '-')
        Text++;
    ANSICHAR Narrow[512]; // the number's characters; letters other than 'e' end it, so "inf" and "nan" give 0
    INT Length = 0;
    // The test for the terminator is needed, because appStrchr would find character 0 as well.
    while (Length < INT(sizeof(Narrow)) && Text[Length] && appStrchr(TEXT("+-.eE0123456789"), Text[Length]))
    {
        Narrow[Length] = ANSICHAR(Text[Length]);
        Length++;
    }
    DOUBLE Value = 0;
    auto [End, Error] = std::from_chars(Narrow, Narrow + Length, Value);
    if (Error == std::errc::result_out_of_range) // the number is too large or too small for a double
    {
        const UBOOL Negative = Narrow[0] == '-';
        std::string_view Number(Narrow, End - Narrow);
        const size_t Exponent = Number.find_first_of("eE");
        // from_chars doesn't tell which limit was exceeded and leaves Value unchanged, so the text
        // has to decide. A negative exponent, as in "1e-400", means too small, and "1e400" too
        // large. Without an exponent, a leading 0 means a tiny fraction.
        const UBOOL Tiny = Exponent != std::string_view::npos ? Number.substr(Exponent + 1).starts_with('-')
                                                              : Number.starts_with(Negative ? "-0" : "0");
        Value = Tiny ? 0.0 : __builtin_inf();
        return FLOAT(Negative ? -Value : Value);
    }
    return FLOAT(Value);
}

DWORD appStrtoi(const TCHAR* Text, const TCHAR** End, INT Base)
{
    const TCHAR* P = SkipBlanks(Text);
    const UBOOL Negative = *P == '-';
    if (*P == '-' || *P == '+')
        P++;
    // The prefix counts only if a hexadecimal digit follows. In "0xg" just the 0 is a number, and
    // End points to the x.
    if ((Base == 16 || Base == 0) && P[0] == '0' && appToUpper(P[1]) == 'X' && DigitValue(P[2]) < 16)
    {
        P += 2;
        Base = 16;
    }
    else if (Base == 0)
        Base = *P == '0' ? 8 : 10;
    const TCHAR* FirstDigit = P;
    // This limit is one above the largest DWORD, so that an overflow differs from a valid
    // 0xFFFFFFFF.
    const QWORD Value = ReadDigits(P, Base, 0x100000000);
    // Without digits, End is the start of Text, before blanks and sign. Callers can thus tell a
    // missing number from 0.
    if (End)
        *End = P == FirstDigit ? Text : P;
    if (Value > 0xFFFFFFFF)
        return 0xFFFFFFFF;
    // A negative number wraps around: "-1" gives 0xFFFFFFFF.
    return DWORD(Negative ? 0 - Value : Value);
}

// Other text functions: formatting, trimming, parts of file names

FString appFormat(const FString& Src, const TMultiMap<FString, FString>& Map)
{
    FString Result;
    const TCHAR* Rest = *Src;
    // Percent signs divide the text into pieces that lie outside and inside a pair in turn. "Hi
    // %name%!" gives "Hi ", "name" and "!", and only "name" is looked up. Inserted values aren't
    // searched for further names.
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
    constexpr INT MaxSpaces = 256;
    static TCHAR Spaces[MaxSpaces + 1];
    static INT Count = 0;
    Num = Clamp(Num, 0, MaxSpaces);
    // All calls share one buffer, which is rewritten only if the number changes. A call with
    // another number therefore also changes the text that earlier calls returned.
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
    for (size_t Length = std::strlen(Text); Length > 1 && Text[Length - 1] == ' '; Length--)
        Text[Length - 1] = 0;
}

const TCHAR* appFExt(const TCHAR* Filename)
{
    if (const TCHAR* Drive = appStrchr(Filename, ':'))
        Filename = Drive + 1;
    // Slashes must come first, so that a dot in a directory name doesn't count: "Maps.old/Entry"
    // gives "Entry". A name without a dot is returned whole, and of several dots the last one
    // counts.
    for (const TCHAR Separator : {'/', '.'})
        while (const TCHAR* Found = appStrchr(Filename, Separator))
            Filename = Found + 1;
    return Filename;
}

const TCHAR* appGetFilePart(const TCHAR* Path)
{
    const TCHAR* Result = Path;
    for (const TCHAR* P = Path; *P; P++)
        if (*P == '\\' || *P == '/' || *P == ':')
            Result = P + 1;
    return Result;
}

UBOOL appIsPureAnsi(const TCHAR* Text)
{
    return appIsPureAnsi(Text, appStrlen(Text));
}

UBOOL appIsPureAnsi(const TCHAR* Text, INT Count)
{
    // The loop below combines this many characters at a time. Because the number is constant, the compiler
    // can use vector instructions, which process all of these characters at once.
    constexpr INT Block = 8;
    // Collects the bits of all characters with OR. The result exceeds 255 exactly if at least one
    // character does, so a single comparison at the end is enough. Empty text leaves 0 and counts
    // as pure.
    TCHAR AllBits[Block] = {};
    INT i = 0;
    for (; i + Block <= Count; i += Block)
        for (INT Next = 0; Next < Block; Next++)
            AllBits[Next] |= Text[i + Next];
    for (; i < Count; i++)
        AllBits[0] |= Text[i];
    for (INT Next = 1; Next < Block; Next++)
        AllBits[0] |= AllBits[Next];
    return AllBits[0] <= 255;
}

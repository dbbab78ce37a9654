#include "KvFormat.h"
#include "KvText.h"

#include <charconv>
#include <cmath>
#include <string>

// Writes into a bounded buffer and remembers whether anything was left out.
class FFormatOutput
{
public:
    FFormatOutput(TCHAR* Dest, INT Size) : Dest(Dest), Room(Size - 1) {}

    void Put(TCHAR Character)
    {
        if (Count < Room)
            Dest[Count++] = Character;
        else
            Cut = 1;
    }
    void Fill(TCHAR Character, INT Times)
    {
        for (INT i = 0; i < Times && !Cut; i++)
            Put(Character);
    }
    template<class T>
    void Put(const T* Text, INT Length)
    {
        for (INT i = 0; i < Length && !Cut; i++)
            Put(TCHAR(Text[i]));
    }
    INT Finish()
    {
        Dest[Count] = 0;
        return Cut ? -1 : Count;
    }

private:
    TCHAR* Dest;
    INT Room;
    INT Count = 0;
    UBOOL Cut = 0;
};

// One % sequence of a format.
struct FFormatSpec
{
    UBOOL Left = 0, Plus = 0, Blank = 0, Alternate = 0, Zero = 0;
    INT Width = 0;
    INT Precision = INDEX_NONE;
    TCHAR Verb = 0;
};

static INT ReadNumber(const TCHAR*& P)
{
    INT Value = 0;
    for (; appIsDigit(*P); P++)
        Value = Min(Value * 10 + (*P - '0'), 65535);
    return Value;
}

// Leaves P behind the verb, or on the terminator when the format ends inside the sequence.
static FFormatSpec ReadSpec(const TCHAR*& P)
{
    FFormatSpec Spec;
    for (;; P++)
    {
        if (*P == '-')
            Spec.Left = 1;
        else if (*P == '+')
            Spec.Plus = 1;
        else if (*P == ' ')
            Spec.Blank = 1;
        else if (*P == '#')
            Spec.Alternate = 1;
        else if (*P == '0')
            Spec.Zero = 1;
        else
            break;
    }
    Spec.Width = ReadNumber(P);
    if (*P == '.')
    {
        P++;
        Spec.Precision = ReadNumber(P);
    }
    while (*P == 'l' || *P == 'h')
        P++; // the argument knows its own size
    Spec.Verb = *P;
    if (*P)
        P++;
    return Spec;
}

// Prefix is the sign or "0x"; zeros of a padded number stand behind it.
static void PutPadded(FFormatOutput& Out, const FFormatSpec& Spec, const ANSICHAR* Prefix,
                      const ANSICHAR* Digits, INT Length, UBOOL MayZero)
{
    INT PrefixLength = INT(std::char_traits<ANSICHAR>::length(Prefix));
    INT Padding = Max(0, Spec.Width - PrefixLength - Length);
    UBOOL Zeros = Spec.Zero && !Spec.Left && MayZero;
    if (!Spec.Left && !Zeros)
        Out.Fill(' ', Padding);
    Out.Put(Prefix, PrefixLength);
    if (Zeros)
        Out.Fill('0', Padding);
    Out.Put(Digits, Length);
    if (Spec.Left)
        Out.Fill(' ', Padding);
}

static const ANSICHAR* Sign(const FFormatSpec& Spec, UBOOL Negative)
{
    return Negative ? "-" : Spec.Plus ? "+" : Spec.Blank ? " " : "";
}

static void PutInteger(FFormatOutput& Out, const FFormatSpec& Spec, const FFormatArg& Arg)
{
    SQWORD Value =
        Arg.Kind == FFormatArg::Real ? SQWORD(Clamp(Arg.RealValue, -9.2e18, 9.2e18)) : Arg.IntValue;
    const INT Bits = Arg.Kind == FFormatArg::Real ? 64 : Max<INT>(Arg.Size, 4) * 8;
    const UBOOL Signed = Spec.Verb == 'i' || Spec.Verb == 'd';
    QWORD Magnitude = Bits == 64 ? QWORD(Value) : QWORD(Value) & 0xFFFFFFFF;
    UBOOL Negative = 0;
    if (Signed && (Magnitude >> (Bits - 1)))
    {
        Negative = 1;
        Magnitude = Bits == 64 ? 0 - Magnitude : (0 - Magnitude) & 0xFFFFFFFF;
    }

    const UBOOL Hex = Spec.Verb == 'x' || Spec.Verb == 'X' || Spec.Verb == 'p';
    ANSICHAR Digits[80];
    ANSICHAR* End = Digits + sizeof(Digits);
    ANSICHAR* First = End;
    const INT Base = Hex ? 16 : 10;
    const ANSICHAR* Set = Spec.Verb == 'x' ? "0123456789abcdef" : "0123456789ABCDEF";
    for (QWORD Rest = Magnitude; Rest; Rest /= Base)
        *--First = Set[Rest % Base];
    const INT MinDigits = Min(Spec.Precision == INDEX_NONE ? 1 : Spec.Precision, 70);
    while (End - First < MinDigits)
        *--First = '0';

    const ANSICHAR* Prefix = Signed                               ? Sign(Spec, Negative)
                             : Spec.Alternate && Hex && Magnitude ? (Spec.Verb == 'x' ? "0x" : "0X")
                                                                  : "";
    PutPadded(Out, Spec, Prefix, First, INT(End - First), Spec.Precision == INDEX_NONE);
}

static void PutReal(FFormatOutput& Out, const FFormatSpec& Spec, const FFormatArg& Arg)
{
    DOUBLE Value = Arg.Kind == FFormatArg::Real ? Arg.RealValue : DOUBLE(Arg.IntValue);
    UBOOL Negative = std::signbit(Value);
    if (!std::isfinite(Value))
    {
        PutPadded(Out, Spec, Sign(Spec, Negative), std::isnan(Value) ? "nan" : "inf", 3, 0);
        return;
    }
    // Not the C library's printing: that follows the locale, which a window system may have changed.
    ANSICHAR Digits[512];
    const INT Precision = Min(Spec.Precision == INDEX_NONE ? 6 : Spec.Precision, 100);
    std::chars_format Form = Spec.Verb == 'f'   ? std::chars_format::fixed
                             : Spec.Verb == 'e' ? std::chars_format::scientific
                                                : std::chars_format::general;
    auto [End, Error] = std::to_chars(Digits, Digits + sizeof(Digits), std::fabs(Value), Form, Precision);
    PutPadded(Out, Spec, Sign(Spec, Negative), Digits, INT(End - Digits), 1);
}

static void PutText(FFormatOutput& Out, const FFormatSpec& Spec, const TCHAR* Text)
{
    INT Length = 0;
    while (Text[Length] && (Spec.Precision == INDEX_NONE || Length < Spec.Precision))
        Length++;
    if (!Spec.Left)
        Out.Fill(' ', Spec.Width - Length);
    Out.Put(Text, Length);
    if (Spec.Left)
        Out.Fill(' ', Spec.Width - Length);
}

// Returns whether the verb suits the argument; if not, nothing was written.
static UBOOL PutArgument(FFormatOutput& Out, const FFormatSpec& Spec, const FFormatArg& Arg)
{
    switch (Spec.Verb)
    {
    case 's':
        if (Arg.Kind != FFormatArg::Text)
            return 0;
        PutText(Out, Spec, Arg.TextValue ? Arg.TextValue : TEXT("(null)"));
        return 1;
    case 'c':
    {
        if (Arg.Kind != FFormatArg::Integer)
            return 0;
        const TCHAR Character[2] = {TCHAR(Arg.IntValue), 0};
        PutText(Out, Spec, Character);
        return 1;
    }
    case 'i':
    case 'd':
    case 'u':
    case 'x':
    case 'X':
    case 'p':
        if (Arg.Kind == FFormatArg::Text)
            return 0;
        PutInteger(Out, Spec, Arg);
        return 1;
    case 'f':
    case 'g':
    case 'e':
        if (Arg.Kind == FFormatArg::Text)
            return 0;
        PutReal(Out, Spec, Arg);
        return 1;
    default: return 0;
    }
}

INT appGetVarArgs(TCHAR* Dest, INT Size, const TCHAR* Format, const FFormatArgs& Args)
{
    if (Size <= 0)
        return -1;
    FFormatOutput Out(Dest, Size);
    INT Next = 0;
    for (const TCHAR* P = Format; *P;)
    {
        if (*P != '%')
        {
            Out.Put(*P++);
            continue;
        }
        const TCHAR* Start = P++;
        if (*P == '%')
        {
            Out.Put(*P++);
            continue;
        }
        FFormatSpec Spec = ReadSpec(P);
        if (Next < Args.Count && PutArgument(Out, Spec, Args.Args[Next]))
            Next++;
        else
            Out.Put(Start, INT(P - Start));
    }
    return Out.Finish();
}

/*
 * Formats text in the manner of printf into a buffer of limited size, with arguments that carry
 * their own types. appGetVarArgs walks through the format, copies plain characters, lets ReadField
 * parse each % sequence and hands the field and its argument to PutArgument, which picks PutText,
 * PutInteger or PutReal. They all write through one FFormatOutput, which keeps the position and
 * the truncation flag for the whole call, so Finish must come last. A sequence without a suitable
 * argument appears in the result as it stands in the format.
 */
#include "Base/KvFormat.h"
#include "Base/KvText.h"

#include <charconv>
#include <cmath>
#include <string>

// Writes into a buffer of limited size, and remembers whether the buffer was too small.
class FFormatOutput
{
public:
    // Keeps one character back for the terminator that Finish writes, so Size must be at least 1.
    // appGetVarArgs checks this.
    FFormatOutput(TCHAR* Dest, INT Size) : Dest(Dest), Room(Size - 1) {}

    void Put(TCHAR Character)
    {
        if (Count < Room)
            Dest[Count++] = Character;
        else
            Truncated = 1;
    }
    void Fill(TCHAR Character, INT Times)
    {
        // Stops at the first character that doesn't fit, so a huge width costs no time. A negative
        // count writes nothing, which PutText relies on.
        for (INT i = 0; i < Times && !Truncated; i++)
            Put(Character);
    }
    template<class T>
    void Put(const T* Text, INT Length)
    {
        for (INT i = 0; i < Length && !Truncated; i++)
            Put(TCHAR(Text[i]));
    }
    INT Finish()
    {
        Dest[Count] = 0;
        return Truncated ? -1 : Count;
    }

private:
    TCHAR* Dest;
    INT Room;
    INT Count = 0;
    UBOOL Truncated = 0;
};

// A parsed % sequence of a format, such as "%-8s"
struct FFormatField
{
    UBOOL Left = 0, Plus = 0, Blank = 0, Alternate = 0, Zero = 0;
    INT Width = 0;
    INT Precision = INDEX_NONE;
    UBOOL TakesPrecision = 0; // the precision is "*": an argument before the value contains it
    TCHAR Verb = 0;
};

static INT ReadNumber(const TCHAR*& P)
{
    INT Value = 0;
    // The limit keeps a long row of digits from overflowing the number.
    for (; appIsDigit(*P); P++)
        Value = Min(Value * 10 + (*P - '0'), 65535);
    return Value;
}

// Parses a % sequence. Moves P behind its conversion letter, or to the terminator if the format ends inside
// of the sequence.
static FFormatField ReadField(const TCHAR*& P)
{
    FFormatField Field;
    // Takes the flags in any order. A leading 0 is a flag and not part of the width: "%08x" gives
    // Zero and a width of 8.
    for (;; P++)
    {
        if (*P == '-')
            Field.Left = 1;
        else if (*P == '+')
            Field.Plus = 1;
        else if (*P == ' ')
            Field.Blank = 1;
        else if (*P == '#')
            Field.Alternate = 1;
        else if (*P == '0')
            Field.Zero = 1;
        else
            break;
    }
    Field.Width = ReadNumber(P);
    if (*P == '.')
    {
        P++;
        Field.TakesPrecision = *P == '*';
        if (Field.TakesPrecision)
            P++;
        else
            Field.Precision = ReadNumber(P);
    }
    while (*P == 'l' || *P == 'h')
        P++; // skips length modifiers such as "l", because each argument knows its type
    Field.Verb = *P;
    if (*P)
        P++;
    return Field;
}

// Writes a number, padded to the field's width. Prefix is the sign or "0x"; padding zeros follow it.
static void PutPadded(FFormatOutput& Out, const FFormatField& Field, const ANSICHAR* Prefix,
                      const ANSICHAR* Digits, INT Length, UBOOL AllowZeroPadding)
{
    INT PrefixLength = INT(std::char_traits<ANSICHAR>::length(Prefix));
    INT Padding = Max(0, Field.Width - PrefixLength - Length);
    // Left alignment overrides zero padding, because zeros behind the digits would change the
    // number. With "%08.2f", -1.5 gets three zeros between sign and digits: "-0001.50".
    UBOOL Zeros = Field.Zero && !Field.Left && AllowZeroPadding;
    if (!Field.Left && !Zeros)
        Out.Fill(' ', Padding);
    Out.Put(Prefix, PrefixLength);
    if (Zeros)
        Out.Fill('0', Padding);
    Out.Put(Digits, Length);
    if (Field.Left)
        Out.Fill(' ', Padding);
}

static const ANSICHAR* Sign(const FFormatField& Field, UBOOL Negative)
{
    return Negative ? "-" : Field.Plus ? "+" : Field.Blank ? " " : "";
}

static void PutInteger(FFormatOutput& Out, const FFormatField& Field, const FFormatArg& Arg)
{
    // Limits a real number to the range of SQWORD first, as converting a larger one would be
    // undefined.
    SQWORD Value =
        Arg.Kind == FFormatArg::Real ? SQWORD(Clamp(Arg.RealValue, -9.2e18, 9.2e18)) : Arg.IntValue;
    // Integers of less than 4 bytes count as 32 bits wide. The width decides which bit is the
    // sign, and makes a 4-byte -1 print as "ffffffff" with "%x" instead of as 16 digits.
    const INT Bits = Arg.Kind == FFormatArg::Real ? 64 : Max<INT>(Arg.Size, 4) * 8;
    const UBOOL Signed = Field.Verb == 'i' || Field.Verb == 'd';
    QWORD Magnitude = Bits == 64 ? QWORD(Value) : QWORD(Value) & 0xFFFFFFFF;
    UBOOL Negative = 0;
    if (Signed && (Magnitude >> (Bits - 1)))
    {
        Negative = 1;
        // Negates without a sign, so even the lowest number works: 0x80000000 stays as it is and
        // prints as 2147483648 behind the minus.
        Magnitude = Bits == 64 ? 0 - Magnitude : (0 - Magnitude) & 0xFFFFFFFF;
    }

    const UBOOL Hex = Field.Verb == 'x' || Field.Verb == 'X' || Field.Verb == 'p';
    ANSICHAR Digits[80];
    ANSICHAR* End = Digits + sizeof(Digits);
    ANSICHAR* First = End;
    const INT Base = Hex ? 16 : 10;
    const ANSICHAR* Set = Field.Verb == 'x' ? "0123456789abcdef" : "0123456789ABCDEF";
    // Fills the buffer from its end, as the last digit comes out first. Zero gives no digit here;
    // the loop below adds it, unless the precision is 0.
    for (QWORD Rest = Magnitude; Rest; Rest /= Base)
        *--First = Set[Rest % Base];
    // The limit of 70 keeps the zeros within Digits. A 64-bit number needs at most 20 digits.
    const INT MinDigits = Min(Field.Precision == INDEX_NONE ? 1 : Field.Precision, 70);
    while (End - First < MinDigits)
        *--First = '0';

    const ANSICHAR* Prefix = Signed                                ? Sign(Field, Negative)
                             : Field.Alternate && Hex && Magnitude ? (Field.Verb == 'x' ? "0x" : "0X")
                                                                   : "";
    // A given precision turns off zero padding, as in C.
    PutPadded(Out, Field, Prefix, First, INT(End - First), Field.Precision == INDEX_NONE);
}

static void PutReal(FFormatOutput& Out, const FFormatField& Field, const FFormatArg& Arg)
{
    DOUBLE Value = Arg.Kind == FFormatArg::Real ? Arg.RealValue : DOUBLE(Arg.IntValue);
    // Reads the sign bit, since a comparison with 0 would miss the sign of -0.0.
    UBOOL Negative = std::signbit(Value);
    if (!std::isfinite(Value))
    {
        PutPadded(Out, Field, Sign(Field, Negative), std::isnan(Value) ? "nan" : "inf", 3, 0);
        return;
    }
    // Uses std::to_chars, because printf depends on the current locale, which a window system may have
    // changed.
    ANSICHAR Digits[512];
    // With at most 100 decimals, the longest fixed number has 309 digits before the point and fits
    // into Digits with room to spare.
    const INT Precision = Min(Field.Precision == INDEX_NONE ? 6 : Field.Precision, 100);
    std::chars_format Form = Field.Verb == 'f'   ? std::chars_format::fixed
                             : Field.Verb == 'e' ? std::chars_format::scientific
                                                 : std::chars_format::general;
    auto [End, Error] = std::to_chars(Digits, Digits + sizeof(Digits), std::fabs(Value), Form, Precision);
    PutPadded(Out, Field, Sign(Field, Negative), Digits, INT(End - Digits), 1);
}

static void PutText(FFormatOutput& Out, const FFormatField& Field, const TCHAR* Text)
{
    // The precision cuts the text, so "%.3s" writes "abc" for "abcdef". The width never cuts it.
    INT Length = 0;
    while (Text[Length] && (Field.Precision == INDEX_NONE || Length < Field.Precision))
        Length++;
    if (!Field.Left)
        Out.Fill(' ', Field.Width - Length);
    Out.Put(Text, Length);
    if (Field.Left)
        Out.Fill(' ', Field.Width - Length);
}

// Writes one argument of a formatted text. Returns 0 and writes nothing if the conversion letter doesn't fit
// the argument's type.
static UBOOL PutArgument(FFormatOutput& Out, const FFormatField& Field, const FFormatArg& Arg)
{
    switch (Field.Verb)
    {
    case 's':
        if (Arg.Kind != FFormatArg::Text)
            return 0;
        PutText(Out, Field, Arg.TextValue ? Arg.TextValue : TEXT("(null)"));
        return 1;
    case 'c':
    {
        if (Arg.Kind != FFormatArg::Integer)
            return 0;
        // Character 0 makes an empty text, so just the padding is written.
        const TCHAR Character[2] = {TCHAR(Arg.IntValue), 0};
        PutText(Out, Field, Character);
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
        PutInteger(Out, Field, Arg);
        return 1;
    case 'f':
    case 'g':
    case 'e':
        if (Arg.Kind == FFormatArg::Text)
            return 0;
        PutReal(Out, Field, Arg);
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
        FFormatField Field = ReadField(P);
        INT ArgIndex = Next;
        // Values below INDEX_NONE are raised to it and then mean that no precision was given.
        if (Field.TakesPrecision && Next < Args.Count && Args.Args[Next].Kind == FFormatArg::Integer)
            Field.Precision = Max(INT(Args.Args[ArgIndex++].IntValue), INDEX_NONE);
        // The first comparison fails if "*" found no integer. Next moves on only after a
        // successful conversion, so a rejected argument is still there for the following sequence:
        // "%s %i" with the single argument 7 gives "%s 7".
        if (ArgIndex == Next + Field.TakesPrecision && ArgIndex < Args.Count &&
            PutArgument(Out, Field, Args.Args[ArgIndex]))
            Next = ArgIndex + 1;
        else
            Out.Put(Start, INT(P - Start));
    }
    return Out.Finish();
}

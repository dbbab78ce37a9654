// Converts text between UTF-16 and UTF-8.

#include "Core.h"

// A byte that isn't valid UTF-8 is converted to a lone surrogate in this range, and a lone surrogate back to
// the byte. So files can be opened even if their name isn't valid UTF-8.
static constexpr TCHAR StrayByte = 0xDC00;

std::string appToUtf8(const TCHAR* Text)
{
    std::string Result;
    for (; *Text; Text++)
    {
        DWORD Code = *Text;
        // Joins a surrogate pair and steps over its second half: D83D DE00 gives 0x10000 + (0x3D
        // << 10) + 0x200 = 0x1F600. Looking at Text[1] stays within the text, as it is at worst
        // the terminator.
        if (Code >= 0xD800 && Code < 0xDC00 && Text[1] >= 0xDC00 && Text[1] < 0xE000)
            Code = 0x10000 + ((Code - 0xD800) << 10) + (*++Text - 0xDC00);
        // The order of these tests matters. Stray bytes must be recognized before the three-byte
        // form, which covers their range too: DCE9 becomes the single byte E9, while the ordinary
        // character 00E9 becomes C3 A9.
        if (Code < 0x80)
            Result += ANSICHAR(Code);
        else if (Code >= StrayByte + 0x80 && Code <= StrayByte + 0xFF)
            Result += ANSICHAR(Code - StrayByte);
        else if (Code < 0x800)
            Result += {ANSICHAR(0xC0 | Code >> 6), ANSICHAR(0x80 | (Code & 0x3F))};
        else if (Code < 0x10000)
            Result += {ANSICHAR(0xE0 | Code >> 12), ANSICHAR(0x80 | ((Code >> 6) & 0x3F)),
                       ANSICHAR(0x80 | (Code & 0x3F))};
        else
            Result += {ANSICHAR(0xF0 | Code >> 18), ANSICHAR(0x80 | ((Code >> 12) & 0x3F)),
                       ANSICHAR(0x80 | ((Code >> 6) & 0x3F)), ANSICHAR(0x80 | (Code & 0x3F))};
    }
    return Result;
}

// Returns the number of bytes used, 1 to 4, or 0 if they aren't valid. Left must be at least 1.
// After a failure, Code may hold a partial value.
INT appReadUtf8(const ANSICHAR* Text, size_t Left, DWORD& Code)
{
    static constexpr struct
    {
        BYTE Mask, Lead;
        DWORD Lowest; // smallest valid value: smaller ones have a shorter encoding
    } Forms[] = {{0x80, 0x00, 0}, {0xE0, 0xC0, 0x80}, {0xF0, 0xE0, 0x800}, {0xF8, 0xF0, 0x10000}};

    const BYTE Lead = *Text;
    // Tail is both the index of the form and the number of bytes after the first. E2 82 AC matches
    // the third form: Code goes from 2 to 0x82 to 0x20AC, and the result is 3.
    for (INT Tail = 0; Tail < 4; Tail++)
    {
        const auto& Form = Forms[Tail];
        if ((Lead & Form.Mask) != Form.Lead)
            continue;
        Code = Lead & BYTE(~Form.Mask);
        for (INT i = 1; i <= Tail; i++)
        {
            if (size_t(i) >= Left || (Text[i] & 0xC0) != 0x80)
                return 0;
            Code = Code << 6 | (Text[i] & 0x3F);
        }
        // Surrogates must be refused here. ED B2 80 would otherwise give DC80, which appToUtf8
        // turns into the single byte 80, so the text wouldn't survive the way back.
        const UBOOL Valid = Code >= Form.Lowest && Code < 0x110000 && (Code < 0xD800 || Code > 0xDFFF);
        return Valid ? Tail + 1 : 0;
    }
    return 0;
}

std::u16string appToUtf16(const std::string& Text)
{
    std::u16string Result;
    for (size_t i = 0; i < Text.size();)
    {
        DWORD Code;
        const INT Length = appReadUtf8(&Text[i], Text.size() - i, Code);
        // Bytes below 0x80 are valid by themselves, so only DC80 to DCFF can result, exactly the
        // range that appToUtf8 turns back.
        if (!Length)
            Result += TCHAR(StrayByte + BYTE(Text[i]));
        else if (Code < 0x10000)
            Result += TCHAR(Code);
        else
            Result += {TCHAR(0xD800 + ((Code - 0x10000) >> 10)), TCHAR(0xDC00 + ((Code - 0x10000) & 0x3FF))};
        // After an invalid byte, only that byte is skipped, and decoding tries again at the next
        // one.
        i += Max(Length, 1);
    }
    return Result;
}

// The size includes the terminator, so a buffer of this size holds the whole text.
INT winGetSizeANSI(const TCHAR* Text)
{
    return INT(appToUtf8(Text).size()) + 1;
}

INT winGetSizeUNICODE(const ANSICHAR* Text)
{
    return INT(appToUtf16(Text).size()) + 1;
}

// Copies at most Count - 1 elements and always terminates them: "abcdef" with a count of 4 gives
// "abc". If Count is zero or negative, Dest isn't touched.
template<class T>
static T* CopyTruncated(T* Dest, const std::basic_string<T>& Text, INT Count)
{
    if (Count > 0)
        Dest[Text.copy(Dest, Count - 1)] = 0;
    return Dest;
}

ANSICHAR* winToANSI(ANSICHAR* Dest, const TCHAR* Text, INT Count)
{
    return CopyTruncated(Dest, appToUtf8(Text), Count);
}

ANSICHAR* winToOEM(ANSICHAR* Dest, const TCHAR* Text, INT Count)
{
    return winToANSI(Dest, Text, Count);
}

TCHAR* winToUNICODE(TCHAR* Dest, const ANSICHAR* Text, INT Count)
{
    return CopyTruncated(Dest, appToUtf16(Text), Count);
}

// The caller owns the returned memory, which comes from appMalloc.
TCHAR* QUELT_ANSI_TO_TCHAR(const ANSICHAR* Text)
{
    const INT Count = winGetSizeUNICODE(Text);
    return winToUNICODE(static_cast<TCHAR*>(appMalloc(Count * sizeof(TCHAR), TEXT("new"))), Text, Count);
}

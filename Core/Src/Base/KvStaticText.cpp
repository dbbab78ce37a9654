// The ring of temporary text buffers, and conversions that return text in them.

#include "Core.h"

static constexpr INT BufferCount = 128;
static constexpr INT BufferLength = 1024;

// The returned buffer is reused after 127 further calls, so callers must not keep it for long. The
// counter may overflow, because 2^32 is a multiple of 128.
TCHAR* appStaticString1024()
{
    static TCHAR Ring[BufferCount][BufferLength];
    static DWORD Next = 0;
    TCHAR* Result = Ring[Next++ % BufferCount];
    Result[0] = 0;
    return Result;
}

ANSICHAR* appAnsiStaticString1024()
{
    return reinterpret_cast<ANSICHAR*>(appStaticString1024());
}

const ANSICHAR* appToAnsi(const TCHAR* Text)
{
    if (!Text)
        return nullptr;
    ANSICHAR* Result = appAnsiStaticString1024();
    INT i = 0;
    // Leaves room for the terminator, so longer text is cut to 1023 characters. A character that
    // doesn't fit in one byte becomes 127.
    for (; Text[i] && i < BufferLength - 1; i++)
        Result[i] = Text[i] < 256 ? ANSICHAR(Text[i]) : ANSICHAR(127);
    Result[i] = 0;
    return Result;
}

const TCHAR* appFromAnsi(const ANSICHAR* Text)
{
    if (!Text)
        return nullptr;
    TCHAR* Result = appStaticString1024();
    INT i = 0;
    // Without the cast to BYTE, a signed character such as 0xE4 would become 0xFFE4.
    for (; Text[i] && i < BufferLength - 1; i++)
        Result[i] = BYTE(Text[i]);
    Result[i] = 0;
    return Result;
}

TCHAR* appFromAnsi(TArray<TCHAR>& Array, const ANSICHAR* Text)
{
    if (!Text)
        return nullptr;
    const INT Length = INT(std::strlen(Text));
    Array.Empty(Length + 1);
    // The terminator has reserved memory but isn't counted, so Num() is the length of the text.
    Array.Add(Length);
    for (INT i = 0; i < Length; i++)
        Array(i) = BYTE(Text[i]);
    Array.GetData()[Length] = 0; // terminates the text
    return Array.GetData();
}

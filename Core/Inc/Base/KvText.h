#pragma once
// String functions for 16-bit text, like those of the C library, and a few more.

#include "Base/KvFormat.h"
#include "Base/KvTypes.h"

template<class TK, class TI>
class TMultiMap;

// Length and copying of text. MaxLen includes the terminator; the result is always terminated.
inline INT appStrlen(const TCHAR* Text)
{
    const TCHAR* End = Text;
    while (*End)
        End++;
    return INT(End - Text);
}
CORE_API TCHAR* appStrcpy(TCHAR* Dest, INT MaxLen, const TCHAR* Src);
template<size_t Size>
TCHAR* appStrcpy(TCHAR (&Dest)[Size], const TCHAR* Src)
{
    return appStrcpy(Dest, INT(Size), Src);
}
CORE_API TCHAR* appStrncpy(TCHAR* Dest, const TCHAR* Src, INT MaxLen);
CORE_API TCHAR* appStrncat(TCHAR* Dest, const TCHAR* Src, INT MaxLen);
template<size_t Size>
TCHAR* appStrcat(TCHAR (&Dest)[Size], const TCHAR* Src)
{
    return appStrncat(Dest, Src, INT(Size));
}

// Comparison of text. Functions that ignore letter case, including hash functions, do so only for ASCII
// letters.
inline TCHAR appToUpper(TCHAR c)
{
    return c >= 'a' && c <= 'z' ? TCHAR(c - 'a' + 'A') : c;
}
inline TCHAR appToLower(TCHAR c)
{
    return c >= 'A' && c <= 'Z' ? TCHAR(c - 'A' + 'a') : c;
}
inline UBOOL appIsAlpha(TCHAR c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
inline UBOOL appIsDigit(TCHAR c)
{
    return c >= '0' && c <= '9';
}
inline UBOOL appIsAlnum(TCHAR c)
{
    return appIsAlpha(c) || appIsDigit(c);
}
CORE_API TCHAR* appStrupr(TCHAR* Text);
CORE_API INT appStrcmp(const TCHAR* A, const TCHAR* B);
CORE_API INT appStrncmp(const TCHAR* A, const TCHAR* B, INT Count);
CORE_API INT appStricmp(const TCHAR* A, const TCHAR* B);
CORE_API INT appStrnicmp(const TCHAR* A, const TCHAR* B, INT Count);

// Functions that search in a text
CORE_API const TCHAR* appStrstr(const TCHAR* Text, const TCHAR* Find);
CORE_API const TCHAR* appStrchr(const TCHAR* Text, TCHAR Character);
inline TCHAR* appStrstr(TCHAR* Text, const TCHAR* Find)
{
    return const_cast<TCHAR*>(appStrstr(const_cast<const TCHAR*>(Text), Find));
}
inline TCHAR* appStrchr(TCHAR* Text, TCHAR Character)
{
    return const_cast<TCHAR*>(appStrchr(const_cast<const TCHAR*>(Text), Character));
}

// Convert text to numbers
CORE_API INT appAtoi(const TCHAR* Text);
CORE_API FLOAT appAtof(const TCHAR* Text);
CORE_API DWORD appStrtoi(const TCHAR* Text, const TCHAR** End, INT Base);

// Return temporary text buffers. Each buffer is reused after 128 more requests.
CORE_API TCHAR* appStaticString1024();
CORE_API ANSICHAR* appAnsiStaticString1024();

// Convert between 16-bit and 8-bit text, one character to one byte
CORE_API const ANSICHAR* appToAnsi(const TCHAR* Text);
CORE_API const TCHAR* appFromAnsi(const ANSICHAR* Text);
CORE_API TCHAR* appFromAnsi(TArray<TCHAR>& Array, const ANSICHAR* Text);
inline const TCHAR* appToUnicode(const TCHAR* Text)
{
    return Text;
}
inline const TCHAR* appFromUnicode(const TCHAR* Text)
{
    return Text;
}

// Other text functions: formatting, trimming, parts of file names
CORE_API FString appFormat(const FString& Src, const TMultiMap<FString, FString>& Map);
CORE_API const TCHAR* appSpc(INT Num);
CORE_API void appTrimSpaces(ANSICHAR* Text);
CORE_API const TCHAR* appFExt(const TCHAR* Filename);
CORE_API const TCHAR* appGetFilePart(const TCHAR* Path); // returns the file name without its folders
CORE_API UBOOL appIsPureAnsi(const TCHAR* Text);

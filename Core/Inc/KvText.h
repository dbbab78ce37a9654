#pragma once
// Functions on 16-bit text: the C library's routines in the engine's form, conversions, parsing,
// checksums, and texts in the user's language.

#include "KvFormat.h"
#include "KvTypes.h"

struct FGuid;
template<class TK, class TI>
class TMultiMap;

// Length, copying. MaxLen counts the terminator; the result is always terminated.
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

// Comparing. Letter case is that of ASCII, here and in every hash.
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
CORE_API INT appStrcmp(const TCHAR* A, const TCHAR* B);
CORE_API INT appStrncmp(const TCHAR* A, const TCHAR* B, INT Count);
CORE_API INT appStricmp(const TCHAR* A, const TCHAR* B);
CORE_API INT appStrnicmp(const TCHAR* A, const TCHAR* B, INT Count);

// Searching
CORE_API const TCHAR* appStrstr(const TCHAR* Text, const TCHAR* Find);
CORE_API const TCHAR* appStrchr(const TCHAR* Text, TCHAR Character);
CORE_API const TCHAR* appStrfind(const TCHAR* Text, const TCHAR* Find); // a whole word's start, without case
inline TCHAR* appStrstr(TCHAR* Text, const TCHAR* Find)
{
    return const_cast<TCHAR*>(appStrstr(const_cast<const TCHAR*>(Text), Find));
}
inline TCHAR* appStrchr(TCHAR* Text, TCHAR Character)
{
    return const_cast<TCHAR*>(appStrchr(const_cast<const TCHAR*>(Text), Character));
}

// Numbers
CORE_API TCHAR* appStrupr(TCHAR* Text);
CORE_API INT appAtoi(const TCHAR* Text);
CORE_API FLOAT appAtof(const TCHAR* Text);
CORE_API DWORD appStrtoi(const TCHAR* Text, const TCHAR** End, INT Base);

// Short-lived texts: a result stays valid until 128 more were asked for.
CORE_API TCHAR* appStaticString1024();
CORE_API ANSICHAR* appAnsiStaticString1024();

// Between 16-bit and 8-bit text, character by character and without a code page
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

// Utilities
CORE_API FString appFormat(const FString& Src, const TMultiMap<FString, FString>& Map);
CORE_API const TCHAR* appSpc(INT Num);
CORE_API void appTrimSpaces(ANSICHAR* Text);
CORE_API const TCHAR* appFExt(const TCHAR* Filename);
CORE_API UBOOL appIsPureAnsi(const TCHAR* Text);

// Parsing: "Key=Value" anywhere in a text. A missing key gives 0 and leaves the value as it was.
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, INT MaxLen);
template<size_t Size>
UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, TCHAR (&Value)[Size])
{
    return Parse(Stream, Match, Value, INT(Size));
}
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FString& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FName& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FGuid& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, FLOAT& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, BYTE& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SBYTE& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, _WORD& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SWORD& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, INT& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, DWORD& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, SQWORD& Value);
CORE_API UBOOL Parse(const TCHAR* Stream, const TCHAR* Match, QWORD& Value);
CORE_API UBOOL ParseUBOOL(const TCHAR* Stream, const TCHAR* Match, UBOOL& OnOff);
CORE_API UBOOL ParseObject(const TCHAR* Stream, const TCHAR* Match, UClass* Class, UObject*& DestRes,
                           UObject* InParent);
template<class T>
UBOOL ParseObject(const TCHAR* Stream, const TCHAR* Match, T*& DestRes, UObject* InParent)
{
    UObject* Object = DestRes;
    UBOOL Found = ParseObject(Stream, Match, T::StaticClass(), Object, InParent);
    DestRes = static_cast<T*>(Object);
    return Found;
}
CORE_API UBOOL ParseParam(const TCHAR* Stream, const TCHAR* Param); // the switch -Param or /Param

// Parsing with a cursor that moves on
CORE_API UBOOL ParseCommand(const TCHAR** Stream, const TCHAR* Match);
CORE_API void ParseNext(const TCHAR** Stream);
CORE_API UBOOL ParseToken(const TCHAR*& Str, TCHAR* Result, INT MaxLen, UBOOL UseEscape);
CORE_API UBOOL ParseToken(const TCHAR*& Str, FString& Result, UBOOL UseEscape);
CORE_API FString ParseToken(const TCHAR*& Str, UBOOL UseEscape);
CORE_API UBOOL ParseLine(const TCHAR** Stream, TCHAR* Result, INT MaxLen, UBOOL Exact = 0);
CORE_API UBOOL ParseLine(const TCHAR** Stream, FString& Result, UBOOL Exact = 0);

// Checksums
extern CORE_API DWORD GCRCTable[256];
CORE_API void appInitChecksums(); // fills the table, before anything else runs
CORE_API DWORD appMemCrc(const void* Data, INT Length, DWORD CRC = 0);
CORE_API DWORD appStrCrc(const TCHAR* Text);
CORE_API DWORD appStrCrcCaps(const TCHAR* Text);

struct FMD5Context
{
    DWORD State[4];
    DWORD Count[2];
    BYTE Buffer[64];
};
CORE_API void appMD5Init(FMD5Context* Context);
CORE_API void appMD5Update(FMD5Context* Context, const BYTE* Input, INT InputLen);
CORE_API void appMD5Final(BYTE* Digest, FMD5Context* Context);
CORE_API void appMD5Transform(DWORD* State, const BYTE* Block);
CORE_API void appMD5Encode(BYTE* Output, const DWORD* Input, INT Len);
CORE_API void appMD5Decode(DWORD* Output, const BYTE* Input, INT Len);

CORE_API BYTE appCeilLogTwo(DWORD Arg); // bits needed to tell Arg values apart

// Texts that a user reads, from the localisation file of the current language
CORE_API const TCHAR* Localize(const TCHAR* Section, const TCHAR* Key, const TCHAR* Package,
                               const TCHAR* LangExt = nullptr, UBOOL Optional = 0);
CORE_API const TCHAR* Localize(const ANSICHAR* Section, const ANSICHAR* Key, const TCHAR* Package,
                               const TCHAR* LangExt = nullptr, UBOOL Optional = 0);

// The same at full length; returns whether there is one. Nothing is found before the core has started.
CORE_API UBOOL FindLocalized(FString& Result, const TCHAR* Section, const TCHAR* Key, const TCHAR* Package,
                             const TCHAR* LangExt = nullptr);

// The code module that a text or a log line belongs to; each module has its own.
extern __attribute__((visibility("hidden"))) TCHAR GPackage[64];

#define KV_LOCALIZE_SHORTCUT(Function)                                                                       \
    CORE_API const TCHAR* Function(const TCHAR* Key, const TCHAR* Package, const TCHAR* LangExt = nullptr);  \
    CORE_API const TCHAR* Function(const ANSICHAR* Key, const TCHAR* Package, const TCHAR* LangExt = nullptr);
KV_LOCALIZE_SHORTCUT(LocalizeError)
KV_LOCALIZE_SHORTCUT(LocalizeProgress)
KV_LOCALIZE_SHORTCUT(LocalizeQuery)
KV_LOCALIZE_SHORTCUT(LocalizeGeneral)
#undef KV_LOCALIZE_SHORTCUT

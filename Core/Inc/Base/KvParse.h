#pragma once
// Parses command lines, console commands, URL options and the text forms of objects.

#include "Base/KvText.h"

struct FGuid;

// Finds a word that begins with Find, ignoring case.
CORE_API const TCHAR* appStrfind(const TCHAR* Text, const TCHAR* Find);

// Finds "Key=Value" anywhere in a text. If the key is missing, returns 0 and leaves the value unchanged.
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
CORE_API UBOOL ParseParam(const TCHAR* Stream, const TCHAR* Param); // finds the switch -Param or /Param

// Parse the text at a pointer, and move the pointer behind the part that was read
CORE_API UBOOL ParseCommand(const TCHAR** Stream, const TCHAR* Match);
CORE_API void ParseNext(const TCHAR** Stream);
CORE_API UBOOL ParseToken(const TCHAR*& Str, TCHAR* Result, INT MaxLen, UBOOL UseEscape);
CORE_API UBOOL ParseToken(const TCHAR*& Str, FString& Result, UBOOL UseEscape);
CORE_API FString ParseToken(const TCHAR*& Str, UBOOL UseEscape);
CORE_API UBOOL ParseLine(const TCHAR** Stream, TCHAR* Result, INT MaxLen, UBOOL Exact = 0);
CORE_API UBOOL ParseLine(const TCHAR** Stream, FString& Result, UBOOL Exact = 0);

// Native functions for strings and names, and those that write to the log.

#include "Script/KvNativeFunction.h"

// ---- Strings -----------------------------------------------------------------------------------------------

KV_FORMULA(UBOOL, UObject, Less_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) < 0)
KV_FORMULA(UBOOL, UObject, Greater_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) > 0)
KV_FORMULA(UBOOL, UObject, LessEqual_StringString, (const FString& A, const FString& B),
           appStrcmp(*A, *B) <= 0)
KV_FORMULA(UBOOL, UObject, GreaterEqual_StringString, (const FString& A, const FString& B),
           appStrcmp(*A, *B) >= 0)
KV_FORMULA(UBOOL, UObject, EqualEqual_StringString, (const FString& A, const FString& B),
           appStrcmp(*A, *B) == 0)
KV_FORMULA(UBOOL, UObject, NotEqual_StringString, (const FString& A, const FString& B),
           appStrcmp(*A, *B) != 0)
KV_FORMULA(UBOOL, UObject, ComplementEqual_StringString, (const FString& A, const FString& B),
           appStricmp(*A, *B) == 0)

KV_FORMULA(INT, UObject, Len, (const FString& S), S.Len())
KV_FORMULA(INT, UObject, InStr, (const FString& S, const FString& Find), S.InStr(Find))
KV_FORMULA(FString, UObject, Left, (const FString& S, INT Count), S.Left(Count))
KV_FORMULA(FString, UObject, Right, (const FString& S, INT Count), S.Right(Count))
KV_FORMULA(FString, UObject, Caps, (const FString& S), S.Caps())
KV_FORMULA(FString, UObject, Chr, (INT Code), FString::Chr(TCHAR(Code)))
KV_FORMULA(INT, UObject, Asc, (const FString& S), **S)

KV_FORMULA(FString, UObject, Mid, (const FString& S, INT Start, std::optional<INT> Count),
           S.Mid(Start, Count.value_or(65535)))
KV_FORMULA(FString, UObject, Localize, (const FString& Section, const FString& Key, const FString& Package),
           Localize(*Section, *Key, *Package))

// ---- Names -------------------------------------------------------------------------------------------------

KV_FORMULA(UBOOL, UObject, EqualEqual_NameName, (FName A, FName B), A == B)
KV_FORMULA(UBOOL, UObject, NotEqual_NameName, (FName A, FName B), A != B)

// ---- Log messages ------------------------------------------------------------------------------------------

KV_FUNCTION(void, UObject, Log, (const FString& S, std::optional<FName> Tag))
{
    // Without a tag, the message is logged as NAME_ScriptLog. A given tag is passed on by its name
    // index, converted to EName because that is how the log takes its message type. The cast
    // doesn't check that the index belongs to a listed EName value, so a name made by script goes
    // through as a bare number.
    GLog->Log(EName(Tag.value_or(NAME_ScriptLog).GetIndex()), S);
}

// Stack is the running frame and not a parameter that script passes; the script supplies only S. S
// may refer directly to the caller's variable, so it must only be read here.
KV_FUNCTION(void, UObject, Warn, (FFrame & Stack, const FString& S))
{
    // Goes through the frame and not through GLog, so the message comes from the script that is
    // running. There is no tag to choose, unlike in Log.
    Stack.Log(S);
}

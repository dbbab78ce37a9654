// Natives on strings and names, and those that write to the log.

#include "KvNativeFunction.h"

// ---- Strings -----------------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, Less_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) < 0)
KV_FUNCTION(UBOOL, Greater_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) > 0)
KV_FUNCTION(UBOOL, LessEqual_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) <= 0)
KV_FUNCTION(UBOOL, GreaterEqual_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) >= 0)
KV_FUNCTION(UBOOL, EqualEqual_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) == 0)
KV_FUNCTION(UBOOL, NotEqual_StringString, (const FString& A, const FString& B), appStrcmp(*A, *B) != 0)
KV_FUNCTION(UBOOL, ComplementEqual_StringString, (const FString& A, const FString& B),
            appStricmp(*A, *B) == 0)

KV_FUNCTION(INT, Len, (const FString& S), S.Len())
KV_FUNCTION(INT, InStr, (const FString& S, const FString& Find), S.InStr(Find))
KV_FUNCTION(FString, Left, (const FString& S, INT Count), S.Left(Count))
KV_FUNCTION(FString, Right, (const FString& S, INT Count), S.Right(Count))
KV_FUNCTION(FString, Caps, (const FString& S), S.Caps())
KV_FUNCTION(FString, Chr, (INT Code), FString::Chr(TCHAR(Code)))
KV_FUNCTION(INT, Asc, (const FString& S), **S)

void UObject::execMid(FFrame& Stack, void* Result)
{
    const FTextParm S(Stack);
    const INT Start = Stack.Parm<INT>();
    const INT Count = Stack.Parm<INT>(65535);
    Stack.FinishParms();
    *static_cast<FString*>(Result) = (*S).Mid(Start, Count);
}

KV_FUNCTION(FString, Localize, (const FString& Section, const FString& Key, const FString& Package),
            Localize(*Section, *Key, *Package))

// ---- Names -------------------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, EqualEqual_NameName, (FName A, FName B), A == B)
KV_FUNCTION(UBOOL, NotEqual_NameName, (FName A, FName B), A != B)

// ---- The log -----------------------------------------------------------------------------------------------

void UObject::execLog(FFrame& Stack, void* Result)
{
    const FString S = Stack.Parm<FString>();
    const FName Tag = Stack.Parm<FName>(NAME_ScriptLog);
    Stack.FinishParms();
    GLog->Log(EName(Tag.GetIndex()), S);
}

void UObject::execWarn(FFrame& Stack, void* Result)
{
    const FString S = Stack.Parm<FString>();
    Stack.FinishParms();
    Stack.Log(S);
}

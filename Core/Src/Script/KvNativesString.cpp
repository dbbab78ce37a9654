// Natives on strings and names, and those that write to the log.

#include "KvNativeFunction.h"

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

void UObject::execMid(FFrame& Stack, void* Result)
{
    const FTextParm S(Stack);
    const INT Start = Stack.Parm<INT>();
    const INT Count = Stack.Parm<INT>(65535);
    Stack.FinishParms();
    *static_cast<FString*>(Result) = (*S).Mid(Start, Count);
}

KV_FORMULA(FString, UObject, Localize, (const FString& Section, const FString& Key, const FString& Package),
           Localize(*Section, *Key, *Package))

// ---- Names -------------------------------------------------------------------------------------------------

KV_FORMULA(UBOOL, UObject, EqualEqual_NameName, (FName A, FName B), A == B)
KV_FORMULA(UBOOL, UObject, NotEqual_NameName, (FName A, FName B), A != B)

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

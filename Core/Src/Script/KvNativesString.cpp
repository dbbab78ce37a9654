// Natives on strings and names, and those that write to the log.

#include "KvEvaluate.h"
#include "KvNativeFunction.h"

void UObject::execEatString(FFrame& Stack, void* Result)
{
    FString Unused;
    FTarget Target(&Unused, FValueType::Of<FString>());
    FEvaluator::Evaluate(this, Stack, Target);
}

// ---- Strings -----------------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, Less_StringString, (FString A, FString B), appStrcmp(*A, *B) < 0)
KV_FUNCTION(UBOOL, Greater_StringString, (FString A, FString B), appStrcmp(*A, *B) > 0)
KV_FUNCTION(UBOOL, LessEqual_StringString, (FString A, FString B), appStrcmp(*A, *B) <= 0)
KV_FUNCTION(UBOOL, GreaterEqual_StringString, (FString A, FString B), appStrcmp(*A, *B) >= 0)
KV_FUNCTION(UBOOL, EqualEqual_StringString, (FString A, FString B), appStrcmp(*A, *B) == 0)
KV_FUNCTION(UBOOL, NotEqual_StringString, (FString A, FString B), appStrcmp(*A, *B) != 0)
KV_FUNCTION(UBOOL, ComplementEqual_StringString, (FString A, FString B), appStricmp(*A, *B) == 0)

KV_FUNCTION(INT, Len, (FString S), S.Len())
KV_FUNCTION(INT, InStr, (FString S, FString Find), S.InStr(Find))
KV_FUNCTION(FString, Left, (FString S, INT Count), S.Left(Count))
KV_FUNCTION(FString, Right, (FString S, INT Count), S.Right(Count))
KV_FUNCTION(FString, Caps, (FString S), S.Caps())
KV_FUNCTION(FString, Chr, (INT Code), FString::Chr(TCHAR(Code)))
KV_FUNCTION(INT, Asc, (FString S), **S)

void UObject::execMid(FFrame& Stack, void* Result)
{
    const FString S = Stack.Parm<FString>();
    const INT Start = Stack.Parm<INT>();
    const INT Count = Stack.Parm<INT>(65535);
    Stack.FinishParms();
    *static_cast<FString*>(Result) = S.Mid(Start, Count);
}

KV_FUNCTION(FString, Localize, (FString Section, FString Key, FString Package),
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

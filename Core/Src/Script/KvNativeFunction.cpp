// Reads string parameters for native functions.

#include "Script/KvNativeFunction.h"
#include "KvEvaluate.h"
#include "KvNativeTable.h"

// Returns whether the remaining parameters are constants or variables, so that reading them runs no other
// code.
static UBOOL HaveNoSideEffects(const BYTE* Code)
{
    for (;;)
        switch (*Code)
        {
        case EX_EndFunctionParms: return 1;
        case EX_LocalVariable:
        case EX_InstanceVariable:
        case EX_IntConst: Code += 5; break;
        case EX_IntConstByte: Code += 2; break;
        case EX_IntZero:
        case EX_IntOne: Code++; break;
        case EX_StringConst: Code += std::strlen(reinterpret_cast<const ANSICHAR*>(Code + 1)) + 2; break;
        default: return 0;
        }
}

FTextParm::FTextParm(FFrame& Stack)
{
    const BYTE* Address = FReplacedTokens::HasAny() ? nullptr : FindVariable(Stack.Code, Stack, Stack.Object);
    if (!Address || Peek<UProperty*>(Stack.Code + 1)->ValueKind != VALUE_String ||
        !HaveNoSideEffects(Stack.Code + VARIABLE_Length))
    {
        Stack.ReadValue(&Value, FValueType::Of<FString>());
        return;
    }
    Variable = reinterpret_cast<const FString*>(Address);
    Stack.Code += VARIABLE_Length;
}

// The common base class of command-line tools.

#include "Core.h"
#include "Script/KvClassTable.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"

void UCommandlet::StaticConstructor()
{
    DeclareMembers(StaticClass());
}

INT UCommandlet::Main(const TCHAR* Parms)
{
    guard(UCommandlet::Main);
    // Calls the script function Main. If the class has no such function, Main is this native function, which
    // would call itself without end: reports an error instead.
    const UFunction* Function = FindFunctionChecked(NAME_Main);
    if (Function && (Function->FunctionFlags & FUNC_Native))
        GError->Logf(TEXT("Failed to find function %s in %s"), Function->GetName(), GetFullName());
    return eventMain(FString(Parms));
    unguard;
}

KV_FUNCTION(INT, UCommandlet, Main, (FFrame & Stack, const FString& Parms))
{
    // Scripts from servers must not run tools, which can write files.
    return appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("Main")) ? 1 : Main(*Parms);
}

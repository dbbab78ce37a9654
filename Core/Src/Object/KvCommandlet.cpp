// Command-line tools.

#include "Core.h"
#include "KvClassTable.h"
#include "KvNativeFunction.h"
#include "KvServerScript.h"

// Native tools set the texts in their static constructors.
void UCommandlet::StaticConstructor()
{
    DeclareMembers(StaticClass());
}

INT UCommandlet::Main(const TCHAR* Parms)
{
    guard(UCommandlet::Main);
    // Calls Main only if a script overrides it, as the native function would call this one again.
    const UFunction* Function = FindFunctionChecked(NAME_Main);
    if (Function && (Function->FunctionFlags & FUNC_Native))
        GError->Logf(TEXT("Failed to find function %s in %s"), Function->GetName(), GetFullName());
    return eventMain(FString(Parms));
    unguard;
}

KV_FUNCTION(INT, UCommandlet, Main, (FFrame & Stack, const FString& Parms))
{
    return appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("Main"))
               ? 1
               : Main(*Parms); // tools write files
}

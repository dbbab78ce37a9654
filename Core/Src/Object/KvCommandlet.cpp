// Command-line tools.

#include "Core.h"
#include "KvMemberTable.h"

void UCommandlet::StaticConstructor()
{
    TMemberTable<UCommandlet> Members;
#include "KvMemberRows.h"
#include "KvCommandletMembers.h"
}

INT UCommandlet::Main(const TCHAR* Parms)
{
    guard(UCommandlet::Main);
    // The native function would lead back here.
    const UFunction* Function = FindFunctionChecked(NAME_Main);
    if (Function && (Function->FunctionFlags & FUNC_Native))
        GError->Logf(TEXT("Failed to find function %s in %s"), Function->GetName(), GetFullName());
    return eventMain(FString(Parms));
    unguard;
}

INT UCommandlet::eventMain(const FString& Parms)
{
    struct
    {
        FString Parms;
        INT ReturnValue;
    } Block{Parms, 0};
    ProcessEvent(FindFunctionChecked(NAME_Main), &Block);
    return Block.ReturnValue;
}

void UCommandlet::execMain(FFrame& Stack, void* Result)
{
    const FString Parms = Stack.Parm<FString>();
    Stack.FinishParms();
    *static_cast<INT*>(Result) = Main(*Parms);
}
KV_IMPLEMENT_NATIVE(UCommandlet, INDEX_NONE, Main)

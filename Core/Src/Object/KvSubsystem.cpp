// Packages, subsystems, command-line tools and text buffers.

#include "Core.h"
#include "KvMemberTable.h"

// ---- Packages ----------------------------------------------------------------------------------------------

UPackage::UPackage()
{
    guard(UPackage::UPackage);
    BindPackage(this);
    unguard;
}

// The code module stays: what it registered lives as long as the process.
void UPackage::Destroy()
{
    guard(UPackage::Destroy);
    if (DllHandle)
        GLog->Logf(TEXT("Unbound to %s%s"), GetName(), DLLEXT);
    UObject::Destroy();
    unguard;
}

void UPackage::Serialize(FArchive& Ar)
{
    guard(UPackage::Serialize);
    UObject::Serialize(Ar);
    unguard;
}

// ---- Subsystems and tools ----------------------------------------------------------------------------------

void USubsystem::Tick(FLOAT DeltaTime) {}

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

// Runs the script function Main through ProcessEvent, which takes the arguments and hands back the
// result in one block of memory.
INT UCommandlet::eventMain(const FString& Parms)
{
    // The fields must match the parameters of the script's Main in type and order, with the return
    // value last. ReturnValue starts at 0, which is the result if the script sets none.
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
    // Ends the parameter list in the script's code, so it has to come after the last Parm and
    // before Main runs.
    Stack.FinishParms();
    *static_cast<INT*>(Result) = Main(*Parms);
}
KV_IMPLEMENT_NATIVE(UCommandlet, INDEX_NONE, Main)

// ---- Text buffers ------------------------------------------------------------------------------------------

UTextBuffer::UTextBuffer(const TCHAR* InText) : Text(InText) {}

void UTextBuffer::Serialize(FArchive& Ar)
{
    UObject::Serialize(Ar);
    // Saving and loading share this line, so the order of the three values is the stored format.
    Ar << Pos << Top << Text;
}

void UTextBuffer::Serialize(const TCHAR* Data, EName Event)
{
    guard(UTextBuffer::Serialize);
    FMallocTag Tag(TEXT("FString"));
    // Appends the text as it arrives: no line end is added, and Event has no influence.
    Text += Data;
    unguardf((TEXT("(%s)"), GetFullName()));
}

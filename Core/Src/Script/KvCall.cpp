// Calls: of functions by script, of script events by native code, and the run of a function's body.

#include <alloca.h>

#include "KvEvaluate.h"
#include "KvNativeTypes.h"

INT GScriptEntryTag = 0;
INT GScriptCycles = 0;

static constexpr INT MAX_DEPTH = 250;

// ---- Parameters and local variables ------------------------------------------------------------------------

// Blocks of usual size lie on the native stack, as each call needs one; a large one must not exhaust it.
static constexpr INT MAX_STACK_BLOCK = 4096;

class FLocals
{
public:
    FLocals(UFunction* InFunction, void* StackBlock)
        : Function(InFunction)
        , HeapBlock(StackBlock ? nullptr : appMalloc(Function->PropertiesSize, TEXT("ScriptLocals")))
        , Data(static_cast<BYTE*>(StackBlock ? StackBlock : HeapBlock))
    {
        appMemzero(Data, Function->PropertiesSize);
    }
    ~FLocals()
    {
        for (UProperty* P = Function->ConstructorLink; P; P = P->ConstructorLinkNext)
            if (P->Offset >= KeptSize)
                P->DestroyValue(Data + P->Offset);
        if (HeapBlock)
            appFree(HeapBlock);
    }

    UFunction* Function;
    void* HeapBlock;
    BYTE* Data;
    INT KeptSize = 0; // values that belong to somebody else
};
#define KV_LOCALS(Name, Function)                                                                            \
    FLocals Name(Function, (Function)->PropertiesSize <= MAX_STACK_BLOCK                                     \
                               ? alloca(Align((Function)->PropertiesSize, 8) + 8)                            \
                               : nullptr)

// The variables that a function got for its out parameters, the last first.
struct FOutParm
{
    FOutParm* Next;
    const UProperty* Property;
    FVariable Variable;
};

class FOutParms
{
public:
    FOutParms() = default;
    ~FOutParms()
    {
        for (; First; First = First->Next)
            First->~FOutParm();
    }
    FOutParms(const FOutParms&) = delete;
    FOutParms& operator=(const FOutParms&) = delete;

    FVariable& Add(void* Memory, const UProperty* Property)
    {
        First = new (Memory) FOutParm{First, Property, {}};
        return First->Variable;
    }
    void CopyBack(BYTE* Locals)
    {
        for (FOutParm* Out = First; Out; Out = Out->Next)
        {
            FVariable& Variable = Out->Variable;
            BYTE* Value = Locals + Out->Property->Offset;
            if (Variable.IsBit())
                Variable.PutBit(*reinterpret_cast<UBOOL*>(Value));
            else if (BYTE* Place = Variable.GetPlace())
                CopyValue(Variable.GetType(), Place, Value);
        }
    }

private:
    FOutParm* First = nullptr;
};

// As a value a boolean is a whole word.
static FValueType GetValueType(const UProperty* Property)
{
    return Property->ValueKind == VALUE_Bit
               ? FValueType::Of<UBOOL>()
               : FValueType{Property->ValueKind, Property->ElementSize, Property};
}

// ---- Calls by script ---------------------------------------------------------------------------------------

static UFunction* ReadFunction(UObject* Context, FFrame& Stack)
{
    const INT Token = *Stack.Code++;
    UFunction* Function = Token == EX_FinalFunction
                              ? Stack.Read<UFunction*>()
                              : Context->FindFunctionChecked(Stack.ReadName(), Token == EX_GlobalFunction);
    if (!Function) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("No function"));
    return Function;
}

void FEvaluator::Call(UObject* Context, FFrame& Stack, FTarget& Target)
{
    UFunction* Function = ReadFunction(Context, Stack);
    void* Result = nullptr;
    if (const INT Number = Function->iNative)
    {
        const FNativeType Type = GetNativeType(Number);
        if (Type.Kind)
            Result = Target.Accept(Stack, {Type.Kind, Type.Size, nullptr});
    }
    else if (Function->ReturnProperty)
        Result = Target.Accept(Stack, GetValueType(Function->ReturnProperty));
    Context->CallFunction(Stack, Result, Function);
}

#define KV_CALL_TOKEN(Name)                                                                                  \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        FTarget Target(Result);                                                                              \
        FScratch Nobody;                                                                                     \
        Stack.Code--;                                                                                        \
        FEvaluator::Call(this, Stack, Result ? Target : Nobody);                                             \
        GPropAddr = nullptr;                                                                                 \
    }
KV_CALL_TOKEN(VirtualFunction)
KV_CALL_TOKEN(FinalFunction)
KV_CALL_TOKEN(GlobalFunction)

void UObject::execEndFunctionParms(FFrame& Stack, void* Result)
{
    Stack.Code--;
}

static void RunNativeFunction(UObject* Object, FFrame& Stack, void* Result, UFunction* Function)
{
    if (!Function->Func) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("%s has no native code"), Function->GetFullName());
    Function->Func(Object, Stack, Result);
}

void UObject::CallFunction(FFrame& Stack, void* Result, UFunction* Function)
{
    if (Function->iNative)
        return RunNativeFunction(this, Stack, Result, Function);

    UBOOL RunsElsewhere = 0;
    if (Function->FunctionFlags & FUNC_Native)
    {
        KV_LOCALS(Sent, Function);
        RunsElsewhere = ProcessRemoteFunction(Function, Sent.Data, &Stack);
        if (!RunsElsewhere)
            return RunNativeFunction(this, Stack, Result, Function);
    }

    KV_LOCALS(Locals, Function);
    FFrame NewStack(this, Function, 0, Locals.Data, &Stack);
    const FRunningFunction Running(NewStack);
    FOutParms Outs;
    for (const UProperty* Parm : Function->Parms)
    {
        if (*Stack.Code == EX_EndFunctionParms)
            break;
        FTarget Target(Locals.Data + Parm->Offset, GetValueType(Parm));
        if (Parm->PropertyFlags & PROP_OutParm)
        {
            FVariable& Variable = Outs.Add(alloca(sizeof(FOutParm)), Parm);
            FEvaluator::LocateForLater(Stack, Variable, Target);
            if (Variable.GetPlace())
                FEvaluator::Fetch(Stack, Variable, Target);
        }
        else
            FEvaluator::Evaluate(Stack.Object, Stack, Target);
    }
    FEvaluator::FinishCall(Stack);
    if (!RunsElsewhere)
        ProcessInternal(NewStack, Result);
    Outs.CopyBack(Locals.Data);
}

// ---- The body of a function --------------------------------------------------------------------------------

// Counts a running body, and marks its object while a singular function runs; also when an error unwinds.
class FRunningBody
{
public:
    FRunningBody(UObject* InObject, DWORD InFlags) : Object(InObject), Flags(InFlags)
    {
        GScriptDepth++;
        Object->SetFlags(Flags);
    }
    ~FRunningBody()
    {
        GScriptDepth--;
        Object->ClearFlags(Flags);
    }
    FRunningBody(const FRunningBody&) = delete;
    FRunningBody& operator=(const FRunningBody&) = delete;

private:
    UObject* Object;
    DWORD Flags;
};

void UObject::ProcessInternal(FFrame& Stack, void* Result)
{
    UFunction* Function = static_cast<UFunction*>(Stack.Node);
    if (ProcessRemoteFunction(Function, Stack.Locals, nullptr) || !IsProbing(Function->GetFName()))
        return;
    const UBOOL IsSingular = (Function->FunctionFlags & FUNC_Singular) != 0;
    if ((IsSingular && (GetFlags() & RF_InSingular)) || !Function->Script.Num())
        return;

    FRunningBody Running(this, IsSingular ? DWORD(RF_InSingular) : 0);
    if (GScriptDepth > MAX_DEPTH)
        Stack.Logf(NAME_Critical, TEXT("Infinite script recursion (%i calls) detected"), MAX_DEPTH);
    while (Stack.Code && *Stack.Code != EX_Return)
        Stack.RunStatement();
    if (!Stack.Code)
        return;

    Stack.Code++;
    FScratch Nobody;
    if (Result && Function->ReturnProperty)
    {
        FTarget Target(Result, GetValueType(Function->ReturnProperty));
        FEvaluator::Evaluate(Stack.Object, Stack, Target);
    }
    else
        FEvaluator::Evaluate(Stack.Object, Stack, Nobody);
}

// ---- Events from native code -------------------------------------------------------------------------------

// The outermost entry into script measures the time until its return.
class FScriptEntry
{
public:
    FScriptEntry()
    {
        if (++GScriptEntryTag == 1)
            GScriptCycles -= INT(__builtin_ia32_rdtsc());
    }
    ~FScriptEntry()
    {
        constexpr INT OwnCycles = 34;
        if (--GScriptEntryTag == 0)
            GScriptCycles += INT(__builtin_ia32_rdtsc()) - OwnCycles;
    }
    FScriptEntry(const FScriptEntry&) = delete;
    FScriptEntry& operator=(const FScriptEntry&) = delete;
};

void UObject::ProcessEvent(UFunction* Function, void* Parms, void* Result)
{
    guard(UObject::ProcessEvent);
    if (!GIsScriptable || !IsProbing(Function->GetFName()) || IsPendingKill() || Function->iNative)
        return;
    if ((Function->FunctionFlags & FUNC_Native) && ProcessRemoteFunction(Function, Parms, nullptr))
        return;

    FScriptEntry Entry;
    KV_LOCALS(Locals, Function);
    Locals.KeptSize = Function->ParmsSize;
    FFrame NewStack(this, Function, 0, Locals.Data);
    if (!NewStack.Code)
        return;
    const FRunningFunction Running(NewStack);
    appMemcpy(Locals.Data, Parms, Function->ParmsSize);
    RunNativeFunction(this, NewStack,
                      Function->ReturnProperty ? Locals.Data + Function->ReturnValueOffset : nullptr,
                      Function);
    appMemcpy(Parms, Locals.Data, Function->ParmsSize);
    unguardf((TEXT("(%s, %s)"), GetFullName(), Function->GetFullName()));
}

void UObject::eventBeginState()
{
    ProcessEvent(FindFunctionChecked(NAME_BeginState), nullptr);
}

void UObject::eventEndState()
{
    ProcessEvent(FindFunctionChecked(NAME_EndState), nullptr);
}

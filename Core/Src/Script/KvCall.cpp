// Runs function calls: calls in script, and calls of script events by native code.

#include <alloca.h>
#include <emmintrin.h>

#include "KvEvaluate.h"
#include "KvFunctionCache.h"
#include "KvNativeTable.h"
#include "Script/KvVisit.h"

INT GScriptEntryTag = 0;
INT GScriptCycles = 0;

// Returns the type that a parameter or return value has while it is passed. A boolean member of a class takes
// only one bit of a 32-bit word. A boolean that is passed takes a whole word.
static FValueType GetValueType(const UProperty* Property)
{
    return Property->ValueKind == VALUE_Bit
               ? FValueType::Of<UBOOL>()
               : FValueType{Property->ValueKind, Property->ElementSize, Property};
}

// Evaluates a parameter or return value. Any non-zero boolean becomes 1.
static void ReadInto(FFrame& Stack, void* Address, const UProperty* Property)
{
    FEvaluator::EvaluateInto(Stack, Address, GetValueType(Property));
    if (Property->ValueKind == VALUE_Bit)
        *static_cast<UBOOL*>(Address) = *static_cast<UBOOL*>(Address) != 0;
}

void FFrame::ReadParms(const UFunction* Function, void* Block)
{
    for (const UProperty* Parm : Function->Parms)
        ReadInto(*this, static_cast<BYTE*>(Block) + Parm->Offset, Parm);
}

// ---- Function parameters and local variables ---------------------------------------------------------------

// A caller's variable that receives the value of an out parameter after the call.
struct FOutParm
{
    FOutParm* Previous;
    const UProperty* Property;
    FVariable Variable;
};

// A running call of a script function, from reading the parameters until the function has returned. All
// parameters and local variables start as zero.
class FActivation
{
public:
    FActivation(UObject* Object, UFunction* InFunction, void* Block, FFrame* Caller)
        : Frame(Object, InFunction, 0, Block, Caller)
        , Running(Frame)
        , Function(InFunction)
    {
        __m128i* Part = static_cast<__m128i*>(Block);
        for (INT Left = Function->PropertiesSize; Left > 0; Left -= sizeof(__m128i))
            _mm_storeu_si128(Part++, _mm_setzero_si128());
    }
    ~FActivation()
    {
        if (Function->ConstructorLink || LastOut || IsLarge(Function)) [[unlikely]]
            CleanUp();
    }
    FActivation(const FActivation&) = delete;
    FActivation& operator=(const FActivation&) = delete;

    void ReadOutParm(FFrame& Caller, const UProperty* Property);
    void CopyOutParms();

    // Small blocks of variables are allocated on the native stack for speed, larger ones on the heap.
    static UBOOL IsLarge(const UFunction* Function) { return Function->PropertiesSize > 4096; }
    static DWORD GetBlockSize(const UFunction* Function) { return Align(Function->PropertiesSize, 16); }

    FFrame Frame;
    FRunningFunction Running;
    UFunction* Function;
    FOutParm* LastOut = nullptr;
    FMemMark OutMark;
    INT BorrowedSize = 0; // size of the parameters that the caller owns and destroys

private:
    void CleanUp();
};
#define KV_ACTIVATION(Name, Object, Function, Caller)                                                        \
    void* const Name##Block = FActivation::IsLarge(Function)                                                 \
                                  ? appMalloc(FActivation::GetBlockSize(Function), TEXT("ScriptLocals"))     \
                                  : alloca(FActivation::GetBlockSize(Function));                             \
    FActivation Name(Object, Function, Name##Block, Caller)

void FActivation::CleanUp()
{
    if (LastOut)
    {
        for (; LastOut; LastOut = LastOut->Previous)
            LastOut->Variable.~FVariable();
        OutMark.Pop();
    }
    for (UProperty* P = Function->ConstructorLink; P; P = P->ConstructorLinkNext)
        if (P->Offset >= BorrowedSize)
            P->DestroyValue(Frame.Locals + P->Offset);
    if (IsLarge(Function))
        appFree(Frame.Locals);
}

void FActivation::ReadOutParm(FFrame& Caller, const UProperty* Property)
{
    if (!LastOut)
        OutMark = FMemMark(GMem);
    LastOut = new (GMem) FOutParm{LastOut, Property, {}};
    FTarget Target(Frame.Locals + Property->Offset, GetValueType(Property));
    FEvaluator::LocateToWrite(Caller, LastOut->Variable, Target);
    if (LastOut->Variable.GetAddress())
        FEvaluator::Fetch(Caller, LastOut->Variable, Target);
}

// Copies the out parameters to the caller's variables, the last one first. The order matters if two
// parameters refer to the same variable.
void FActivation::CopyOutParms()
{
    for (FOutParm* Out = LastOut; Out; Out = Out->Previous)
    {
        const BYTE* Value = Frame.Locals + Out->Property->Offset;
        if (Out->Variable.IsBit())
            Out->Variable.PutBit(*reinterpret_cast<const UBOOL*>(Value));
        else if (BYTE* Address = Out->Variable.GetAddress())
        {
            CopyValue(Out->Variable.GetType(), Address, Value);
            FEvaluator::CheckClass(Frame, Address, Out->Variable.GetType());
        }
    }
}

KV_REGISTERS static BYTE* ReadParms(BYTE* Code, FFrame& Caller, FActivation& Callee)
{
    const UBOOL IsPlain = !FReplacedTokens::HasAny();
    const TArray<UProperty*>& Parms = Callee.Function->Parms;
    for (const UProperty *const *Next = Parms.begin(), *const *End = Parms.end(); Next < End; Next++)
    {
        if (*Code == EX_EndFunctionParms)
            break;
        const UProperty* Parm = *Next;
        BYTE* Address = Callee.Frame.Locals + Parm->Offset;
        if (Parm->ValueKind == VALUE_Number && !(Parm->PropertyFlags & PROP_OutParm) && IsPlain)
        {
            Code = FEvaluator::EvaluateNumberInto(Code, Caller, reinterpret_cast<DWORD*>(Address));
            continue;
        }
        Caller.Code = Code;
        if (Parm->PropertyFlags & PROP_OutParm)
            Callee.ReadOutParm(Caller, Parm);
        else
            ReadInto(Caller, Address, Parm);
        Code = Caller.Code;
    }
    return FEvaluator::FinishCall(Code, Caller);
}

// ---- Function body execution -------------------------------------------------------------------------------

// Counts the nested calls of script functions. If the function has the modifier "singular", also marks its
// object. Until the function ends, the object ignores calls of all functions with this modifier. The
// destructor restores the count and removes the mark, also after an exception.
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

static void ReturnValue(FFrame& Stack, void* Result, const UProperty* Property)
{
    if (Property && Result)
        ReadInto(Stack, Result, Property);
    else
        Stack.RunStatement(); // the caller ignores the return value
}

// Returns whether a function may run. Only probe events, such as Touch, can be switched off: a state can
// ignore them, and script can disable them. All other functions always run.
static UBOOL IsEnabled(const UObject* Object, const UFunction* Function)
{
    const INT Name = Function->GetFName().GetIndex();
    return Name < PROBE_First || Name > PROBE_Last || Object->IsProbing(Function->GetFName());
}

// Returns 0 if the function doesn't run. Result is unchanged then.
static KV_INLINE UBOOL RunBody(UObject* Object, FFrame& Stack, void* Result, UFunction* Function)
{
    if (Object->ProcessRemoteFunction(Function, Stack.Locals, nullptr) || !IsEnabled(Object, Function))
        return 0;
    DWORD Singular = 0;
    if (Function->FunctionFlags & FUNC_Singular)
    {
        if (Object->GetFlags() & RF_InSingular)
            return 0;
        Singular = RF_InSingular;
    }
    if (!Function->Script.Num())
        return 0;

    FRunningBody Running(Object, Singular);
    if (GScriptDepth > MAX_CALLS) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("Infinite script recursion (%i calls) detected"), MAX_CALLS);
    CheckNativeStack(Stack);
    CountRepeat(Stack);
    if (*Stack.Code != EX_Return)
        FEvaluator::RunStatements(Stack);
    if (!Stack.Code) // a "stop" statement has ended the function, so there is no return value
        return 1;

    Stack.Code++;
    const UProperty* Return = Function->ReturnProperty;
    if (Return && Result && Return->ValueKind == VALUE_Number && !FReplacedTokens::HasAny())
        Stack.Code = FEvaluator::EvaluateNumberInto(Stack.Code, Stack, static_cast<DWORD*>(Result));
    else if (*Stack.Code == EX_Nothing)
        Stack.Code++;
    else
        ReturnValue(Stack, Result, Return);
    if (FEvaluator::IsDebugInfo(Stack.Code)) [[unlikely]]
        FEvaluator::RunDebugInfo(Stack);
    return 1;
}

void UObject::ProcessInternal(FFrame& Stack, void* Result)
{
    RunBody(this, Stack, Result, static_cast<UFunction*>(Stack.Node));
}

// ---- Function calls from script ----------------------------------------------------------------------------

static UFunction* FindCalled(UObject* Context, FName Name, UBOOL Global)
{
    UFunction* Known = FFunctionCache::Find(Context, Name, Global);
    return Known ? Known : Context->FindFunctionChecked(Name, Global);
}

UFunction* FEvaluator::ReadFunction(UObject* Context, FFrame& Stack)
{
    const INT Token = *Stack.Code++;
    UFunction* Function = Token == EX_FinalFunction
                              ? Stack.Read<UFunction*>()
                              : FindCalled(Context, Stack.ReadName(), Token == EX_GlobalFunction);
    if (!Function) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("No function"));
    return Function;
}

void FEvaluator::Call(UObject* Context, FFrame& Stack, UFunction* Function, FTarget& Target)
{
    void* Result = nullptr;
    if (Function->iNative)
        Result = Target.AcceptFromNative(Stack, Function->iNative);
    else if (Function->ReturnProperty)
        Result = Target.Accept(Stack, GetValueType(Function->ReturnProperty));
    Context->CallFunction(Stack, Result, Function);
    // GProperty can still contain a variable of the called function. It is cleared, so that a later warning
    // in the calling function doesn't name that variable.
    GProperty = nullptr;
}

#define KV_CALL_TOKEN(Name)                                                                                  \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        FTarget Target(Result);                                                                              \
        FScratch Unused;                                                                                     \
        Stack.Code--;                                                                                        \
        UFunction* Function = FEvaluator::ReadFunction(this, Stack);                                         \
        FEvaluator::Call(this, Stack, Function, Result ? Target : Unused);                                   \
        GPropAddr = nullptr;                                                                                 \
    }
KV_CALL_TOKEN(VirtualFunction)
KV_CALL_TOKEN(FinalFunction)
KV_CALL_TOKEN(GlobalFunction)

void UObject::execEndFunctionParms(FFrame& Stack, void* Result)
{
    Stack.Code--;
}

static void RunNativeCode(UObject* Object, FFrame& Stack, void* Result, UFunction* Function)
{
    if (!Function->Func) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("%s has no native code"), Function->GetFullName());
    Function->Func(Object, Stack, Result);
}

// Calls a native function, which reads its own parameters. If the function is replicated and must run on
// another machine, doesn't call it here, and only skips its parameters.
static void CallNative(UObject* Object, FFrame& Stack, void* Result, UFunction* Function)
{
    if (!Function->iNative)
    {
        KV_ACTIVATION(Sent, Object, Function, &Stack);
        if (Object->ProcessRemoteFunction(Function, Sent.Frame.Locals, &Stack))
        {
            KV_ACTIVATION(Skipped, Object, Function, &Stack);
            Stack.Code = ReadParms(Stack.Code, Stack, Skipped);
            return;
        }
    }
    RunNativeCode(Object, Stack, Result, Function);
}

// Empties the result of a function that hasn't run. Result can be a variable of the caller, which would keep its
// old value.
static void ClearResult(void* Result, const UProperty* Property)
{
    const UBOOL IsBit = Property->ValueKind == VALUE_Bit; // a returned boolean takes a whole word
    if (!IsBit)
        Property->DestroyValue(Result);
    appMemzero(Result, IsBit ? INT(sizeof(UBOOL)) : Property->GetSize());
}

void UObject::CallFunction(FFrame& Stack, void* Result, UFunction* Function)
{
    if (Function->iNative || Function->FunctionFlags & FUNC_Native)
        return CallNative(this, Stack, Result, Function);
    KV_ACTIVATION(Callee, this, Function, &Stack);
    Stack.Code = ReadParms(Stack.Code, Stack, Callee);
    if (!RunBody(this, Callee.Frame, Result, Function) && Result && Function->ReturnProperty)
        ClearResult(Result, Function->ReturnProperty);
    if (Callee.LastOut)
        Callee.CopyOutParms();
}

// ---- Event calls from native code --------------------------------------------------------------------------

// Copies an event's parameters into the function's variables without taking ownership: the caller destroys
// them, also after an exception.
class FBorrowedParms
{
public:
    FBorrowedParms(void* InParms, FActivation& Callee)
        : Parms(InParms)
        , Locals(Callee.Frame.Locals)
        , Size(Parms ? Callee.Function->ParmsSize : 0) // if Parms is null, all parameters stay zero
    {
        Callee.BorrowedSize = Size;
        if (Size)
            appMemcpy(Locals, Parms, Size);
    }
    ~FBorrowedParms()
    {
        if (Size)
            appMemcpy(Parms, Locals, Size);
    }
    FBorrowedParms(const FBorrowedParms&) = delete;
    FBorrowedParms& operator=(const FBorrowedParms&) = delete;

private:
    void* Parms;
    BYTE* Locals;
    INT Size;
};

static const UFunction* FindOwn(const UStruct* Owner, FName Name)
{
    for (UField* Field = Owner->Children; Field; Field = Field->Next)
        if (Field->GetFName() == Name)
            return Cast<UFunction>(Field);
    return nullptr;
}

// Checks that an event's override has the same parameters as the original declaration, for which native code
// fills the parameter block. The override may come from an untrusted package.
static void CheckParameters(FFrame& Stack, UFunction* Function)
{
    if (Function->HasCheckedParms)
        return;
    const UFunction* Original = Function;
    for (const UClass* Class = Function->GetOwnerClass(); Class; Class = Class->GetSuperClass())
        if (const UFunction* Declaration = FindOwn(Class, Function->GetFName()))
            Original = Declaration;
    UBOOL IsSame =
        Original->Parms.Num() == Function->Parms.Num() && Original->ParmsSize == Function->ParmsSize;
    for (INT i = 0; IsSame && i < Original->Parms.Num(); i++)
        IsSame = Original->Parms(i)->Offset == Function->Parms(i)->Offset &&
                 FEvaluator::IsSameType(Original->Parms(i), Function->Parms(i));
    if (IsSame && Original->ReturnProperty)
        IsSame = Function->ReturnProperty && Original->ReturnValueOffset == Function->ReturnValueOffset &&
                 FEvaluator::IsSameType(Original->ReturnProperty, Function->ReturnProperty);
    if (!IsSame)
        Stack.Logf(NAME_Critical, TEXT("%s takes other parameters than %s"), Function->GetName(),
                   Original->GetFullName());
    Function->HasCheckedParms = 1;
}

void UObject::ProcessEvent(UFunction* Function, void* Parms, void* Result)
{
    guard(UObject::ProcessEvent);
    if (!GIsScriptable || !IsProbing(Function->GetFName()) || IsPendingKill() || Function->iNative)
        return;
    if ((Function->FunctionFlags & FUNC_Native) && ProcessRemoteFunction(Function, Parms, nullptr))
        return;
    if (!Function->Script.Num())
        return;

    FScriptEntry Entry;
    try
    {
        KV_ACTIVATION(Callee, this, Function, nullptr);
        CheckParameters(Callee.Frame, Function);
        const FBorrowedParms Borrowed(Parms, Callee);
        BYTE* ReturnSlot =
            Function->ReturnProperty ? Callee.Frame.Locals + Function->ReturnValueOffset : nullptr;
        if (Function->FunctionFlags & FUNC_Native)
            RunNativeCode(this, Callee.Frame, ReturnSlot, Function);
        else
            RunBody(this, Callee.Frame, ReturnSlot, Function);
    }
    catch (const TCHAR* Message)
    {
        FVisit::Catch(Message);
    }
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

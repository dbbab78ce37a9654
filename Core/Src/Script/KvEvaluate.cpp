// Type checks of values, and the general evaluation of expressions.

#include "KvEvaluate.h"
#include "KvNativeTable.h"

// ---- Type compatibility ------------------------------------------------------------------------------------

// Returns whether two properties have the same type. If a property is a static array, only the type of its
// elements counts, not their number.
static UBOOL IsSameElement(const UProperty* A, const UProperty* B)
{
    constexpr INT Kind = ~VALUE_StaticArray;
    if ((A->ValueKind & Kind) != (B->ValueKind & Kind) || A->ElementSize != B->ElementSize)
        return 0;
    switch (A->ValueKind & Kind)
    {
    case VALUE_Struct:
        return static_cast<const UStructProperty*>(A)->Struct ==
               static_cast<const UStructProperty*>(B)->Struct;
    case VALUE_Array:
        return FEvaluator::IsSameType(static_cast<const UArrayProperty*>(A)->Inner,
                                      static_cast<const UArrayProperty*>(B)->Inner);
    case VALUE_Other:
    {
        const UFixedArrayProperty* First = Cast<UFixedArrayProperty>(A);
        const UFixedArrayProperty* Second = Cast<UFixedArrayProperty>(B);
        return First && Second && First->Count == Second->Count &&
               FEvaluator::IsSameType(First->Inner, Second->Inner);
    }
    default: return 1;
    }
}

UBOOL FEvaluator::IsSameType(const UProperty* A, const UProperty* B)
{
    return A == B || (A->ArrayDim == B->ArrayDim && IsSameElement(A, B));
}

static UBOOL Fits(const FValueType& Target, const FValueType& Value)
{
    if (Target.Kind != Value.Kind)
        return 0;
    if (Target.Kind <= VALUE_String)
        return 1;
    if (Target.Kind == VALUE_Plain || !Target.Property || !Value.Property)
        return Target.Size == Value.Size;
    return Target.Kind & VALUE_StaticArray ? FEvaluator::IsSameType(Target.Property, Value.Property)
                                           : IsSameElement(Target.Property, Value.Property);
}

static const TCHAR* Describe(const FValueType& Type)
{
    static constexpr const TCHAR* Kinds[] = {TEXT("none"),    TEXT("byte"),       TEXT("number"),
                                             TEXT("name"),    TEXT("object"),     TEXT("string"),
                                             TEXT("struct"),  TEXT("struct"),     TEXT("dynamic array"),
                                             TEXT("boolean"), TEXT("fixed array")};
    return Type.Kind & VALUE_StaticArray ? TEXT("array") : Kinds[Type.Kind];
}

// ---- Destinations of values --------------------------------------------------------------------------------

void* FTarget::AcceptOther(FFrame& Stack, const FValueType& ValueType)
{
    if (IsScratch)
        return static_cast<FScratch*>(this)->Allocate(ValueType);
    if (Type.Kind != VALUE_None && ValueType.Kind != VALUE_Unknown && !Fits(Type, ValueType))
        Stack.Logf(NAME_Critical, TEXT("Type mismatch: %s where %s belongs"), Describe(ValueType),
                   Describe(Type));
    return Address;
}

void* FTarget::AcceptFromNative(FFrame& Stack, INT Number)
{
    const FNativeType Value = GNativeTypes[Number];
    if (Value.Kind == VALUE_Unknown && !IsScratch && Type.Kind != VALUE_None) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("No loaded class declares native %i"), Number);
    void* Result = Value.Kind ? Accept(Stack, {Value.Kind, Value.Size, nullptr}) : nullptr;
    if (Value.Kind == VALUE_Unknown)
        Type.Kind = VALUE_None; // the type is unknown, so the value can't be assigned
    return Result;
}

void FTarget::Clear(INT Size)
{
    if (!Address)
        return;
    switch (Type.Kind)
    {
    case VALUE_None: appMemzero(Address, Size); break;
    case VALUE_Byte: *Address = 0; break;
    case VALUE_Number:
    case VALUE_Name:
    case VALUE_Object: *reinterpret_cast<DWORD*>(Address) = 0; break;
    case VALUE_Plain: appMemzero(Address, Type.Size); break;
    case VALUE_String: reinterpret_cast<FString*>(Address)->Empty(); break;
    default:
    {
        if (!Type.Property)
            return; // native code has initialised this variable as empty: nothing to clear
        // Overwrites the value with an empty one, which also frees the old value's memory.
        TArray<BYTE> Empty;
        Empty.AddZeroed(Type.Property->GetSize());
        CopyValue(Type, Address, Empty.GetData());
    }
    }
}

void* FScratch::Allocate(const FValueType& ValueType)
{
    // A native function without a declaration writes a value of unknown size. 1024 bytes are enough for any
    // value.
    const INT Size = ValueType.Kind == VALUE_Unknown ? 1024
                     : ValueType.Property            ? ValueType.Property->GetSize()
                                                     : ValueType.Size;
    Type = ValueType;
    if (Size <= INT(sizeof(SmallBuffer)))
    {
        std::memset(SmallBuffer, 0, sizeof(SmallBuffer));
        return Address = SmallBuffer;
    }
    Address = static_cast<BYTE*>(appMalloc(Size, TEXT("ScriptValue")));
    appMemzero(Address, Size);
    return Address;
}

void FScratch::Release()
{
    if (Type.Kind == VALUE_String)
        reinterpret_cast<FString*>(Address)->~FString();
    else if (Type.Property)
        Type.Property->DestroyValue(Address);
    if (Address != SmallBuffer)
        appFree(Address);
}

void CopyValue(const FValueType& Type, void* Dest, const void* Src)
{
    switch (Type.Kind)
    {
    case VALUE_Byte: *static_cast<BYTE*>(Dest) = *static_cast<const BYTE*>(Src); break;
    case VALUE_Number:
    case VALUE_Name:
    case VALUE_Object: *static_cast<DWORD*>(Dest) = *static_cast<const DWORD*>(Src); break;
    case VALUE_String: *static_cast<FString*>(Dest) = *static_cast<const FString*>(Src); break;
    case VALUE_Plain:
        if (Type.Size == sizeof(FVector)) // fast path for vectors and rotators, the most common structs
            *static_cast<FVector*>(Dest) = *static_cast<const FVector*>(Src);
        else
            appMemmove(Dest, Src, Type.Size);
        break;
    default:
        CheckStopped();
        if (Type.Kind & VALUE_StaticArray)
            Type.Property->CopyCompleteValue(Dest, Src);
        else
            Type.Property->CopySingleValue(Dest, Src);
    }
}

void FEvaluator::CheckClass(FFrame& Stack, void* Address, const FValueType& Type)
{
    if (Type.Kind != VALUE_Object || !Type.Property)
        return;
    UObject*& Object = *static_cast<UObject**>(Address);
    if (!Object)
        return;
    const UClass* Needed = static_cast<const UObjectProperty*>(Type.Property)->PropertyClass;
    UBOOL IsRight = Object->IsA(Needed);
    if (IsRight && Needed == UClass::StaticClass())
        if (const UClassProperty* Property = Cast<UClassProperty>(Type.Property))
        {
            Needed = Property->MetaClass;
            IsRight = static_cast<UClass*>(Object)->IsChildOf(Needed);
        }
    if (IsRight) [[likely]]
        return;
    const UObject* Wrong = std::exchange(Object, nullptr);
    Stack.Logf(NAME_Critical, TEXT("Type mismatch: %s where %s belongs"), Wrong->GetFullName(),
               Needed->GetName());
}

void FEvaluator::EvaluateInto(FFrame& Stack, void* Address, const FValueType& Type)
{
    FTarget Target(Address, Type);
    Evaluate(Stack.Object, Stack, Target);
    CheckClass(Stack, Address, Type);
}

// ---- Expression evaluation ---------------------------------------------------------------------------------

void FEvaluator::Fetch(FFrame& Stack, FVariable& Variable, FTarget& Target)
{
    if (Variable.Kind == VALUE_Bit)
    {
        if (void* Dest = Target.Accept(Stack, FValueType::Of<UBOOL>()))
            *static_cast<UBOOL*>(Dest) = Variable.GetBit();
        return;
    }
    const FValueType Type = Variable.GetType();
    if (void* Dest = Target.Accept(Stack, Type))
        CopyValue(Type, Dest, Variable.Address);
}

// Evaluates an expression whose token, its first byte, is handled by another module. Modules can replace the
// engine's function for a token in the table GNatives. Such a function expects a call through FFrame::Step,
// and returns a variable in GPropAddr and GProperty. So this function calls it in that way, and copies both
// to Variable.
void FEvaluator::RunReplaced(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Target)
{
    GPropAddr = nullptr;
    Stack.Step(Context, Target.Accept(Stack, {VALUE_Unknown, 0, nullptr}));
    if (!GPropAddr)
        return;
    Variable.Address = GPropAddr;
    Variable.Property = GProperty;
    Variable.Kind = GProperty->ValueKind;
}

void FEvaluator::RunNative(UObject* Context, FFrame& Stack, FTarget& Target)
{
    CheckNativeStack(Stack);
    INT Number = *Stack.Code++;
    if (Number == EX_ExtendedNative)
        // This prefix announces a native function with a number below 256. Such a number is a complete token
        // by itself, so the prefix is skipped and the next byte is evaluated.
        return Evaluate(Context, Stack, Target);
    if (Number > EX_ExtendedNative && Number < EX_FirstNative)
        Number = (Number - EX_ExtendedNative) << 8 | *Stack.Code++;

    void* Result = Target.AcceptFromNative(Stack, Number);
    GNatives[Number](Context, Stack, Result);
}

void FEvaluator::Evaluate(UObject* Context, FFrame& Stack, FTarget& Target)
{
    for (;;)
    {
        if (FReplacedTokens::Has(*Stack.Code)) [[unlikely]]
        {
            FVariable Variable;
            return RunReplaced(Context, Stack, Variable, Target);
        }
        switch (*Stack.Code)
        {
        case EX_LocalVariable:
        case EX_InstanceVariable:
            if (const BYTE* Address = FindVariable(Stack.Code, Stack, Context))
            {
                UProperty* Property = Peek<UProperty*>(Stack.Code + 1);
                if (Property->ValueKind != VALUE_Bit && IsLinked(Property))
                {
                    Stack.Code += VARIABLE_Length;
                    GProperty = Property;
                    const FValueType Type = {Property->ValueKind, Property->ElementSize, Property};
                    if (void* Dest = Target.Accept(Stack, Type))
                        CopyValue(Type, Dest, Address);
                    return;
                }
            }
            [[fallthrough]];
        case EX_DefaultVariable:
        case EX_NativeParm:
        case EX_BoolVariable:
        case EX_ArrayElement:
        case EX_DynArrayElement:
        case EX_StructMember:
        {
            FVariable Variable;
            Locate(Context, Stack, Variable, Target);
            if (Variable.Address)
                Fetch(Stack, Variable, Target);
            return;
        }
        case EX_Context:
        case EX_ClassContext:
            Context = ContextObject(Context, Stack, Target);
            if (!Context)
                return;
            break;
        case EX_VirtualFunction:
        case EX_FinalFunction:
        case EX_GlobalFunction: return Call(Context, Stack, ReadFunction(Context, Stack), Target);
        case EX_DynArrayCount:
        {
            INT Count = 0; // stays 0 if the array belongs to an object that is None
            Stack.Code++;
            GNatives[EX_DynArrayCount](Context, Stack, &Count);
            if (void* Dest = Target.Accept(Stack, FValueType::Of<INT>()))
                *static_cast<INT*>(Dest) = Count;
            return;
        }
        case EX_Nothing: Stack.Code++; return;
        case EX_DebugInfo: return RunDebugInfo(Stack);
        // This token ends the parameters of a call: the caller has omitted this parameter and all that
        // follow. Code stays at the token, because the next omitted parameter must find it, too.
        case EX_EndFunctionParms: return;
        default: return RunNative(Context, Stack, Target);
        }
    }
}

DWORD FEvaluator::EvaluateScalar(UObject* Context, FFrame& Stack, EValueKind Kind, DWORD Default)
{
    DWORD Value = Default;
    FTarget Target(&Value, {BYTE(Kind), 4, nullptr});
    Evaluate(Context, Stack, Target);
    return Value;
}

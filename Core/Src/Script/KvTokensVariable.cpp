// Tokens that name a variable: directly, as an array element or struct member, or in another object.

#include "KvEvaluate.h"
#include "KvNativeTable.h"
#include "Script/KvServerScript.h"

UProperty* GProperty = nullptr;
BYTE* GPropAddr = nullptr;

// ---- Variable access and dynamic array elements ------------------------------------------------------------

struct FVariable::FElement
{
    // If the array lies inside an element of another dynamic array, Outer describes that element. Otherwise
    // Outer is null.
    FElement* Outer;
    FArray* Array;
    INT Index;
    const UProperty* Inner;
    BYTE* Variable;

    BYTE* Find();
};

// Returns the address of an element of a dynamic array. If the array is too short, enlarges it until it has
// this element. Returns null if the array would then be larger than MAX_ARRAY_SIZE, in bytes.
static BYTE* GetElement(FArray& Array, INT Index, INT ElementSize)
{
    if (Index >= Array.Num())
    {
        if (SQWORD(Index + SQWORD(1)) * ElementSize > MAX_ARRAY_SIZE)
            return nullptr;
        Array.AddZeroed(Index + 1 - Array.Num(), ElementSize);
    }
    return static_cast<BYTE*>(Array.GetData()) + Index * ElementSize;
}

BYTE* FVariable::FElement::Find()
{
    if (Outer)
    {
        const INT Offset = INT(reinterpret_cast<BYTE*>(Array) - Outer->Variable);
        Array = reinterpret_cast<FArray*>(Outer->Find() + Offset);
    }
    return Variable = GetElement(*Array, Index, Inner->ElementSize);
}

FVariable::~FVariable()
{
    if (Element)
        Mark.Pop();
}

BYTE* FVariable::GetAddress()
{
    if (Element)
    {
        const INT Offset = INT(Address - Element->Variable);
        Address = Element->Find() + Offset;
    }
    return Address;
}

void FVariable::PutObject(FFrame& Stack, UObject* Value)
{
    BYTE* Address = GetAddress();
    *reinterpret_cast<UObject**>(Address) = Value;
    FEvaluator::CheckClass(Stack, Address, GetType());
}

UBOOL FVariable::GetBit() const
{
    return (*reinterpret_cast<DWORD*>(Address) & static_cast<const UBoolProperty*>(Property)->BitMask) != 0;
}

void FVariable::PutBit(UBOOL Value)
{
    DWORD& Word = *reinterpret_cast<DWORD*>(GetAddress());
    const DWORD BitMask = static_cast<const UBoolProperty*>(Property)->BitMask;
    Word = Value ? Word | BitMask : Word & ~BitMask;
}

// ---- Finding variables -------------------------------------------------------------------------------------

static const UProperty* ReadProperty(FFrame& Stack)
{
    GProperty = Stack.Read<UProperty*>();
    if (!GProperty) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("No property"));
    return GProperty;
}

UBOOL IsGuarded(const UStruct* Code, const UProperty* Property)
{
    return (Property->PropertyFlags & PROP_Guarded) ||
           ((Property->PropertyFlags & (PROP_Const | PROP_Config)) && appIsFromServer(Code) &&
            !appIsFromServer(Property));
}

// Returns whether the running code may write a member. No script may write the members for which IsReadOnly
// returns true. Script from a server also can't write these members of installed classes:
// - const members, because native code relies on many of them. Compilers refuse to write
//   them, too, but a server can send bytecode that no compiler has made.
// - default values of config members, because they are saved with the player's settings.
static UBOOL MayWrite(const FFrame& Stack, const void* Owner, const UProperty* Property)
{
    if (IsReadOnly(Property))
        return 0;
    if ((Property->PropertyFlags & PROP_Guarded) || !IsGuarded(Stack.Node, Property))
        return 1;
    return !(Property->PropertyFlags & PROP_Const) &&
           static_cast<const UObject*>(Owner)->GetIndex() != INDEX_NONE;
}

// Returns whether script from a server is refused to write this property. Such script can't change the
// program's own objects and the defaults of installed classes, because these outlive the visit to the server.
static UBOOL IsRefused(FFrame& Stack, const UObject* Owner, const UProperty* Property)
{
    if (Property->PropertyFlags & PROP_Guarded)
        return appRefuseServerScript(Stack, EScriptArea::Engine, Property->GetName());
    return Owner->GetIndex() == INDEX_NONE && !appIsFromServer(Owner->GetClass()) &&
           appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("Changing default values"));
}

// Finds a variable of the running function, of the object, or of its class's defaults
void FEvaluator::LocateVariable(UObject* Context, FFrame& Stack, FVariable& Variable)
{
    const BYTE Token = *Stack.Code++;
    const UProperty* Property = ReadProperty(Stack);
    void* Owner;
    UBOOL IsOwner;
    if (Token == EX_LocalVariable || Token == EX_NativeParm)
    {
        Owner = Stack.Locals;
        IsOwner = Property->GetOuter() == Stack.Node;
    }
    else
    {
        Owner = Token == EX_DefaultVariable ? Context->GetClass()->GetDefaultObject() : Context;
        IsOwner = HasProperty(Context, Property);
    }
    if (!Owner || !IsOwner || !IsLinked(Property)) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("%s doesn't belong here"), Property->GetFullName());
    if (Variable.IsForWriting && !MayWrite(Stack, Owner, Property)) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("%s can't be changed"), Property->GetFullName());
    if (Variable.IsForWriting && Owner != Stack.Locals &&
        IsRefused(Stack, static_cast<UObject*>(Owner), Property)) [[unlikely]]
        return;
    Variable.Address = static_cast<BYTE*>(Owner) + Property->Offset;
    Variable.Property = Property;
    Variable.Kind = Property->ValueKind;
}

void FEvaluator::Locate(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values)
{
    for (;;)
    {
        if (FReplacedTokens::Has(*Stack.Code)) [[unlikely]]
            return RunReplaced(Context, Stack, Variable, Values);
        switch (*Stack.Code)
        {
        case EX_LocalVariable:
        case EX_NativeParm:
        case EX_InstanceVariable:
        case EX_DefaultVariable: return LocateVariable(Context, Stack, Variable);
        case EX_BoolVariable: Stack.Code++; break;
        case EX_ArrayElement: Stack.Code++; return LocateElement(Context, Stack, Variable);
        case EX_DynArrayElement: Stack.Code++; return LocateDynamicElement(Context, Stack, Variable, Values);
        case EX_StructMember: Stack.Code++; return LocateMember(Context, Stack, Variable, Values);
        case EX_Context:
        case EX_ClassContext:
            Context = ContextObject(Context, Stack, Values);
            if (!Context)
                return;
            break;
        default: return Evaluate(Context, Stack, Values);
        }
    }
}

// Evaluates the object in an expression such as Target.Health, which reads a member of another object. If the
// object is None, skips the member's name and makes the value of the whole expression zero.
UObject* FEvaluator::ContextObject(UObject* Context, FFrame& Stack, FTarget& Values)
{
    GProperty = nullptr;
    UObject* Result;
    if (*Stack.Code++ == EX_Context)
    {
        Result = Object(Context, Stack);
        if (!Result)
            Stack.Logf(TEXT("Accessed None: %s"), GProperty ? GProperty->GetName() : TEXT("Unknown"));
    }
    else
    {
        UClass* Class = Cast<UClass>(Object(Stack.Object, Stack));
        Result = Class ? Class->GetDefaultObject() : nullptr;
        if (!Result)
            Stack.Logf(TEXT("Accessed null class context"));
    }

    const INT MemberLength = Stack.ReadWord();
    const INT ValueSize = *Stack.Code++;
    if (!Result)
    {
        GProperty = nullptr;
        Stack.Code = HandleDebugInfo(Stack.Code + MemberLength, Stack);
        Values.Clear(ValueSize);
    }
    return Result;
}

void FEvaluator::LocateElement(UObject* Context, FFrame& Stack, FVariable& Variable)
{
    INT Index = Number(Stack);
    FScratch NoVariable;
    Locate(Context, Stack, Variable, NoVariable);
    if (!Variable.Address)
        return;

    const INT Num = Variable.Kind & VALUE_StaticArray ? Variable.Property->ArrayDim : 1;
    if (Index < 0 || Index >= Num)
    {
        Stack.Logf(TEXT("Accessed array out of bounds (%i/%i)"), Index, Num);
        Index = Clamp(Index, 0, Num - 1);
    }
    Variable.Address += Index * Variable.Property->ElementSize;
    Variable.Kind &= ~VALUE_StaticArray;
}

void FEvaluator::LocateDynamicElement(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values)
{
    INT Index = Number(Stack);
    FScratch NoVariable;
    Locate(Context, Stack, Variable, NoVariable);
    if (!Variable.Address)
        return;
    if (Variable.Kind != VALUE_Array)
    {
        Variable.Address = nullptr;
        return;
    }

    FArray& Array = *reinterpret_cast<FArray*>(Variable.Address);
    const UProperty* Inner = static_cast<const UArrayProperty*>(Variable.Property)->Inner;
    const INT Num = Array.Num();
    BYTE* Address = Index >= 0 || Num ? GetElement(Array, Max(Index, 0), Inner->ElementSize) : nullptr;
    if (Index < 0 || !Address)
        Stack.Logf(TEXT("Accessed array out of bounds (%i/%i)"), Index, Num);
    if (Index >= Num)
        CheckStopped();
    Variable.Address = Address;
    Variable.Property = Inner;
    Variable.Kind = Inner->ValueKind;
    if (!Address)
        return Values.Clear(Inner->ElementSize);
    if (Variable.IsForWriting)
    {
        if (!Variable.Element)
            Variable.Mark = FMemMark(GMem);
        Variable.Element =
            new (GMem) FVariable::FElement{Variable.Element, &Array, Max(Index, 0), Inner, Address};
    }
}

// Returns whether a value is a struct that contains this member.
static UBOOL HasMember(const FValueType& Type, const UProperty* Member)
{
    if ((Type.Kind != VALUE_Plain && Type.Kind != VALUE_Struct) || !IsLinked(Member))
        return 0;
    if (Type.Property)
        return static_cast<const UStructProperty*>(Type.Property)
            ->Struct->IsChildOf(static_cast<const UStruct*>(Member->GetOuter()));
    // Script reads a member of a struct that a native function has returned. Type.Property is then null, and
    // only the struct's size is known. So the member must lie within this size and contain only numbers. Any
    // bytes form a valid number, but not a valid object reference or string.
    const BYTE Kind = Member->ValueKind;
    return Member->Offset + Member->GetSize() <= Type.Size &&
           (Kind == VALUE_Byte || Kind == VALUE_Number || Kind == VALUE_Bit || Kind == VALUE_Plain);
}

// Finds a member of a struct. If the struct is a variable, makes Variable refer to the member, so that the
// caller can read or write it in place. If the struct is a temporary value, such as the result of a function,
// copies the member to the destination Values instead.
void FEvaluator::LocateMember(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values)
{
    const UProperty* Member = ReadProperty(Stack);
    CastChecked<UStruct>(Member->GetOuter());
    FScratch Value;
    Locate(Context, Stack, Variable, Value);
    GProperty = const_cast<UProperty*>(Member);

    BYTE* Address = Variable.Address ? Variable.Address : Value.GetData();
    if (!Address)
        return Values.Clear(Member->GetSize());
    if (!HasMember(Variable.Address ? Variable.GetType() : Value.GetType(), Member))
        Stack.Logf(NAME_Critical, TEXT("%s doesn't belong here"), Member->GetFullName());

    FVariable Copied;
    FVariable& Found = Variable.Address ? Variable : Copied;
    Found.Address = Address + Member->Offset;
    Found.Property = Member;
    Found.Kind = Member->ValueKind;
    if (&Found == &Copied)
        Fetch(Stack, Copied, Values);
}

// ---- Token handlers ----------------------------------------------------------------------------------------

void FEvaluator::RunVariable(UObject* Context, FFrame& Stack, void* Result)
{
    FVariable Variable;
    FScratch Unused;
    FTarget Target(Result);
    Stack.Code--;
    Locate(Context, Stack, Variable, Result ? Target : Unused);
    if (Result && Variable.Address)
        Fetch(Stack, Variable, Target);
    GPropAddr = Variable.Address;
}

#define KV_VARIABLE_TOKEN(Name)                                                                              \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        FEvaluator::RunVariable(this, Stack, Result);                                                        \
    }
KV_VARIABLE_TOKEN(LocalVariable)
KV_VARIABLE_TOKEN(InstanceVariable)
KV_VARIABLE_TOKEN(DefaultVariable)
KV_VARIABLE_TOKEN(NativeParm)
KV_VARIABLE_TOKEN(BoolVariable)
KV_VARIABLE_TOKEN(ArrayElement)
KV_VARIABLE_TOKEN(DynArrayElement)
KV_VARIABLE_TOKEN(StructMember)
KV_VARIABLE_TOKEN(Context)
KV_VARIABLE_TOKEN(ClassContext)

void UObject::execDynArrayCount(FFrame& Stack, void* Result)
{
    FVariable Variable;
    FScratch NoVariable;
    FEvaluator::Locate(this, Stack, Variable, NoVariable);
    if (Variable.GetAddress() && Variable.GetType().Kind == VALUE_Array)
        *static_cast<INT*>(Result) = reinterpret_cast<FArray*>(Variable.GetAddress())->Num();
}

// Tokens that yield a value: constants, casts, comparisons of structs, conversions.

#include "KvEvaluate.h"
#include "KvConversion.h"

// ---- Constants ---------------------------------------------------------------------------------------------

#define KV_CONSTANT(Name, Type, Value)                                                                       \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        *static_cast<Type*>(Result) = Value;                                                                 \
    }
// Value is an expression that runs inside the handler, so it can use Stack and this. Reading an
// operand moves Stack.Code behind it, so the type that is read must match the operand's width in
// the bytecode, which can differ from the type that is stored: IntConstByte reads one byte but
// fills a whole INT. SkipPureExpression steps over several of these tokens with fixed operand
// lengths and must agree with them.
KV_CONSTANT(IntConst, INT, Stack.ReadInt())
KV_CONSTANT(FloatConst, FLOAT, Stack.ReadFloat())
KV_CONSTANT(ObjectConst, UObject*, Stack.ReadObject())
KV_CONSTANT(NameConst, FName, Stack.ReadName())
KV_CONSTANT(RotationConst, FRotator, Stack.Read<FRotator>())
KV_CONSTANT(VectorConst, FVector, Stack.Read<FVector>())
KV_CONSTANT(ByteConst, BYTE, Stack.Read<BYTE>())
KV_CONSTANT(IntConstByte, INT, Stack.Read<BYTE>())
KV_CONSTANT(IntZero, INT, 0)
KV_CONSTANT(IntOne, INT, 1)
KV_CONSTANT(True, INT, 1)
KV_CONSTANT(False, INT, 0)
KV_CONSTANT(NoObject, UObject*, nullptr)
KV_CONSTANT(Self, UObject*, this)

// ---- Casts -------------------------------------------------------------------------------------------------

void UObject::execDynamicCast(FFrame& Stack, void* Result)
{
    // The class stands before the object's expression in the bytecode, so it must be read first.
    const UClass* Class = Stack.Read<UClass*>();
    // The operand is evaluated for Stack.Object, the object whose code is running, and not for
    // this.
    UObject* Object = FEvaluator::Object(Stack.Object, Stack);
    *static_cast<UObject**>(Result) = Object && Object->IsA(Class) ? Object : nullptr;
}

// Casts a class reference rather than an object: the test is whether the class descends from
// MetaClass, and MetaClass itself passes.
void UObject::execMetaCast(FFrame& Stack, void* Result)
{
    const UClass* MetaClass = Stack.Read<UClass*>();
    // An object that isn't a class becomes null here, so it gives None just like a class of
    // another family.
    UClass* Class = Cast<UClass>(FEvaluator::Object(Stack.Object, Stack));
    *static_cast<UObject**>(Result) = Class && Class->IsChildOf(MetaClass) ? Class : nullptr;
}

// ---- Struct comparisons ------------------------------------------------------------------------------------

static UBOOL IsOfStruct(const FValueType& Type, const UStruct* Struct)
{
    if (Type.Kind != VALUE_Plain && Type.Kind != VALUE_Struct)
        return 0;
    // A struct that extends Struct is accepted too, because it begins with the same members at the
    // same offsets.
    if (Type.Property)
        return static_cast<const UStructProperty*>(Type.Property)->Struct->IsChildOf(Struct);
    // The value is the result of a native function. Its exact type isn't known, only its size. So any value
    // of the right size is accepted as a struct of the type Struct. There is one exception: if Struct has
    // members such as strings, which contain pointers, the value is refused. Its bytes may be something else
    // than valid pointers, and comparing the structs would follow them.
    return Type.Size == Struct->PropertiesSize && !Struct->ConstructorLink;
}

// Evaluates one operand and checks its type before AreStructsEqual compares the bytes as a Struct.
static void ReadStruct(UObject* Context, FFrame& Stack, FScratch& Value, const UStruct* Struct)
{
    FEvaluator::Evaluate(Context, Stack, Value);
    // An operand has no data if, for example, it reads a member of an object that is None. Accept
    // then provides a value of the struct's size, so that StructCompare gets an address.
    if (!Value.GetData())
        Value.Accept(Stack, {VALUE_Plain, Struct->PropertiesSize, nullptr});
    else if (!IsOfStruct(Value.GetType(), Struct))
        Stack.Logf(NAME_Critical, TEXT("Type mismatch: no %s to compare"), Struct->GetName());
}

static UBOOL AreStructsEqual(UObject* Context, FFrame& Stack)
{
    UStruct* Struct = Stack.Read<UStruct*>();
    // ReadStruct uses Struct for its size and type, so null must be caught before the operands are
    // read.
    if (!Struct)
        Stack.Logf(NAME_Critical, TEXT("No struct"));
    // Both values must exist until the comparison, so each needs its own scratch. The operands are
    // read in bytecode order.
    FScratch A, B;
    ReadStruct(Context, Stack, A, Struct);
    ReadStruct(Context, Stack, B, Struct);
    return Struct->StructCompare(A.GetData(), B.GetData());
}

void UObject::execStructCmpEq(FFrame& Stack, void* Result)
{
    *static_cast<UBOOL*>(Result) = AreStructsEqual(this, Stack);
}

void UObject::execStructCmpNe(FFrame& Stack, void* Result)
{
    *static_cast<UBOOL*>(Result) = !AreStructsEqual(this, Stack);
}

// ---- Conversions -------------------------------------------------------------------------------------------

static UBOOL TextToBool(const TCHAR* Text)
{
    // BoolToString writes GTrue, so that text must convert back to true, as must the English word.
    // Letter case doesn't matter.
    for (const TCHAR* True : {TEXT("True"), static_cast<const TCHAR*>(GTrue)})
        if (appStricmp(Text, True) == 0)
            return 1;
    for (const TCHAR* False : {TEXT("False"), static_cast<const TCHAR*>(GFalse)})
        if (appStricmp(Text, False) == 0)
            return 0;
    // Other text counts by its leading integer: "2" is true, while "0", "yes" and "0.5" are false.
    return appAtoi(Text) != 0;
}

// Conversions to a byte keep the low eight bits, so 300 becomes 44 and -1 becomes 255. Floats
// first lose their fraction: 2.9 becomes 2. Conversions from a bool to a number use only its
// lowest bit, so they yield 0 or 1. StringToName only looks up existing names: unknown text gives
// None and adds no name.
KV_CONVERSION(INT, ByteToInt, (BYTE V), V)
KV_CONVERSION(UBOOL, ByteToBool, (BYTE V), V != 0)
KV_CONVERSION(FLOAT, ByteToFloat, (BYTE V), V)
KV_CONVERSION(BYTE, IntToByte, (INT V), BYTE(V))
KV_CONVERSION(UBOOL, IntToBool, (INT V), V != 0)
KV_CONVERSION(FLOAT, IntToFloat, (INT V), FLOAT(V))
KV_CONVERSION(BYTE, BoolToByte, (UBOOL V), V & 1)
KV_CONVERSION(INT, BoolToInt, (UBOOL V), V & 1)
KV_CONVERSION(FLOAT, BoolToFloat, (UBOOL V), FLOAT(V & 1))
KV_CONVERSION(BYTE, FloatToByte, (FLOAT V), BYTE(appTrunc(V)))
KV_CONVERSION(INT, FloatToInt, (FLOAT V), appTrunc(V))
KV_CONVERSION(UBOOL, FloatToBool, (FLOAT V), std::islessgreater(V, 0.f)) // converts NaN to false
KV_CONVERSION(UBOOL, ObjectToBool, (const UObject* V), V != nullptr)
KV_CONVERSION(UBOOL, NameToBool, (FName V), !(V == NAME_None))
KV_CONVERSION(BYTE, StringToByte, (FString V), BYTE(appAtoi(*V)))
KV_CONVERSION(INT, StringToInt, (FString V), appAtoi(*V))
KV_CONVERSION(UBOOL, StringToBool, (FString V), TextToBool(*V))
KV_CONVERSION(FLOAT, StringToFloat, (FString V), appAtof(*V))
KV_CONVERSION(FName, StringToName, (FString V), FName(*V, NAMEFIND_Find))
KV_CONVERSION(FString, ByteToString, (BYTE V), FString::Printf(TEXT("%i"), V))
KV_CONVERSION(FString, IntToString, (INT V), FString::Printf(TEXT("%i"), V))
KV_CONVERSION(FString, BoolToString, (UBOOL V), V ? GTrue : GFalse)
KV_CONVERSION(FString, FloatToString, (FLOAT V), FString::Printf(TEXT("%f"), V))
KV_CONVERSION(FString, ObjectToString, (const UObject* V), V ? V->GetPathName() : TEXT("None"))
KV_CONVERSION(FString, NameToString, (FName V), *V)

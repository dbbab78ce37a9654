// Decodes the bytecode of a function into steps. A step is one instruction with known operand addresses, such
// as the addition of two variables, which the interpreter runs quickly. Decoding begins at the statement that
// runs next, and continues with the statements behind it. It stops at a return, at an unconditional jump, and
// at code that steps can't express. Bytecode doesn't store the length of such code, so the position behind it
// is known only after running it.

#include "KvDecodedScript.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "KvNativeTable.h"

// ---- The operators' parameters -----------------------------------------------------------------------------

enum EForm : BYTE
{
    FORM_None,
    FORM_Unary,
    FORM_Binary,
    FORM_Assignment,
    FORM_Step,
};

static constexpr auto FormOfOperator = []
{
    std::array<EForm, 256> Forms = {};
#define KV_UNARY(Name, Type, Value) Forms[NATIVE_##Name] = FORM_Unary;
#define KV_BINARY(Name, Type, Value) Forms[NATIVE_##Name] = FORM_Binary;
#define KV_ASSIGNMENT(Name, Type, TypeB, Value) Forms[NATIVE_##Name] = FORM_Assignment;
#define KV_STEP(Name, Type, Value, Yielded) Forms[NATIVE_##Name] = FORM_Step;
#include "KvOperators.h"
    return Forms;
}();

static constexpr auto SmallNumbers = []
{
    std::array<INT, 256> Numbers;
    std::iota(Numbers.begin(), Numbers.end(), 0);
    return Numbers;
}();

// ---- Statements --------------------------------------------------------------------------------------------

// Decodes the statements of a function into steps, which are instructions with known operand addresses. The
// functions that return UBOOL decode one part of a statement. They return 0 if steps can't express it.
class FStepMaker
{
public:
    FStepMaker(const FDecodedScript& InScript, INT Offset)
        : Script(InScript)
        , Start(InScript.Function->Script.GetData())
        , Code(Start + Offset)
    {
    }
    void MakeRun();

    struct FStatement
    {
        INT Offset;
        INT Step;
    };
    TArray<FStep> Steps;
    TArray<FStatement> Statements;

private:
    struct FPlace : FOperand
    {
        const UProperty* Property;
        UBOOL IsReadOnly;
    };

    // Functions that decode statements
    UBOOL Statement();
    UBOOL Jump();
    UBOOL JumpIfNot();
    UBOOL Let();
    UBOOL LetBool();
    UBOOL Change(BYTE Operator);
    // Returns the instruction that checks the loop condition at this position of the bytecode. Returns null
    // if there is no condition, or if the check takes several instructions.
    const FStep* FindCondition(INT Offset) const;

    // Functions that decode expressions
    UBOOL Variable(FPlace& Place);
    UBOOL Enter(FOperand& Object, const UStruct*& Class);
    UBOOL Number(FOperand& Value);
    UBOOL Operator(FOperand& Value);
    // Decodes an expression that yields a number. On failure, returns to the beginning of the expression and
    // removes the instructions that were added for it.
    UBOOL WholeNumber(FOperand& Value);
    UBOOL EndOfCall();

    // Functions that append decoded instructions to the array Steps
    void Add(INT Kind, const FOperand& To = {}, const FOperand& A = {}, const FOperand& B = {})
    {
        Steps.AddItem({BYTE(Kind), Statements.Last().Offset, To, A, B});
    }
    void AddLast(INT Kind, const FOperand& To, const FOperand& A = {})
    {
        Add(Kind, To, A, {BASE_Fixed, GetOffset()});
        IsEnd = 1;
    }
    void Deliver(const FOperand& Value, const FOperand& To);
    UBOOL AddTemp(FOperand& Value);
    INT GetOffset() const { return INT(Code - Start); }

    const FDecodedScript& Script;
    BYTE* Start;
    BYTE* Code;
    INT TempCount = 0;
    INT EnteredCount = 0;
    UBOOL IsEnd = 0; // stops decoding: the next code is unreachable, or its position unknown
};

void FStepMaker::MakeRun()
{
    do
    {
        const INT First = Steps.Num();
        Statements.AddItem({GetOffset(), First});
        TempCount = EnteredCount = 0;
        if (!Statement())
        {
            Steps.Remove(First, Steps.Num() - First);
            Add(STEP_Statement);
            IsEnd = 1;
        }
    } while (!IsEnd && GetOffset() < Script.Function->Script.Num() && !Script.Statements(GetOffset()));
    if (!IsEnd)
        Steps.AddItem({STEP_GoOn, GetOffset(), {BASE_Fixed, GetOffset()}, {}, {}});
}

UBOOL FStepMaker::Statement()
{
    const BYTE Token = *Code++;
    switch (Token)
    {
    case EX_Return:
        Add(STEP_Return);
        IsEnd = 1;
        return 1;
    case EX_Jump: return Jump();
    case EX_JumpIfNot: return JumpIfNot();
    case EX_Let: return Let();
    case EX_LetBool: return LetBool();
    default: return Change(Token);
    }
}

// Decodes a jump. In bytecode, a loop ends with a jump back to its condition. If the condition is a single
// decoded instruction, adds a copy of it here instead of the jump. The copy leads directly to the beginning
// of the loop's body, so each pass of the loop runs one instruction less.
UBOOL FStepMaker::Jump()
{
    const INT Target = Peek<_WORD>(Code);
    if (Target >= Script.Function->Script.Num())
        return 0;
    IsEnd = 1;
    const FStep* Condition = FindCondition(Target);
    if (!Condition)
    {
        Add(STEP_Jump, {BASE_Fixed, Target});
        return 1;
    }
    const FStep First = Condition[0];
    const INT Body = Condition[1].Code;
    if (Steps.Num() && First.Kind == NATIVE_Less_IntInt)
        if (FStep& Last = Steps.Last(); Last.Kind == NATIVE_AddAdd_Int && Last.To == First.A)
            Last = {STEP_Turn, Last.Code, Last.To, {BASE_Fixed, Body}, First.B};
    Add(First.Kind, {TO_Loop, Body}, First.A, First.B);
    Add(STEP_GoOn, {BASE_Fixed, First.To.Offset});
    return 1;
}

const FStep* FStepMaker::FindCondition(INT Offset) const
{
    const FStep* Step = Script.Statements(Offset);
    if (!Step)
    {
        const FStatement* Found = std::ranges::lower_bound(Statements, Offset, {}, &FStatement::Offset);
        if (Found == Statements.end() || Found->Offset != Offset || Found->Step + 1 >= Steps.Num())
            return nullptr;
        Step = &Steps(Found->Step);
    }
    return Step->To.Base == TO_Condition ? Step : nullptr;
}

UBOOL FStepMaker::JumpIfNot()
{
    const INT Target = Peek<_WORD>(Code);
    if (Target >= Script.Function->Script.Num())
        return 0;
    Code += sizeof(_WORD);
    FOperand Value;
    if (WholeNumber(Value))
        Deliver(Value, {TO_Condition, Target});
    else
        AddLast(STEP_JumpIfNot, {BASE_Fixed, Target});
    return 1;
}

UBOOL FStepMaker::Let()
{
    FPlace Place;
    if (!Variable(Place) || Place.IsReadOnly || Place.Property->ValueKind == VALUE_Bit)
        return 0;
    FOperand Value;
    if (Place.Property->ValueKind != VALUE_Number)
        AddLast(STEP_Let, Place, {BASE_Fixed, INT(reinterpret_cast<uintptr_t>(Place.Property))});
    else if (WholeNumber(Value))
        Deliver(Value, Place);
    else
        AddLast(STEP_LetNumber, Place);
    return 1;
}

UBOOL FStepMaker::LetBool()
{
    FPlace Place;
    if (!Variable(Place) || Place.IsReadOnly || Place.Property->ValueKind != VALUE_Bit)
        return 0;
    const FOperand BitMask = {BASE_Fixed, INT(static_cast<const UBoolProperty*>(Place.Property)->BitMask)};
    FOperand Value;
    if (WholeNumber(Value))
    {
        Add(STEP_PutBit, Place, Value, BitMask);
        return 1;
    }
    if (!AddTemp(Value))
        return 0;
    AddLast(STEP_Number, Value);
    Add(STEP_PutBit, Place, Value, BitMask);
    Add(STEP_FinishStatement);
    return 1;
}

UBOOL FStepMaker::Change(BYTE Operator)
{
    const EForm Form = FormOfOperator[Operator];
    if (Form != FORM_Assignment && Form != FORM_Step)
        return 0;
    FPlace Place;
    if (!Variable(Place) || Place.IsReadOnly || Place.Property->ValueKind != VALUE_Number)
        return 0;
    FOperand Value;
    if (Form == FORM_Step || WholeNumber(Value))
    {
        Add(Operator, Place, {}, Value);
        return EndOfCall();
    }
    if (!AddTemp(Value))
        return 0;
    AddLast(STEP_Number, Value);
    Add(STEP_FinishCall);
    Add(Operator, Place, {}, Value);
    Add(STEP_FinishStatement);
    return 1;
}

// ---- Expressions -------------------------------------------------------------------------------------------

// Decodes a variable. It can belong to the function, to the function's object, or to an object that another
// variable refers to. It can also be a member of a struct.
UBOOL FStepMaker::Variable(FPlace& Place)
{
    static_cast<FOperand&>(Place) = {BASE_Object, 0};
    const UStruct* Class = Script.Owner;
    if (*Code == EX_Context && !Enter(Place, Class))
        return 0;
    if (*Code == EX_BoolVariable)
        Code++;
    const UProperty* Member = nullptr;
    if (*Code == EX_StructMember)
    {
        Member = Peek<UProperty*>(Code + 1);
        if (!Member || !HasPlace(Member))
            return 0;
        Code += NAMED_Length;
    }

    const UBOOL IsLocal = *Code == EX_LocalVariable;
    const UProperty* Property =
        IsLocal || *Code == EX_InstanceVariable ? Peek<UProperty*>(Code + 1) : nullptr;
    if (!Property || !HasPlace(Property))
        return 0;
    const UStruct* Owner = static_cast<const UStruct*>(Property->GetOuter());
    if (IsLocal ? Owner != Script.Function : !Class->IsChildOf(Owner))
        return 0;
    if (IsLocal)
        Place.Base = BASE_Locals;
    Code += NAMED_Length;
    Place.Offset = Property->Offset;
    Place.Property = Property;
    Place.IsReadOnly = IsReadOnly(Property) || IsGuarded(Script.Function, Property);
    if (!Member)
        return 1;

    if ((Property->ValueKind != VALUE_Plain && Property->ValueKind != VALUE_Struct) ||
        static_cast<const UStructProperty*>(Property)->Struct != Member->GetOuter())
        return 0;
    Place.Offset += Member->Offset;
    Place.Property = Member;
    return 1;
}

UBOOL FStepMaker::Enter(FOperand& Object, const UStruct*& Class)
{
    constexpr INT SizesLength = sizeof(_WORD) + sizeof(BYTE); // bytes of two operands that decoding ignores
    Code++;
    FPlace Place;
    if (!Variable(Place) || Place.Property->ValueKind != VALUE_Object)
        return 0;
    Code += SizesLength;
    Class = static_cast<const UObjectProperty*>(Place.Property)->PropertyClass;
    if (!Class) // a damaged package can lack the class
        return 0;
    for (INT i = Statements.Last().Step; i < Steps.Num(); i++)
        if (Steps(i).Kind == STEP_Enter && Steps(i).A == Place)
        {
            Object = Steps(i).To;
            return 1;
        }
    if (BASE_Entered + EnteredCount == BASE_Count)
        return 0;
    Object = {EBase(BASE_Entered + EnteredCount++), 0};
    Add(STEP_Enter, Object, Place, {BASE_Fixed, INT(reinterpret_cast<uintptr_t>(Class))});
    return 1;
}

UBOOL FStepMaker::Number(FOperand& Value)
{
    const auto Constant = [&](const void* Address, INT Length)
    {
        Value = {BASE_Fixed, INT(reinterpret_cast<uintptr_t>(Address))};
        Code += Length;
        return UBOOL(1);
    };
    switch (*Code)
    {
    case EX_IntConst:
    case EX_FloatConst: return Constant(Code + 1, 1 + sizeof(INT));
    case EX_IntConstByte: return Constant(&SmallNumbers[Code[1]], 2);
    case EX_IntZero:
    case EX_False: return Constant(&SmallNumbers[0], 1);
    case EX_IntOne:
    case EX_True: return Constant(&SmallNumbers[1], 1);
    case EX_LocalVariable:
    case EX_InstanceVariable:
    case EX_StructMember:
    case EX_BoolVariable:
    case EX_Context: break;
    default: return Operator(Value);
    }
    FPlace Place;
    if (!Variable(Place))
        return 0;
    Value = Place;
    if (Place.Property->ValueKind != VALUE_Bit)
        return Place.Property->ValueKind == VALUE_Number;
    if (!AddTemp(Value))
        return 0;
    const DWORD BitMask = static_cast<const UBoolProperty*>(Place.Property)->BitMask;
    Add(STEP_GetBit, Value, Place, {BASE_Fixed, INT(BitMask)});
    return 1;
}

UBOOL FStepMaker::Operator(FOperand& Value)
{
    const BYTE Kind = *Code++;
    const EForm Form = FormOfOperator[Kind];
    const INT Free = TempCount;
    FOperand A, B;
    if ((Form != FORM_Unary && Form != FORM_Binary) || !Number(A) || (Form == FORM_Binary && !Number(B)) ||
        !EndOfCall())
        return 0;
    TempCount = Free;
    if (!AddTemp(Value))
        return 0;
    Add(Kind, Value, A, B);
    return 1;
}

UBOOL FStepMaker::WholeNumber(FOperand& Value)
{
    BYTE* const First = Code;
    const INT Count = Steps.Num();
    if (Number(Value))
        return 1;
    Steps.Remove(Count, Steps.Num() - Count);
    Code = First;
    TempCount = 0;
    return 0;
}

UBOOL FStepMaker::EndOfCall()
{
    return *Code++ == EX_EndFunctionParms && *Code != EX_DebugInfo;
}

// ---- Steps -------------------------------------------------------------------------------------------------

UBOOL FStepMaker::AddTemp(FOperand& Value)
{
    Value = {BASE_Temps, TempCount * INT(sizeof(DWORD))};
    return TempCount++ < MAX_TEMPS;
}

// Adds an instruction that copies a value to its destination. If the last instruction has just computed the
// value, changes that one instead, so that it writes its result directly to the destination.
void FStepMaker::Deliver(const FOperand& Value, const FOperand& To)
{
    if (Value.Base == BASE_Temps)
        Steps.Last().To = To;
    else
        Add(STEP_Copy, To, Value);
}

// ---- Scripts -----------------------------------------------------------------------------------------------

TArray<FDecodedScript*> FDecodedScript::Known;
UBOOL FDecodedScript::IsOutdated = 0;
INT FDecodedScript::Users = 0;

FDecodedScript::FDecodedScript(UFunction* InFunction)
    : Function(InFunction)
    , Owner(InFunction->GetOwnerClass())
{
    Statements.AddZeroed(Function->Script.Num() + 1);
    Statements.Shrink();
}

void FDecodedScript::ForgetAll()
{
    IsOutdated = Users > 0;
    if (IsOutdated)
        return;
    for (FDecodedScript* Script : Known)
        delete Script;
    Known.Empty();
}

FDecodedScript* FDecodedScript::FindOther(const FFrame& Stack)
{
    if (IsOutdated)
        ForgetAll();
    if (IsOutdated || FReplacedTokens::HasAny())
        return nullptr;
    const INT Index = Stack.Node->GetIndex();
    if (Index >= Known.Num())
        Known.AddZeroed(Index + 1 - Known.Num());
    FDecodedScript*& Script = Known(Index);
    if (!Script)
        Script = new FDecodedScript(static_cast<UFunction*>(Stack.Node));
    const UClass* Class = Stack.Object->GetClass();
    if (!Class->IsChildOf(Script->Owner)) // the function was decoded for objects of another class
        return nullptr;
    Script->LastClass = Class;
    return Script;
}

const FStep* FDecodedScript::Decode(INT Offset)
{
    FStepMaker Maker(*this, Offset);
    Maker.MakeRun();
    Maker.Steps.Shrink(); // frees unused capacity, because decoded code is kept for a long time
    const TArray<FStep>& Run = Runs(Runs.AddItem(std::move(Maker.Steps)));
    for (const FStepMaker::FStatement& Statement : Maker.Statements)
        Statements(Statement.Offset) = &Run(Statement.Step);
    return Statements(Offset);
}

// Decodes the bytecode of a function into instructions with known operand addresses, such as the addition of
// two variables, which the interpreter runs quickly. Decoding begins at the statement that runs next, and
// continues with the statements behind it. It stops at a return, at an unconditional jump, and at code that
// instructions can't express. Bytecode doesn't store the length of such code, so the position behind it is
// known only after running it.

#include "KvDecodedScript.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "KvNativeTable.h"

// ---- Lookup tables for operators and constants -------------------------------------------------------------

enum EForm : BYTE
{
    FORM_None,
    FORM_Unary,
    FORM_Binary,
    FORM_Assignment,
    FORM_Increment,
};

static constexpr auto FormOfOperator = []
{
    std::array<EForm, 256> Forms = {};
#define KV_UNARY(Name, Type, Value) Forms[NATIVE_##Name] = FORM_Unary;
#define KV_BINARY(Name, Type, Value) Forms[NATIVE_##Name] = FORM_Binary;
#define KV_ASSIGNMENT(Name, Type, TypeB, Value) Forms[NATIVE_##Name] = FORM_Assignment;
#define KV_INCREMENT(Name, Type, Value, Yielded) Forms[NATIVE_##Name] = FORM_Increment;
#include "KvOperators.h"
    return Forms;
}();

static constexpr auto SmallNumbers = []
{
    std::array<INT, 256> Numbers;
    std::iota(Numbers.begin(), Numbers.end(), 0);
    return Numbers;
}();

// ---- Decoding statements -----------------------------------------------------------------------------------

// Decodes the statements of a function into instructions with known operand addresses. The functions that
// return UBOOL decode one part of a statement. They return 0 if instructions can't express it.
class FStatementDecoder
{
public:
    FStatementDecoder(const FDecodedScript& InScript, INT Offset)
        : Script(InScript)
        , Start(InScript.Function->Script.GetData())
        , Code(Start + Offset)
    {
    }
    void DecodeBlock();

    struct FStatement
    {
        INT Offset;
        INT Instruction;
    };
    TArray<FInstruction> Instructions;
    TArray<FStatement> Statements;

private:
    struct FVariableOperand : FOperand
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
    UBOOL AssignmentOperator(BYTE Operator);
    // Returns the instruction that checks the loop condition at this position of the bytecode. Returns null
    // if there is no condition, or if the check takes several instructions.
    const FInstruction* FindCondition(INT Offset) const;

    // Functions that decode expressions
    UBOOL Variable(FVariableOperand& Operand);
    UBOOL EnterContext(FOperand& Object, const UStruct*& Class);
    UBOOL Number(FOperand& Value);
    UBOOL Operator(FOperand& Value);
    // Decodes an expression that yields a number. On failure, returns to the beginning of the expression and
    // removes the instructions that were added for it.
    UBOOL TryNumber(FOperand& Value);
    UBOOL EndOfCall();

    // Functions that append decoded instructions to the array Instructions
    void Add(INT Kind, const FOperand& To = {}, const FOperand& A = {}, const FOperand& B = {})
    {
        Instructions.AddItem({BYTE(Kind), Statements.Last().Offset, To, A, B});
    }
    void AddLast(INT Kind, const FOperand& To, const FOperand& A = {})
    {
        Add(Kind, To, A, {BASE_Fixed, GetOffset()});
        IsEnd = 1;
    }
    void StoreResult(const FOperand& Value, const FOperand& To);
    UBOOL AddTemp(FOperand& Value);
    INT GetOffset() const { return INT(Code - Start); }

    const FDecodedScript& Script;
    BYTE* Start;
    BYTE* Code;
    INT TempCount = 0;
    INT ContextCount = 0;
    UBOOL IsEnd = 0; // stops decoding: the next code is unreachable, or its position unknown
};

void FStatementDecoder::DecodeBlock()
{
    do
    {
        const INT First = Instructions.Num();
        Statements.AddItem({GetOffset(), First});
        TempCount = ContextCount = 0;
        if (!Statement())
        {
            Instructions.Remove(First, Instructions.Num() - First);
            Add(OP_Statement);
            IsEnd = 1;
        }
    } while (!IsEnd && GetOffset() < Script.Function->Script.Num() && !Script.Statements(GetOffset()));
    if (!IsEnd)
        Instructions.AddItem({OP_JumpUncounted, GetOffset(), {BASE_Fixed, GetOffset()}, {}, {}});
}

UBOOL FStatementDecoder::Statement()
{
    const BYTE Token = *Code++;
    switch (Token)
    {
    case EX_Return:
        Add(OP_Return);
        IsEnd = 1;
        return 1;
    case EX_Jump: return Jump();
    case EX_JumpIfNot: return JumpIfNot();
    case EX_Let: return Let();
    case EX_LetBool: return LetBool();
    default: return AssignmentOperator(Token);
    }
}

// Decodes a jump. In bytecode, a loop ends with a jump back to its condition. If the condition is a single
// decoded instruction, adds a copy of it here instead of the jump. The copy leads directly to the beginning
// of the loop's body, so each pass of the loop runs one instruction less.
UBOOL FStatementDecoder::Jump()
{
    const INT Target = Peek<_WORD>(Code);
    if (Target >= Script.Function->Script.Num())
        return 0;
    IsEnd = 1;
    const FInstruction* Condition = FindCondition(Target);
    if (!Condition)
    {
        Add(OP_Jump, {BASE_Fixed, Target});
        return 1;
    }
    const FInstruction First = Condition[0];
    const INT Body = Condition[1].Code;
    if (Instructions.Num() && First.Kind == NATIVE_Less_IntInt)
        if (FInstruction& Last = Instructions.Last(); Last.Kind == NATIVE_AddAdd_Int && Last.To == First.A)
            Last = {OP_IncrementAndLoop, Last.Code, Last.To, {BASE_Fixed, Body}, First.B};
    Add(First.Kind, {TO_Loop, Body}, First.A, First.B);
    Add(OP_JumpUncounted, {BASE_Fixed, First.To.Offset});
    return 1;
}

const FInstruction* FStatementDecoder::FindCondition(INT Offset) const
{
    const FInstruction* Instruction = Script.Statements(Offset);
    if (!Instruction)
    {
        const FStatement* Found = std::ranges::lower_bound(Statements, Offset, {}, &FStatement::Offset);
        if (Found == Statements.end() || Found->Offset != Offset ||
            Found->Instruction + 1 >= Instructions.Num())
            return nullptr;
        Instruction = &Instructions(Found->Instruction);
    }
    return Instruction->To.Base == TO_Condition ? Instruction : nullptr;
}

UBOOL FStatementDecoder::JumpIfNot()
{
    const INT Target = Peek<_WORD>(Code);
    if (Target >= Script.Function->Script.Num())
        return 0;
    Code += sizeof(_WORD);
    FOperand Value;
    if (TryNumber(Value))
        StoreResult(Value, {TO_Condition, Target});
    else
        AddLast(OP_JumpIfNot, {BASE_Fixed, Target});
    return 1;
}

UBOOL FStatementDecoder::Let()
{
    FVariableOperand Operand;
    if (!Variable(Operand) || Operand.IsReadOnly || Operand.Property->ValueKind == VALUE_Bit)
        return 0;
    FOperand Value;
    if (Operand.Property->ValueKind != VALUE_Number)
        AddLast(OP_Let, Operand, {BASE_Fixed, INT(reinterpret_cast<uintptr_t>(Operand.Property))});
    else if (TryNumber(Value))
        StoreResult(Value, Operand);
    else
        AddLast(OP_LetNumber, Operand);
    return 1;
}

UBOOL FStatementDecoder::LetBool()
{
    FVariableOperand Operand;
    if (!Variable(Operand) || Operand.IsReadOnly || Operand.Property->ValueKind != VALUE_Bit)
        return 0;
    const FOperand BitMask = {BASE_Fixed, INT(static_cast<const UBoolProperty*>(Operand.Property)->BitMask)};
    FOperand Value;
    if (TryNumber(Value))
    {
        Add(OP_PutBit, Operand, Value, BitMask);
        return 1;
    }
    if (!AddTemp(Value))
        return 0;
    AddLast(OP_Number, Value);
    Add(OP_PutBit, Operand, Value, BitMask);
    Add(OP_NextStatement);
    return 1;
}

UBOOL FStatementDecoder::AssignmentOperator(BYTE Operator)
{
    const EForm Form = FormOfOperator[Operator];
    if (Form != FORM_Assignment && Form != FORM_Increment)
        return 0;
    FVariableOperand Operand;
    if (!Variable(Operand) || Operand.IsReadOnly || Operand.Property->ValueKind != VALUE_Number)
        return 0;
    FOperand Value;
    if (Form == FORM_Increment || TryNumber(Value))
    {
        Add(Operator, Operand, {}, Value);
        return EndOfCall();
    }
    if (!AddTemp(Value))
        return 0;
    AddLast(OP_Number, Value);
    Add(OP_FinishCall);
    Add(Operator, Operand, {}, Value);
    Add(OP_NextStatement);
    return 1;
}

// ---- Decoding expressions ----------------------------------------------------------------------------------

// Decodes a variable. It can belong to the function, to the function's object, or to an object that another
// variable refers to. It can also be a member of a struct.
UBOOL FStatementDecoder::Variable(FVariableOperand& Operand)
{
    static_cast<FOperand&>(Operand) = {BASE_Object, 0};
    const UStruct* Class = Script.Owner;
    if (*Code == EX_Context && !EnterContext(Operand, Class))
        return 0;
    if (*Code == EX_BoolVariable)
        Code++;
    const UProperty* Member = nullptr;
    if (*Code == EX_StructMember)
    {
        Member = Peek<UProperty*>(Code + 1);
        if (!Member || !IsLinked(Member))
            return 0;
        Code += VARIABLE_Length;
    }

    const UBOOL IsLocal = *Code == EX_LocalVariable;
    const UProperty* Property =
        IsLocal || *Code == EX_InstanceVariable ? Peek<UProperty*>(Code + 1) : nullptr;
    if (!Property || !IsLinked(Property))
        return 0;
    const UStruct* Owner = static_cast<const UStruct*>(Property->GetOuter());
    if (IsLocal ? Owner != Script.Function : !Class->IsChildOf(Owner))
        return 0;
    if (IsLocal)
        Operand.Base = BASE_Locals;
    Code += VARIABLE_Length;
    Operand.Offset = Property->Offset;
    Operand.Property = Property;
    Operand.IsReadOnly = IsReadOnly(Property) || IsGuarded(Script.Function, Property);
    if (!Member)
        return 1;

    if ((Property->ValueKind != VALUE_Plain && Property->ValueKind != VALUE_Struct) ||
        static_cast<const UStructProperty*>(Property)->Struct != Member->GetOuter())
        return 0;
    Operand.Offset += Member->Offset;
    Operand.Property = Member;
    return 1;
}

UBOOL FStatementDecoder::EnterContext(FOperand& Object, const UStruct*& Class)
{
    Code++;
    FVariableOperand Operand;
    if (!Variable(Operand) || Operand.Property->ValueKind != VALUE_Object)
        return 0;
    Code += CONTEXT_Length;
    Class = static_cast<const UObjectProperty*>(Operand.Property)->PropertyClass;
    if (!Class) // a damaged package can lack the class
        return 0;
    for (INT i = Statements.Last().Instruction; i < Instructions.Num(); i++)
        if (Instructions(i).Kind == OP_EnterContext && Instructions(i).A == Operand)
        {
            Object = Instructions(i).To;
            return 1;
        }
    if (BASE_Contexts + ContextCount == BASE_Count)
        return 0;
    Object = {EBase(BASE_Contexts + ContextCount++), 0};
    Add(OP_EnterContext, Object, Operand, {BASE_Fixed, INT(reinterpret_cast<uintptr_t>(Class))});
    return 1;
}

UBOOL FStatementDecoder::Number(FOperand& Value)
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
    FVariableOperand Operand;
    if (!Variable(Operand))
        return 0;
    Value = Operand;
    if (Operand.Property->ValueKind != VALUE_Bit)
        return Operand.Property->ValueKind == VALUE_Number;
    if (!AddTemp(Value))
        return 0;
    const DWORD BitMask = static_cast<const UBoolProperty*>(Operand.Property)->BitMask;
    Add(OP_GetBit, Value, Operand, {BASE_Fixed, INT(BitMask)});
    return 1;
}

UBOOL FStatementDecoder::Operator(FOperand& Value)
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

UBOOL FStatementDecoder::TryNumber(FOperand& Value)
{
    BYTE* const First = Code;
    const INT Count = Instructions.Num();
    if (Number(Value))
        return 1;
    Instructions.Remove(Count, Instructions.Num() - Count);
    Code = First;
    TempCount = 0;
    return 0;
}

UBOOL FStatementDecoder::EndOfCall()
{
    return *Code++ == EX_EndFunctionParms && *Code != EX_DebugInfo;
}

// ---- Temporary values and results --------------------------------------------------------------------------

UBOOL FStatementDecoder::AddTemp(FOperand& Value)
{
    Value = {BASE_Temps, TempCount * INT(sizeof(DWORD))};
    return TempCount++ < MAX_TEMPS;
}

// Adds an instruction that copies a value to its destination. If the last instruction has just computed the
// value, changes that one instead, so that it writes its result directly to the destination.
void FStatementDecoder::StoreResult(const FOperand& Value, const FOperand& To)
{
    if (Value.Base == BASE_Temps)
        Instructions.Last().To = To;
    else
        Add(OP_Copy, To, Value);
}

// ---- Cache of decoded scripts ------------------------------------------------------------------------------

TArray<FDecodedScript*> FDecodedScript::Cache;
UBOOL FDecodedScript::IsOutdated = 0;
INT FDecodedScript::UseCount = 0;

FDecodedScript::FDecodedScript(UFunction* InFunction)
    : Function(InFunction)
    , Owner(InFunction->GetOwnerClass())
{
    Statements.AddZeroed(Function->Script.Num() + 1);
    Statements.Shrink();
}

void FDecodedScript::ForgetAll()
{
    IsOutdated = UseCount > 0;
    if (IsOutdated)
        return;
    for (FDecodedScript* Script : Cache)
        delete Script;
    Cache.Empty();
}

FDecodedScript* FDecodedScript::FindOther(const FFrame& Stack)
{
    if (IsOutdated)
        ForgetAll();
    if (IsOutdated || FReplacedTokens::HasAny())
        return nullptr;
    const INT Index = Stack.Node->GetIndex();
    if (Index >= Cache.Num())
        Cache.AddZeroed(Index + 1 - Cache.Num());
    FDecodedScript*& Script = Cache(Index);
    if (!Script)
        Script = new FDecodedScript(static_cast<UFunction*>(Stack.Node));
    const UClass* Class = Stack.Object->GetClass();
    // The decoded instructions contain the offsets of the members of the class Owner. An object of an
    // unrelated class has other members at these offsets. So the function must run from its bytecode, which
    // checks each access.
    if (!Class->IsChildOf(Script->Owner))
        return nullptr;
    Script->LastClass = Class;
    return Script;
}

const FInstruction* FDecodedScript::Decode(INT Offset)
{
    FStatementDecoder Decoder(*this, Offset);
    Decoder.DecodeBlock();
    Decoder.Instructions.Shrink(); // frees unused capacity, because decoded code is kept for a long time
    const TArray<FInstruction>& Block = Blocks(Blocks.AddItem(std::move(Decoder.Instructions)));
    for (const FStatementDecoder::FStatement& Statement : Decoder.Statements)
        Statements(Statement.Offset) = &Block(Statement.Instruction);
    return Statements(Offset);
}

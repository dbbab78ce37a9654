// Verifies the bytecode of a package once, when it is loaded. The script machine relies on the result: every
// position that it can reach is the start of an expression, and every reference leads to an object of the
// class that the token needs.

#include <algorithm>
#include "KvEvaluate.h"
#include "KvScriptWalk.h"

// Tokens that change the control flow. They are valid only as statements: inside of another expression, they
// would leave that expression unfinished.
static constexpr BYTE StatementTokens[] = {
    EX_Return,    EX_Switch,   EX_Jump,         EX_JumpIfNot,       EX_Stop, EX_Case, EX_LabelTable,
    EX_GotoLabel, EX_Iterator, EX_IteratorExit, EX_IteratorContinue};

static constexpr const TCHAR* StrayEnd = TEXT("parameters end that never began");

// The operators && and ||, which can skip their second operand. It follows a Skip token.
static constexpr INT LazyOperators[] = {NATIVE_AndAnd_BoolBool, NATIVE_OrOr_BoolBool};

// The class that an object must have if an operand of this kind refers to it
struct FReferenceRow
{
    EOperand Kind;
    UClass* (*GetClass)();
};
static constexpr FReferenceRow ReferenceRows[] = {
    {OPERAND_Class, &UClass::StaticClass},
    {OPERAND_Struct, &UStruct::StaticClass},
    {OPERAND_Function, &UFunction::StaticClass},
    {OPERAND_Property, &UProperty::StaticClass},
};

class FScriptVerifier final : public FScriptWalk
{
public:
    explicit FScriptVerifier(UStruct& InStruct) : FScriptWalk(InStruct, NullArchive)
    {
        Ends.AddZeroed(InStruct.Script.Num());
        Statements.AddZeroed(InStruct.Script.Num());
    }
    void Verify();

private:
    // Checks that run while the bytecode is read, expression by expression
    void OnExpression(BYTE Token, const FTokenOperands& Operands, const INT* OperandOffsets,
                      UBOOL IsStatement) override;
    void CheckTokenAllowed(BYTE Token, UBOOL IsStatement);
    void CheckOperand(EOperand Kind, const INT* Position);
    void AddForwardDestination(INT Operand, INT Token);
    void CheckLength(INT Length, INT From);
    void CheckParms(INT Parm);
    void CheckNative(BYTE Token, const INT* OperandOffsets);
    void AddLabels(INT Position);

    // Checks that run after the whole bytecode was read
    void CheckDestination(INT Position, INT Token = INDEX_NONE);
    void CheckReplication(UStruct* Owner);

    struct FDestination
    {
        INT Position;
        INT Token; // the token that must stand at Position; INDEX_NONE allows any
    };
    TArray<FDestination> Destinations;
    TArray<INT> Ends;        // for each offset, the end of the expression that begins there
    TArray<BYTE> Statements; // for each offset, whether a statement begins there
    INT DebugInfoStart = 0;  // start of the last call's debug information
    INT DebugInfoEnd = 0;
    FArchive NullArchive;
};

void FScriptVerifier::Verify()
{
    while (Code < Struct.Script.Num())
        Expression();
    for (const FDestination& To : Destinations)
        CheckDestination(To.Position, To.Token);
    const UState* State = Cast<UState>(&Struct);
    if (State && State->LabelTableOffset != NO_LABELS)
        CheckDestination(State->LabelTableOffset - 1, EX_LabelTable);
    if (Struct.GetClass() == UClass::StaticClass())
        CheckReplication(&Struct);
}

void FScriptVerifier::OnExpression(BYTE Token, const FTokenOperands& Operands, const INT* OperandOffsets,
                                   UBOOL IsStatement)
{
    const INT Start = OperandOffsets[0] - 1;
    Ends(Start) = Code;
    Statements(Start) = BYTE(IsStatement);
    CheckTokenAllowed(Token, IsStatement);
    for (INT i = 0; i < MAX_OPERANDS && Operands[i] != OPERAND_None; i++)
        CheckOperand(Operands[i], OperandOffsets + i);

    if (Token == EX_Switch)
        Destinations.AddItem({Code, EX_Case});
    if (Token == EX_DebugInfo)
    {
        DebugInfoStart = Start;
        DebugInfoEnd = Code;
    }
    if (Token >= EX_ExtendedNative)
        CheckNative(Token, OperandOffsets);
}

void FScriptVerifier::CheckTokenAllowed(BYTE Token, UBOOL IsStatement)
{
    if (!IsStatement && std::ranges::count(StatementTokens, Token))
        Fail(TEXT("a statement stands inside an expression"));
    // Refuses a token EndFunctionParms that is a statement by itself instead of the end of a call's
    // parameters. The script machine doesn't advance its code position when it executes this token, so it
    // would execute the same token forever. Only the script of a native function may contain such a
    // statement. This script is just a list of parameters, which the native function reads.
    const UFunction* Function = Cast<UFunction>(&Struct);
    if (IsStatement && Token == EX_EndFunctionParms && !(Function && (Function->FunctionFlags & FUNC_Native)))
        Fail(StrayEnd);
    if ((Token == EX_LocalVariable || Token == EX_NativeParm) && !Function)
        Fail(TEXT("a local variable stands outside of a function"));
}

void FScriptVerifier::CheckOperand(EOperand Kind, const INT* Position)
{
    for (const FReferenceRow& Row : ReferenceRows)
    {
        if (Row.Kind != Kind)
            continue;
        UObject* Object;
        std::memcpy(&Object, &Struct.Script(*Position), sizeof(Object));
        if (Object && !Object->IsA(Row.GetClass()))
            Fail(TEXT("a reference is of the wrong class"));
    }
    switch (Kind)
    {
    case OPERAND_Expr:
        if (Struct.Script(*Position) == EX_EndFunctionParms)
            Fail(StrayEnd);
        break;
    case OPERAND_Target: Destinations.AddItem({GetWord(*Position), INDEX_NONE}); break;
    case OPERAND_NextCase:
        if (GetWord(*Position) != CASE_Default)
            AddForwardDestination(*Position, EX_Case);
        break;
    case OPERAND_LoopEnd:
        // Refuses a loop whose end offset looks like debug information. In the bytecode, this offset follows
        // the call of the iterator function. If the function's object is None, the script machine skips the
        // call, and also any debug information behind it. It would then mistake the offset for such
        // information, and skip it, too.
        if (FEvaluator::IsDebugInfo(&Struct.Script(*Position)))
            Fail(TEXT("the end of a loop reads like debug information"));
        AddForwardDestination(*Position, INDEX_NONE);
        // Where execution continues after the loop.
        Destinations.AddItem({GetWord(*Position) + 1, INDEX_NONE});
        break;
    case OPERAND_Length: CheckLength(GetWord(*Position), Position[2]); break;
    case OPERAND_Parms: CheckParms(*Position); break;
    case OPERAND_Labels: AddLabels(*Position); break;
    default: break;
    }
}

// Checks that the offset of the next case or of a loop's end leads forwards. Only jumps may lead backwards,
// because only jumps are counted: other code that leads backwards could run forever.
void FScriptVerifier::AddForwardDestination(INT Operand, INT Token)
{
    if (GetWord(Operand) <= Operand)
        Fail(TEXT("a case or a loop leads back"));
    Destinations.AddItem({GetWord(Operand), Token});
}

// Checks that an expression ends at the current position if it starts at From and has this length. If debug
// information ends there, the expression may also end before that information.
void FScriptVerifier::CheckLength(INT Length, INT From)
{
    if (From + Length != Code && !(DebugInfoEnd == Code && From + Length == DebugInfoStart))
        Fail(TEXT("a skip leads elsewhere"));
}

// Checks the skip tokens in a parameter list. Such a token precedes the second operand of the operators &&
// and ||, and contains a length. If the first operand decides the result, the script machine skips that many
// bytes, and continues behind the whole call. So only the last parameter may have a skip token, and its
// length must lead to the end of the call.
void FScriptVerifier::CheckParms(INT Parm)
{
    for (; Struct.Script(Parm) != EX_EndFunctionParms; Parm = Ends(Parm))
    {
        if (Struct.Script(Parm) != EX_Skip)
            continue;
        if (Struct.Script(Ends(Parm)) != EX_EndFunctionParms)
            Fail(TEXT("a skip leads elsewhere"));
        CheckLength(GetWord(Parm + 1), Parm + 3);
    }
}

void FScriptVerifier::CheckNative(BYTE Token, const INT* OperandOffsets)
{
    const UBOOL IsExtended = Token < EX_FirstNative;
    const INT Number =
        IsExtended ? (Token - EX_ExtendedNative) * 256 + Struct.Script(OperandOffsets[0]) : INT(Token);
    const INT FirstParm = OperandOffsets[IsExtended];
    if (Number < EX_FirstNative)
        Fail(TEXT("a token is called as a function"));
    if (std::ranges::count(LazyOperators, Number) &&
        (Struct.Script(FirstParm) == EX_EndFunctionParms || Struct.Script(Ends(FirstParm)) != EX_Skip))
        Fail(TEXT("an operator lacks its operands"));
}

void FScriptVerifier::AddLabels(INT Position)
{
    for (;; Position += sizeof(FLabelEntry))
    {
        FLabelEntry Label;
        std::memcpy(static_cast<void*>(&Label), &Struct.Script(Position), sizeof(Label));
        if (Label.Name == NAME_None)
            return;
        Destinations.AddItem({Label.CodeOffset, INDEX_NONE});
    }
}

void FScriptVerifier::CheckDestination(INT Position, INT Token)
{
    if (Statements.IsValidIndex(Position) && Statements(Position) &&
        (Token == INDEX_NONE || Struct.Script(Position) == Token))
        return;
    Code = Position;
    Fail(TEXT("no statement begins there"));
}

// Checks the offsets of replication conditions in the class's script. Skips functions that override others,
// because they use the condition of the overridden function.
void FScriptVerifier::CheckReplication(UStruct* Owner)
{
    for (UField* Field = Owner->Children; Field; Field = Field->Next)
    {
        const UProperty* Property = Cast<UProperty>(Field);
        const UFunction* Function = Cast<UFunction>(Field);
        if (Property && (Property->PropertyFlags & PROP_Replicated))
            CheckDestination(Property->RepOffset);
        if (Function && (Function->FunctionFlags & FUNC_Net) && !Function->SuperField)
            CheckDestination(Function->RepOffset);
        if (UState* State = Cast<UState>(Field))
            CheckReplication(State);
    }
}

void UStruct::VerifyScript()
{
    guard(UStruct::VerifyScript);
    FScriptVerifier(*this).Verify();
    unguard;
}

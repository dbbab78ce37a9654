// Scripts of packages are checked once, when they are loaded. The script machine relies on it: wherever
// the code goes on, an expression begins, and every reference is of the class that its token needs.

#include <algorithm>
#include "KvEvaluate.h"
#include "KvScriptWalk.h"

// Tokens that decide what runs next: inside another expression they would leave it unfinished.
static constexpr BYTE StatementTokens[] = {
    EX_Return,    EX_Switch,   EX_Jump,         EX_JumpIfNot,       EX_Stop, EX_Case, EX_LabelTable,
    EX_GotoLabel, EX_Iterator, EX_IteratorExit, EX_IteratorContinue};

static constexpr const TCHAR* StrayEnd = TEXT("parameters end that never began");

// The two operators that may leave out their second operand. It stands behind a Skip token.
static constexpr INT LazyOperators[] = {NATIVE_AndAnd_BoolBool, NATIVE_OrOr_BoolBool};

// The class that a reference needs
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
    explicit FScriptVerifier(UStruct& InStruct) : FScriptWalk(InStruct, Nowhere)
    {
        Ends.AddZeroed(InStruct.Script.Num());
        Statements.AddZeroed(InStruct.Script.Num());
    }
    void Verify();

private:
    // While the script is passed
    void Passed(BYTE Token, const FTokenOperands& Operands, const INT* Places, UBOOL IsStatement) override;
    void CheckPlace(BYTE Token, UBOOL IsStatement);
    void CheckOperand(EOperand Kind, const INT* Place);
    void AddPlaceAhead(INT Operand, INT Token);
    void CheckLength(INT Length, INT From);
    void CheckParms(INT Parm);
    void CheckNative(BYTE Token, const INT* Places);
    void AddLabels(INT Place);

    // When it is known as a whole
    void CheckDestination(INT Place, INT Token = INDEX_NONE);
    void CheckReplication(UStruct* Owner);

    struct FDestination
    {
        INT Place;
        INT Token; // that must stand there, or INDEX_NONE
    };
    TArray<FDestination> Destinations;
    TArray<INT> Ends;        // of the expression that begins at each place
    TArray<BYTE> Statements; // whether one begins there
    INT DebugInfoStart = 0;  // of the last call that carries any
    INT DebugInfoEnd = 0;
    FArchive Nowhere;
};

void FScriptVerifier::Verify()
{
    while (Code < Struct.Script.Num())
        Expression();
    for (const FDestination& To : Destinations)
        CheckDestination(To.Place, To.Token);
    const UState* State = Cast<UState>(&Struct);
    if (State && State->LabelTableOffset != NO_LABELS)
        CheckDestination(State->LabelTableOffset - 1, EX_LabelTable);
    if (Struct.GetClass() == UClass::StaticClass())
        CheckReplication(&Struct);
}

void FScriptVerifier::Passed(BYTE Token, const FTokenOperands& Operands, const INT* Places, UBOOL IsStatement)
{
    const INT Start = Places[0] - 1;
    Ends(Start) = Code;
    Statements(Start) = BYTE(IsStatement);
    CheckPlace(Token, IsStatement);
    for (INT i = 0; i < MAX_OPERANDS && Operands[i] != OPERAND_None; i++)
        CheckOperand(Operands[i], Places + i);

    if (Token == EX_Switch)
        Destinations.AddItem({Code, EX_Case});
    if (Token == EX_DebugInfo)
    {
        DebugInfoStart = Start;
        DebugInfoEnd = Code;
    }
    if (Token >= EX_ExtendedNative)
        CheckNative(Token, Places);
}

void FScriptVerifier::CheckPlace(BYTE Token, UBOOL IsStatement)
{
    if (!IsStatement && std::ranges::count(StatementTokens, Token))
        Fail(TEXT("a statement stands inside an expression"));
    // Only a native's list of parameters ends like that. Elsewhere the code would never get past it.
    const UFunction* Function = Cast<UFunction>(&Struct);
    if (IsStatement && Token == EX_EndFunctionParms && !(Function && (Function->FunctionFlags & FUNC_Native)))
        Fail(StrayEnd);
    if ((Token == EX_LocalVariable || Token == EX_NativeParm) && !Function)
        Fail(TEXT("a local variable stands outside of a function"));
}

void FScriptVerifier::CheckOperand(EOperand Kind, const INT* Place)
{
    for (const FReferenceRow& Row : ReferenceRows)
    {
        if (Row.Kind != Kind)
            continue;
        UObject* Object;
        std::memcpy(&Object, &Struct.Script(*Place), sizeof(Object));
        if (Object && !Object->IsA(Row.GetClass()))
            Fail(TEXT("a reference is of the wrong class"));
    }
    switch (Kind)
    {
    case OPERAND_Expr:
        if (Struct.Script(*Place) == EX_EndFunctionParms)
            Fail(StrayEnd);
        break;
    case OPERAND_Target: Destinations.AddItem({GetWord(*Place), INDEX_NONE}); break;
    case OPERAND_NextCase:
        if (GetWord(*Place) != CASE_Default)
            AddPlaceAhead(*Place, EX_Case);
        break;
    case OPERAND_LoopEnd:
        // Behind a call that was skipped, the script machine would take it for that.
        if (FEvaluator::IsDebugInfo(&Struct.Script(*Place)))
            Fail(TEXT("the end of a loop reads like debug information"));
        AddPlaceAhead(*Place, INDEX_NONE);
        Destinations.AddItem({GetWord(*Place) + 1, INDEX_NONE}); // where the code goes on
        break;
    case OPERAND_Length: CheckLength(GetWord(*Place), Place[2]); break;
    case OPERAND_Parms: CheckParms(*Place); break;
    case OPERAND_Labels: AddLabels(*Place); break;
    default: break;
    }
}

// Only jumps are counted: if anything else led back, the code could go round for ever.
void FScriptVerifier::AddPlaceAhead(INT Operand, INT Token)
{
    if (GetWord(Operand) <= Operand)
        Fail(TEXT("a case or a loop leads back"));
    Destinations.AddItem({GetWord(Operand), Token});
}

// The skipped code must end here. Debug information behind a call may count or not.
void FScriptVerifier::CheckLength(INT Length, INT From)
{
    if (From + Length != Code && !(DebugInfoEnd == Code && From + Length == DebugInfoStart))
        Fail(TEXT("a skip leads elsewhere"));
}

// Whichever way the two operators are called, they skip what stands behind a Skip token: the last parameter, the
// end of the list and its debug information.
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

void FScriptVerifier::CheckNative(BYTE Token, const INT* Places)
{
    const UBOOL IsExtended = Token < EX_FirstNative;
    const INT Number = IsExtended ? (Token - EX_ExtendedNative) * 256 + Struct.Script(Places[0]) : INT(Token);
    const INT FirstParm = Places[IsExtended];
    if (Number < EX_FirstNative)
        Fail(TEXT("a token is called as a function"));
    if (std::ranges::count(LazyOperators, Number) &&
        (Struct.Script(FirstParm) == EX_EndFunctionParms || Struct.Script(Ends(FirstParm)) != EX_Skip))
        Fail(TEXT("an operator lacks its operands"));
}

void FScriptVerifier::AddLabels(INT Place)
{
    for (;; Place += sizeof(FLabelEntry))
    {
        FLabelEntry Label;
        std::memcpy(static_cast<void*>(&Label), &Struct.Script(Place), sizeof(Label));
        if (Label.Name == NAME_None)
            return;
        Destinations.AddItem({Label.CodeOffset, INDEX_NONE});
    }
}

void FScriptVerifier::CheckDestination(INT Place, INT Token)
{
    if (Statements.IsValidIndex(Place) && Statements(Place) &&
        (Token == INDEX_NONE || Struct.Script(Place) == Token))
        return;
    Code = Place;
    Fail(TEXT("no statement begins there"));
}

// The conditions stand in the class's script. Fields that override others use those of the overridden ones.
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

// Statements.

#include <algorithm>
#include "KvBody.h"

using namespace KvCode;

class FStatementReader : public FExpressionReader
{
public:
    using FExpressionReader::FExpressionReader;

    FCode ReadAll();
    FCode ReadCondition();

private:
    FCode Guarded();
    FCode Statement();
    FCode Block();
    FCode Condition();
    FCode Change(); // an assignment, or a call

    // Each kind of statement
    FCode If();
    FCode While();
    FCode DoWhile();
    FCode For();
    FCode ForEach();
    FCode Switch();
    FCode BreakOrContinue();
    FCode Return();
    FCode Assertion();
    FCode Local();
    FCode StateLabel();
    FCode Goto();
    void ReadCases(TArray<FCase>& Cases, FCode& Default, const FType& Type);

    // Loops and switches that break and continue leave, the innermost last
    struct FLoop
    {
        enum EKind
        {
            Plain,
            Iterator,
            Switch
        } Kind;
        FCodeLabel End = {};
        FCodeLabel Next = {};
    };
    FCode ReadBody(const FLoop& Loop);
    TArray<FLoop> Loops;

    struct FForm
    {
        EName Word;
        FCode (FStatementReader::*Read)();
    };
    static const FForm Forms[];
};

const FStatementReader::FForm FStatementReader::Forms[] = {
    {NAME_If, &FStatementReader::If},
    {NAME_While, &FStatementReader::While},
    {NAME_Do, &FStatementReader::DoWhile},
    {NAME_For, &FStatementReader::For},
    {NAME_ForEach, &FStatementReader::ForEach},
    {NAME_Switch, &FStatementReader::Switch},
    {NAME_Break, &FStatementReader::BreakOrContinue},
    {NAME_Continue, &FStatementReader::BreakOrContinue},
    {NAME_Return, &FStatementReader::Return},
    {NAME_Assert, &FStatementReader::Assertion},
    {NAME_Local, &FStatementReader::Local},
    {NAME_Goto, &FStatementReader::Goto},
};

// ---- Code --------------------------------------------------------------------------------------------------

FCode FStatementReader::ReadAll()
{
    FCode All;
    while (!IsAtEnd())
        All.Put(Guarded());
    return All;
}

FCode FStatementReader::ReadCondition()
{
    const FCode Result = ReadAs(TYPE_Bool);
    if (!IsAtEnd())
        Text.Fail(Now(), TEXT("')' is missing before %s"), *Text.Describe(Now()));
    return Result;
}

// The next statement is read as if nothing had been.
FCode FStatementReader::Guarded()
{
    const INT First = At;
    const INT LoopCount = Loops.Num();
    try
    {
        return Statement();
    }
    catch (FMistake&)
    {
        Loops.Remove(LoopCount, Loops.Num() - LoopCount);
        Recover(First);
        At += At == First;
        if (Text.Tokens(First).Name == NAME_Local)
            LoseNames(First);
        return {};
    }
}

FCode FStatementReader::Statement()
{
    const FNesting Nesting(*this);
    if (Is("{"))
        return Block();
    if (Accept(";"))
        return {};
    if (IsWord() && Is(":", 1))
        return StateLabel();
    if (Is(NAME_Stop) && Is(";", 1))
    {
        if (Context.Function)
            Text.Fail(Now(), TEXT("stop stands in the code of a state"));
        At += 2;
        return Stop();
    }
    // Variables and functions may be called like a statement.
    const UBOOL IsName = Is("=", 1) || Is(".", 1) || Is("[", 1) || Is("+=", 1) || Is("-=", 1);
    for (const FForm& Form : Forms)
        if (!IsName && Accept(Form.Word))
            return (this->*Form.Read)();
    const FCode Result = Change();
    ExpectEnd();
    return Result;
}

FCode FStatementReader::Block()
{
    if (!Is("{"))
        return Statement();
    const FToken& Open = Take();
    FCode All;
    while (!Accept("}"))
    {
        if (IsAtEnd())
            Text.Fail(Open, TEXT("this '{' is never closed"));
        All.Put(Guarded());
    }
    return All;
}

FCode FStatementReader::Condition()
{
    Expect("(");
    const FCode Result = ReadAs(TYPE_Bool);
    Expect(")");
    return Result;
}

FCode FStatementReader::Change()
{
    const FToken& Place = Now();
    const FValue Value = Expression();
    const FToken& Sign = Now();
    if (Accept("="))
    {
        CheckChangeable(Value, Place);
        return Let(Value.Code, ReadAs(Value.Type));
    }
    if (Is("+=") || Is("-=") || Is("*=") || Is("/="))
    {
        CheckChangeable(Value, Place);
        Take();
        return Apply(*FindOperator(Sign), Value, Expression(), Sign).Code;
    }
    if (!Value.HasEffect)
        Text.Fail(Place, TEXT("this does nothing"));
    if (Value.Called && (Value.Called->FunctionFlags & FUNC_Iterator))
        Text.Fail(Place, TEXT("%s stands behind foreach"), Value.Called->GetName());
    const auto IsForEach = [](const FLoop& Loop) { return Loop.Kind == FLoop::Iterator; };
    if (Value.Called && (Value.Called->FunctionFlags & FUNC_Latent) && std::ranges::any_of(Loops, IsForEach))
        Text.Fail(Place, TEXT("%s waits, and foreach doesn't"), Value.Called->GetName());
    return Value.Code;
}

// ---- Branches and loops ------------------------------------------------------------------------------------

FCode FStatementReader::ReadBody(const FLoop& Loop)
{
    Loops.AddItem(Loop);
    FCode Body = Block();
    Loops.Pop();
    return Body;
}

FCode FStatementReader::If()
{
    const FCode Test = Condition();
    const FCode Then = Block();
    return KvCode::If(Test, Then, Accept(NAME_Else) ? Block() : FCode());
}

// "continue" goes on at Next, "break" behind the end.
static FCode Loop(const FCode& Test, const FCode& Body, FCodeLabel Next, const FCode& Step, FCodeLabel End)
{
    const FCodeLabel Start;
    FCode Result = Label(Start);
    if (Test.Length())
        Result.Put<BYTE>(EX_JumpIfNot).PutOffset(End).Put(Test);
    return Result.Put(Body).PutLabel(Next).Put(Step).Put(Jump(Start)).PutLabel(End);
}

FCode FStatementReader::While()
{
    const FLoop Around = {FLoop::Plain};
    const FCode Test = Condition();
    return Loop(Test, ReadBody(Around), Around.Next, {}, Around.End);
}

FCode FStatementReader::DoWhile()
{
    const FLoop Around = {FLoop::Plain};
    const FCodeLabel Start;
    const FCode Body = ReadBody(Around);
    Expect(NAME_While);
    const FCode Test = Condition();
    ExpectEnd();
    return Label(Start) + Body + Label(Around.Next) + KvCode::If(Test, Jump(Start)) + Label(Around.End);
}

FCode FStatementReader::For()
{
    const FLoop Around = {FLoop::Plain};
    Expect("(");
    const FCode First = Is(";") ? FCode() : Change();
    Expect(";");
    const FCode Test = Is(";") ? FCode() : ReadAs(TYPE_Bool);
    Expect(";");
    const FCode Step = Is(")") ? FCode() : Change();
    Expect(")");
    return First + Loop(Test, ReadBody(Around), Around.Next, Step, Around.End);
}

FCode FStatementReader::ForEach()
{
    const FLoop Around = {FLoop::Iterator};
    const FToken& Place = Now();
    const FValue Call = Expression();
    if (!Call.Called || !(Call.Called->FunctionFlags & FUNC_Iterator))
        Text.Fail(Place, TEXT("foreach needs an iterator"));
    return KvCode::ForEach(Call.Code, ReadBody(Around)) + Label(Around.End);
}

FCode FStatementReader::BreakOrContinue()
{
    const FToken& Word = Text.Tokens(At - 1);
    const UBOOL IsBreak = Word.Name == NAME_Break;
    ExpectEnd();
    for (INT i = Loops.Num() - 1; i >= 0; i--)
    {
        const FLoop& Around = Loops(i);
        if (Around.Kind == FLoop::Switch && !IsBreak)
            continue;
        if (Around.Kind != FLoop::Iterator)
            return Jump(IsBreak ? Around.End : Around.Next);
        return IsBreak ? ExitForEach() + Jump(Around.End) : FCode(EX_IteratorContinue);
    }
    Text.Fail(Word, TEXT("%s stands in a loop"), *FString(*Word.Name).Locs());
}

FCode FStatementReader::Switch()
{
    const FLoop Around = {FLoop::Switch};
    Expect("(");
    const FToken& Place = Now();
    const FValue Value = Expression();
    if (!Value.Type.IsSingle() || Value.Type.Kind == TYPE_None || Value.Type.Kind == TYPE_Struct)
        Text.Fail(Place, TEXT("there are no cases of %s"), *Value.Type.DescribeOne());
    Expect(")");
    Expect("{");
    Loops.AddItem(Around);
    TArray<FCase> Cases;
    FCode Default;
    ReadCases(Cases, Default, Value.Type);
    Loops.Pop();
    return KvCode::Switch(Value.Code, Cases, Default, Around.End);
}

void FStatementReader::ReadCases(TArray<FCase>& Cases, FCode& Default, const FType& Type)
{
    const FToken* DefaultWord = nullptr;
    while (!Accept("}"))
    {
        const FToken& Word = Now();
        if (DefaultWord)
            Text.Fail(*DefaultWord, TEXT("default is the last case"));
        FCode Value;
        if (Accept(NAME_Default))
            DefaultWord = &Word;
        else
        {
            Expect(NAME_Case);
            Value = ReadAs(Type);
        }
        Expect(":");
        FCode Body;
        while (!IsAtEnd() && !Is(NAME_Case) && !(Is(NAME_Default) && Is(":", 1)) && !Is("}"))
            Body.Put(Guarded());
        if (DefaultWord)
            Default = Body;
        else
            Cases.AddItem({Value, Body});
    }
}

// ---- Functions ---------------------------------------------------------------------------------------------

FCode FStatementReader::Return()
{
    const FToken& Word = Text.Tokens(At - 1);
    if (!Context.Function)
        Text.Fail(Word, TEXT("the code of a state returns nothing: stop ends it"));
    FCode Exits;
    for (const FLoop& Around : Loops)
        if (Around.Kind == FLoop::Iterator)
            Exits.Put(ExitForEach());
    const FType Result(Context.Function->ReturnProperty);
    if (Is(";") && Result.Kind)
        Text.Fail(Now(), TEXT("the function gives %s"), *Result.DescribeOne());
    if (!Is(";") && !Result.Kind)
        Text.Fail(Now(), TEXT("the function gives nothing"));
    const FCode Value = Is(";") ? Nothing() : ReadAs(Result);
    ExpectEnd();
    return Exits + KvCode::Return(Value);
}

FCode FStatementReader::Assertion()
{
    const INT Line = Text.Tokens(At - 1).Line;
    const FCode Test = Condition();
    ExpectEnd();
    return Assert(Line, Test);
}

FCode FStatementReader::Local()
{
    if (!Context.Function)
        Text.Fail(Text.Tokens(At - 1), TEXT("the code of a state has no variables of its own"));
    const FType Type = Context.Symbols.GetType(Text, TakeType(), Context.Class);
    do
    {
        const FToken& Name = TakeWord(TEXT("a name"));
        const INT Dim = Context.Symbols.GetDim(Text, TakeDim(), Type, Context.Class);
        for (const UField* Field = Context.Function->Children; Field; Field = Field->Next)
            if (Field->GetFName() == Name.Name)
                Text.Fail(Name, TEXT("there is a %s already"), *Name.Name);
        Context.Symbols.AddProperty(Context.Function, Name.Name, Type, Dim);
    } while (Accept(","));
    ExpectEnd();
    return {};
}

// ---- States ------------------------------------------------------------------------------------------------

FCode FStatementReader::StateLabel()
{
    if (Context.Function)
        Text.Fail(Now(), TEXT("labels stand in the code of a state"));
    const FName Name = Take().Name;
    Expect(":");
    return Label(Name);
}

FCode FStatementReader::Goto()
{
    if (Context.Function)
        Text.Fail(Text.Tokens(At - 1), TEXT("goto stands in the code of a state"));
    const FToken& Label = TakeWord(TEXT("a label"));
    if (!Context.Symbols.HasLabel(Context.State, Label.Name))
        Text.Fail(Label, TEXT("there is no label %s"), *Label.Name);
    ExpectEnd();
    return GotoLabel(KvCode::Name(Label.Name));
}

FCode CompileBody(const FCodeContext& Context, INT First, INT Last)
{
    return FStatementReader(Context, First, Last).ReadAll();
}

FCode CompileCondition(const FCodeContext& Context, INT First, INT Last)
{
    try
    {
        return FStatementReader(Context, First, Last).ReadCondition();
    }
    catch (FMistake&)
    {
        return {};
    }
}

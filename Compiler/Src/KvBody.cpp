// Compiles the statements of script functions and state code.

#include <algorithm>
#include "KvBody.h"

using namespace KvCode;

// Turns the tokens of a function, of state code or of a condition into bytecode in one pass.
// ReadAll calls TryStatement until the tokens end, TryStatement guards Statement against errors,
// and Statement picks a reader by the first word; blocks and loop bodies lead back to the same
// functions. They share At, the position of the next token. Loops tells break, continue and return
// what surrounds them, and IsReachable is carried from statement to statement to find functions
// that can end without a result.
class FStatementReader : public FExpressionReader
{
public:
    using FExpressionReader::FExpressionReader;

    FCode ReadAll();
    FCode ReadCondition();

private:
    FCode TryStatement();
    FCode Statement();
    FCode Block();
    FCode Condition();
    FCode AssignmentOrCall(); // reads an assignment or a call

    // Functions that compile one kind of statement each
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
    UBOOL ReadCases(TArray<FCase>& Cases, FCode& Default, const FType& Type);
    void CheckDuplicate(const TArray<FCase>& Cases, const FCode& Value, const FToken& Token) const;
    void CheckBody(const TCHAR* Word, UBOOL IsLoop) const;
    void CheckGrowth(INT First, INT Equals) const;

    // The enclosing loops and switches, for break and continue; the innermost is last
    struct FLoop
    {
        enum EKind
        {
            Plain,
            Iterator,
            Switch
        } Kind;
        // Copies of a label must stand for the same place: break and continue jump to the copy in
        // Loops, while the loop's own function places the label of its local FLoop.
        FCodeLabel End = {};
        FCodeLabel Next = {};
        UBOOL HasBreak = 0; // a 'break' leaves this loop or switch
    };
    // Leaves in IsReachable whether the end of the body can be reached. Loops holds a copy of
    // Loop, so HasBreak is copied back before the entry is removed. An error skips the removal,
    // and TryStatement makes up for it.
    FCode ReadBody(FLoop& Loop);
    TArray<FLoop> Loops;

    TArray<FName> Labels; // the state's labels that were compiled so far

    // Whether execution can continue after the statement that was compiled last. True if that is uncertain.
    UBOOL IsReachable = 1;

    // Statement has already taken the word when it calls Read, so a reader finds it at At - 1.
    // BreakOrContinue tells its two words apart in this way.
    struct FForm
    {
        EName Word;
        FCode (FStatementReader::*Read)();
    };
    static const FForm Forms[];
    friend UBOOL BeginsStatement(FName Word);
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

UBOOL BeginsStatement(FName Word)
{
    // This is the table that Statement uses, so a new entry in Forms also stops functions of that
    // name from being called. 'stop' isn't in it, because Statement handles that word itself.
    return std::ranges::find(FStatementReader::Forms, Word, &FStatementReader::FForm::Word) !=
           std::end(FStatementReader::Forms);
}

// ---- Statements and blocks ---------------------------------------------------------------------------------

FCode FStatementReader::ReadAll()
{
    const INT First = At;
    FCode All;
    // TryStatement moves past at least one token even after an error, so this loop ends.
    while (!IsAtEnd())
        All.Put(TryStatement());
    const UBOOL IsEmpty = At == First; // no warning for an empty function: subclasses or states implement it
    if (Context.Function && Context.Function->ReturnProperty && IsReachable && !IsEmpty)
        Text.Warn(Peek(), FString::Printf(TEXT("'return' is missing: %s can end here without a result"),
                                          Context.Function->GetName()));
    return All;
}

FCode FStatementReader::ReadCondition()
{
    const FCode Result = ReadAs(TYPE_Bool);
    // The whole range must be one expression. A token left over means that the condition went on
    // where its ')' was due.
    if (!IsAtEnd())
        Text.Fail(Peek(), TEXT("')' is missing before %s"), *Text.Describe(Peek()));
    return Result;
}

// Reads a statement. After an error, skips it and lets the next statement be read normally.
FCode FStatementReader::TryStatement()
{
    const INT First = Start = At;
    const INT LoopCount = Loops.Num();
    // The statement is read as if it could be reached, and the old value is joined to the result.
    // In "return 1; N = 2;" the assignment leaves 1, but the 0 from 'return' remains.
    const UBOOL WasReachable = std::exchange(IsReachable, 1);
    try
    {
        FCode Result = Statement();
        IsReachable &= WasReachable;
        return Result;
    }
    catch (FCompileError&)
    {
        IsReachable = 0; // suppresses the warning about a missing 'return'
        // The error may have left ReadBody or Switch before they removed their entries. With such
        // an entry, a later 'break' outside of a loop would be accepted.
        Loops.Remove(LoopCount, Loops.Num() - LoopCount);
        Recover(First);
        // Takes one token if Recover didn't move, or the caller's loop would read the same faulty
        // statement forever.
        At += At == First;
        if (Text.Tokens(First).Name == NAME_Local)
            AddFailedNames(First);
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
    // Only state code has labels. ReadCases ends a case before the "default:" of its switch, which
    // would look like a label here.
    if (!Context.Function && IsWord() && Is(":", 1))
        return StateLabel();
    if (Is(NAME_Stop) && Is(";", 1))
    {
        if (Context.Function)
            Text.Fail(Peek(), TEXT("'stop' outside of the code of a state: 'return' ends a function"));
        At += 2;
        return Stop();
    }
    // A keyword before a sign such as '=' or '.' is the name of a variable.
    const UBOOL IsName = Is("=", 1) || Is(".", 1) || Is("[", 1) || Is("+=", 1) || Is("-=", 1) ||
                         Is("*=", 1) || Is("/=", 1) || ((Is("++", 1) || Is("--", 1)) && Is(";", 2));
    // The signs "++" and "--" make the word a name only if ';' follows: "return ++N;" is still a
    // 'return' with a value.
    for (const FForm& Form : Forms)
        if (!IsName && Accept(Form.Word))
            return (this->*Form.Read)();
    const FCode Result = AssignmentOrCall();
    ExpectEnd();
    return Result;
}

FCode FStatementReader::Block()
{
    // A single statement without braces isn't guarded here, so its error also skips the statement
    // around it, such as the 'if'. Between braces, each statement is guarded on its own, and the
    // ones after an error are still compiled.
    if (!Is("{"))
        return Statement();
    const FToken& Open = Take();
    FCode All;
    while (!Accept("}"))
    {
        if (IsAtEnd())
            Text.Fail(Open, TEXT("this '{' is never closed"));
        All.Put(TryStatement());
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

FCode FStatementReader::AssignmentOrCall()
{
    const INT First = Start = At;
    const FToken& Source = Peek();
    // Reads the left side as an ordinary expression, because only the sign behind it tells an
    // assignment from a call. The end is left to the caller: a statement ends with ';', but the
    // last part of a 'for' with ')'.
    const FValue Value = Expression();
    const INT Equals = At;
    const FToken& Punctuator = Peek();
    if (Accept("="))
    {
        CheckAssignable(Value, Source);
        const FCode NewValue = ReadAs(Value.Type);
        CheckGrowth(First, Equals);
        return Let(Value.Code, NewValue);
    }
    if (Is("+=") || Is("-=") || Is("*=") || Is("/="))
    {
        CheckAssignable(Value, Source);
        Take();
        return Apply(*FindOperator(Punctuator), Value, Expression(), Punctuator).Code;
    }
    // In "Count 5;" the expression ends after Count, and the 5 shows that a sign is missing.
    // Before ';' or ')' the expression is complete, and the messages below fit better.
    if (!Value.HasEffect && !Is(";") && !Is(")"))
        FailMissing(TEXT("a sign such as '='"));
    const auto IsComparison = [](const FToken& Token)
    { return Token.Kind == TOKEN_Punctuator && Token.Punctuator == FPunctuator("==").Code; };
    // Searches all tokens of the expression, from its first one up to At, so "Count == 5;" gets
    // the more helpful message.
    if (!Value.HasEffect && std::any_of(&Source, &Text.Tokens(At), IsComparison))
        Text.Fail(Source, TEXT("this does nothing: '==' compares, '=' changes a variable"));
    if (!Value.HasEffect)
        Text.Fail(Source, TEXT("this does nothing"));
    if (Value.CalledFunction && (Value.CalledFunction->FunctionFlags & FUNC_Iterator))
        Text.Fail(Source, TEXT("%s stands behind foreach"), Value.CalledFunction->GetName());
    const auto IsForEach = [](const FLoop& Loop) { return Loop.Kind == FLoop::Iterator; };
    // Looks at all enclosing loops, not just the innermost: a 'while' inside a foreach doesn't
    // make waiting possible.
    if (Value.CalledFunction && (Value.CalledFunction->FunctionFlags & FUNC_Latent) &&
        std::ranges::any_of(Loops, IsForEach))
        Text.Fail(Source, TEXT("%s waits, and foreach doesn't"), Value.CalledFunction->GetName());
    return Value.Code;
}

// Warns of "L[arraycount(L)] = L[arraycount(L) - 1];". The script machine adds the new element before it computes
// the value, so the second arraycount includes this element. First is the index of the statement's first token.
void FStatementReader::CheckGrowth(INT First, INT Equals) const
{
    const auto GetSource = [&](INT Begin, INT End)
    {
        const INT Start = Text.Tokens(Begin).Start;
        return Text.Text.Mid(Start, Text.Tokens(End).Start - Start);
    };
    const FString Target = GetSource(First, Equals), Array = Target.Left(Target.InStr(TEXT("[")));
    const FString Count = FString::Printf(TEXT("arraycount(%s)"), *Array);
    // In the example above, Target is "L[arraycount(L)] " with the space before '=', Array is "L"
    // and Count is "arraycount(L)". Position 0 instead of equality allows for that space.
    if (Target.InStr(*(Array + TEXT("[") + Count + TEXT("]"))) == 0 &&
        GetSource(Equals, At).InStr(*Count) >= 0)
        Text.Warn(Text.Tokens(Equals),
                  FString::Printf(TEXT("%s counts the new element behind the '=', too: store the number in a "
                                       "variable first"),
                                  *Count));
}

// ---- Branches and loops ------------------------------------------------------------------------------------

FCode FStatementReader::ReadBody(FLoop& Loop)
{
    Loops.AddItem(Loop);
    IsReachable = 1;
    FCode Body = Block();
    Loop.HasBreak = Loops.Last().HasBreak;
    Loops.Pop();
    return Body;
}

FCode FStatementReader::If()
{
    const FCode Test = Condition();
    CheckBody(TEXT("if"), 0);
    const FCode Then = Block();
    // Each branch starts as reachable, and one branch that goes on is enough. "if (A) return 1;
    // else return 2;" gives 0, but without the 'else' the result is 1, because A can be false.
    const UBOOL IsReachableAfterThen = std::exchange(IsReachable, 1);
    const FCode Else = Accept(NAME_Else) ? Block() : FCode();
    IsReachable |= IsReachableAfterThen;
    return KvCode::If(Test, Then, Else);
}

// Warns of a ';' that ends a condition or loop too early, as in "if (N > 3); N = 1;". After the first line of
// a loop, a ';' can be intended, because that line may do all the work. So it is reported only if a block
// follows.
void FStatementReader::CheckBody(const TCHAR* Word, UBOOL IsLoop) const
{
    // An 'if' with an empty first branch is accepted before 'else', as in "if (A); else N = 1;".
    if (Is(";") && (IsLoop ? Is("{", 1) : !Is(NAME_Else, 1)))
        Text.Warn(Peek(),
                  FString::Printf(TEXT("this ';' ends the '%s', which does nothing: leave it out"), Word));
}

// Makes the code of a loop. In its body, "continue" jumps to the label Next, and "break" to the label End.
static FCode Loop(const FCode& Test, const FCode& Body, FCodeLabel Next, const FCode& Step, FCodeLabel End)
{
    // The order is Start, test, body, Next, step, jump to Start, End. Next stands before the step,
    // so that 'continue' in a 'for' still counts up. Without a test there is no jump to End, and
    // only the body can leave the loop.
    const FCodeLabel Start;
    FCode Result = Label(Start);
    if (Test.Length())
        Result.Put<BYTE>(EX_JumpIfNot).PutOffset(End).Put(Test);
    return Result.Put(Body).PutLabel(Next).Put(Step).Put(Jump(Start)).PutLabel(End);
}

FCode FStatementReader::While()
{
    FLoop ThisLoop = {FLoop::Plain};
    // Must be tested before Condition takes the tokens: '(' is next, 'true' is at 1 and ')' at 2.
    // "(true || A)" isn't recognized as endless.
    const UBOOL IsEndless = Is(NAME_True, 1) && Is(")", 2);
    const FCode Test = Condition();
    CheckBody(TEXT("while"), 1);
    const FCode Body = ReadBody(ThisLoop);
    // The test can fail before the first round, so the end of the body doesn't matter here. "while
    // (true)" goes on only through a 'break'.
    IsReachable = !IsEndless || ThisLoop.HasBreak;
    return Loop(Test, Body, ThisLoop.Next, {}, ThisLoop.End);
}

FCode FStatementReader::DoWhile()
{
    FLoop ThisLoop = {FLoop::Plain};
    const FCodeLabel Start;
    const FCode Body = ReadBody(ThisLoop);
    Expect(NAME_While);
    const UBOOL IsEndless = Is(NAME_True, 1) && Is(")", 2);
    const FCode Test = Condition();
    ExpectEnd();
    IsReachable = (IsReachable && !IsEndless) || ThisLoop.HasBreak;
    // Next stands before the test, so 'continue' doesn't skip it.
    return Label(Start) + Body + Label(ThisLoop.Next) + KvCode::If(Test, Jump(Start)) + Label(ThisLoop.End);
}

FCode FStatementReader::For()
{
    FLoop ThisLoop = {FLoop::Plain};
    Expect("(");
    // Any of the three parts can be empty, as in "for (;;)". An empty test makes the loop endless,
    // just like 'true'.
    const FCode First = Is(";") ? FCode() : AssignmentOrCall();
    Expect(";");
    const UBOOL IsEndless = Is(";") || (Is(NAME_True) && Is(";", 1));
    const FCode Test = Is(";") ? FCode() : ReadAs(TYPE_Bool);
    Expect(";");
    const FCode Step = Is(")") ? FCode() : AssignmentOrCall();
    Expect(")");
    CheckBody(TEXT("for"), 1);
    const FCode Body = ReadBody(ThisLoop);
    IsReachable = !IsEndless || ThisLoop.HasBreak;
    return First + Loop(Test, Body, ThisLoop.Next, Step, ThisLoop.End);
}

FCode FStatementReader::ForEach()
{
    FLoop ThisLoop = {FLoop::Iterator};
    const FToken& Token = Peek();
    const FValue Call = Expression();
    if (!Call.CalledFunction || !(Call.CalledFunction->FunctionFlags & FUNC_Iterator))
        Text.Fail(Token, TEXT("foreach needs an iterator, such as AllActors(class'Pawn', P)"));
    const FCode Body = ReadBody(ThisLoop);
    // The iterator may find nothing, so the code behind the loop can be reached even if the body
    // always returns.
    IsReachable = 1;
    return KvCode::ForEach(Call.Code, Body) + Label(ThisLoop.End);
}

FCode FStatementReader::BreakOrContinue()
{
    const FToken& Word = Text.Tokens(At - 1);
    const UBOOL IsBreak = Word.Name == NAME_Break;
    ExpectEnd();
    for (INT i = Loops.Num() - 1; i >= 0; i--)
    {
        FLoop& EnclosingLoop = Loops(i);
        // A switch is left by 'break', but 'continue' passes through it to the loop around it.
        if (EnclosingLoop.Kind == FLoop::Switch && !IsBreak)
            continue;
        EnclosingLoop.HasBreak |= IsBreak;
        IsReachable = 0;
        if (EnclosingLoop.Kind != FLoop::Iterator)
            return Jump(IsBreak ? EnclosingLoop.End : EnclosingLoop.Next);
        // An iterator must be ended before a jump leaves its loop. To continue, it has an
        // instruction of its own instead of the label Next.
        return IsBreak ? ExitForEach() + Jump(EnclosingLoop.End) : FCode(EX_IteratorContinue);
    }
    Text.Fail(Word, TEXT("%s outside of a loop"), *Text.Describe(Word));
}

FCode FStatementReader::Switch()
{
    FLoop ThisLoop = {FLoop::Switch};
    Expect("(");
    const FToken& Token = Peek();
    const FValue Value = Expression();
    if (!Value.Type.IsSingle() || Value.Type.Kind == TYPE_None || Value.Type.Kind == TYPE_Struct)
        Text.Fail(Token, TEXT("there are no cases of %s"), *Value.Type.DescribeWithArticle());
    Expect(")");
    Expect("{");
    Loops.AddItem(ThisLoop);
    TArray<FCase> Cases;
    FCode Default;
    const UBOOL CoversAllValues = ReadCases(Cases, Default, Value.Type);
    // A case without 'break' runs into the next one, so IsReachable now holds the end of the last
    // case. With "case 0: return 1; default: return 2;" it stays 0.
    IsReachable |= !CoversAllValues || Loops.Last().HasBreak;
    Loops.Pop();
    return KvCode::Switch(Value.Code, Cases, Default, ThisLoop.End);
}

// Warns of a repeated case value: the second case can never be reached.
void FStatementReader::CheckDuplicate(const TArray<FCase>& Cases, const FCode& Value,
                                      const FToken& Token) const
{
    // a constant has one or two tokens, such as "5" or "-5"
    const UBOOL IsConstant = &Text.Tokens(At) - &Token <= 2;
    const auto IsSame = [&](const FCase& Case) { return Case.Value.IsSame(Value); };
    // A call such as "Rand(3)" has four tokens and isn't compared, since it can give another value
    // each time.
    if (IsConstant && std::ranges::any_of(Cases, IsSame))
        Text.Warn(Token,
                  FString::Printf(TEXT("a case above has the value %s already: this one is never reached"),
                                  *Quote(Token)));
}

// Reads the cases of a switch. Returns whether they cover all values.
UBOOL FStatementReader::ReadCases(TArray<FCase>& Cases, FCode& Default, const FType& Type)
{
    const FToken* DefaultWord = nullptr;
    while (!Accept("}"))
    {
        const FToken& Word = Peek();
        Start = At;
        if (DefaultWord)
            Text.Fail(*DefaultWord, TEXT("default is the last case"));
        FCode Value;
        if (Accept(NAME_Default))
            DefaultWord = &Word;
        else
        {
            Expect(NAME_Case);
            const FToken& Token = Peek();
            Value = ReadAs(Type);
            CheckDuplicate(Cases, Value, Token);
        }
        Expect(":");
        // The switch can jump to each case directly, even if the case above ends with 'return'.
        IsReachable = 1;
        FCode Body;
        // 'default' ends the body only before ':', because a statement can begin with it, as in
        // "default.Count = 1;". In "case 1: case 2: N = 3;" the first case gets an empty body.
        while (!IsAtEnd() && !Is(NAME_Case) && !(Is(NAME_Default) && Is(":", 1)) && !Is("}"))
            Body.Put(TryStatement());
        if (DefaultWord)
            Default = Body;
        else
            Cases.AddItem({Value, Body});
    }
    const UEnum* Enum = Type.Kind == TYPE_Byte ? static_cast<UEnum*>(Type.TypeObject) : nullptr;
    // For a type without an enumeration, only 'default' covers all values.
    return DefaultWord || (Enum && Cases.Num() >= Enum->Names.Num());
}

// ---- Local variables, return and assert --------------------------------------------------------------------

FCode FStatementReader::Return()
{
    const FToken& Word = Text.Tokens(At - 1);
    if (!Context.Function)
        Text.Fail(Word, TEXT("'return' outside of a function: 'stop' ends the code of a state"));
    FCode Exits;
    // Each enclosing foreach must be ended before the function returns: inside two nested ones,
    // two exits precede the return.
    for (const FLoop& EnclosingLoop : Loops)
        if (EnclosingLoop.Kind == FLoop::Iterator)
            Exits.Put(ExitForEach());
    const FType Result(Context.Function->ReturnProperty);
    if (Is(";") && Result.Kind)
        Text.Fail(Peek(), TEXT("the function's result is missing: %s"), *Result.DescribeWithArticle());
    // A word on the next line isn't taken for a value. If a ';' is forgotten in a 'void' function,
    // ExpectEnd then reports it, rather than the message about the result.
    const UBOOL HasValue = !Is(";") && !Is("}") && !Is(NAME_Else) && !IsAtEnd() && Peek().Line == Word.Line;
    if (HasValue && !Result.Kind)
        Text.Fail(Peek(), TEXT("the function is 'void': it has no result"));
    const FCode Value = Result.Kind ? ReadAs(Result) : Nothing();
    ExpectEnd();
    IsReachable = 0;
    return Exits + KvCode::Return(Value);
}

FCode FStatementReader::Assertion()
{
    const INT Line = Text.Tokens(At - 1).Line;
    // Tested before Condition takes the tokens. A function that ends with "assert(false);" needs
    // no 'return' behind it.
    IsReachable = !Is(NAME_False, 1);
    const FCode Test = Condition();
    ExpectEnd();
    return Assert(Line, Test);
}

FCode FStatementReader::Local()
{
    if (!Context.Function)
        Text.Fail(Text.Tokens(At - 1),
                  TEXT("'local' outside of a function: the code of a state uses the class's variables"));
    const FTypeName TypeName = TakeType();
    do
    {
        const FToken& Name = TakeName();
        const FType Type = Context.Symbols.GetType(Text, TypeName, Context.Class);
        const FToken* DimToken = TakeDim();
        const INT Dim = Context.Symbols.GetDim(Text, DimToken, Type, Context.Class);
        // The variables belong to the function, not to the block around them, so two blocks can't
        // declare the same name. The parameters are compared, too.
        for (const UField* Field = Context.Function->Children; Field; Field = Field->Next)
            if (Field->GetFName() == Name.Name)
                Text.Fail(Name, TEXT("%s has a variable %s already: take another name"),
                          Context.Function->GetName(), *Name.Name);
        const UProperty* Property = Context.Symbols.AddProperty(Context.Function, Name.Name, Type, Dim);
        if (DimToken)
            Context.Symbols.AddArray(Property);
    } while (Accept(","));
    ExpectEnd();
    return {};
}

// ---- State labels, goto and public functions ---------------------------------------------------------------

FCode FStatementReader::StateLabel()
{
    const FToken& Name = TakeName();
    if (Labels.IndexOf(Name.Name) != INDEX_NONE)
        Text.Fail(Name, TEXT("there is a label %s already"), *Name.Name);
    Labels.AddItem(Name.Name);
    Expect(":");
    return Label(Name.Name);
}

FCode FStatementReader::Goto()
{
    if (Context.Function)
        Text.Fail(Text.Tokens(At - 1), TEXT("'goto' outside of the code of a state"));
    const FToken& Label = TakeWord(TEXT("a label"));
    // Asks the symbols rather than Labels, which lacks the labels further down that a 'goto' may
    // also name.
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
        // No TryStatement is involved here, so the first error ends the whole condition. Its
        // message has been added by then, and the result is empty code.
        return FStatementReader(Context, First, Last).ReadCondition();
    }
    catch (FCompileError&)
    {
        return {};
    }
}

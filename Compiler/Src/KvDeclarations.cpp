// Reads the declarations in a class's source text.

#include <algorithm>
#include "KvBody.h"
#include "KvDeclarations.h"

// Turns the tokens of one class text into the lists of an FClassDeclaration; function bodies,
// replication conditions and state code are only noted as token ranges. ReadAll reads the header,
// then calls ReadMember through TryRead until the tokens run out, so an error costs one
// declaration instead of the rest of the text. For functions, variables and states, TakeModifiers
// gathers the leading words before the kind of declaration is known, and GetFlags later checks
// them against the table for that kind. The position At, Modifiers and Category are shared by
// these methods, so GetFlags must run before the next TakeModifiers.
struct FModifier
{
    EName Word;
    // One word can set several bits: a globalconfig variable is also a config variable.
    DWORD Flags;
};
static constexpr FModifier VariableModifiers[] = {
    {NAME_Const, PROP_Const},         {NAME_Config, PROP_Config},
    {NAME_Localized, PROP_Localized}, {NAME_GlobalConfig, PROP_Config | PROP_GlobalConfig},
    {NAME_Transient, PROP_Transient}, {NAME_Travel, PROP_Travel},
    {NAME_Input, PROP_Input},         {NAME_Export, PROP_ExportObject},
};
static constexpr FModifier FunctionModifiers[] = {
    {NAME_Simulated, FUNC_Simulated},
    {NAME_Singular, FUNC_Singular},
    {NAME_Exec, FUNC_Exec},
    {NAME_Static, FUNC_Static},
};
static constexpr FModifier StateModifiers[] = {{NAME_Auto, STATE_Auto}, {NAME_Simulated, STATE_Simulated}};
static constexpr FModifier ParameterModifiers[] = {{NAME_Optional, PROP_OptionalParm},
                                                   {NAME_Out, PROP_OutParm}};
// The word config isn't listed because it has an argument in parentheses, which ReadHeader reads
// itself.
static constexpr FModifier ClassModifiers[] = {
    {NAME_Abstract, CLASS_Abstract},
    {NAME_Transient, CLASS_Transient},
    {NAME_PerObjectConfig, CLASS_PerObjectConfig},
};

template<size_t Count>
static const FModifier* Find(const FModifier (&Modifiers)[Count], FName Word)
{
    const FModifier* Found = std::ranges::find(Modifiers, Word, &FModifier::Word);
    return Found == std::end(Modifiers) ? nullptr : Found;
}

class FDeclarationReader : public FReader
{
public:
    explicit FDeclarationReader(FClassDeclaration& InClass)
        : FReader(*InClass.Text, 0, InClass.Text->Tokens.Num() - 1, DeclarationHints)
        , Class(InClass)
    {
    }
    void ReadAll();

private:
    void ReadHeader();
    template<class T>
    void TryRead(T&& Read);

    // Functions that read one kind of declaration each
    void ReadMember(FStateDeclaration* State);
    void ReadConst();
    void ReadEnum();
    void ReadStruct();
    void ReadReplication();
    void ReadState();
    void ReadStateBody(FStateDeclaration& State);
    void ReadIgnores(FStateDeclaration& State);
    FFunctionDeclaration ReadFunction(const FTypeName& Type);
    FVariableDeclaration ReadParameter();
    void ReadVariables(TArray<FVariableDeclaration>& Variables, const FTypeName& Type);

    // Functions that read parts of declarations
    void TakeModifiers(FName DefaultCategory);
    UBOOL IsModifier() const;
    template<size_t Count>
    DWORD GetFlags(const FModifier (&Modifiers)[Count], const TCHAR* Owner);
    UBOOL HasBlock() const;
    UBOOL IsStatement() const;

    // Belongs to the caller and is filled in place. A declaration is added to its list after its
    // last check, so one that fails halfway leaves no partial entry.
    FClassDeclaration& Class;

    // Modifiers of the declaration that is being read. The category is set if the word "edit" is one of them.
    TArray<const FToken*> Modifiers;
    FName Category = NAME_None;
};

// ---- Class header and members ------------------------------------------------------------------------------

void FDeclarationReader::ReadAll()
{
    try
    {
        // The end of the header isn't known yet, so no line lies beyond it. If ReadHeader throws,
        // this value stays.
        Class.Text->LastHeaderLine = MAXINT;
        ReadHeader();
        // At is already past the header, so the header's last token is the one before it.
        Class.Text->LastHeaderLine = Text.Tokens(At - 1).Line;
    }
    catch (FCompileError&)
    {
        // The class isn't created. Each use of its name and its members would cause another error, although only
        // the header is wrong.
        for (const FToken& Token : Text.Tokens)
            if (Token.Kind == TOKEN_Word)
                Text.Messages.AddFailedName(Token.Name);
        // The header can fail after its name was read, for example if "expands" is missing, so the
        // name must be reset here.
        Class.Name = nullptr;
        return;
    }
    while (!IsAtEnd())
        TryRead([&] { ReadMember(nullptr); });
}

// Reads a header such as "abstract config(User) class Hero expands PlayerPawn;".
void FDeclarationReader::ReadHeader()
{
    // Modifiers may come in any order. A word that is neither a modifier nor "class" reaches the
    // last Expect, which must fail because Accept has just refused the same word.
    while (!Accept(NAME_Class))
        if (Accept(NAME_Config))
        {
            Expect("(");
            Class.Config = TakeWord(TEXT("a settings file")).Name;
            Expect(")");
        }
        else if (const FModifier* Modifier = Find(ClassModifiers, Peek().Name))
        {
            Class.ClassFlags |= Modifier->Flags;
            Take();
        }
        else
            Expect(NAME_Class);
    Class.Name = &TakeName();
    Expect(NAME_Expands);
    Class.Super = &TakeWord(TEXT("a class"));
    ExpectEnd();
}

// Calls Read, which reads one declaration. If the declaration has an error, skips it, so that the next one
// can be read.
template<class T>
void FDeclarationReader::TryRead(T&& Read)
{
    // Members of a state call TryRead again and overwrite Start, so the handler below relies on
    // the local copy.
    const INT First = Start = At;
    try
    {
        Read();
    }
    catch (FCompileError&)
    {
        Recover(First);
        // If At is still at the beginning of the declaration, one token is skipped. Otherwise the
        // calling loop would meet the same error forever.
        if (At == First)
            At++;
        AddFailedNames(First);
    }
}

// Reads one declaration of the class, or of the body of State if that isn't null. The tests only
// look ahead, because the same word can begin different declarations.
void FDeclarationReader::ReadMember(FStateDeclaration* State)
{
    if (Is(NAME_Class) && IsWord(1) && (IsWord(2) || Is(":", 2) || Is("{", 2)))
    {
        Text.Messages.AddFailedName(Peek(1).Name);
        Text.Report(Peek(), TEXT("a text has one class: class %s needs a text of its own"), *Peek(1).Name);
        // The rest of the text belongs to the other class, so reading ends here.
        At = Last;
        return;
    }
    // "const Max = 5;" has '=' as its third token and is a constant. In "const int Max;" the third
    // token is a word, so "const" is left to TakeModifiers.
    if (!State && Is(NAME_Const) && Is("=", 2))
        return ReadConst();
    if (!State && Is(NAME_Enum) && Is("{", 2))
        return ReadEnum();
    if (!State && Is(NAME_Struct) && HasBlock())
        return ReadStruct();
    // "reliable (" is accepted too, so that ReadReplication reports the missing "if".
    if (!State && (Is(NAME_Reliable) || Is(NAME_Unreliable)) && (Is(NAME_If, 1) || Is("(", 1)))
        return ReadReplication();

    TakeModifiers(Class.Name->Name);
    // This test follows TakeModifiers because words such as "auto" may stand before "state".
    if (Is(NAME_State) && HasBlock())
    {
        if (State)
            Text.Fail(Peek(), TEXT("a state can't stand inside another"));
        return ReadState();
    }
    // Must come before TakeType, which would take the class's name as a return type.
    if (Is(Class.Name->Name) && Is("(", 1))
        Text.Fail(Peek(),
                  TEXT("a class has no constructor: 'void PostBeginPlay()' runs when an actor enters the "
                       "level, and 'default { }' has the first values"));
    const FTypeName Type = TakeType();
    if (IsWord() && Is("(", 1))
        (State ? State->Functions : Class.Functions).AddItem(ReadFunction(Type));
    else
    {
        ReadVariables(Class.Variables, Type);
        // Report doesn't abandon the declaration as Fail does, so the variables stay known and
        // their uses cause no further errors. Last() is valid because ReadVariables adds at least
        // one variable or throws.
        if (State)
            Text.Report(*Class.Variables.Last().Name, TEXT("variables belong to the class, not to a state"));
    }
}

// Returns whether the word "state" or "struct" begins a declaration with a block, as in "state Hunting {" or
// "state Hunting expands Roaming {". Otherwise, the word is the name of a class, as in the variable "State
// Current;". The '{' may be missing at the end of the line.
UBOOL FDeclarationReader::HasBlock() const
{
    return IsWord(1) && (Is("{", 2) || IsWord(2));
}

// ---- Modifiers and variables -------------------------------------------------------------------------------

// Returns whether the next word is a modifier, and not a type: "Input Keys;" declares a variable of class Input.
// Also accepts modifiers of other languages, as in "private int N;", which GetFlags reports.
UBOOL FDeclarationReader::IsModifier() const
{
    if (!IsWord())
        return 0;
    const FName Word = Peek().Name;
    // These words are modifiers whatever follows them, so a type with such a name can't begin a
    // declaration.
    if (Word == FExtraKeywords::Edit || Find(FunctionModifiers, Word) || Find(StateModifiers, Word) ||
        Find(ParameterModifiers, Word))
        return 1;
    // Two words and one of these marks are a type and a name. The exception for "edit" is needed
    // for "config edit(Display) int N;", where "config" would otherwise look like the return type
    // of a function named edit.
    if (IsWord(1) && !Is(FExtraKeywords::Edit, 1) &&
        (Is(";", 2) || Is(",", 2) || Is("[", 2) || Is("(", 2) || Is(")", 2)))
        return Word == NAME_Function && Is("(", 2); // "function Dim()" lacks a type
    // In "private int N;" a type and a name follow the word. They must be on the same line: after
    // a missing ';', the third word may already belong to the next declaration.
    const UBOOL HasType = IsWord(1) && (IsWord(2) || Is("<", 2));
    return Find(VariableModifiers, Word) || (HasType && Peek(2).Line == Peek().Line && GetWordHint(Word));
}

void FDeclarationReader::TakeModifiers(FName DefaultCategory)
{
    Modifiers.Empty();
    Category = NAME_None;
    while (IsModifier())
    {
        if (!Accept(FExtraKeywords::Edit))
        {
            // The token is kept, not just its name, so that GetFlags can report an error at its
            // place.
            Modifiers.AddItem(&Take());
            continue;
        }
        Category = DefaultCategory;
        if (Accept("("))
        {
            Category = TakeWord(TEXT("a category")).Name;
            Expect(")");
        }
    }
}

template<size_t Count>
DWORD FDeclarationReader::GetFlags(const FModifier (&Known)[Count], const TCHAR* Owner)
{
    // Known is a reference to one of the tables above, so its address tells whether variables are
    // being read. A copy of the table would not pass this test.
    if (Category != NAME_None && &Known[0] != VariableModifiers)
        Text.Fail(Peek(), TEXT("%s can't be edited"), Owner);
    DWORD Flags = 0;
    for (const FToken* Word : Modifiers)
    {
        // A word from another language is only reported, and the declaration is kept. A modifier
        // that belongs to another kind of declaration makes this one fail.
        const FModifier* Modifier = Find(Known, Word->Name);
        if (Modifier)
            Flags |= Modifier->Flags;
        else if (const FString Advice = GetWordHint(Word->Name))
            Text.Report(*Word, TEXT("there is no word %s%s"), *Text.Describe(*Word), *Advice);
        else
            Text.Fail(*Word, TEXT("%s can't be %s: leave it out"), Owner, *FString(*Word->Name).Locs());
    }
    return Flags;
}

void FDeclarationReader::ReadVariables(TArray<FVariableDeclaration>& Variables, const FTypeName& Type)
{
    // The names are collected here first, because GetFlags can still throw and Variables must then
    // be unchanged. "int A, B[4];" gives two entries that share type, flags and category.
    TArray<FVariableDeclaration> List;
    do
    {
        const FToken& Name = TakeName();
        List.AddItem({Type, &Name, TakeDim(), 0, Category});
    } while (Accept(","));
    ExpectEnd();
    const DWORD Flags = GetFlags(VariableModifiers, TEXT("a variable"));
    for (FVariableDeclaration& Variable : List)
    {
        // "edit" isn't in the table of modifiers; a category that is set stands for it.
        Variable.PropertyFlags = Category == NAME_None ? Flags : Flags | PROP_Edit;
        Variables.AddItem(Variable);
    }
}

// ---- Constants, types and replication ----------------------------------------------------------------------

void FDeclarationReader::ReadConst()
{
    Take();
    const FToken& Name = TakeName();
    Expect("=");
    // The sign is stored apart because Value points to the token after it: "-5" is kept as the
    // token 5 with IsNegative set. A minus before a text or a name is an error.
    const UBOOL IsNegative = Accept("-");
    const FToken& Value = Take();
    const UBOOL IsNumber = Value.Kind == TOKEN_Int || Value.Kind == TOKEN_Float;
    if (!IsNumber && (IsNegative || (Value.Kind != TOKEN_String && Value.Kind != TOKEN_Name)))
        Text.Fail(Value, TEXT("a constant is a number, a text or a name"));
    Expect(";");
    Class.Constants.AddItem({&Name, &Value, IsNegative});
}

void FDeclarationReader::ReadEnum()
{
    Take();
    FEnumDeclaration Enum = {&TakeName(), {}};
    // At least one value is required, and a comma may follow the last one: "{A, B,}" has two
    // values.
    Expect("{");
    do
        Enum.Values.AddItem(&TakeName(TEXT("a value")));
    while (Accept(",") && !Is("}"));
    Expect("}");
    Accept(";");
    // The values are numbered 0 to 255 at most, which fits in a byte. A longer enumeration is
    // reported but still added.
    if (Enum.Values.Num() > 256)
        Text.Report(*Enum.Name, TEXT("an enumeration may have 256 values"));
    Class.Enums.AddItem(std::move(Enum));
}

void FDeclarationReader::ReadStruct()
{
    Take();
    FStructDeclaration Struct;
    Struct.Name = &TakeName();
    if (!Is("{"))
    {
        Expect(NAME_Expands);
        Struct.Super = &TakeWord(TEXT("a struct"));
    }
    Expect("{");
    // Members aren't read through TryRead, so an error in one of them discards the whole struct.
    while (!Accept("}"))
    {
        TakeModifiers(Struct.Name->Name);
        const FTypeName Type = TakeType();
        ReadVariables(Struct.Members, Type);
    }
    Accept(";");
    Class.Structs.AddItem(std::move(Struct));
}

void FDeclarationReader::ReadReplication()
{
    FReplicationDeclaration Rule = {Take().Name == NAME_Reliable, {}, {}};
    Expect(NAME_If);
    // Kept for the error message, which should point to the '(' and not to the end of the text.
    const FToken& Open = Peek();
    Expect("(");
    Rule.Condition.First = At;
    At += FindClosing("(", ")");
    if (IsAtEnd())
        Text.Fail(Open, TEXT("this '(' is never closed"));
    // Last is the index of the ')' itself, as it is exclusive. Counted from "reliable" as 0,
    // "reliable if (Role == X) Oil;" has First 3 and Last 6, and At moves on to 7.
    Rule.Condition.Last = At++;
    do
        Rule.Fields.AddItem(&TakeWord(TEXT("a variable or function")));
    while (Accept(","));
    Expect(";");
    Class.Replication.AddItem(std::move(Rule));
}

// ---- Functions and states ----------------------------------------------------------------------------------

FVariableDeclaration FDeclarationReader::ReadParameter()
{
    TakeModifiers(Class.Name->Name);
    const DWORD Flags = GetFlags(ParameterModifiers, TEXT("a parameter"));
    const FTypeName Type = TakeType();
    const FToken& Name = TakeName();
    // There is no category to store: GetFlags has already refused "edit" for a parameter.
    return {Type, &Name, TakeDim(), Flags, NAME_None};
}

FFunctionDeclaration FDeclarationReader::ReadFunction(const FTypeName& Type)
{
    // Values in braces are evaluated from left to right, so the function's modifiers are checked
    // before its name is taken. They must be checked before ReadParameter, which replaces them
    // with those of the parameter.
    FFunctionDeclaration Function = {
        GetFlags(FunctionModifiers, TEXT("a function")), Type, &TakeName(), {}, {}};
    Expect("(");
    while (!Accept(")"))
    {
        Function.Parms.AddItem(ReadParameter());
        ExpectNext();
    }
    // Must be computed before SkipBlock moves At. The '{' isn't part of the body.
    Function.Body.First = Is("{") ? At + 1 : At;
    Function.Body.Last = SkipBlock();
    return Function;
}

void FDeclarationReader::ReadState()
{
    FStateDeclaration State;
    // The members of the state's body replace Modifiers, so the flags are needed now.
    State.StateFlags = GetFlags(StateModifiers, TEXT("a state"));
    Take();
    State.Name = &TakeName();
    // In "state Hunting Roaming {" the word after the name is on the same line, so Expect reports
    // the missing "expands". If the next token is on a later line, only the '{' is missing, which
    // is left to ExpectOpen.
    if (!Is("{") && (Is(NAME_Expands) || Peek().Line == State.Name->Line))
    {
        Expect(NAME_Expands);
        State.Super = &TakeWord(TEXT("a state"));
    }
    const INT Open = At;
    ExpectOpen();
    ReadStateBody(State);
    if (!Accept("}"))
        Text.Fail(Text.Tokens(Open), TEXT("this '{' is never closed"));
    Class.States.AddItem(std::move(State));
}

// Returns whether a statement of the state's code follows, and not a declaration.
UBOOL FDeclarationReader::IsStatement() const
{
    const UBOOL HasType = (IsWord(1) && Peek(1).Line == Peek().Line) || Is("<", 1);
    // A call and a function without a return type begin alike; the '{' after the ')' marks the
    // function.
    const UBOOL IsFunction = Match(TEXT("word () {")) || Match(TEXT("word word () {"));
    const UBOOL IsDeclaration = HasType || IsFunction || IsModifier() || Is(NAME_Ignores);
    // "Begin:" is a label, and "Sleep(2);" is a statement because it matches no form of
    // declaration. "int N;" has a type and a name, so it is read as a declaration.
    return IsWord() && (Is(":", 1) || BeginsStatement(Peek().Name) || !IsDeclaration);
}

// Reads the body of a state: first functions and 'ignores' lists, then the state's code, which starts at the
// first label.
void FDeclarationReader::ReadStateBody(FStateDeclaration& State)
{
    // Each member has its own TryRead, so an error in one function keeps the state and its other
    // functions.
    while (!IsAtEnd() && !Is("}") && !IsStatement())
        TryRead(
            [&]
            {
                if (Is(NAME_Ignores))
                    ReadIgnores(State);
                else
                    ReadMember(&State);
            });
    if (IsWord() && !Is(":", 1))
        Text.Report(Peek(), TEXT("the code of a state begins with a label, as in 'Begin:'"));
    // The state's '{' was taken before, so the search starts inside the block and finds the
    // state's own '}'.
    State.Code = {At, At + FindClosing("{", "}")};
    // Besides collecting labels, the loop moves At to the '}' that ReadState expects next. The
    // word before ':' in "case Red:" is no label.
    for (; At < State.Code.Last; At++)
        if (IsWord() && Is(":", 1) && !Is(NAME_Case, -1))
            State.Labels.AddItem(Peek().Name);
}

// Stores the names only; whether such events exist isn't checked here.
void FDeclarationReader::ReadIgnores(FStateDeclaration& State)
{
    Take();
    do
        State.Ignores.AddItem(&TakeWord(TEXT("an event")));
    while (Accept(","));
    ExpectEnd();
}

// Syntax errors don't leave this function as exceptions, since ReadAll and TryRead catch them. The
// caller recognizes an invalid header by the null Name.
void ReadDeclarations(FClassDeclaration& Class)
{
    FDeclarationReader(Class).ReadAll();
}

// Reads the declarations in a class's source text.

#include <algorithm>
#include "KvDeclarations.h"

struct FModifier
{
    EName Word;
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
        : FReader(*InClass.Text, 0, InClass.Text->Tokens.Num() - 1)
        , Class(InClass)
    {
    }
    void ReadAll();

private:
    UBOOL ReadHeader();
    void TakeHeader();
    void TakeClassWord();
    void TakeExpands();
    [[noreturn]] void FailWithoutSuper();
    UBOOL SkipClassBrace();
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

    // Functions that read or check parts of declarations
    void TakeModifiers(FName DefaultCategory);
    UBOOL IsModifier() const;
    template<size_t Count>
    DWORD GetFlags(const FModifier (&Modifiers)[Count], const TCHAR* Owner);
    UBOOL SkipForeignWord();
    void TakeForeignWord(); // reports a word of another language, and moves past it
    UBOOL SkipAttribute();
    UBOOL SkipEditWord();
    [[noreturn]] void FailConstructor(const FToken& Token) const;
    void ReadVariables(TArray<FVariableDeclaration>& Variables, const FTypeName& Type);
    [[noreturn]] void FailNameless(INT First, UBOOL IsInState);
    UBOOL IsBodyAhead() const;
    UBOOL HasBlock() const;

    FClassDeclaration& Class;

    // Modifiers and category of the declaration that is being read
    TArray<const FToken*> Modifiers;
    const FToken* EditWord = nullptr;
    FName Category = NAME_None;
    UBOOL HasUnlabelledCode = 0; // the state's code doesn't start with a label, which is an error
};

// Returns the name of the class that a source file should declare: the file's name without folder and
// extension.
static FName GetExpectedName(const FString& File)
{
    FString Name = File.Mid(File.InStr(TEXT("/"), 1) + 1);
    if (Name.Right(4) == TEXT(".kvc"))
        Name = Name.LeftChop(4);
    return *Name.Left(NAME_SIZE - 1);
}

// ---- Class header and members ------------------------------------------------------------------------------

// Reads the whole text of a class. If the class header has an error, the class isn't created. Each use of the
// class's members would then cause another error, although only the header is wrong. To prevent this,
// AddFailedNames stores the names that the text declares, and the compiler reports no errors about their
// uses.
void FDeclarationReader::ReadAll()
{
    const UBOOL HasHeader = ReadHeader();
    while (!IsAtEnd())
    {
        const INT First = At;
        TryRead([&] { ReadMember(nullptr); });
        if (!HasHeader)
            AddFailedNames(First);
    }
    if (!HasHeader)
        Class.Name = nullptr;
}

UBOOL FDeclarationReader::ReadHeader()
{
    UBOOL IsGood = 0;
    Class.Text->LastHeaderLine = MAXINT;
    try
    {
        TakeHeader();
        IsGood = 1;
    }
    catch (FCompileError&)
    {
        Text.Messages.AddFailedName(Class.Name ? Class.Name->Name : GetExpectedName(Text.File));
        if (!Class.Name)
            Class.Name = &Text.Tokens(0);
        while (!IsAtEnd() && Text.Tokens(Max(At - 1, 0)).Line == Peek().Line && !Accept(";"))
            At++;
    }
    Class.Text->LastHeaderLine = Text.Tokens(Max(At - 1, 0)).Line;
    return IsGood;
}

// Reads a header such as "abstract config(User) class Hero expands PlayerPawn;".
void FDeclarationReader::TakeHeader()
{
    while (!Accept(NAME_Class))
        TakeClassWord();
    Class.Name = &TakeName(TEXT("the class's name"));
    if (Is(";") || Is("{") || (Peek().Line != Class.Name->Line && !Is(NAME_Expands) && !Is(":")))
        FailWithoutSuper();
    TakeExpands();
    if (IsWord(1) && Peek(1).Line == Peek().Line && GetAdvice(Peek().Name))
        TakeForeignWord(); // C++ has "class Hero : public PlayerPawn"
    Class.Super = &TakeWord(TEXT("the super class"));
    while (IsWord() && Peek().Line == Class.Super->Line)
    {
        if (!Find(ClassModifiers, Peek().Name) && !Is(NAME_Config))
            Expect(";");
        Text.Report(Peek(), TEXT("%s stands before 'class'"), *Text.Describe(Peek()));
        TakeClassWord();
    }
    if (!SkipClassBrace())
        Expect(";");
}

void FDeclarationReader::FailWithoutSuper()
{
    Text.Report(*Class.Name, TEXT("the super class is missing, as in 'class %s expands Actor;'"),
                *Class.Name->Name);
    SkipClassBrace();
    throw FCompileError();
}

// Reports and skips the '{' behind a class header, and the '}' at the end of the text. Returns whether there
// was one.
UBOOL FDeclarationReader::SkipClassBrace()
{
    if (!Is("{"))
        return 0;
    Text.Report(Peek(), TEXT("the class's first line ends with ';': the class has no braces"));
    Take();
    if (Is("}", Last - 1 - At))
        Last--;
    return 1;
}

void FDeclarationReader::TakeExpands()
{
    if (Accept(NAME_Expands))
        return;
    if (!IsWord(1))
        Expect(NAME_Expands);
    Text.Report(Peek(), TEXT("write 'expands', not %s"), *Text.Describe(Peek()));
    Take();
}

void FDeclarationReader::TakeClassWord()
{
    const FToken& Word = Peek();
    if (Accept(NAME_Config))
    {
        if (!Accept("("))
            return Text.Report(
                Word, TEXT("'config' needs the name of a settings file, as in 'config(User) class'"));
        Class.Config = TakeWord(TEXT("a settings file")).Name;
        Expect(")");
        return;
    }
    const FModifier* Modifier = IsWord() ? Find(ClassModifiers, Peek().Name) : nullptr;
    if (!Modifier && SkipForeignWord())
        return;
    // The source text begins with a statement of another programming language, such as "using Engine;".
    // Reports it and skips its line, so that the class header can still be read.
    if (!Modifier && IsWord() && GetAdvice(Word.Name))
    {
        TakeForeignWord();
        while (!IsAtEnd() && Peek().Line == Word.Line)
            Take();
        return;
    }
    if (!Modifier)
        Text.Fail(Peek(), TEXT("a text begins with its class, not with %s"), *Text.Describe(Peek()));
    Class.ClassFlags |= Modifier->Flags;
    Take();
}

// Calls Read, which reads one declaration. If the declaration has an error, skips it, so that the next one
// can be read.
template<class T>
void FDeclarationReader::TryRead(T&& Read)
{
    const INT First = At;
    try
    {
        Read();
    }
    catch (FCompileError&)
    {
        Recover(First);
        if (At == First)
            At++;
        AddFailedNames(First);
    }
}

void FDeclarationReader::ReadMember(FStateDeclaration* State)
{
    if (Is("}"))
        Text.Fail(Peek(), TEXT("this '}' closes nothing"));
    if (Is(";"))
        Text.Fail(Peek(), TEXT("leave out this ';'"));
    while (SkipForeignWord() || SkipAttribute() || SkipEditWord())
        ;
    if (Is(NAME_Class) && IsWord(1) && (IsWord(2) || Is(":", 2) || Is("{", 2)))
    {
        Text.Messages.AddFailedName(Peek(1).Name);
        Text.Report(Peek(), TEXT("a text has one class: class %s needs a text of its own"), *Peek(1).Name);
        At = Last;
        return;
    }
    if (!State && Is(NAME_Const) && Is("=", 2))
        return ReadConst();
    if (!State && Is(NAME_Enum) && Is("{", 2))
        return ReadEnum();
    if (!State && Is(NAME_Struct) && HasBlock())
        return ReadStruct();
    if (!State && (Is(NAME_Reliable) || Is(NAME_Unreliable)) && (Is(NAME_If, 1) || Is("(", 1)))
        return ReadReplication();

    TakeModifiers(Class.Name->Name);
    const UBOOL LacksBrace = IsWord(2) && Peek(2).Line != Peek(1).Line; // "state Hunting" without a '{'
    if (Is(NAME_State) && (HasBlock() || LacksBrace))
    {
        if (State)
            Text.Fail(Peek(), TEXT("a state can't stand inside another"));
        return ReadState();
    }
    if (IsWord() && IsWord(1) && IsWord(2) && Peek().Line == Peek(2).Line)
        Text.Fail(Peek(), TEXT("a word too many: a variable has a type and a name, as in 'int Count;'"));
    if (State && Is(NAME_Begin) && (Is(";", 1) || Peek(1).Line != Peek().Line))
    {
        HasUnlabelledCode = 1;
        Text.Fail(Peek(), TEXT("a label ends with ':', as in 'Begin:'"));
    }
    const INT First = At;
    const FTypeName Type = TakeType();
    if (!IsWord())
        FailNameless(First, State != nullptr);
    if (Is("(", 1))
        (State ? State->Functions : Class.Functions).AddItem(ReadFunction(Type));
    else if (State && IsWord())
        Text.Fail(Peek(), TEXT("variables belong to the class, not to a state"));
    else
        ReadVariables(Class.Variables, Type);
}

// Reports a declaration that has no name. First is the index of its first token.
//
// A declaration begins with a type and a name, as in "int Count;". Here, the first word was read as the type,
// but no name follows it. Usually the text is something else: a statement outside of a function, such as
// "Count = 3;", or a function without a result type, such as "Jump() {". The error message names the probable
// mistake.
void FDeclarationReader::FailNameless(INT First, UBOOL IsInState)
{
    const FToken& Begin = Text.Tokens(First);
    const FString Name = Text.Describe(Begin);
    if (Begin.Name == Class.Name->Name && IsBodyAhead())
        FailConstructor(Begin);
    if (IsAtEnd() || Is(";") || Is(","))
        TakeName();
    if (Is("{") && (Begin.Name == NAME_Struct || Begin.Name == NAME_Enum || Begin.Name == NAME_State))
        TakeName();
    if (Is("{"))
        Text.Fail(Begin,
                  TEXT("there is no block %s: default values stand in 'default { }', code in functions"),
                  *Name);
    constexpr EName Forms[] = {NAME_If, NAME_While, NAME_For, NAME_ForEach, NAME_Switch};
    if (std::ranges::find(Forms, Begin.Name) == std::end(Forms) && IsBodyAhead())
        Text.Fail(Begin, TEXT("a function begins with the type of its result, or with 'void'"));
    HasUnlabelledCode = IsInState;
    if (IsInState)
        Text.Fail(Begin, TEXT("the code of a state begins with a label, as in 'Begin:'"));
    if (Is("="))
        Text.Fail(Begin,
                  TEXT("default values stand in 'default { }', statements in functions: is there a '}' "
                       "too many above?"));
    Text.Fail(Begin, TEXT("statement outside of a function: is there a '}' too many above?"));
}

// Returns whether the word "state" or "struct" begins a declaration with a block, as in "state Hunting {" or
// "state Hunting expands Roaming {". Otherwise, the word is the name of a class, as in the variable "State
// Current;". Also accepts a wrong word in place of "expands", such as "extends". The declaration is then read
// normally, and the error message is about this word only.
UBOOL FDeclarationReader::HasBlock() const
{
    return IsWord(1) && (Is("{", 2) || Is(NAME_Expands, 2) || (IsWord(3) && Is("{", 4)));
}

// Returns whether a parameter list and a block follow: "(...) {".
UBOOL FDeclarationReader::IsBodyAhead() const
{
    INT Ahead = 0;
    for (INT Depth = 0; At + Ahead < Last; Ahead++)
    {
        Depth += Is("(", Ahead) - Is(")", Ahead);
        if (!Depth)
            break;
    }
    return Ahead && Is("{", Ahead + 1);
}

// ---- Modifiers, attributes and variables -------------------------------------------------------------------

// Returns whether the next word is a modifier, and not the name of a type or variable: "Input Keys;" declares
// a variable of class Input.
UBOOL FDeclarationReader::IsModifier() const
{
    const UBOOL IsFunction = Is("(", 2) && !Is(FExtraKeywords::Edit, 1); // not "config edit(Light) int Oil;"
    if (!IsWord() || (IsWord(1) && (Is(";", 2) || Is(",", 2) || Is("[", 2) || IsFunction)))
        return 0;
    const FName Word = Peek().Name;
    return Word == FExtraKeywords::Edit || Find(VariableModifiers, Word) || Find(FunctionModifiers, Word) ||
           Find(StateModifiers, Word);
}

void FDeclarationReader::TakeModifiers(FName DefaultCategory)
{
    Modifiers.Empty();
    EditWord = nullptr;
    Category = NAME_None;
    while (IsModifier() || SkipForeignWord())
    {
        if (!IsModifier())
            continue;
        if (Peek().Name != FExtraKeywords::Edit)
        {
            Modifiers.AddItem(&Take());
            continue;
        }
        EditWord = &Take();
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
    DWORD Flags = 0;
    for (const FToken* Word : Modifiers)
    {
        const FModifier* Modifier = Find(Known, Word->Name);
        if (!Modifier)
            Text.Fail(*Word, TEXT("%s can't be %s: leave it out"), Owner, *FString(*Word->Name).Locs());
        Flags |= Modifier->Flags;
    }
    return Flags;
}

// Reports a modifier of another language, as in "private int N;", and skips it. The declaration is then read
// normally.
UBOOL FDeclarationReader::SkipForeignWord()
{
    if (!IsWord() || !IsWord(1) || (!IsWord(2) && !Is("<", 2)) || Peek().Line != Peek(2).Line)
        return 0;
    if (!GetAdvice(Peek().Name))
        return 0;
    TakeForeignWord();
    return 1;
}

void FDeclarationReader::TakeForeignWord()
{
    Text.Report(Peek(), TEXT("there is no word %s%s"), *Text.Describe(Peek()), *GetAdvice(Peek().Name));
    Take();
}

// Reports and skips an attribute or access label of another language, such as "[Serializable]", "@Override"
// or "public:". Returns whether there was one.
UBOOL FDeclarationReader::SkipAttribute()
{
    const FToken& Token = Peek();
    const UBOOL IsSection = IsWord() && Is(":", 1) && GetAdvice(Token.Name);
    if (!Is("[") && !IsSection && !(Is("@") && IsWord(1)))
        return 0;
    const UBOOL IsInBrackets = Accept("[");
    while (IsInBrackets && !IsAtEnd() && !Is("]"))
        Take();
    At = Min(At + (IsInBrackets ? 1 : 2), Last);
    Text.Report(Token, TEXT("'%s' means nothing here: leave it out"), *Quote(Token));
    return 1;
}

// Reports and skips a word like "var()" or "var(Light)" before a declaration, which another language has for
// variables that the editor shows.
UBOOL FDeclarationReader::SkipEditWord()
{
    const FToken& Token = Peek();
    const INT End = Is(")", 2) ? 2 : 3;
    if (!IsWord() || !Is("(", 1) || !Is(")", End) || !IsWord(End + 1) ||
        !(IsWord(End + 2) || Is("<", End + 2)) || !GetAdvice(Token.Name))
        return 0;
    const FString Group = End == 2 ? FString() : FString::Printf(TEXT("(%s)"), *Peek(2).Name);
    At += End + 1;
    Text.Report(Token, TEXT("write 'edit%s', not '%s': it shows the variable in the level editor"), *Group,
                *Quote(Token));
    return 1;
}

void FDeclarationReader::FailConstructor(const FToken& Token) const
{
    Text.Fail(Token, TEXT("a class has no constructor: 'void PostBeginPlay()' runs when an actor enters the "
                          "level, and 'default { }' has the first values"));
}

void FDeclarationReader::ReadVariables(TArray<FVariableDeclaration>& Variables, const FTypeName& Type)
{
    DWORD Flags = GetFlags(VariableModifiers, TEXT("a variable"));
    if (EditWord)
        Flags |= PROP_Edit;
    do
    {
        const FToken& Name = TakeName();
        const FToken* Dim = TakeDim();
        if (Is("{"))
            Text.Fail(Name, TEXT("a variable ends with ';', and a function has parentheses: '%s()'"),
                      *Name.Name);
        Variables.AddItem({Type, &Name, Dim, Flags, Category});
        if (!Is("="))
            continue;
        const FToken& Punctuator = Peek();
        while (!IsAtEnd() && !Is(";") && Peek().Line == Punctuator.Line) // skips a value: "= { 1, 2 }"
            Take();
        Accept(";");
        if (Flags & PROP_Const)
            Text.Fail(Punctuator, TEXT("a constant has no type: 'const %s = ...'"), *Name.Name);
        Text.Fail(Punctuator, TEXT("the value of a variable stands in 'default { }': %s%s=..."), *Name.Name,
                  Dim ? TEXT("(0)") : TEXT(""));
    } while (Accept(","));
    ExpectEnd();
}

// ---- Constants, types and replication ----------------------------------------------------------------------

void FDeclarationReader::ReadConst()
{
    Take();
    const FToken& Name = TakeName();
    Expect("=");
    const UBOOL IsNegative = Accept("-");
    const FToken& Value = Take();
    const UBOOL IsNumber = Value.Kind == TOKEN_Int || Value.Kind == TOKEN_Float;
    if (!IsNumber && (IsNegative || (Value.Kind != TOKEN_String && Value.Kind != TOKEN_Name)))
        Text.Fail(Value, TEXT("a constant is a number, a text or a name"));
    if (Peek().Kind == TOKEN_Punctuator && !Is(";") && !Is(",") && Peek().Line == Value.Line)
        Text.Fail(Peek(), TEXT("a constant has no operators: write the result"));
    Expect(";");
    Class.Constants.AddItem({&Name, &Value, IsNegative});
}

void FDeclarationReader::ReadEnum()
{
    Take();
    FEnumDeclaration Enum = {&TakeName(), {}};
    Expect("{");
    do
        Enum.Values.AddItem(&TakeName(TEXT("a value")));
    while (Accept(",") && !Is("}"));
    if (Is("="))
        Text.Fail(Peek(), TEXT("the values of an enumeration count from 0, and can't have other numbers"));
    Expect("}");
    Accept(";");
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
        TakeExpands();
        Struct.Super = &TakeWord(TEXT("a struct"));
    }
    Expect("{");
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
    const FToken& Open = Peek();
    Expect("(");
    Rule.Condition.First = At;
    for (INT Depth = 1; Depth; At++)
    {
        if (IsAtEnd())
            Text.Fail(Open, TEXT("this '(' is never closed"));
        Depth += Is("(") - Is(")");
    }
    Rule.Condition.Last = At - 1;
    do
        Rule.Fields.AddItem(&TakeWord(TEXT("a variable or function")));
    while (Accept(","));
    Expect(";");
    Class.Replication.AddItem(std::move(Rule));
}

// ---- Functions and states ----------------------------------------------------------------------------------

FVariableDeclaration FDeclarationReader::ReadParameter()
{
    DWORD Flags = 0;
    const FModifier* Modifier;
    while (SkipForeignWord())
        ;
    if (Is(NAME_Const) && IsWord(1) && !Is(",", 2) && !Is(")", 2))
        Text.Fail(Peek(), TEXT("a parameter can't be const: leave it out"));
    while (IsWord() && IsWord(1) && !Is(",", 2) && !Is(")", 2) && !Is("[", 2) &&
           (Modifier = Find(ParameterModifiers, Peek().Name)))
    {
        Flags |= Modifier->Flags;
        Take();
    }
    const FTypeName Type = TakeType();
    const FToken& Name = TakeName();
    if (Is("="))
        Text.Fail(Peek(),
                  TEXT("a parameter has no value of its own: one with 'optional' before its type can be "
                       "left out, and is 0, false, none or empty then"));
    return {Type, &Name, TakeDim(), Flags, NAME_None};
}

FFunctionDeclaration FDeclarationReader::ReadFunction(const FTypeName& Type)
{
    if (EditWord)
        Text.Fail(*EditWord, TEXT("a function can't be edited"));
    // The word before the name is read as a type, in "function Dim()" and "exec Dim()", too.
    if (Type.Names[0]->Name == NAME_Function || Find(FunctionModifiers, Type.Names[0]->Name))
        Text.Fail(*Type.Names[0], TEXT("a function begins with the type of its result, or with 'void'"));
    // In other programming languages, a function like "public Hero() {" is a constructor. Script classes have
    // no constructors, so this is reported as an error.
    if (Peek().Name == Class.Name->Name && GetAdvice(Type.Names[0]->Name))
        FailConstructor(Peek());
    FFunctionDeclaration Function = {
        GetFlags(FunctionModifiers, TEXT("a function")), Type, &TakeName(), {}, {}};
    Expect("(");
    if (Is(FExtraKeywords::Void) && Is(")", 1))
        Text.Fail(Peek(), TEXT("a function without parameters has empty parentheses: '%s()'"),
                  *Function.Name->Name);
    while (!Accept(")"))
    {
        Function.Parms.AddItem(ReadParameter());
        if (!Is(")"))
            Expect(",");
    }
    if (Is(";"))
        Text.Fail(Peek(), TEXT("a function needs a body: '{ }', if it does nothing"));
    Function.Body.First = Is("{") ? At + 1 : At;
    Function.Body.Last = SkipBlock();
    return Function;
}

void FDeclarationReader::ReadState()
{
    FStateDeclaration State;
    State.StateFlags = GetFlags(StateModifiers, TEXT("a state"));
    Take();
    State.Name = &TakeName();
    if (!Is("{") && (Is(NAME_Expands) || Peek().Line == State.Name->Line))
    {
        TakeExpands();
        State.Super = &TakeWord(TEXT("a state"));
    }
    const INT Open = At;
    ExpectOpen();
    ReadStateBody(State);
    if (!Accept("}"))
        Text.Fail(Text.Tokens(Open), TEXT("this '{' is never closed"));
    Class.States.AddItem(std::move(State));
}

// Reads the body of a state: first functions and 'ignores' lists, then the state's code, which starts at the
// first label.
void FDeclarationReader::ReadStateBody(FStateDeclaration& State)
{
    HasUnlabelledCode = 0;
    while (!IsAtEnd() && !Is("}") && !Is(":", 1) && !HasUnlabelledCode)
        TryRead(
            [&]
            {
                if (Is(NAME_Ignores) && IsWord(1) && (Is(",", 2) || Is(";", 2)))
                    ReadIgnores(State);
                else
                    ReadMember(&State);
            });
    State.Code.First = At;
    for (INT Depth = 1; !IsAtEnd(); At++)
    {
        Depth += Is("{") - Is("}");
        if (!Depth)
            break;
        if (IsWord() && Is(":", 1) && !Is(NAME_Case, -1))
            State.Labels.AddItem(Peek().Name);
    }
    State.Code.Last = At;
}

void FDeclarationReader::ReadIgnores(FStateDeclaration& State)
{
    Take();
    do
        State.Ignores.AddItem(&TakeWord(TEXT("an event")));
    while (Accept(","));
    Expect(";");
}

void ReadDeclarations(FClassDeclaration& Class)
{
    FDeclarationReader(Class).ReadAll();
}

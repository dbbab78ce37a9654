// Explains semantic errors, such as unknown names and wrong types: the messages say what to write instead. These hints
// need the symbol table. KvSyntaxHints.cpp has those that need only the text.

#include <algorithm>
#include "KvExpressions.h"
#include "Package/KvPackageVersions.h"

FString GetSetter(FName Variable)
{
    static constexpr struct
    {
        const TCHAR* Variable;
        const TCHAR* Setter;
    } Shared[] = {
        {TEXT("bCollideActors"), TEXT("SetCollision")},
        {TEXT("bBlockActors"), TEXT("SetCollision")},
        {TEXT("bBlockPlayers"), TEXT("SetCollision")},
        {TEXT("CollisionRadius"), TEXT("SetCollisionSize")},
        {TEXT("CollisionHeight"), TEXT("SetCollisionSize")},
        {TEXT("TimerInterval"), TEXT("SetTimer")},
    };
    for (const auto& Row : Shared)
        if (appStricmp(*Variable, Row.Variable) == 0)
            return Row.Setter;
    return FString::Printf(TEXT("Set%s"), *Variable);
}

// ---- Object names and paths --------------------------------------------------------------------------------

FName GetObjectName(const FString& Path)
{
    return FName(*Path.Mid(Path.InStr(TEXT("."), 1) + 1), NAMEFIND_Find);
}

// Returns the class name of an object in a package that is open, or NAME_None if there is no such object.
static FName FindObjectKind(const FString& Path)
{
    const UPackage* Package = FindObject<UPackage>(nullptr, *Path.Left(Path.InStr(TEXT("."))));
    ULinkerLoad* Linker = Package ? FindLoader(Package) : nullptr;
    for (INT i = 0; Linker && i < Linker->ExportMap.Num(); i++)
        if (Linker->ExportMap(i).ObjectName == GetObjectName(Path))
            return Linker->GetExportClassName(i);
    return NAME_None;
}

FString AdvisePath(const UClass* Kind, const FString& Path)
{
    if (Kind == UClass::StaticClass())
        return {};
    if (Path.InStr(TEXT(".")) < 0)
        return FString::Printf(TEXT(": name its package, too, as in %s'PACKAGE.%s'"), Kind->GetName(), *Path);
    const FName Other = FindObjectKind(Path);
    return Other != NAME_None ? FString::Printf(TEXT(": this name belongs to %s'%s'"), *Other, *Path)
                              : FString();
}

// ---- Expressions -------------------------------------------------------------------------------------------

// Returns the empty value of a type, for the advice to write "Health != 0" instead of "Health" as a
// condition. Returns null if the type has none.
static const TCHAR* GetZero(const FType& Type)
{
    switch (Type.Kind)
    {
    case TYPE_Byte:
    case TYPE_Int:
    case TYPE_Float: return TEXT("0");
    case TYPE_Name: return TEXT("'None'");
    case TYPE_String: return TEXT("\"\"");
    case TYPE_Object: return TEXT("none");
    default: return nullptr;
    }
}

// If a fraction is passed to a function for whole numbers, such as Clamp, returns the function for fractions, such
// as FClamp. Returns null if there is none.
const UFunction* FExpressionReader::FindFractional(const FValue& Value, const UProperty* Parm) const
{
    const UFunction* Function = Parm ? Cast<UFunction>(Parm->GetOuter()) : nullptr;
    if (!Function || Value.Type.Kind != TYPE_Float)
        return nullptr;
    const FName Name(*FString::Printf(TEXT("F%s"), Function->GetName()), NAMEFIND_Find);
    const UFunction* Found = Name == NAME_None ? nullptr : Context.Symbols.FindFunction(Context.Class, Name);
    return Found && Found->NumParms == Function->NumParms ? Found : nullptr;
}

// Returns how a constant of the type Wanted is written, such as class'Pawn' for the text "Pawn". Empty if script has no
// such constant.
FString FExpressionReader::GetConstant(const FString& Content, const FType& Wanted) const
{
    if (Wanted.Kind == TYPE_Name)
        return FString::Printf(TEXT("'%s'"), *Content);
    if (Wanted.Kind == TYPE_String)
        return FString::Printf(TEXT("\"%s\""), *Content);
    if (Wanted.Kind == TYPE_Byte)
    {
        const FName Name(*Content, NAMEFIND_Find);
        return Name != NAME_None && Context.Symbols.FindEnumValue(Name, Context.Class) ? Content : FString();
    }
    if (Wanted.IsClass())
        return FString::Printf(TEXT("class'%s'"), *Content);
    if (Wanted.Kind == TYPE_Object && !IsActor(static_cast<UClass*>(Wanted.TypeObject)))
        return FString::Printf(TEXT("%s'%s%s'"), *Wanted.Describe(),
                               Content.InStr(TEXT(".")) < 0 ? TEXT("PACKAGE.") : TEXT(""), *Content);
    return {};
}

FString FExpressionReader::AdviseConversion(const FValue& Value, const FType& Wanted, const FToken& Token,
                                            const UProperty* Parm) const
{
    if (!Value.Type.IsSingle() || !Wanted.IsSingle())
        return {};
    const FString Source = Quote(Token);
    const UBOOL IsAlone = &Token == &Text.Tokens(At - 1); // the value has no other tokens
    if (IsAlone && (Token.Kind == TOKEN_Name || Token.Kind == TOKEN_String))
        if (const FString Constant = GetConstant(Text.Decode(Token), Wanted))
            return FString(TEXT(": write ")) + Constant;
    if (Wanted.IsClass() && Value.Type.Kind == TYPE_Object && Value.Type.TypeObject && !Value.Type.IsClass())
        return FString::Printf(TEXT(": write %s(%s.Class)"), *Wanted.Describe(), *Source);
    if (Wanted.Kind == TYPE_Name && Value.Type.IsClass())
        return Text.Tokens(At - 1).Kind == TOKEN_Name // class'Pawn'
                   ? FString::Printf(TEXT(": write '%s'"), Value.Type.MetaClass->GetName())
                   : FString::Printf(TEXT(": write %s.Name"), *Source);
    if (Wanted.Kind == TYPE_Bool && IsAlone && Token.Kind != TOKEN_Word)
        return TEXT(": write true or false");
    if (Wanted.Kind == TYPE_Byte && Value.IsNumber)
        return TEXT(": it holds 0 to 255");
    if (const TCHAR* Empty = Wanted.Kind == TYPE_Bool ? TEXT("false") : GetZero(Wanted);
        Empty && Source == TEXT("none"))
        return FString::Printf(TEXT(": write %s"), Empty);
    const TCHAR* Zero = GetZero(Value.Type);
    // If a number or an object stands where a condition is needed, the error message suggests a comparison,
    // such as 'Flags != 0'. An expression with '&' or '|' is put in parentheses, as in '(Flags & 4) != 0':
    // otherwise '!=' would be evaluated first.
    const UBOOL IsBitwise = Source.InStr(TEXT("&")) >= 0 || Source.InStr(TEXT("|")) >= 0;
    if (Wanted.Kind == TYPE_Bool && Zero)
        return FString::Printf(IsBitwise ? TEXT(": compare it, as in '(%s) != %s'")
                                         : TEXT(": compare it, as in '%s != %s'"),
                               *Source, Zero);
    if (Wanted.Kind == TYPE_Name && Value.Type.Kind == TYPE_String)
        return FString::Printf(TEXT(": 'name(%s)' finds a name that exists already, else 'None'"), *Source);
    if (const UFunction* Fractional = FindFractional(Value, Parm))
        return FString::Printf(TEXT(": %s takes fractions"), Fractional->GetName());
    // A conversion between unrelated classes always gives none.
    const UBOOL IsCast = Value.Type.Kind == TYPE_Object && Wanted.Kind == TYPE_Object &&
                         AreRelated(Value.Type, Wanted) &&
                         AreRelated({TYPE_Object, Value.Type.MetaClass}, {TYPE_Object, Wanted.MetaClass});
    if (IsCast || FindConversion(Value.Type, Wanted) > 0)
        return FString::Printf(TEXT(": write %s(%s)"), *Wanted.Describe(), *Source);
    if (Wanted.Kind == TYPE_Struct && Wanted.GetStruct()->GetFName() == NAME_Rotator)
        return TEXT(": 'rot(0, 16384, 0)' makes one");
    if (Wanted.Kind == TYPE_Struct && Wanted.GetStruct()->GetFName() == NAME_Vector)
        return TEXT(": 'vect(1, 2, 3)' makes one");
    return {};
}

FString FExpressionReader::AdviseOperands(const FOperator& Operator, const FType& A, const FType& B) const
{
    const FPunctuator Punctuator = Operator.Punctuator;
    const auto Has = [&](ETypeKind Kind) { return A.Kind == Kind || B.Kind == Kind; };
    if (Punctuator == "+" && Has(TYPE_String))
        return TEXT(": '$' joins texts");
    if (Punctuator == "+=" && Has(TYPE_String))
        return TEXT(": 'S = S $ \"more\"' joins texts");
    if (Has(TYPE_String) && Has(TYPE_Name))
        return TEXT(": names stand in single quotes, texts in double ones");
    if ((Punctuator == "&" || Punctuator == "|") && A.Kind == TYPE_Int && B.Kind == TYPE_Bool)
        return FString::Printf(TEXT(": '%c' needs parentheses beside a comparison, as in '(N %c 4) != 0'"),
                               TCHAR(Punctuator.Code), TCHAR(Punctuator.Code));
    if ((Punctuator == "&" || Punctuator == "|") && Has(TYPE_Bool))
        return FString::Printf(TEXT(": write '%s'"), Punctuator == "&" ? TEXT("&&") : TEXT("||"));
    if (Punctuator == "&&" || Punctuator == "||" || Punctuator == "^^" || Punctuator == "!")
        return TEXT(": compare first, as in 'N != 0' or 'P != none'");
    if ((Punctuator == "++" || Punctuator == "--") && A.Kind == TYPE_Float)
        return Punctuator == "++" ? TEXT(": write 'A += 1'") : TEXT(": write 'A -= 1'");
    if ((Punctuator == "*=" || Punctuator == "/=") && FindConversion(B, A) > 0)
        return FString::Printf(TEXT(": write 'A = %s(A %s B)'"), *A.Describe(),
                               Punctuator == "*=" ? TEXT("*") : TEXT("/"));
    if (!Operator.Precedence && A.Kind != B.Kind && FindConversion(B, A) > 0)
        return FString::Printf(TEXT(": write %s(...) behind it"), *A.Describe());
    return {};
}

FString FExpressionReader::AdviseOwner(const FType& Owner, FName Member) const
{
    if (Owner.Kind == TYPE_Struct && Owner.GetStruct()->GetFName() == NAME_Vector)
        return TEXT(": functions take it, as in VSize(V)");
    if (Owner.Kind != TYPE_Object)
        return {};
    if (Owner.IsClass() && Context.Symbols.FindVariable(Owner.MetaClass, Member))
        return FString::Printf(TEXT(": write default.%s"), *Member);
    const UClass* Class = Context.Symbols.FindSubclassWith(static_cast<UClass*>(Owner.TypeObject), Member);
    return Class ? FString::Printf(TEXT(": class %s has it, so write %s(...).%s"), Class->GetName(),
                                   Class->GetName(), *Member)
                 : FString();
}

void FExpressionReader::FailVariable(const FToken& Name) const
{
    FSymbols& Symbols = Context.Symbols;
    if (Text.Messages.IsFailedName(Name.Name))
        throw FCompileError();
    CheckSyntax();
    if (&Name == &Text.Tokens(Start))
        FailDeclaration(Name);
    const FString Word = Text.GetText(Name);
    if (Name.Name == NAME_Super && Is(".") && IsWord(1))
        Text.Fail(Name,
                  Symbols.FindFunction(Context.Class, Peek(1).Name)
                      ? TEXT("'super' stands before calls: write super.%s()")
                      : TEXT("'super' stands before calls only: write %s alone"),
                  *Peek(1).Name);
    UField* Type = Symbols.FindType(Name.Name, Context.Class);
    if (Type || FindBuiltInType(Name.Name))
        FailType(Name, Word, Type);
    if (Symbols.FindFunction(Context.Class, Name.Name))
        Text.Fail(Name,
                  Match(TEXT("< word >")) ? TEXT("%s is a function: write %s(class'%s')")
                                          : TEXT("%s is a function: write %s()"),
                  *Word, *Word, *Peek(1).Name);
    if (Symbols.FindState(Context.Class, Name.Name))
        Text.Fail(Name, TEXT("%s is a state: write '%s'"), *Word, *Word);
    if (Is(".") && IsWord(1) && Symbols.IsPackage(Name.Name))
    {
        const FString Path = Word + TEXT(".") + *Peek(1).Name;
        Symbols.FindObject(UObject::StaticClass(), Path); // opens the package
        const FName Kind = FindObjectKind(Path);
        Text.Fail(Name, TEXT("%s is a package: write the class before it, as in %s'%s'"), *Word,
                  Kind != NAME_None ? *Kind : TEXT("Texture"), *Path);
    }
    const UBOOL IsArgument = &Name == CurrentArgument && (Is(")") || Is(",")) && !GetWordHint(Name.Name);
    if (IsArgument && ArgumentType.Kind == TYPE_Name)
        Text.Fail(Name, TEXT("there is no variable %s: names stand in single quotes, as in '%s'"), *Word,
                  *Word);
    if (IsArgument && ArgumentType.Kind == TYPE_Object && !ArgumentType.IsClass() &&
        !IsActor(static_cast<UClass*>(ArgumentType.TypeObject)))
        Text.Fail(Name, TEXT("there is no variable %s: an object of a package is written as %s'PACKAGE.%s'"),
                  *Word, ArgumentType.TypeObject->GetName(), *Word);
    Text.FailUnknown(Name, TEXT("there is no variable %s"), *Word);
}

// Reports an error if a statement is a declaration, such as "int N = 5;". Type is the first word of the statement.
void FExpressionReader::FailDeclaration(const FToken& Type) const
{
    const FToken* Name = Peek().Line == Type.Line ? Match(TEXT("name")) : nullptr;
    for (const TCHAR* Pattern : {TEXT("< word > name =/;"), TEXT("[ ] name =/;"), TEXT("*/&/? name =/;")})
        Name = Name ? Name : Match(Pattern);
    if (!Name)
        return;
    const UBOOL IsType = Type.Name == FExtraKeywords::Void || Type.Name == NAME_Array ||
                         FindBuiltInType(Type.Name) || Context.Symbols.FindType(Type.Name, Context.Class);
    if (IsType && Is("(", 1))
        Text.Fail(Type, Context.Function
                            ? TEXT("a function can't stand inside another: is a '}' missing above?")
                            : TEXT("the functions of a state stand before its first label"));
    for (INT Ahead = 0; At + Ahead < Last && !Is(";", Ahead); Ahead++)
        if (IsWord(Ahead))
            Text.Messages.AddFailedName(Peek(Ahead).Name);
    const FString Declaration = Is("<") || Is("[")
                                    ? Text.Text.Mid(Type.Start, Name->Start + Name->Length - Type.Start)
                                    : Text.GetText(Type) + TEXT(" ") + Text.GetText(*Name);
    if (!IsType)
        Text.FailUnknown(Type, TEXT("there is no word or type %s"), *Text.GetText(Type));
    Text.Fail(Type,
              Context.Function
                  ? TEXT("a local variable begins with 'local', and gets its value later: 'local %s;'")
                  : TEXT("the code of a state uses the class's variables: declare '%s;' there"),
              *Declaration);
}

// Reports a type name where a value is expected. Type is null for built-in types such as "int".
void FExpressionReader::FailType(const FToken& Token, const FString& Name, UField* Type) const
{
    if (IsWord() && !Is("=", 1)) // a conversion without parentheses: "int Health"
        Text.Fail(Token, TEXT("a value that changes its type stands in parentheses: write %s(%s)"), *Name,
                  *Peek().Name);
    if (Is("(", -2) && Is(")") &&
        (Peek(1).Kind != TOKEN_Punctuator || Is("(", 1))) // a conversion as in C: "(int)Health"
    {
        const UBOOL IsPlain = IsWord(1) && !Is(".", 2) && !Is("(", 2) && !Is("[", 2);
        Text.Fail(Token, TEXT("the type stands before the parentheses: write %s(%s)"), *Name,
                  IsPlain ? *Peek(1).Name : TEXT("..."));
    }
    // A value with the name of its enumeration: "EGlow.GLOW_Dim".
    if (Type && Type->IsA(UEnum::StaticClass()) && Is("."))
        Text.Fail(Token, TEXT("%s is an enumeration: write its value alone, as in '%s'"), *Name,
                  *Peek(1).Name);
    UClass* Class = Cast<UClass>(Type);
    if (Is(".") && IsWord(1) && !Is(NAME_Default, 1))
        FailTypeMember(Token, Name, Class);
    const UBOOL IsNameWanted =
        &Token == CurrentArgument && ArgumentType.Kind == TYPE_Name && (Is(")") || Is(","));
    if (Class)
        Text.Fail(Token, TEXT("%s is a class: write %s'%s'"), *Name, IsNameWanted ? TEXT("") : TEXT("class"),
                  Class->GetName());
    Text.Fail(Token, TEXT("%s is a type, and has no value"), *Name);
}

// Reports an error if a type's name is followed by a member, as in "Player.Health" or "string.Format". Other
// languages allow some of these expressions, so the error message tells what to write instead. Class is null
// if the type isn't a class. If no message fits, the function returns, and the caller reports a general
// error.
void FExpressionReader::FailTypeMember(const FToken& Token, const FString& Name, UClass* Class) const
{
    const FName Member = Peek(1).Name;
    const UFunction* Function = Context.Symbols.FindFunction(Class ? Class : Context.Class, Member);
    if (Function && Function->GetOuter() == UObject::StaticClass())
        Text.Fail(Token, TEXT("%s is called alone: write %s(...)"), *Member, *Member);
    // "System.out" of other languages: there is a class System, but it has no such member
    const UBOOL IsMember = Function || (Class && Context.Symbols.FindVariable(Class, Member));
    for (const FName Word : {Member, IsMember ? FName(NAME_None) : Token.Name})
        if (const FString Advice = GetWordHint(Word))
            Text.Fail(Token, TEXT("there is no %s.%s%s"), *Name, *Member, *Advice);
    if (Class && !(Function && (Function->FunctionFlags & FUNC_Static)))
        Text.Fail(Token, TEXT("%s is a class, and %s belongs to its objects"), *Name, *Member);
}

// Reports the call of an unknown function.
void FExpressionReader::FailCall(const FToken& Name) const
{
    if (Context.Function && (Name.Name == NAME_Super || appStrcmp(*Text.Describe(Name), TEXT("'base'")) == 0))
        Text.Fail(Name, TEXT("write super.%s(...) to call the super class's function"),
                  Context.Function->GetName());
    if (Context.Symbols.FindVariable(Context.Class, Name.Name))
        Text.Fail(Name, TEXT("%s is a variable: leave out the parentheses"), *Name.Name);
    for (TFieldCursor<UState> It(Context.Class); It; ++It)
        if (Context.Symbols.FindFunction(*It, Name.Name))
            Text.Fail(Name, TEXT("%s belongs to state %s: declare it in the class, too, to call it here"),
                      *Name.Name, It->GetName());
    const UClass* Owner = Context.Symbols.FindSubclassWith(UObject::StaticClass(), Name.Name);
    if (Owner && !Text.Messages.IsFailedName(Name.Name) && !GetWordHint(Name.Name))
        Text.Fail(Name, TEXT("%s has no function %s, but class %s has: write P.%s(...) for such an object P"),
                  Context.Class->GetName(), *Name.Name, Owner->GetName(), *Name.Name);
    Text.FailUnknown(Name, TEXT("there is no function %s"), *Name.Name);
}

// Reports an argument of the function Name, which has no parameters, as in "Destroy(Enemy)".
void FExpressionReader::FailArgument(const FToken& Name)
{
    const FToken& Token = Peek();
    const FType Type = Operand().Type;
    const UBOOL HasFunction = Type.Kind == TYPE_Object && !Type.IsClass() && Type.IsSingle() &&
                              Context.Symbols.FindFunction(static_cast<UClass*>(Type.TypeObject), Name.Name);
    Text.Fail(Token, HasFunction ? TEXT("%s takes no values: write %s.%s()") : TEXT("%s takes no values"),
              *Name.Name, *Quote(Token), *Name.Name);
}

// Reports the use of a member, as in "N.Length", of a value that has no members.
void FExpressionReader::FailMembers(const FType& Owner) const
{
    if (!Owner.IsSingle())
        Text.Fail(Peek(), TEXT("an array has no members: arraycount(A) counts its elements%s"),
                  Owner.Dim == 1 ? TEXT(", and 'A[arraycount(A)] = X;' adds one") : TEXT(""));
    FString Advice = GetWordHint(Peek().Name);
    if (!Advice && Owner.Kind == TYPE_String)
        Advice = TEXT(": functions take it, as in Len(S)");
    // In "Mode = Mode.Idle", the second "Mode" is the variable, not its enumeration.
    if (const UEnum* Enum = Cast<UEnum>(Owner.TypeObject);
        Enum && IsWord() && Enum->Names.IndexOf(Peek().Name) != INDEX_NONE)
        Advice = FString::Printf(TEXT(": write the enumeration's value alone, as in '%s'"), *Peek().Name);
    Text.Fail(Peek(), TEXT("%s has no members%s"), *Owner.DescribeWithArticle(), *Advice);
}

// Warns of "base.Touch(Other)" in the function Touch. In some languages, this calls the super class's
// function, but here Base is the actor that this one stands on. With a capital letter, "Base.Touch(Other)"
// gives no warning.
void FExpressionReader::CheckBaseCall(const FToken& Word) const
{
    const UBOOL IsSuperCall = Is(".") && Is("(", 2) && Context.Function &&
                              Peek(1).Name == Context.Function->GetFName() &&
                              appStrcmp(*Text.Describe(Word), TEXT("'base'")) == 0;
    if (IsSuperCall && Context.Symbols.FindVariable(Context.Class, Word.Name))
        Text.Warn(Word, FString::Printf(TEXT("'super.%s(...)' calls the super class's function: Base is the "
                                             "actor that this one stands on"),
                                        *Peek(1).Name));
}

// Compiles the constants, variables, calls and casts in expressions.

#include "KvExpressions.h"

using namespace KvCode;

FValue FExpressionReader::Primary()
{
    const FToken& Token = Peek();
    if (Accept("("))
    {
        FValue Value = Operand();
        Expect(")");
        Value.IsNumber = 0;
        return Value;
    }
    if (IsAtEnd() || Token.Kind == TOKEN_Punctuator)
        FailMissing(TEXT("a value"));
    if (Token.Kind != TOKEN_Word)
        return Literal(Text, Take(), 0);
    return Identifier();
}

// ---- Constants ---------------------------------------------------------------------------------------------

FValue FExpressionReader::Literal(const FTokenizedText& From, const FToken& Token, UBOOL IsNegative) const
{
    switch (Token.Kind)
    {
    case TOKEN_Float: return {TYPE_Float, Float(IsNegative ? -Token.Float : Token.Float)};
    case TOKEN_String: return {TYPE_String, Str(*From.Decode(Token))};
    case TOKEN_Name:
    {
        const FString Word(Token.Length - 2, *From.Text + Token.Start + 1);
        if (Word.Len() >= NAME_SIZE)
            Text.Fail(Token, TEXT("a name may have 127 characters"));
        return {TYPE_Name, KvCode::Name(*Word)};
    }
    default: break;
    }
    if (!Token.IsHex && Token.Int > DWORD(MAXINT) + IsNegative)
        Text.Fail(Token, TEXT("the number is too large"));
    FValue Value;
    Value.Number = IsNegative ? INT(0 - Token.Int) : INT(Token.Int);
    Value.IsNumber = 1;
    Value.Type = TYPE_Int;
    Value.Code = Int(Value.Number);
    return Value;
}

// A constant is stored as source text, so it is parsed here.
FValue FExpressionReader::Constant(const UConst* Const) const
{
    const FTokenizedText Value({Text.File, Const->Value}, Text.Messages);
    const UBOOL IsNegative = Value.Tokens(0).Kind == TOKEN_Punctuator;
    return Literal(Value, Value.Tokens(IsNegative), IsNegative);
}

// Reads a vector or a rotator, such as vect(1, 2, 3) or rot(0, 16384, 0).
FValue FExpressionReader::VectorOrRotator(const FToken& Word)
{
    const UBOOL IsVector = Word.Name == NAME_Vect;
    FLOAT Floats[3];
    INT Ints[3];
    Expect("(");
    for (INT i = 0; i < 3; i++)
    {
        const UBOOL IsNegative = Accept("-");
        const FToken& Number = Take();
        if (Number.Kind != TOKEN_Int && (Number.Kind != TOKEN_Float || !IsVector))
            Text.Fail(Number, TEXT("%s takes three %s; set %s of a variable for other values"),
                      IsVector ? TEXT("vect") : TEXT("rot"),
                      IsVector ? TEXT("numbers") : TEXT("whole numbers"),
                      IsVector ? TEXT("X, Y and Z") : TEXT("Pitch, Yaw and Roll"));
        const INT Sign = IsNegative ? -1 : 1;
        Ints[i] = INT(Number.Int) * Sign;
        Floats[i] = (Number.Kind == TOKEN_Float ? Number.Float : FLOAT(Number.Int)) * Sign;
        if (i < 2)
            Expect(",");
    }
    Expect(")");
    const FName Type = IsVector ? NAME_Vector : NAME_Rotator;
    return {FType(TYPE_Struct, Context.Symbols.FindType(Type, UObject::StaticClass())),
            IsVector ? Vector(Floats[0], Floats[1], Floats[2]) : Rotator(Ints[0], Ints[1], Ints[2])};
}

// Reads an object reference such as class'Hero' or Sound'VGame.Step'.
FValue FExpressionReader::Reference(const FToken& ClassName)
{
    const FToken& Path = Take();
    const FString Name(Path.Length - 2, *Text.Text + Path.Start + 1);
    UClass* Class = Context.Symbols.FindClass(ClassName.Name);
    if (!Class && Context.Symbols.FindFunction(Context.Class, ClassName.Name))
        Text.Fail(ClassName, TEXT("%s is a function: write %s('%s')"), *ClassName.Name, *ClassName.Name,
                  *Name);
    if (!Class)
        Text.FailUnknown(ClassName, TEXT("there is no class %s"), *ClassName.Name);
    UObject* Found = Context.Symbols.FindObject(Class, Name);
    if (!Found && Text.Messages.IsFailedName(GetObjectName(Name)))
        throw FCompileError();
    if (!Found)
        Text.Fail(Path, TEXT("there is no %s %s%s"), *ClassName.Name, *Name, *AdvisePath(Class, Name));
    return {FType(TYPE_Object, Class, Class == UClass::StaticClass() ? static_cast<UClass*>(Found) : nullptr),
            Object(Found)};
}

// ---- Identifiers and keywords ------------------------------------------------------------------------------

// Reads a value that begins with a word: a variable, a constant, a function call, a conversion, or a keyword
// such as "self". Most keywords have their special meaning only in certain positions. For example, "vect"
// makes a vector only if a parenthesis follows. Otherwise it is an ordinary name, which a variable can have.
FValue FExpressionReader::Identifier()
{
    const FToken& Token = Take();
    const FName Word = Token.Name;
    if (Peek().Kind == TOKEN_Name && !IsAtEnd())
        return Reference(Token);
    if (Peek().Kind == TOKEN_String && !IsAtEnd() && Context.Symbols.FindClass(Word))
        Text.Fail(Token, TEXT("objects stand in single quotes: write %s'%s'"), *Text.GetText(Token),
                  *Text.Decode(Peek()));
    if (Word == NAME_True || Word == NAME_False)
        return {TYPE_Bool, Bool(Word == NAME_True)};
    if (Word == NAME_None)
        return {TYPE_Object, Object(nullptr)};
    if (Word == NAME_Self)
    {
        CheckObject(Token);
        return {FType(TYPE_Object, Context.Class), Self()};
    }
    if ((Word == NAME_Vect || Word == NAME_Rot) && Is("("))
        return VectorOrRotator(Token);
    if (Word == NAME_New && (Is("(") || IsWord()))
        return New();
    if ((Word == NAME_ArrayCount || Word == NAME_EnumCount) && Is("("))
        return Count(Word == NAME_EnumCount);
    if ((Word == NAME_Super || Word == NAME_Global) && Is(".") && Is("(", 2))
        return SuperCall(Token);
    CheckBaseCall(Token);
    if (Word == NAME_Default && Accept("."))
    {
        const FToken& Name = TakeWord(TEXT("a variable"));
        const UProperty* Property = Context.Symbols.FindVariable(Context.Class, Name.Name);
        if (!Property)
            FailVariable(Name);
        return Variable(Property, DefaultVar(Property));
    }
    if (Is("(") || (Word == NAME_Class && Is("<")))
        return CallOrCast(Token);
    return NamedVariable(Token);
}

FValue FExpressionReader::NamedVariable(const FToken& Name) const
{
    for (UField* Field = Context.Function ? Context.Function->Children : nullptr; Field; Field = Field->Next)
        if (Field->GetFName() == Name.Name)
            return Variable(static_cast<UProperty*>(Field), Var(static_cast<UProperty*>(Field)));
    if (const UProperty* Property = Context.Symbols.FindVariable(Context.Class, Name.Name))
    {
        CheckObject(Name);
        return Variable(Property, Var(Property));
    }
    if (const UConst* Const = Context.Symbols.FindConst(Context.Class, Name.Name))
        return Constant(Const);
    const FEnumValue* Value = Context.Symbols.FindEnumValue(Name.Name, Context.Class);
    if (!Value)
        FailVariable(Name);
    FValue Result(FType(TYPE_Byte, Value->Enum), Byte(BYTE(Value->Value)));
    Result.EnumValue = Name.Name;
    return Result;
}

// Reports an error if the code at Token belongs to a static function. The expression there needs the object
// on which the function runs, but a static function runs without an object.
void FExpressionReader::CheckObject(const FToken& Token) const
{
    if (Context.Function && (Context.Function->FunctionFlags & FUNC_Static))
        Text.Fail(Token, TEXT("%s needs an object, and this function is static"), *Token.Name);
}

// Reads an expression that creates an object, such as new class'Gesture' or new(Outer, 'Name') Kind.
FValue FExpressionReader::New()
{
    FCode Outer = Nothing(), Name = Nothing();
    if (Accept("("))
    {
        Outer = ReadAs(FType(TYPE_Object, UObject::StaticClass()));
        if (Accept(","))
            Name = ReadAs(TYPE_Name);
        Expect(")");
    }
    const FToken& Token = Peek();
    const UBOOL IsPlainArray = IsWord() && FindBuiltInType(Token.Name) && Is("[", 1);
    // In other languages, "new int[3]" or "new List<int>()" creates an array. Here this is an error, because
    // arrays need no 'new'.
    if (IsPlainArray || (IsWord() && !Is(NAME_Class) && Is("<", 1)))
        Text.Fail(Token, TEXT("arrays need no 'new': 'int A[3]' has its elements, 'array<int> A' grows"));
    const FValue Class = Prefix();
    if (!Class.Type.IsClass() || !Class.Type.IsSingle())
        Text.Fail(Token, TEXT("new needs a class, not %s"), *Class.Type.DescribeWithArticle());
    if (IsActor(Class.Type.MetaClass))
        Text.Fail(Token, TEXT("'new' makes no actors, as they live in a level: write Spawn(%s)"),
                  *Quote(Token));
    FValue Value(FType(TYPE_Object, Class.Type.MetaClass), KvCode::New(Outer, Name, Class.Code));
    Value.HasEffect = 1;
    return Value;
}

// Reports the use of an array that a function has returned, as in "GetNames()[0]".
void FExpressionReader::CheckStored(const FValue& Array, const FToken& Token) const
{
    if (Array.Type.IsArray && !Array.IsVariable)
        Text.Fail(Token, TEXT("the array is a function's result: assign it to a variable first"));
}

FValue FExpressionReader::Count(UBOOL IsEnum)
{
    Expect("(");
    const FToken& Token = Peek();
    FCode Code;
    if (IsEnum)
    {
        const UEnum* Enum =
            Cast<UEnum>(Context.Symbols.FindType(TakeWord(TEXT("an enumeration")).Name, Context.Class));
        if (!Enum)
            Text.FailUnknown(Token, TEXT("there is no enumeration %s"), *Token.Name);
        Code = Int(Enum->Names.Num());
    }
    else
    {
        const FValue Array = Operand();
        CheckStored(Array, Token);
        if (!Array.IsArray || !Array.IsVariable)
            Text.Fail(Token, TEXT("this is no array"));
        Code = Array.Type.IsArray && Array.Type.Dim == 1 ? KvCode::Count(Array.Code) : Int(Array.Type.Dim);
    }
    Expect(")");
    return {TYPE_Int, Code};
}

// ---- Variables ---------------------------------------------------------------------------------------------

FValue FExpressionReader::Variable(const UProperty* Property, FCode Code, UBOOL IsConst) const
{
    FValue Value(FType(Property), std::move(Code));
    Value.IsVariable = 1;
    Value.IsArray = !Value.Type.IsSingle() || Context.Symbols.IsArray(Property);
    Value.IsConst = IsConst || (Property->PropertyFlags & PROP_Const);
    return Value;
}

FValue FExpressionReader::Element(const FValue& Array, const FToken& Token)
{
    const FToken& First = Peek();
    const FValue Number = Operand();
    const FCode Index = ConvertImplicitly(Number, TYPE_Int, First);
    Expect("]");
    if (Array.Type.Kind == TYPE_String && !Array.IsArray)
        Text.Fail(Token, TEXT("a string is no array: 'Mid(S, 0, 1)' is its first character"));
    CheckStored(Array, Token);
    if (!Array.IsArray || !Array.IsVariable)
        Text.Fail(Token, TEXT("this is no array"));
    // The script machine would take the first or last element instead.
    const UBOOL IsDynamic = Array.Type.IsArray && Array.Type.Dim == 1;
    if (Number.IsNumber && !IsDynamic && (Number.Number < 0 || Number.Number >= Array.Type.Dim))
        Text.Fail(First, TEXT("the array has the elements 0 to %i"), Array.Type.Dim - 1);
    FValue Value(Array.Type.GetElement(), KvCode::Element(Array.Code, Index));
    Value.IsVariable = 1;
    Value.IsArray = !Value.Type.IsSingle();
    Value.IsConst = Array.IsConst;
    return Value;
}

FValue FExpressionReader::Member(const FValue& Owner)
{
    const UBOOL HasMembers = Owner.Type.IsSingle() && Owner.Type.TypeObject &&
                             (Owner.Type.Kind == TYPE_Object || Owner.Type.Kind == TYPE_Struct);
    if (!HasMembers)
        FailMembers(Owner.Type);
    if (Owner.Type.Kind == TYPE_Object && Is(NAME_Default) && Is(".", 1))
        return DefaultMember(Owner);
    const FToken& Name = TakeWord(TEXT("a variable or function"));
    if (Is("("))
        return MemberCall(Owner, Name);
    const UProperty* Property = Context.Symbols.FindVariable(Owner.Type.GetStruct(), Name.Name);
    if (!Property && Owner.Type.Kind == TYPE_Object &&
        Context.Symbols.FindFunction(static_cast<UState*>(Owner.Type.TypeObject), Name.Name))
        Text.Fail(Name, TEXT("%s is a function: write %s()"), *Name.Name, *Name.Name);
    if (!Property)
        Text.FailUnknown(Name, TEXT("there is no %s in %s%s"), *Name.Name, *Owner.Type.Describe(),
                         *AdviseOwner(Owner.Type, Name.Name));
    if (Owner.Type.Kind == TYPE_Object)
        return Variable(Property, In(Owner.Code, Var(Property)));
    FValue Value = Variable(Property, KvCode::Member(Owner.Code, Property), Owner.IsConst);
    Value.IsVariable = Owner.IsVariable;
    return Value;
}

// Reads an expression for a default value, such as Other.default.Health or Kind.default.Health.
FValue FExpressionReader::DefaultMember(const FValue& Owner)
{
    At += 2;
    const UBOOL IsClass = Owner.Type.IsClass();
    const FToken& Name = TakeWord(TEXT("a variable"));
    UStruct* Struct = IsClass ? Owner.Type.MetaClass : Owner.Type.GetStruct();
    const UProperty* Property = Context.Symbols.FindVariable(Struct, Name.Name);
    if (!Property)
        Text.FailUnknown(Name, TEXT("there is no %s in %s"), *Name.Name, Struct->GetName());
    return Variable(Property,
                    IsClass ? InDefaults(Owner.Code, Var(Property)) : In(Owner.Code, DefaultVar(Property)));
}

// ---- Function calls and conversions ------------------------------------------------------------------------

FValue FExpressionReader::CallWith(UFunction* Function, FOperands Parms, ECallKind CallKind)
{
    const INT Size = Function->ReturnProperty ? Function->ReturnProperty->GetSize() : 0;
    FValue Value(FType(Function->ReturnProperty), Function->iNative        ? Native(Function->iNative, Parms)
                                                  : CallKind == CALL_Exact ? KvCode::Call(Function, Parms)
                                                  : CallKind == CALL_Global
                                                      ? CallGlobal(Function->GetFName(), Parms, Size)
                                                      : KvCode::Call(Function->GetFName(), Parms, Size));
    Value.Code.ValueSize = Size;
    return Value;
}

FValue FExpressionReader::Call(UFunction* Function, const FToken& Name, ECallKind CallKind)
{
    Expect("(");
    TArray<FCode> Parms;
    const UBOOL IsIterator = (Function->FunctionFlags & FUNC_Iterator) != 0;
    // The class of the objects that an iterator finds; null if the call doesn't name it as in class'Pawn'
    const UClass* Found = nullptr;
    for (const UProperty* Parm : Function->Parms)
    {
        if (Is(")") && (Parm->PropertyFlags & PROP_OptionalParm))
            continue; // a parameter behind it may be needed
        const FToken& Token = Peek();
        const UBOOL IsClass = IsIterator && Is(NAME_Class) && Peek(1).Kind == TOKEN_Name;
        const FValue Value = Argument(Parm, Name, IsIterator);
        Parms.AddItem(Value.Code);
        if (IsClass)
            Found = Value.Type.MetaClass;
        else if (Found && (Parm->PropertyFlags & PROP_OutParm) && Value.Type.Kind == TYPE_Object &&
                 !Found->IsChildOf(Value.Type.GetStruct()))
            Text.Fail(Token,
                      TEXT("%s holds only a %s, but class'%s' has other objects, too: write class'%s'"),
                      *Quote(Token), *Value.Type.Describe(), Found->GetName(), *Value.Type.Describe());
        ExpectNext();
    }
    const INT Count = Function->Parms.Num();
    if (!Is(")") && !Count)
        FailArgument(Name);
    if (!Accept(")"))
        Text.Fail(Peek(), TEXT("%s takes %i value%s, not more"), *Name.Name, Count,
                  Count == 1 ? TEXT("") : TEXT("s"));
    if ((Function->FunctionFlags & FUNC_Latent) && Context.Function)
        Text.Fail(Name, TEXT("%s waits: only the code of a state can call it"), *Name.Name);
    FValue Value = CallWith(Function, Parms, CallKind);
    Value.CalledFunction = Function;
    Value.HasEffect = 1;
    return Value;
}

// Reads an argument of the function Name. IsIterator says whether this is an iterator, such as AllActors.
FValue FExpressionReader::Argument(const UProperty* Parm, const FToken& Name, UBOOL IsIterator)
{
    const FToken& Token = Peek();
    const FType Wanted(Parm);
    if (Is(")") || Is(","))
    {
        if (!(Parm->PropertyFlags & PROP_OptionalParm))
            Text.Fail(Token, TEXT("%s needs %s for %s"), *Name.Name, *Wanted.DescribeWithArticle(),
                      Parm->GetName());
        return {Wanted, Nothing()};
    }
    CurrentArgument = &Token;
    ArgumentType = Wanted;
    FValue Value = Operand();
    ChooseEnum(Value, Wanted);
    if (!(Parm->PropertyFlags & PROP_OutParm))
    {
        Value.Code = ConvertImplicitly(Value, Wanted, Token, Parm);
        return Value;
    }

    // The variable for an out parameter must have exactly the parameter's type: the function may assign any
    // object of that type, and the script machine refuses objects that don't fit the variable. An iterator
    // assigns only objects of the class that it is called with.
    const UBOOL Fits = IsIterator ? GetConversionCost(Value, Wanted) == 0 : Value.Type.IsSame(Wanted);
    if (!Value.IsVariable || !Fits)
        Text.Fail(Token, TEXT("a variable of type %s is needed"), *Wanted.Describe());
    CheckAssignable(Value, Token);
    return Value;
}

// Reads a call that begins with "super." or "global.". super.F() calls the version of F in the super class or
// super state. global.F() calls the class's version, even if the object is in a state that overrides F.
FValue FExpressionReader::SuperCall(const FToken& Word)
{
    CheckObject(Word);
    Take();
    const FToken& Name = Take();
    const UBOOL IsGlobal = Word.Name == NAME_Global;
    UFunction* Function =
        IsGlobal ? Context.Symbols.FindFunction(Context.Class, Name.Name)
                 : Context.Symbols.FindOverridden(Context.State ? Context.State : Context.Class, Name.Name);
    if (!Function)
        Text.FailUnknown(Name, TEXT("there is no %s function %s"), *FString(*Word.Name).Locs(), *Name.Name);
    return Call(Function, Name, IsGlobal ? CALL_Global : CALL_Exact);
}

FValue FExpressionReader::MemberCall(const FValue& Owner, const FToken& Name)
{
    if (Owner.Type.Kind != TYPE_Object)
        Text.Fail(Name, TEXT("%s has no functions: others take it, as in VSize(V) or Len(S)"),
                  *Owner.Type.DescribeWithArticle());
    UFunction* Function =
        Owner.Type.IsClass() ? Context.Symbols.FindFunction(Owner.Type.MetaClass, Name.Name) : nullptr;
    const UBOOL IsStatic = Function && (Function->FunctionFlags & FUNC_Static);
    if (!IsStatic)
        Function = Context.Symbols.FindFunction(static_cast<UState*>(Owner.Type.TypeObject), Name.Name);
    if (!Function)
        Text.FailUnknown(Name, TEXT("there is no function %s in %s%s"), *Name.Name, *Owner.Type.Describe(),
                         *AdviseOwner(Owner.Type, Name.Name));
    FValue Value = Call(Function, Name, CALL_Virtual);
    Value.Code = IsStatic ? InDefaults(Owner.Code, Value.Code) : In(Owner.Code, Value.Code);
    return Value;
}

// Reads a function call or a conversion. A function hides a type of the same name.
FValue FExpressionReader::CallOrCast(const FToken& Name)
{
    if (Name.Name == NAME_Class || FindBuiltInType(Name.Name))
        return Conversion(Name);
    UFunction* Function = Context.State ? Context.Symbols.FindFunction(Context.State, Name.Name) : nullptr;
    if (!Function)
        Function = Context.Symbols.FindFunction(Context.Class, Name.Name);
    if (!Function && Context.Symbols.FindType(Name.Name, Context.Class))
        return Conversion(Name);
    if (!Function)
        FailCall(Name);
    // Numbered native functions of class Object don't use the object on which they run, so static functions
    // may call them.
    const UBOOL IsFree = (Function->FunctionFlags & FUNC_Static) ||
                         (Function->iNative && Function->GetOuter() == UObject::StaticClass());
    if (!IsFree)
        CheckObject(Name);
    if (Function->iNative == NATIVE_GotoState && Peek(1).Kind == TOKEN_Name)
        CheckState(Peek(1));
    return Call(Function, Name, CALL_Virtual);
}

// Warns of GotoState with the name of a state that neither the class nor a subclass has. The object would leave
// its state, and be in none.
void FExpressionReader::CheckState(const FToken& Token) const
{
    const FName Name = *Text.Decode(Token);
    if (Name == NAME_None || Name == NAME_Auto || Text.Messages.IsFailedName(Name) ||
        Context.Symbols.FindState(Context.Class, Name))
        return;
    for (FObjectCursor It(UState::StaticClass()); It; ++It)
        if (It->GetFName() == Name && static_cast<UState*>(*It)->GetOwnerClass()->IsChildOf(Context.Class))
            return;
    Text.Warn(Token, FString::Printf(TEXT("there is no state %s: the object would be in no state"), *Name));
}

// Reads a conversion such as int(Speed), Pawn(Other) or class<Pawn>(Kind).
FValue FExpressionReader::Conversion(const FToken& Name)
{
    At--;
    const FType Wanted = Context.Symbols.GetType(Text, TakeType(), Context.Class);
    Expect("(");
    if (Is(")") && Wanted.Kind == TYPE_Object && !Wanted.IsClass())
        Text.Fail(Name, TEXT("%s(...) converts an object: write %sclass'%s'%s to make one"), *Name.Name,
                  IsActor(static_cast<UClass*>(Wanted.TypeObject)) ? TEXT("Spawn(") : TEXT("new "),
                  *Name.Name, IsActor(static_cast<UClass*>(Wanted.TypeObject)) ? TEXT(")") : TEXT(""));
    const FValue Value = Operand();
    Expect(")");
    if (Wanted.Kind == TYPE_Object)
    {
        if (Value.Type.Kind != TYPE_Object || !Value.Type.IsSingle() || !AreRelated(Value.Type, Wanted))
            Text.Fail(Name, TEXT("%s is never %s"), *Value.Type.DescribeWithArticle(),
                      *Wanted.DescribeWithArticle());
        return {Wanted, Wanted.IsClass() ? CastToClass(Wanted.MetaClass, Value.Code)
                                         : CastTo(static_cast<UClass*>(Wanted.TypeObject), Value.Code)};
    }
    const INT Token = FindConversion(Value.Type, Wanted);
    if (Token < 0)
        Text.Fail(Name, TEXT("%s can't become %s"), *Value.Type.DescribeWithArticle(),
                  *Wanted.DescribeWithArticle());
    return {Wanted, Token ? Convert(EExprToken(Token), Value.Code) : Value.Code};
}

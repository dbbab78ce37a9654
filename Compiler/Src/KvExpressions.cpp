// Compiles the operators and type conversions in expressions.

#include "KvExpressions.h"

using namespace KvCode;

// ---- Type conversions and checks ---------------------------------------------------------------------------

static UBOOL IsSubclass(const FType& Type, const FType& Wanted)
{
    if (!Type.TypeObject || !Wanted.TypeObject)
        return 1; // 'none' has no class, and fits every class
    // The class of the value has to be the wanted class or a subclass of it. The other way round
    // would need an explicit cast, because a variable of a super class can hold objects of other
    // classes.
    if (!Type.GetStruct()->IsChildOf(Wanted.GetStruct()))
        return 0;
    // For a class reference, the limit on the referenced class counts too. No limit, or a limit to
    // Object, accepts every class. With a narrower limit, a value whose own MetaClass is null is
    // refused.
    return !Wanted.IsClass() || !Wanted.MetaClass || Wanted.MetaClass == UObject::StaticClass() ||
           (Type.MetaClass && Type.MetaClass->IsChildOf(Wanted.MetaClass));
}

void FExpressionReader::ChooseEnum(FValue& Value, const FType& Wanted)
{
    if (Value.EnumValue == NAME_None || Wanted.Kind != TYPE_Byte || !Wanted.TypeObject)
        return;
    // The position of a name in its enumeration is its byte value, so the second name becomes 1. A
    // name that Wanted doesn't have leaves the value as it was, and the type check that follows
    // decides about it.
    const INT Index = static_cast<const UEnum*>(Wanted.TypeObject)->Names.IndexOf(Value.EnumValue);
    if (Index != INDEX_NONE)
        Value.Code = Byte(BYTE(Index));
}

INT FExpressionReader::GetConversionCost(const FValue& Value, const FType& Wanted)
{
    const FType& Type = Value.Type;
    if (Type.IsSame(Wanted))
        return 0;
    if (!Type.IsSingle() || !Wanted.IsSingle())
        return INDEX_NONE;
    // A subclass costs as little as the same class, because an object reference needs no
    // conversion code. Operator functions for a class and for its super class can therefore tie.
    if (Type.Kind == TYPE_Object && Wanted.Kind == TYPE_Object)
        return IsSubclass(Type, Wanted) ? 0 : INDEX_NONE;
    // Int costs less than float, so two bytes prefer an int operator (1 + 1 = 2) to a float one (2
    // + 2 = 4).
    if (Type.Kind == TYPE_Byte && (Wanted.Kind == TYPE_Int || Wanted.Kind == TYPE_Float))
        return Wanted.Kind == TYPE_Int ? 1 : 2;
    if (Type.Kind == TYPE_Int && Wanted.Kind == TYPE_Float)
        return 1;
    // Only a literal can shrink to a byte, because its value is known here: 200 fits, but 256, -1
    // and an int variable don't.
    const UBOOL IsByte = Value.IsNumber && Value.Number >= 0 && Value.Number <= 255;
    return Type.Kind == TYPE_Int && Wanted.Kind == TYPE_Byte && IsByte ? 1 : INDEX_NONE;
}

FCode FExpressionReader::ConvertImplicitly(const FValue& Value, const FType& Wanted, const FToken& Token,
                                           const UProperty* Parm) const
{
    const INT Cost = GetConversionCost(Value, Wanted);
    if (Cost < 0)
        Text.Fail(Token, TEXT("%s is needed%s%s, not %s%s"), *Wanted.DescribeWithArticle(),
                  Parm ? TEXT(" for ") : TEXT(""), Parm ? Parm->GetName() : TEXT(""),
                  *Value.Type.DescribeWithArticle(), *AdviseConversion(Value, Wanted, Token, Parm));
    if (Cost == 0)
        return Value.Code;
    // Literals are converted right now, so 5 passed as a float becomes the constant 5.0 and needs
    // no conversion at run time. Cost 0 is handled above, which leaves only byte and float as
    // targets.
    if (Value.IsNumber)
        return Wanted.Kind == TYPE_Byte ? Byte(BYTE(Value.Number)) : Float(FLOAT(Value.Number));
    return Convert(EExprToken(FindConversion(Value.Type, Wanted)), Value.Code);
}

// Reports a common syntax error behind an expression, before its names and types are checked. None of these tokens can
// follow an expression, except the ':' of a case.
void FExpressionReader::CheckSyntax() const
{
    if (Peek().Kind != TOKEN_Punctuator || Is("=") || Is("?") || Is(":") || Is("{"))
        Explain();
}

FValue FExpressionReader::Operand()
{
    FValue Value = Expression();
    CheckSyntax();
    return Value;
}

FCode FExpressionReader::ReadAs(const FType& Wanted)
{
    // Remember the first token before reading on, so that a type error points to the start of the
    // expression.
    const FToken& Token = Peek();
    FValue Value = Operand();
    // This has to precede the conversion, which returns or wraps the code that is chosen here.
    ChooseEnum(Value, Wanted);
    return ConvertImplicitly(Value, Wanted, Token);
}

FCode FExpressionReader::ToText(const FValue& Value, const FToken& Source) const
{
    const INT Token = FindConversion(Value.Type, TYPE_String);
    if (Token < 0)
        Text.Fail(Source, TEXT("%s has no text"), *Value.Type.DescribeWithArticle());
    // Token 0 means that the value is a text already.
    return Token ? Convert(EExprToken(Token), Value.Code) : Value.Code;
}

void FExpressionReader::CheckAssignable(const FValue& Value, const FToken& Token) const
{
    if (!Value.IsVariable)
        Text.Fail(Token, TEXT("this is no variable"));
    if (!Value.IsConst)
        return;
    // Look through the words of the expression that have been read so far. The first one with a
    // setter function in this class gives a more helpful message than the general one below.
    for (const FToken* Word = &Token; Word < &Text.Tokens(At); Word++)
    {
        const FString Setter = GetSetter(Word->Name);
        if (Word->Kind == TOKEN_Word && Context.Symbols.FindFunction(Context.Class, *Setter))
            Text.Fail(Token, TEXT("script can't change %s: call %s"), *Word->Name, *Setter);
    }
    Text.Fail(Token, TEXT("script can't change %s"), Value.Code.Variable->GetName());
}

// ---- Operators ---------------------------------------------------------------------------------------------

FValue FExpressionReader::Expression(INT Precedence)
{
    FValue Left = Prefix();
    for (;;)
    {
        const FOperator* Operator = IsAtEnd() ? nullptr : FindOperator(Peek());
        // A weaker operator stays unread, and the caller's loop continues with it.
        if (!Operator || Operator->Precedence < Precedence)
            return Left;
        const FToken& Token = Take();
        // Precedence + 1 makes operators of equal precedence group from the left. In 8 - 3 - 2,
        // the right side stops at the second '-', which gives (8 - 3) - 2 = 3 and not 8 - (3 - 2)
        // = 7.
        FValue Right = Expression(Operator->Precedence + 1);
        // The name of an enumeration value can be on either side, so each side adapts to the type
        // of the other before Apply compiles them.
        ChooseEnum(Left, Right.Type);
        ChooseEnum(Right, Left.Type);
        Left = Apply(*Operator, Left, Right, Token);
        // A long chain such as A + B + C puts the code of each step into the next one without
        // recursion here. FNesting doesn't notice that, so the depth of the code is checked as
        // well.
        if (Left.Code.Depth > MAX_NESTING)
            FailNesting(Token);
    }
}

UBOOL FExpressionReader::AreRelated(const FType& A, const FType& B)
{
    // Both directions count, because a variable of a super class can hold an object of the
    // subclass. 'none' is related to every class.
    return !A.TypeObject || !B.TypeObject || A.GetStruct()->IsChildOf(B.GetStruct()) ||
           B.GetStruct()->IsChildOf(A.GetStruct());
}

// Returns the function of an operator whose parameter types fit best, or null. If several fit equally well, the first
// declared one wins. Right is null for unary operators.
const FSymbols::FOperatorFunction* FExpressionReader::FindBest(const FOperator& Operator, EOperatorForm Form,
                                                               const FValue& Left, const FValue* Right) const
{
    const FSymbols::FOperatorFunction* Best = nullptr;
    INT Least = MAXINT;
    for (const FSymbols::FOperatorFunction& Row : Context.Symbols.GetOperators(Operator, Form))
    {
        const INT First = GetConversionCost(Left, Row.Types[0]);
        const INT Second = Right ? GetConversionCost(*Right, Row.Types[1]) : 0;
        // Check each cost before adding them: INDEX_NONE is negative, so a misfit plus a cost of 1
        // would look like a perfect 0. An operand that the operator changes must fit without
        // conversion, because the change would otherwise go to a converted copy. The operator also
        // has to be declared in this class or one of its super classes.
        if (First < 0 || Second < 0 || First + Second >= Least || (Row.ChangesOperand() && First) ||
            !Context.Class->IsChildOf(static_cast<UStruct*>(Row.Function->GetOuter())))
            continue;
        Best = &Row;
        Least = First + Second;
    }
    return Best;
}

FValue FExpressionReader::Apply(const FOperator& Operator, const FValue& A, const FValue& B,
                                const FToken& Token) const
{
    const FPunctuator Punctuator = Operator.Punctuator;
    const UBOOL AreBools = A.Type.Kind == TYPE_Bool && B.Type.Kind == TYPE_Bool;
    if (AreBools && (Punctuator == "&&" || Punctuator == "||"))
        return {TYPE_Bool, Punctuator == "&&" ? And(A.Code, B.Code) : Or(A.Code, B.Code)};

    // Null isn't an error yet: texts and structs have their own ways below.
    const FSymbols::FOperatorFunction* Best = FindBest(Operator, FORM_Binary, A, &B);
    // These operators turn all values into texts, unless a function suits their types, such as Concat_MothMoth.
    if (!Best && (Punctuator == "$" || Punctuator == "@"))
        return CallWith(Context.Symbols.GetOperators(Operator, FORM_Binary)(0).Function,
                        {ToText(A, Token), ToText(B, Token)});
    // An operator function for a general class accepts two objects of any classes. Without this
    // check, a comparison of unrelated classes would compile, although the same object can't be in
    // both.
    const UBOOL AreObjects = A.Type.Kind == TYPE_Object && B.Type.Kind == TYPE_Object;
    if (Best && (!AreObjects || AreRelated(A.Type, B.Type)))
        return CallWith(Best->Function, {ConvertImplicitly(A, Best->Types[0], Token),
                                         ConvertImplicitly(B, Best->Types[1], Token)});
    // Structs without a suitable function are compared by an instruction that takes the struct
    // type, followed by both values.
    if (A.Type.Kind == TYPE_Struct && A.Type.IsSingle() && A.Type.IsSame(B.Type) &&
        (Punctuator == "==" || Punctuator == "!="))
        return {TYPE_Bool, FCode(Punctuator == "==" ? EX_StructCmpEq : EX_StructCmpNe)
                               .Put(A.Type.TypeObject)
                               .Put(A.Code)
                               .Put(B.Code)};
    Text.Fail(Token, TEXT("there is no %s %s %s%s"), *A.Type.Describe(), *Text.GetText(Token),
              *B.Type.Describe(), *AdviseOperands(Operator, A.Type, B.Type));
}

FValue FExpressionReader::ApplyUnary(const FOperator& Operator, EOperatorForm Form, const FValue& Value,
                                     const FToken& Token) const
{
    const FSymbols::FOperatorFunction* Best = FindBest(Operator, Form, Value, nullptr);
    if (!Best)
        Text.Fail(Token, TEXT("there is no %s for %s%s"), *Text.Describe(Token),
                  *Value.Type.DescribeWithArticle(), *AdviseOperands(Operator, Value.Type, Value.Type));
    FValue Result = CallWith(Best->Function, {ConvertImplicitly(Value, Best->Types[0], Token)});
    // This lets an operator that changes its operand, such as '++', stand alone as a statement,
    // while a mere '-' can't. Such an operator needs a variable that scripts may change.
    Result.HasEffect = Best->ChangesOperand();
    if (Result.HasEffect)
        CheckAssignable(Value, Token);
    return Result;
}

FValue FExpressionReader::Prefix()
{
    const FNesting Nesting(*this);
    if (!Is("-") && !Is("!") && !Is("~") && !Is("++") && !Is("--"))
        return Postfix(Primary());
    const FToken& Punctuator = Take();
    // A minus sign directly before a number belongs to the literal. So -5 stays a constant instead
    // of a call, and -2147483648 is possible although 2147483648 alone exceeds an INT.
    if (Punctuator.Punctuator == FPunctuator("-").Code &&
        (Peek().Kind == TOKEN_Int || Peek().Kind == TOKEN_Float))
        return Postfix(Literal(Text, Take(), 1));
    // The operand is another prefix expression, so several signs apply from right to left. It
    // includes postfix parts but no binary operators: -A.B * C means (-(A.B)) * C.
    return ApplyUnary(*FindOperator(Punctuator), FORM_Prefix, Prefix(), Punctuator);
}

FValue FExpressionReader::Postfix(FValue Value)
{
    for (;;)
    {
        // Keep this token before Accept or Take moves on, because errors refer to it.
        const FToken& Token = Peek();
        if (Accept("."))
            Value = Member(Value);
        else if (Accept("["))
            Value = Element(Value, Token);
        else if (Is("++") || Is("--"))
            Value = ApplyUnary(*FindOperator(Take()), FORM_Postfix, Value, Token);
        else
            return Value;
        // Each round wraps the previous value, so a long chain of members and elements can get too
        // deep without any recursion.
        if (Value.Code.Depth > MAX_NESTING)
            FailNesting(Token);
    }
}

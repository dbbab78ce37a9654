// Compiles the operators and type conversions in expressions.

#include "KvExpressions.h"

using namespace KvCode;

// ---- Types that fit ----------------------------------------------------------------------------------------

static UBOOL IsSubclass(const FType& Type, const FType& Wanted)
{
    if (!Type.Of || !Wanted.Of)
        return 1; // 'none' has no class, and fits every class
    if (!Type.GetStruct()->IsChildOf(Wanted.GetStruct()))
        return 0;
    return !Wanted.IsClass() || !Wanted.Meta || Wanted.Meta == UObject::StaticClass() ||
           (Type.Meta && Type.Meta->IsChildOf(Wanted.Meta));
}

INT FExpressionReader::GetDistance(const FValue& Value, const FType& Wanted)
{
    const FType& Type = Value.Type;
    if (Type.IsSame(Wanted))
        return 0;
    if (!Type.IsSingle() || !Wanted.IsSingle())
        return INDEX_NONE;
    if (Type.Kind == TYPE_Object && Wanted.Kind == TYPE_Object)
        return IsSubclass(Type, Wanted) ? 0 : INDEX_NONE;
    if (Type.Kind == TYPE_Byte && (Wanted.Kind == TYPE_Int || Wanted.Kind == TYPE_Float))
        return Wanted.Kind == TYPE_Int ? 1 : 2;
    if (Type.Kind == TYPE_Int && Wanted.Kind == TYPE_Float)
        return 1;
    const UBOOL IsByte = Value.IsNumber && Value.Number >= 0 && Value.Number <= 255;
    return Type.Kind == TYPE_Int && Wanted.Kind == TYPE_Byte && IsByte ? 1 : INDEX_NONE;
}

FCode FExpressionReader::As(const FValue& Value, const FType& Wanted, const FToken& Token,
                            const UProperty* Parm) const
{
    const INT Distance = GetDistance(Value, Wanted);
    if (Distance < 0)
        Text.Fail(Token, TEXT("%s is needed%s%s, not %s%s"), *Wanted.DescribeOne(),
                  Parm ? TEXT(" for ") : TEXT(""), Parm ? Parm->GetName() : TEXT(""),
                  *Value.Type.DescribeOne(), *AdviseConversion(Value, Wanted, Token));
    if (Distance == 0)
        return Value.Code;
    if (Value.IsNumber)
        return Wanted.Kind == TYPE_Byte ? Byte(BYTE(Value.Number)) : Float(FLOAT(Value.Number));
    return Convert(EExprToken(FindConversion(Value.Type, Wanted)), Value.Code);
}

FValue FExpressionReader::Operand()
{
    FValue Value = Expression();
    if (Is("="))
        Text.Fail(Now(), TEXT("'=' changes a variable, in a statement of its own: '==' compares"));
    if (const FString Advice = AdviseNext())
        Text.Fail(Now(), TEXT("there is no word %s%s"), *Text.Describe(Now()), *Advice);
    return Value;
}

FCode FExpressionReader::ReadAs(const FType& Wanted)
{
    const FToken& Token = Now();
    return As(Operand(), Wanted, Token);
}

FCode FExpressionReader::ToText(const FValue& Value, const FToken& Source) const
{
    const INT Token = FindConversion(Value.Type, TYPE_String);
    if (Token < 0)
        Text.Fail(Source, TEXT("%s has no text"), *Value.Type.DescribeOne());
    return Token ? Convert(EExprToken(Token), Value.Code) : Value.Code;
}

void FExpressionReader::CheckChangeable(const FValue& Value, const FToken& Token) const
{
    if (!Value.IsVariable)
        Text.Fail(Token, TEXT("this is no variable"));
    if (!Value.IsConst)
        return;
    for (const FToken* Word = &Token; Word < &Text.Tokens(At); Word++)
    {
        const FString Setter = FString::Printf(TEXT("Set%s"), *Word->Name);
        if (Word->Kind == TOKEN_Word && Context.Symbols.FindFunction(Context.Class, *Setter))
            Text.Fail(Token, TEXT("script can't change %s: call %s"), *Word->Name, *Setter);
    }
    Text.Fail(Token, TEXT("script can't change %s"), Value.Code.Variable->GetName());
}

// ---- Operators ---------------------------------------------------------------------------------------------

FValue FExpressionReader::Expression(INT Level)
{
    FValue Left = Prefix();
    for (;;)
    {
        const FOperator* Operator = IsAtEnd() ? nullptr : FindOperator(Now());
        if (Is("?"))
            Text.Fail(Now(), TEXT("the language has no '%s': write 'if' and 'else'"),
                      Is("?", 1) ? TEXT("??") : TEXT("?:"));
        if (!Operator || Operator->Level < Level)
            return Left;
        const FToken& Token = Take();
        const FValue Right = Expression(Operator->Level + 1);
        Left = Apply(*Operator, Left, Right, Token);
        if (Left.Code.Depth > MAX_NESTING)
            FailNesting(Token);
    }
}

UBOOL FExpressionReader::AreRelated(const FType& A, const FType& B)
{
    return !A.Of || !B.Of || A.GetStruct()->IsChildOf(B.GetStruct()) ||
           B.GetStruct()->IsChildOf(A.GetStruct());
}

// Chooses the operator function whose parameter types fit best. If several fit equally well, the first
// declared one wins.
FValue FExpressionReader::Apply(const FOperator& Operator, const FValue& A, const FValue& B,
                                const FToken& Token) const
{
    const FSign Sign = Operator.Sign;
    const UBOOL AreBools = A.Type.Kind == TYPE_Bool && B.Type.Kind == TYPE_Bool;
    if (AreBools && (Sign == "&&" || Sign == "||"))
        return {TYPE_Bool, Sign == "&&" ? And(A.Code, B.Code) : Or(A.Code, B.Code)};

    const TArray<FSymbols::FOperatorFunction>& Functions =
        Context.Symbols.GetOperators(Operator, FORM_Binary);
    if (Sign == "$" || Sign == "@")
        return CallWith(Functions(0).Function, {ToText(A, Token), ToText(B, Token)});

    const FSymbols::FOperatorFunction* Best = nullptr;
    INT Least = MAXINT;
    for (const FSymbols::FOperatorFunction& Row : Functions)
    {
        const INT First = GetDistance(A, Row.Types[0]), Second = GetDistance(B, Row.Types[1]);
        const UBOOL IsChanged = (Row.Function->Parms(0)->PropertyFlags & PROP_OutParm) != 0;
        if (First < 0 || Second < 0 || First + Second >= Least || (IsChanged && First) ||
            !Context.Class->IsChildOf(static_cast<UStruct*>(Row.Function->GetOuter())))
            continue;
        Best = &Row;
        Least = First + Second;
    }
    const UBOOL AreObjects = A.Type.Kind == TYPE_Object && B.Type.Kind == TYPE_Object;
    if (Best && (!AreObjects || AreRelated(A.Type, B.Type)))
        return CallWith(Best->Function, {As(A, Best->Types[0], Token), As(B, Best->Types[1], Token)});
    if (A.Type.Kind == TYPE_Struct && A.Type.IsSingle() && A.Type.IsSame(B.Type) &&
        (Sign == "==" || Sign == "!="))
        return {TYPE_Bool,
                FCode(Sign == "==" ? EX_StructCmpEq : EX_StructCmpNe).Put(A.Type.Of).Put(A.Code).Put(B.Code)};
    Text.Fail(Token, TEXT("there is no %s %s %s%s"), *A.Type.Describe(),
              *FString(Token.Length, *Text.Text + Token.Start), *B.Type.Describe(),
              *AdviseOperands(Operator, A.Type, B.Type));
}

FValue FExpressionReader::ApplySingle(const FOperator& Operator, EOperatorForm Form, const FValue& Value,
                                      const FToken& Token) const
{
    const FSymbols::FOperatorFunction* Best = nullptr;
    INT Least = MAXINT;
    for (const FSymbols::FOperatorFunction& Row : Context.Symbols.GetOperators(Operator, Form))
    {
        const INT Distance = GetDistance(Value, Row.Types[0]);
        const UBOOL IsChanged = (Row.Function->Parms(0)->PropertyFlags & PROP_OutParm) != 0;
        if (Distance < 0 || Distance >= Least || (IsChanged && Distance) ||
            !Context.Class->IsChildOf(static_cast<UStruct*>(Row.Function->GetOuter())))
            continue;
        if (IsChanged)
            CheckChangeable(Value, Token);
        Best = &Row;
        Least = Distance;
    }
    if (!Best)
        Text.Fail(Token, TEXT("there is no %s for %s%s"), *Text.Describe(Token), *Value.Type.DescribeOne(),
                  *AdviseOperands(Operator, Value.Type, Value.Type));
    FValue Result = CallWith(Best->Function, {As(Value, Best->Types[0], Token)});
    Result.HasEffect = (Best->Function->Parms(0)->PropertyFlags & PROP_OutParm) != 0;
    return Result;
}

FValue FExpressionReader::Prefix()
{
    const FNesting Nesting(*this);
    if (!Is("-") && !Is("!") && !Is("~") && !Is("++") && !Is("--"))
        return Postfix(Primary());
    const FToken& Sign = Take();
    if (Sign.Sign == FSign("-").Code && (Now().Kind == TOKEN_Int || Now().Kind == TOKEN_Float))
        return Postfix(Literal(Text, Take(), 1));
    return ApplySingle(*FindOperator(Sign), FORM_Prefix, Prefix(), Sign);
}

FValue FExpressionReader::Postfix(FValue Value)
{
    for (;;)
    {
        const FToken& Token = Now();
        if (Accept("."))
            Value = Member(Value);
        else if (Accept("["))
            Value = Element(Value, Token);
        else if (Is("++") || Is("--"))
            Value = ApplySingle(*FindOperator(Take()), FORM_Postfix, Value, Token);
        else
            return Value;
        if (Value.Code.Depth > MAX_NESTING)
            FailNesting(Token);
    }
}

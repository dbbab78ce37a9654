#pragma once
// Compiles expressions directly to byte code.

#include "KvScriptTypes.h"
#include "Script/KvAssembler.h"

using KvCode::FOperands;

// The context of the code that is being compiled: the source text that contains it, and its class, state and
// function.
struct FCodeContext
{
    const FTokenizedText& Text;
    FSymbols& Symbols;
    UClass* Class;
    UState* State = nullptr;
    UFunction* Function = nullptr; // the function that contains the code; null in state code
};

struct FValue
{
    FType Type;
    FCode Code;
    UBOOL IsVariable = 0;
    UBOOL IsArray = 0;  // a variable with elements
    UBOOL IsConst = 0;  // scripts can't assign to this variable
    UBOOL IsNumber = 0; // an integer literal, whose value is Number
    INT Number = 0;
    FName EnumValue = NAME_None;               // the name, if the expression is a value of an enumeration
    const UFunction* CalledFunction = nullptr; // the called function, if the expression is a function call
    UBOOL HasEffect = 0;                       // the expression can be used as a statement

    FValue() = default;
    FValue(const FType& InType, FCode InCode) : Type(InType), Code(std::move(InCode)) {}
};

// The deepest allowed nesting of statements and expressions. The script machine's own limit is higher.
constexpr INT MAX_NESTING = 200;

class FExpressionReader : public FReader
{
public:
    FExpressionReader(const FCodeContext& InContext, INT First, INT InLast)
        : FReader(InContext.Text, First, InLast, StatementHints)
        , Context(InContext)
    {
    }

protected:
    // Counts as one level of nesting while an object of this class exists. The constructor reports an error
    // if there are too many levels.
    class FNesting
    {
    public:
        explicit FNesting(FExpressionReader& InReader) : Reader(InReader)
        {
            if (++Reader.Depth > MAX_NESTING)
            {
                Reader.Depth--;
                Reader.FailNesting(Reader.Peek());
            }
        }
        ~FNesting() { Reader.Depth--; }
        FNesting(const FNesting&) = delete;
        FNesting& operator=(const FNesting&) = delete;

    private:
        FExpressionReader& Reader;
    };
    [[noreturn]] void FailNesting(const FToken& Token) const
    {
        Text.Fail(Token, TEXT("this is nested too deep"));
    }

    FValue Expression(INT Precedence = 1);
    void CheckSyntax() const;
    FValue Operand();                  // reads an expression, and calls CheckSyntax
    FCode ReadAs(const FType& Wanted); // reads an operand and converts it to the type Wanted

    // Several enumerations can have values of the same name. If Value is such a name, and Wanted is one of these
    // enumerations, makes Value the one that belongs to Wanted.
    static void ChooseEnum(FValue& Value, const FType& Wanted);

    // Returns how well a value fits the type: 0 if it needs no conversion, a higher number for a worse
    // conversion, INDEX_NONE if it doesn't fit
    static INT GetConversionCost(const FValue& Value, const FType& Wanted);
    FCode ConvertImplicitly(const FValue& Value, const FType& Wanted, const FToken& Token,
                            const UProperty* Parm = nullptr) const; // the parameter that error messages name
    FValue Apply(const FOperator& Operator, const FValue& A, const FValue& B, const FToken& Token) const;
    void CheckAssignable(const FValue& Variable, const FToken& Token) const;

    const UFunction* FindFractional(const FValue& Value, const UProperty* Parm) const;
    FString GetConstant(const FString& Content, const FType& Wanted) const;

    // Return a hint for the end of an error message, or an empty string if there is none
    FString AdviseConversion(const FValue& Value, const FType& Wanted, const FToken& Token,
                             const UProperty* Parm) const;
    FString AdviseOperands(const FOperator& Operator, const FType& A, const FType& B) const;
    FString AdviseOwner(const FType& Owner, FName Member) const;
    [[noreturn]] void FailVariable(const FToken& Name) const; // reports an unknown variable
    void FailDeclaration(const FToken& Type) const;
    [[noreturn]] void FailType(const FToken& Token, const FString& Name, UField* Type) const;
    void FailTypeMember(const FToken& Token, const FString& Name, UClass* Class) const;
    [[noreturn]] void FailCall(const FToken& Name) const;
    [[noreturn]] void FailArgument(const FToken& Name);
    [[noreturn]] void FailMembers(const FType& Owner) const;
    void CheckBaseCall(const FToken& Word) const;

    const FCodeContext Context;

private:
    // Read parts of an expression, from the weakest binding to the strongest
    FValue Prefix();
    FValue Postfix(FValue Value);
    FValue Primary();
    FValue Identifier();

    // Compile literals and other constants
    FValue Literal(const FTokenizedText& From, const FToken& Token, UBOOL IsNegative) const;
    FValue Constant(const UConst* Const) const;
    FValue VectorOrRotator(const FToken& Word);
    FValue Reference(const FToken& ClassName);
    FValue New();
    FValue Count(UBOOL IsEnum);
    void CheckStored(const FValue& Array, const FToken& Token) const;

    // Compile the use of variables
    FValue Variable(const UProperty* Property, FCode Code, UBOOL IsConst = 0) const;
    FValue NamedVariable(const FToken& Name) const;
    FValue Member(const FValue& Owner);
    FValue DefaultMember(const FValue& Owner);
    FValue Element(const FValue& Array, const FToken& Token);
    void CheckObject(const FToken& Token) const;

    // How a call finds its function
    enum ECallKind
    {
        CALL_Virtual, // calls the function that the object has in its current state, or else in its class
        CALL_Global,  // calls the function of the object's class, even if its state overrides it
        CALL_Exact    // calls this function, even if a subclass or a state overrides it
    };
    static FValue CallWith(UFunction* Function, FOperands Parms, ECallKind CallKind = CALL_Virtual);
    const FSymbols::FOperatorFunction* FindBest(const FOperator& Operator, EOperatorForm Form,
                                                const FValue& Left, const FValue* Right) const;
    FValue ApplyUnary(const FOperator& Operator, EOperatorForm Form, const FValue& Value,
                      const FToken& Token) const;
    FValue Call(UFunction* Function, const FToken& Name, ECallKind CallKind);
    FValue Argument(const UProperty* Parm, const FToken& Name, UBOOL IsIterator);
    FValue SuperCall(const FToken& Word);
    FValue MemberCall(const FValue& Owner, const FToken& Name);
    FValue CallOrCast(const FToken& Name);
    void CheckState(const FToken& Token) const;

    // Compile type conversions
    FValue Conversion(const FToken& Name);
    FCode ToText(const FValue& Value, const FToken& Token) const;
    // Returns whether the same object can belong to both types.
    static UBOOL AreRelated(const FType& A, const FType& B);

    INT Depth = 0;

    // While the parser reads a function argument, these are the argument's first token, and the type that the
    // function expects for it. In "F(A, G(B))", the token is first A, then G, and then B. If the token is an
    // unknown word, the error message can suggest how to write a value of the expected type.
    const FToken* CurrentArgument = nullptr;
    FType ArgumentType;
};

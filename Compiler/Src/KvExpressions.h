#pragma once
// Expressions, straight to code.

#include "KvAssembler.h"
#include "KvTypes.h"

using KvCode::FOperands;

// Where code stands
struct FCodeContext
{
    const FTokenizedText& Text;
    FSymbols& Symbols;
    UClass* Class;
    UState* State = nullptr;
    UFunction* Function = nullptr; // none in the code of a state
};

struct FValue
{
    FType Type;
    FCode Code;
    UBOOL IsVariable = 0;
    UBOOL IsConst = 0;  // script can't change it
    UBOOL IsNumber = 0; // an integer that stands in the text
    INT Number = 0;
    const UFunction* Called = nullptr; // the expression is a call
    UBOOL HasEffect = 0;               // it can be a statement

    FValue() = default;
    FValue(const FType& InType, FCode InCode) : Type(InType), Code(std::move(InCode)) {}
};

// No code may be nested deeper; the script machine's own limit is higher.
constexpr INT MAX_NESTING = 200;

class FExpressionReader : public FReader
{
public:
    FExpressionReader(const FCodeContext& InContext, INT First, INT InLast)
        : FReader(InContext.Text, First, InLast)
        , Context(InContext)
    {
    }

protected:
    // Counts what encloses the code that is being read.
    class FNesting
    {
    public:
        explicit FNesting(FExpressionReader& InReader) : Reader(InReader)
        {
            if (++Reader.Depth > MAX_NESTING)
            {
                Reader.Depth--;
                Reader.FailNesting(Reader.Now());
            }
        }
        ~FNesting() { Reader.Depth--; }
        FNesting(const FNesting&) = delete;
        FNesting& operator=(const FNesting&) = delete;

    private:
        FExpressionReader& Reader;
    };
    [[noreturn]] void FailNesting(const FToken& Place) const
    {
        Text.Fail(Place, TEXT("this is nested too deep"));
    }

    FValue Expression(INT Level = 1);
    FValue Operand();                  // an expression that no '=' follows
    FCode ReadAs(const FType& Wanted); // an operand of that type

    // How well a value fits: 0 as it is, more where it changes its type, INDEX_NONE not at all
    static INT GetDistance(const FValue& Value, const FType& Wanted);
    FCode As(const FValue& Value, const FType& Wanted, const FToken& Place,
             const UProperty* Parm = nullptr) const; // that gets the value
    FValue Apply(const FOperator& Operator, const FValue& A, const FValue& B, const FToken& Place) const;
    void CheckChangeable(const FValue& Variable, const FToken& Place) const;

    // Advice for mistakes: the ends of messages, empty where there is none to give
    FString AdviseConversion(const FValue& Value, const FType& Wanted, const FToken& Place) const;
    FString AdviseOperands(const FOperator& Operator, const FType& A, const FType& B) const;
    FString AdviseOwner(const FType& Owner, FName Member) const;
    [[noreturn]] void FailVariable(const FToken& Name) const; // there is none of that name
    [[noreturn]] void FailType(const FToken& Place, const FString& Name, UField* Type) const;
    void FailTypeMember(const FToken& Place, const FString& Name, UClass* Class) const;
    [[noreturn]] void FailValue() const; // none stands here

    const FCodeContext Context;

private:
    // From the operators inwards
    FValue Prefix();
    FValue Postfix(FValue Value);
    FValue Primary();
    FValue Named();

    // Values in the text
    FValue Literal(const FTokenizedText& From, const FToken& Token, UBOOL IsNegative) const;
    FValue Constant(const UConst* Const) const;
    FValue Triple(const FToken& Word);
    FValue Reference(const FToken& ClassName);
    FValue New();
    FValue Count(UBOOL IsEnum);

    // Variables
    FValue Variable(const UProperty* Property, FCode Code, UBOOL IsConst = 0) const;
    FValue NamedVariable(const FToken& Name) const;
    FValue Member(const FValue& Owner);
    FValue DefaultMember(const FValue& Owner);
    FValue Element(const FValue& Array, const FToken& Place);
    void CheckObject(const FToken& Place) const;

    // Calls
    enum EWay
    {
        WAY_Virtual, // by the object's state and class
        WAY_Global,  // by its class
        WAY_Exact    // this very function
    };
    static FValue CallWith(UFunction* Function, FOperands Parms, EWay Way = WAY_Virtual);
    FValue ApplySingle(const FOperator& Operator, EOperatorForm Form, const FValue& Value,
                       const FToken& Place) const;
    FValue Call(UFunction* Function, const FToken& Name, EWay Way);
    FCode Argument(const UProperty* Parm, const FToken& Name);
    void CheckClosed();
    FValue SuperCall(const FToken& Word);
    void CheckBaseCall(const FToken& Word) const;
    FValue MemberCall(const FValue& Owner, const FToken& Name);
    FValue CallOrCast(const FToken& Name);

    // Conversions
    FValue Conversion(const FToken& Name);
    FCode ToText(const FValue& Value, const FToken& Place) const;
    static UBOOL AreRelated(const FType& A, const FType& B); // of two objects: whether one can be the other

    INT Depth = 0;

    // The last argument that was begun
    const FToken* ArgumentStart = nullptr;
    FType ArgumentType;
};

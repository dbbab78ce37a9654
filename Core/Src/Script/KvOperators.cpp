// Token handlers of the operators on numbers.

#include "KvEvaluate.h"

// Stores an operator's value in the caller's result. T is the type of the computed expression, not
// of the operands, so a comparison of two floats arrives here as a bool.
template<class T>
static void PutResult(void* Result, T Value)
{
    // A bool is widened to a whole UBOOL. Writing only its own size could leave old bytes in the
    // rest of the result, and false would then read as true.
    if constexpr (std::is_same_v<T, bool>)
        *static_cast<UBOOL*>(Result) = Value;
    else
        *static_cast<T*>(Result) = Value;
}

#define KV_UNARY(Name, Type, Value)                                                                          \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        const Type A = Stack.Parm<Type>();                                                                   \
        Stack.FinishParms();                                                                                 \
        PutResult(Result, Value);                                                                            \
    }
// A and B are read in separate statements because both calls of Parm advance the same position in
// the script. As arguments of one call their order would be open, and the operands of A - B could
// change places.
#define KV_BINARY(Name, Type, Value)                                                                         \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        const Type A = Stack.Parm<Type>();                                                                   \
        const Type B = Stack.Parm<Type>();                                                                   \
        Stack.FinishParms();                                                                                 \
        PutResult(Result, Value);                                                                            \
    }
// The variable is read only after B was evaluated, so the operator sees changes that B makes. If x
// is 1 and f sets it to 5 and returns 2, then x += f() stores and yields 7.
#define KV_ASSIGNMENT(Name, Type, TypeB, Value)                                                              \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        TParmRef<Type> Variable = Stack.ParmRef<Type>();                                                     \
        const TypeB B = Stack.Parm<TypeB>();                                                                 \
        Stack.FinishParms();                                                                                 \
        const Type A = *Variable;                                                                            \
        PutResult(Result, *Variable = Value);                                                                \
    }
// Old and New exist so that Yielded can choose between them. With A at 5, both AddAdd operators
// store 6, but AddAdd_Int yields 5 and AddAdd_PreInt yields 6.
#define KV_INCREMENT(Name, Type, Value, Yielded)                                                             \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        TParmRef<Type> Variable = Stack.ParmRef<Type>();                                                     \
        Stack.FinishParms();                                                                                 \
        const Type A = *Variable;                                                                            \
        [[maybe_unused]] const Type Old = A, New = Value;                                                    \
        *Variable = New;                                                                                     \
        PutResult(Result, Yielded);                                                                          \
    }
#include "KvOperators.h"

// ---- Short-circuit operators -------------------------------------------------------------------------------

// Evaluates the operator && or ||. If the first operand equals Deciding, the second one is skipped. In the
// script, a skip token and the length of the second operand stand between the operands.
static UBOOL ShortCircuit(FFrame& Stack, UBOOL Deciding)
{
    const UBOOL A = Stack.Parm<UBOOL>() != 0;
    if (*Stack.Code != EX_Skip)
        Stack.Log(NAME_Critical, TEXT("An operator lacks its second operand"));
    Stack.Code++;
    const INT Length = Stack.ReadWord();
    if (A == Deciding)
    {
        // The length counts from the start of the second operand. With a skip token at offset 20,
        // the length stands at 21 and the operand at 23. A length of 7, for a bool variable of 6
        // bytes and the end token, leads to 30.
        Stack.Code = FEvaluator::HandleDebugInfo(Stack.Code + Length, Stack);
        return A;
    }
    const UBOOL B = Stack.Parm<UBOOL>() != 0;
    // Here the end token of the parameters is still ahead, so one byte is stepped over. The other
    // path needs no such step, because the length includes that token.
    Stack.Code = FEvaluator::HandleDebugInfo(Stack.Code + 1, Stack);
    return B;
}

void UObject::execAndAnd_BoolBool(FFrame& Stack, void* Result)
{
    *static_cast<UBOOL*>(Result) = ShortCircuit(Stack, 0);
}

void UObject::execOrOr_BoolBool(FFrame& Stack, void* Result)
{
    *static_cast<UBOOL*>(Result) = ShortCircuit(Stack, 1);
}

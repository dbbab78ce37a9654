#pragma once
// Natives that compute something from their parameters, one line each. A reference is the caller's variable; a text
// that is only read stays where it is.
//
//     KV_FUNCTION(FLOAT, Square, (FLOAT A), A * A)
//     KV_FUNCTION(BYTE, AddEqual_ByteByte, (BYTE& A, BYTE B), A += B)
//     KV_FUNCTION(INT, Len, (const FString& S), S.Len())
//
// A conversion is a token: no end of a parameter list follows its operand.
//
//     KV_CONVERSION(FVector, RotatorToVector, (FRotator R), R.Vector())

#include "KvTextParm.h"

template<class T, size_t Index>
struct TNativeParm
{
    explicit TNativeParm(FFrame& Stack) : Value(Stack.Parm<T>()) {}
    T&& Get() { return std::move(Value); }
    T Value;
};
template<class T, size_t Index>
struct TNativeParm<T&, Index>
{
    explicit TNativeParm(FFrame& Stack) : Variable(Stack.ParmRef<T>()) {}
    T& Get() { return *Variable; }
    TParmRef<T> Variable;
};

template<size_t Index>
struct TNativeParm<const FString&, Index>
{
    explicit TNativeParm(FFrame& Stack) : Text(Stack) {}
    const FString& Get() { return *Text; }
    FTextParm Text;
};

enum class ENativeForm
{
    Function,
    Conversion
};

template<ENativeForm Form, class TResult, class... T, size_t... Index>
void RunNative(FFrame& Stack, void* Result, TResult (*Function)(T...), std::index_sequence<Index...>)
{
    // Bases are constructed in their order, so the parameters are read in theirs.
    struct FParms : TNativeParm<T, Index>...
    {
        explicit FParms(FFrame& Stack) : TNativeParm<T, Index>(Stack)... {}
    };
    FParms Parms(Stack);
    if constexpr (Form == ENativeForm::Function)
        Stack.FinishParms();
    if constexpr (std::is_void_v<TResult>)
        Function(Parms.TNativeParm<T, Index>::Get()...);
    else
        *static_cast<TResult*>(Result) = Function(Parms.TNativeParm<T, Index>::Get()...);
}
template<ENativeForm Form, class TResult, class... T>
void RunNative(FFrame& Stack, void* Result, TResult (*Function)(T...))
{
    RunNative<Form>(Stack, Result, Function, std::index_sequence_for<T...>());
}

#define KV_COMPUTE(Form, Type, Name, Parms, ...)                                                             \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        RunNative<ENativeForm::Form>(                                                                        \
            Stack, Result, +[] Parms -> Type { return __VA_ARGS__; });                                       \
    }
#define KV_FUNCTION(Type, Name, Parms, ...) KV_COMPUTE(Function, Type, Name, Parms, __VA_ARGS__)
#define KV_CONVERSION(Type, Name, Parms, ...) KV_COMPUTE(Conversion, Type, Name, Parms, __VA_ARGS__)

#pragma once
// Native functions, written like any other member:
//
//     KV_FUNCTION(UBOOL, ALamp, Light, (FLOAT Seconds, std::optional<FVector> Place, AActor*& Lit))
//     {
//         Lit = FindNext(Place.value_or(Location));
//         return Lit != nullptr;
//     }
//
// The class's member table declares the function to script. If the C++ types don't match the declaration,
// compiling fails; KvDeclaredType.h lists the types. A parameter that the caller left out is an empty
// optional, or zero. Out parameters are written back when the function returns; assigning an object of the
// wrong class to the caller's variable is a fatal script error.
//
// Iterators take the frame and run the loop's body for each object:
//
//     KV_FUNCTION(void, ALamp, AllLit, (FFrame& Stack, TParmRef<AActor*>& Out))
//     {
//         for (FIteratorLoop Loop(Stack); AActor* Next = FindNext();)
//         {
//             Out = Next;
//             if (!Loop.RunBody())
//                 return;
//         }
//     }
//
// A function that only computes a value from its parameters fits on one line:
//
//     KV_FORMULA(FColor, AActor, Add_ColorColor, (FColor A, FColor B), A + B)

#include "Core.h"
#include "Script/KvDeclaredType.h"

// A read-only string parameter. It refers to the caller's variable instead of copying it, unless a later
// parameter could change that variable.
class CORE_API FTextParm
{
public:
    explicit FTextParm(FFrame& Stack);
    FTextParm(const FTextParm&) = delete;
    FTextParm& operator=(const FTextParm&) = delete;

    const FString& operator*() const { return Variable ? *Variable : Value; }

private:
    const FString* Variable = nullptr;
    FString Value;
};

enum class ENativeForm
{
    Function,
    // A function that runs no script. Its out parameters are references to the caller's variables, because no
    // script can move these variables during the call. Other functions get copies, which are written back at
    // the end.
    Formula,
    // A function that converts a value to another type, such as int to float. In the bytecode of a call, a
    // token normally marks the end of the parameters. The call of a conversion has no such token, because a
    // conversion always has exactly one parameter. Like a Formula, a conversion runs no script, so it can use
    // the caller's variable without copying it.
    Conversion
};

// ---- Parameters --------------------------------------------------------------------------------------------

template<bool InPlace, class T>
struct TNativeParm
{
    explicit TNativeParm(FFrame& Stack) : Value(Stack.Parm<std::remove_cvref_t<T>>()) {}
    T&& Get() { return static_cast<T&&>(Value); }
    void Finish() {}
    std::remove_cvref_t<T> Value;
};

template<bool InPlace, class T>
struct TNativeParm<InPlace, std::optional<T>>
{
    explicit TNativeParm(FFrame& Stack)
    {
        const UBOOL IsGiven = Stack.HasParm();
        const T Given = Stack.Parm<T>();
        if (IsGiven)
            Value = Given;
    }
    std::optional<T>&& Get() { return std::move(Value); }
    void Finish() {}
    std::optional<T> Value;
};

template<class T>
requires(!std::is_const_v<T>) struct TNativeParm<false, T&>
{
    explicit TNativeParm(FFrame& Stack) : Variable(Stack.ParmRef<T>()), Value(Variable.GetValue()) {}
    T& Get() { return Value; }
    void Finish() { Variable = Value; }
    TParmRef<T> Variable;
    T Value;
};
template<class T>
requires(!std::is_const_v<T>) struct TNativeParm<true, T&>
{
    explicit TNativeParm(FFrame& Stack) : Variable(Stack.ParmRef<T>()) {}
    T& Get() { return *Variable; }
    void Finish() {}
    TParmRef<T> Variable;
};
template<>
struct TNativeParm<true, const FString&>
{
    explicit TNativeParm(FFrame& Stack) : Text(Stack) {}
    const FString& Get() { return *Text; }
    void Finish() {}
    FTextParm Text;
};

template<class T>
struct TNativeParm<false, TParmRef<T>&>
{
    explicit TNativeParm(FFrame& Stack) : Variable(Stack.ParmRef<T>()) {}
    TParmRef<T>& Get() { return Variable; }
    void Finish() {}
    TParmRef<T> Variable;
};
template<>
struct TNativeParm<false, FFrame&>
{
    explicit TNativeParm(FFrame& InStack) : Stack(InStack) {}
    FFrame& Get() { return Stack; }
    void Finish() {}
    FFrame& Stack;
};

template<class TParm, size_t Index>
struct TNumbered : TParm
{
    using TParm::TParm;
};

template<class T>
constexpr bool IsOutParm = std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;

// ---- Calling and defining native functions -----------------------------------------------------------------

template<ENativeForm Form, class TClass, class TResult, class... T, size_t... Index>
void RunNative(TClass* Object, FFrame& Stack, void* Result, TResult (TClass::*Body)(T...),
               std::index_sequence<Index...>)
{
    constexpr bool InPlace = Form != ENativeForm::Function;
    // Reads the parameters from the bytecode, which contains them in the order of their declaration. C++
    // doesn't fix the order in which the arguments of a call are evaluated, but it constructs base classes in
    // order. So each parameter is a base class of FParms, and its constructor reads the value.
    struct FParms : TNumbered<TNativeParm<InPlace, T>, Index>...
    {
        explicit FParms(FFrame& Stack) : TNumbered<TNativeParm<InPlace, T>, Index>(Stack)... {}
    };
    FParms Parms(Stack);
    if constexpr (Form != ENativeForm::Conversion)
        Stack.FinishParms();
    // Several out parameters can be elements of the same dynamic array, as in the call F(A[0], A[9]). Script
    // that ran while the parameters were read may have emptied this array. Each parameter has a function Get,
    // which returns a reference to the element. If the element is missing, Get first adds it again. This can
    // move the whole array in memory, and then references from earlier calls are invalid. So Get is called
    // twice for each parameter: the first calls, here, add all missing elements. The second calls no longer
    // move the array, and pass the references to the native function.
    constexpr bool HasSeveralOutParms = (0 + ... + int(IsOutParm<T>)) > 1;
    if constexpr (InPlace && HasSeveralOutParms)
        (void(static_cast<TNumbered<TNativeParm<InPlace, T>, Index>&>(Parms).Get()), ...);
    if constexpr (std::is_void_v<TResult>)
        (Object->*Body)(static_cast<TNumbered<TNativeParm<InPlace, T>, Index>&>(Parms).Get()...);
    else
    {
        TResult Value =
            (Object->*Body)(static_cast<TNumbered<TNativeParm<InPlace, T>, Index>&>(Parms).Get()...);
        if (Result) // Result is null if a package declares the function without a result
            *static_cast<TResult*>(Result) = std::move(Value);
    }
    (static_cast<TNumbered<TNativeParm<InPlace, T>, Index>&>(Parms).Finish(), ...);
}
template<ENativeForm Form, class TClass, class TResult, class... T>
void RunNative(TClass* Object, FFrame& Stack, void* Result, TResult (TClass::*Body)(T...))
{
    RunNative<Form>(Object, Stack, Result, Body, std::index_sequence_for<T...>());
}

// Defines a native function. Its body is a specialisation of the class's member template NativeBody, so the
// class needs no declaration for it.
#define KV_NATIVE_BODY(Form, Type, TClass, Name, Parms)                                                      \
    template<>                                                                                               \
    inline Type TClass::NativeBody<&TClass::exec##Name> Parms;                                               \
    void TClass::exec##Name(FFrame& Stack, void* Result)                                                     \
    {                                                                                                        \
        guardtext(#TClass "::exec" #Name);                                                                   \
        RunNative<ENativeForm::Form>(                                                                        \
            this, Stack, Result,                                                                             \
            static_cast<Type(TClass::*) Parms>(&TClass::NativeBody<&TClass::exec##Name>));                   \
        KV_UNGUARD(appUnwindCall(Stack));                                                                    \
    }                                                                                                        \
    template<>                                                                                               \
    inline Type TClass::NativeBody<&TClass::exec##Name> Parms
#define KV_CHECK_NATIVE(Type, TClass, Name, Parms)                                                           \
    static_assert(IsDeclaredAs<Type Parms>(TClass::Declared_##Name),                                         \
                  "The member table of " #TClass " declares " #Name " otherwise");

#define KV_FUNCTION(Type, TClass, Name, Parms)                                                               \
    KV_CHECK_NATIVE(Type, TClass, Name, Parms)                                                               \
    KV_NATIVE_BODY(Function, Type, TClass, Name, Parms)
#define KV_FORMULA(Type, TClass, Name, Parms, ...)                                                           \
    KV_CHECK_NATIVE(Type, TClass, Name, Parms)                                                               \
    KV_NATIVE_BODY(Formula, Type, TClass, Name, Parms)                                                       \
    {                                                                                                        \
        return __VA_ARGS__;                                                                                  \
    }

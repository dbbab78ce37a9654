#pragma once
// Evaluates the expressions in the bytecode of scripts.
//
// The first byte of each expression is its token, which tells what kind of expression it is. The table
// GNatives contains a handler function for each token. Any module can call these handlers through
// FFrame::Step. The library Core itself uses the class FEvaluator instead, which is faster and safer: it
// accesses variables in place, keeps small values in registers, and checks each value's type against its
// destination before anything is written.

#include "KvLimits.h"

// Makes a function take its parameters in registers. Also aligns it to a cache line, because its speed would
// otherwise depend on the size of the code in front of it.
#define KV_REGISTERS __attribute__((regparm(3), aligned(64)))
#define KV_INLINE inline __attribute__((always_inline))

// Truncates the product or quotient of an int and a float, such as that of "Health *= 0.7". Rounds it to a float
// first, as int(Health * 0.7) does: 0.7 is stored as 0.69999999, but 100 must become 70. Only floats below 2^24
// are exact to the unit.
inline INT TruncateResult(DOUBLE Result)
{
    return appTrunc(std::fabs(Result) < 1 << 24 ? DOUBLE(FLOAT(Result)) : Result);
}

// ---- Destinations of values --------------------------------------------------------------------------------

// Copies one value, or all elements of a static array.
void CopyValue(const FValueType& Type, void* Dest, const void* Src);

// The place in memory to which the value of an expression is written, and the type that this value must have.
class FTarget
{
public:
    FTarget(void* InAddress, const FValueType& InType) : Address(static_cast<BYTE*>(InAddress)), Type(InType)
    {
    }

    // Makes a target for an expression whose value can have any type. The value's type and size aren't
    // checked, so the memory at InAddress must be large enough for it.
    explicit FTarget(void* InAddress) : FTarget(InAddress, {VALUE_None, 0, nullptr}) {}

    // Returns the address to which the caller must write a value of the type ValueType. It is a fatal script
    // error if the destination needs another type.
    void* Accept(FFrame& Stack, const FValueType& ValueType)
    {
        if (Type.Kind == ValueType.Kind && Type.Kind <= VALUE_String && !IsScratch) [[likely]]
            return Address;
        return AcceptOther(Stack, ValueType);
    }

    // Returns the address to which the native function with this number writes its result; null if it returns
    // nothing.
    void* AcceptFromNative(FFrame& Stack, INT Number);

    // Stores an empty value, because the script accessed a member of None. Size is the value's size according
    // to the script.
    void Clear(INT Size);

protected:
    void* AcceptOther(FFrame& Stack, const FValueType& ValueType);

    BYTE* Address;
    FValueType Type;
    UBOOL IsScratch = 0;
};

// A temporary for a value of any type. The destructor destroys the value.
class FScratch : public FTarget
{
public:
    FScratch() : FTarget(nullptr) { IsScratch = 1; }
    ~FScratch()
    {
        if (Address)
            Release();
    }
    FScratch(const FScratch&) = delete;
    FScratch& operator=(const FScratch&) = delete;

    BYTE* GetData() { return Address; } // returns the value's address; null if the expression had no value
    const FValueType& GetType() const { return Type; }

    // At least this many bytes of a temporary can be read, whatever its type is: the bytes behind a shorter
    // value are zero. So a switch statement can compare values of different sizes, such as a byte and an int.
    static constexpr INT MinReadableSize = 12;

private:
    friend class FTarget;
    void* Allocate(const FValueType& ValueType);
    void Release();

    alignas(8) BYTE SmallBuffer[48];
};

// ---- Variables in bytecode ---------------------------------------------------------------------------------

// Reads an operand of the bytecode without advancing the code position
template<class T>
KV_INLINE T Peek(const BYTE* Code)
{
    T Value;
    std::memcpy(static_cast<void*>(&Value), Code, sizeof(T));
    return Value;
}

// Returns whether an object has a property. This must be checked before each access, because the code may
// have been compiled for another class.
inline UBOOL HasProperty(const UObject* Object, const UProperty* Property)
{
    const UObject* Owner = Property->GetOuter();
    return Object->GetClass() == Owner || Object->GetClass()->IsChildOf(static_cast<const UStruct*>(Owner));
}

// Returns whether a property has an offset, which it gets when it is linked. An untrusted package can contain
// code for a property that was never linked.
inline UBOOL IsLinked(const UProperty* Property)
{
    return Property->ValueKind != VALUE_None;
}

// Returns whether a member is read-only, because native code relies on it, such as an object's class.
// Compilers refuse to write these members, but packages are untrusted.
inline UBOOL IsReadOnly(const UProperty* Property)
{
    constexpr DWORD Flags = PROP_Native | PROP_Const;
    return (Property->PropertyFlags & Flags) == Flags;
}

// Returns whether a permission check is needed before script writes to Property. Code is the function or
// state that writes. Members with the flag PROP_Guarded always need the check. They belong to objects such as
// the console, which still exist after the player has left a server. Const and config members of installed
// classes need the check only if Code comes from a server.
UBOOL IsGuarded(const UStruct* Code, const UProperty* Property);

// The number of bytes that a variable takes in the bytecode: one for the token, and the others for the
// pointer to the variable's property.
constexpr INT VARIABLE_Length = 1 + sizeof(UProperty*);

// A Context token accesses a member of another object, such as Owner.Weapon. Behind the token are the object
// expression, two numbers and the member expression. The numbers are the length of the member expression and
// the size of its value. This constant is the number of bytes that both numbers occupy.
constexpr INT CONTEXT_Length = sizeof(_WORD) + sizeof(BYTE);

// Returns the address of the variable that the expression at Code names: a variable of the running function,
// or a member of Context. Returns null for all other expressions. The caller then uses FEvaluator::Locate,
// which handles every expression and reports errors.
//
// Before using the address, the caller must check the property with IsLinked, or compare its ValueKind with
// the expected one. The reason is that code in an untrusted package can name a property that was never
// linked. Such a property has no valid offset, so the address would be wrong.
KV_INLINE BYTE* FindVariable(const BYTE* Code, const FFrame& Stack, UObject* Context)
{
    const UProperty* Property = Peek<UProperty*>(Code + 1);
    if (*Code == EX_LocalVariable)
        return Property && Property->GetOuter() == Stack.Node ? Stack.Locals + Property->Offset : nullptr;
    if (*Code == EX_InstanceVariable && Property && HasProperty(Context, Property))
        return reinterpret_cast<BYTE*>(Context) + Property->Offset;
    return nullptr;
}

// ---- Expressions and statements ----------------------------------------------------------------------------

// Evaluates the expression at a frame's Code and advances Code. Functions that take the code position as a
// parameter return the new position, so that it can stay in a register.
class FEvaluator
{
public:
    // Functions that evaluate expressions. Variables and calls without an explicit object refer to the
    // context object.
    static void Evaluate(UObject* Context, FFrame& Stack, FTarget& Target);
    // like Evaluate, but also checks that a resulting object is of the required class
    static void EvaluateInto(FFrame& Stack, void* Address, const FValueType& Type);

    // Evaluates an expression that yields a byte, number, name or object. Returns Default if there is no
    // value, for example because the caller of a function has left out an optional parameter.
    static DWORD EvaluateScalar(UObject* Context, FFrame& Stack, EValueKind Kind, DWORD Default = 0);
    static INT Number(FFrame& Stack) { return INT(EvaluateScalar(Stack.Object, Stack, VALUE_Number)); }
    static UObject* Object(UObject* Context, FFrame& Stack)
    {
        return reinterpret_cast<UObject*>(EvaluateScalar(Context, Stack, VALUE_Object));
    }

    // Evaluates a number expression, and writes the result to Address. Leaves Address unchanged if the
    // expression has no value. This is a fast path that doesn't call the token handlers in GNatives. So it
    // must not be used once a module has replaced one of them (FReplacedTokens::HasAny).
    static BYTE* EvaluateNumberInto(BYTE* Code, FFrame& Stack, DWORD* Address);

    // Finds the variable that the expression names. If the expression is no variable, stores its value in
    // Values.
    static void Locate(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    // reads the value of a script variable that Locate has found
    static void Fetch(FFrame& Stack, FVariable& Variable, FTarget& Target);

    // Finds the variable that an expression names, like Locate, but for writing to it later. Script that runs
    // in the meantime, for example to compute the new value, can move the variable if it is in a dynamic
    // array. So Variable also remembers the array and the index, and FVariable::GetAddress finds the variable
    // again. Also checks whether script may write to the variable.
    static void LocateToWrite(FFrame& Stack, FVariable& Variable, FTarget& Values)
    {
        Variable.IsForWriting = 1;
        Locate(Stack.Object, Stack, Variable, Values);
    }

    // Evaluates a variable, and sets GProperty and GPropAddr for the caller.
    static void RunVariable(UObject* Context, FFrame& Stack, void* Result);

    // Functions that run statements
    // runs a function's statements until it returns, or until a "stop" statement ends it
    static void RunStatements(FFrame& Stack);
    static void Let(FFrame& Stack);
    static void LetBool(FFrame& Stack);

    // Functions that run a function call in the bytecode. ReadFunction reads the beginning of a call, and
    // returns the function that is called.
    static UFunction* ReadFunction(UObject* Context, FFrame& Stack);
    static void Call(UObject* Context, FFrame& Stack, UFunction* Function, FTarget& Target);
    // skips the token that ends a call's parameters, and debug information that can follow it
    static void FinishCall(FFrame& Stack);
    static BYTE* FinishCall(BYTE* Code, FFrame& Stack);

    // Returns whether debug information begins at this position of the bytecode. It can follow a function
    // call.
    static UBOOL IsDebugInfo(const BYTE* Code)
    {
        return *Code == EX_DebugInfo && Peek<INT>(Code + 1) == DEBUGINFO_VERSION;
    }
    static BYTE* HandleDebugInfo(BYTE* Code, FFrame& Stack);
    // Passes the debug information at Code to the debugger, if there is one, and moves Code behind it.
    static void RunDebugInfo(FFrame& Stack);

    // Functions that check types
    static UBOOL IsSameType(const UProperty* A, const UProperty* B);
    static void CheckClass(FFrame& Stack, void* Address,
                           const FValueType& Type); // reports an object of a class that Type doesn't allow

private:
    KV_REGISTERS static BYTE* ComputeNumberInto(BYTE* Code, FFrame& Stack, DWORD* Address);
    static UObject* ContextObject(UObject* Context, FFrame& Stack, FTarget& Values);
    static KV_INLINE void LocateVariable(UObject* Context, FFrame& Stack, FVariable& Variable);
    static void LocateMember(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    static void LocateElement(UObject* Context, FFrame& Stack, FVariable& Variable);
    static void LocateDynamicElement(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    static void RunNative(UObject* Context, FFrame& Stack, FTarget& Target);
    static void RunReplaced(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Target);
};

KV_INLINE BYTE* FEvaluator::EvaluateNumberInto(BYTE* Code, FFrame& Stack, DWORD* Address)
{
    const BYTE* Variable = *Code == EX_LocalVariable ? FindVariable(Code, Stack, nullptr) : nullptr;
    if (!Variable || Peek<UProperty*>(Code + 1)->ValueKind != VALUE_Number)
        return ComputeNumberInto(Code, Stack, Address);
    *Address = *reinterpret_cast<const DWORD*>(Variable);
    return Code + VARIABLE_Length;
}

KV_INLINE BYTE* FEvaluator::FinishCall(BYTE* Code, FFrame& Stack)
{
    if (Code[0] == EX_EndFunctionParms && Code[1] != EX_DebugInfo) [[likely]]
        return Code + 1;
    Stack.Code = Code;
    FinishCall(Stack);
    return Stack.Code;
}

KV_INLINE BYTE* FEvaluator::HandleDebugInfo(BYTE* Code, FFrame& Stack)
{
    if (!IsDebugInfo(Code)) [[likely]]
        return Code;
    Stack.Code = Code;
    RunDebugInfo(Stack);
    return Stack.Code;
}

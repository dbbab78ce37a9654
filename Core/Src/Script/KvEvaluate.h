#pragma once
// How expressions are evaluated inside the library.
//
// Every token has a handler in the table of natives, and any code may run it through FFrame::Step. The library
// itself goes another way, for speed and for safety: it reaches variables in place, keeps small values in
// registers, and lets each value show its type to the place that it goes to before anything is written.

#include "KvLimits.h"

// For functions that hand the position in the code over in a register. Each begins a cache line, so that its speed
// doesn't change with the code before it.
#define KV_REGISTERS __attribute__((regparm(3), aligned(64)))
#define KV_INLINE inline __attribute__((always_inline))

// ---- Where values go ---------------------------------------------------------------------------------------

// Copies one value, or all elements of a static array.
void CopyValue(const FValueType& Type, void* Dest, const void* Src);

// The place of a value, and the type that it must have.
class FTarget
{
public:
    FTarget(void* InPlace, const FValueType& InType) : Place(static_cast<BYTE*>(InPlace)), Type(InType) {}

    // The caller vouches for the room.
    explicit FTarget(void* InPlace) : FTarget(InPlace, {VALUE_None, 0, nullptr}) {}

    // Where to write a value of this type. One that doesn't fit is a fatal script error.
    void* Accept(FFrame& Stack, const FValueType& Value)
    {
        if (Type.Kind == Value.Kind && Type.Kind <= VALUE_String && !IsScratch) [[likely]]
            return Place;
        return AcceptOther(Stack, Value);
    }

    // The same for what a numbered native returns; null if that is nothing
    void* AcceptFromNative(FFrame& Stack, INT Number);

    // The expression ended at None; Size is what the script says about its value.
    void Clear(INT Size);

protected:
    void* AcceptOther(FFrame& Stack, const FValueType& Value);

    BYTE* Place;
    FValueType Type;
    UBOOL IsScratch = 0;
};

// Takes a value of any type, and destroys it in the end.
class FScratch : public FTarget
{
public:
    FScratch() : FTarget(nullptr) { IsScratch = 1; }
    ~FScratch()
    {
        if (Place)
            Release();
    }
    FScratch(const FScratch&) = delete;
    FScratch& operator=(const FScratch&) = delete;

    BYTE* GetData() { return Place; } // null if there was no value
    const FValueType& GetType() const { return Type; }

    static constexpr INT ClearedSize = 12; // at least; behind a shorter value stand zeros

private:
    friend class FTarget;
    void* Allocate(const FValueType& Value);
    void Release();

    alignas(8) BYTE Room[48];
};

// ---- Variables in the code ---------------------------------------------------------------------------------

// An operand that isn't read yet
template<class T>
KV_INLINE T Peek(const BYTE* Code)
{
    T Value;
    std::memcpy(static_cast<void*>(&Value), Code, sizeof(T));
    return Value;
}

// Whether an object has a property: the code may have been compiled for another class.
inline UBOOL HasProperty(const UObject* Object, const UProperty* Property)
{
    const UObject* Owner = Property->GetOuter();
    return Object->GetClass() == Owner || Object->GetClass()->IsChildOf(static_cast<const UStruct*>(Owner));
}

// One that was never linked has none: packages may come from anywhere.
inline UBOOL HasPlace(const UProperty* Property)
{
    return Property->ValueKind != VALUE_None;
}

// Members that native code relies on, such as an object's class, can't be written. No compiler does it, but packages
// may come from anywhere.
inline UBOOL IsReadOnly(const UProperty* Property)
{
    constexpr DWORD Flags = PROP_Native | PROP_Const;
    return (Property->PropertyFlags & Flags) == Flags;
}

// Whether writing a member takes a look at who does it: MayWrite
UBOOL IsGuarded(const UStruct* Code, const UProperty* Property);

constexpr INT NAMED_Length = 1 + sizeof(UProperty*); // of a token that names a variable, and its operand

// The variable that a token names, if it is the function's or the object's and belongs there. Otherwise null:
// FEvaluator::Locate knows the other tokens, and tells what is wrong. Callers that take any type ask HasPlace, too.
KV_INLINE BYTE* FindNamed(const BYTE* Code, const FFrame& Stack, UObject* Context)
{
    const UProperty* Property = Peek<UProperty*>(Code + 1);
    if (*Code == EX_LocalVariable)
        return Property && Property->GetOuter() == Stack.Node ? Stack.Locals + Property->Offset : nullptr;
    if (*Code == EX_InstanceVariable && Property && HasProperty(Context, Property))
        return reinterpret_cast<BYTE*>(Context) + Property->Offset;
    return nullptr;
}

// ---- Expressions and statements ----------------------------------------------------------------------------

// Runs what stands at a frame's Code, and moves Code behind it. Functions that are given the position and return the
// new one do the same in registers.
class FEvaluator
{
public:
    // Values. Variables and calls that name no object belong to the context object.
    static void Evaluate(UObject* Context, FFrame& Stack, FTarget& Target);
    static void EvaluateInto(FFrame& Stack, void* Place, const FValueType& Type); // checks an object's class

    // That of a byte, number, name or object; an expression without a value gives the default.
    static DWORD Scalar(UObject* Context, FFrame& Stack, EValueKind Kind, DWORD Default = 0);
    static INT Number(FFrame& Stack) { return INT(Scalar(Stack.Object, Stack, VALUE_Number)); }
    static UObject* Object(UObject* Context, FFrame& Stack)
    {
        return reinterpret_cast<UObject*>(Scalar(Context, Stack, VALUE_Object));
    }

    // The fast road for numbers: only while no token is replaced (KvNativeTable.h). An expression without a value
    // leaves the place as it was.
    static BYTE* NumberInto(BYTE* Code, FFrame& Stack, DWORD* Place);

    // Finds the variable that the expression names. Of any other expression the value goes to Values.
    static void Locate(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    static void Fetch(FFrame& Stack, FVariable& Variable, FTarget& Target); // reads one that was found

    // The same for a variable that is written, when script may have moved it
    static void LocateToWrite(FFrame& Stack, FVariable& Variable, FTarget& Values)
    {
        Variable.IsWritten = 1;
        Locate(Stack.Object, Stack, Variable, Values);
    }

    // Runs a token that may name a variable for a caller that knows GProperty and GPropAddr.
    static void RunVariable(UObject* Context, FFrame& Stack, void* Result);

    // Statements
    static void RunStatements(FFrame& Stack); // up to a return, or until the code is stopped
    static void Let(FFrame& Stack);
    static void LetBool(FFrame& Stack);

    // Calls
    static UFunction* ReadFunction(UObject* Context, FFrame& Stack); // of the call token at Code
    static void Call(UObject* Context, FFrame& Stack, UFunction* Function, FTarget& Target);
    static void FinishCall(FFrame& Stack); // the end of the parameters, and debug information behind it
    static BYTE* FinishCall(BYTE* Code, FFrame& Stack);

    // Debug information. What was skipped may have left it behind.
    static UBOOL IsDebugInfo(const BYTE* Code)
    {
        return *Code == EX_DebugInfo && Peek<INT>(Code + 1) == DEBUGINFO_VERSION;
    }
    static BYTE* PassDebugInfo(BYTE* Code, FFrame& Stack);
    static void RunDebugInfo(FFrame& Stack); // as a statement

    // Types
    static UBOOL IsSameType(const UProperty* A, const UProperty* B);
    static void CheckClass(FFrame& Stack, void* Place,
                           const FValueType& Type); // does nothing for other values

private:
    KV_REGISTERS static BYTE* ComputedInto(BYTE* Code, FFrame& Stack, DWORD* Place);
    static UObject* ContextObject(UObject* Context, FFrame& Stack, FTarget& Values);
    static KV_INLINE void LocateNamed(UObject* Context, FFrame& Stack, FVariable& Variable);
    static void LocateMember(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    static void LocateElement(UObject* Context, FFrame& Stack, FVariable& Variable);
    static void LocateDynamicElement(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Values);
    static void RunNative(UObject* Context, FFrame& Stack, FTarget& Target);
    static void RunReplaced(UObject* Context, FFrame& Stack, FVariable& Variable, FTarget& Target);
};

KV_INLINE BYTE* FEvaluator::NumberInto(BYTE* Code, FFrame& Stack, DWORD* Place)
{
    const BYTE* Variable = *Code == EX_LocalVariable ? FindNamed(Code, Stack, nullptr) : nullptr;
    if (!Variable || Peek<UProperty*>(Code + 1)->ValueKind != VALUE_Number)
        return ComputedInto(Code, Stack, Place);
    *Place = *reinterpret_cast<const DWORD*>(Variable);
    return Code + NAMED_Length;
}

KV_INLINE BYTE* FEvaluator::FinishCall(BYTE* Code, FFrame& Stack)
{
    if (Code[0] == EX_EndFunctionParms && Code[1] != EX_DebugInfo) [[likely]]
        return Code + 1;
    Stack.Code = Code;
    FinishCall(Stack);
    return Stack.Code;
}

KV_INLINE BYTE* FEvaluator::PassDebugInfo(BYTE* Code, FFrame& Stack)
{
    if (!IsDebugInfo(Code)) [[likely]]
        return Code;
    Stack.Code = Code;
    RunDebugInfo(Stack);
    return Stack.Code;
}

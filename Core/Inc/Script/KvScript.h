#pragma once
// The script machine's frames, its table of natives, and what a native function needs to read its parameters.

#include "Object/KvProperty.h"
#include "Platform/KvPlatform.h"

// The first byte of every expression in bytecode: its token. Natives with numbers from EX_FirstNative to 255
// are tokens themselves. Natives with larger numbers need two bytes, of which the first is EX_ExtendedNative
// or above.
enum EExprToken : INT
{
#define KV_TOKEN(Number, Name, Type) EX_##Name = Number,
#define KV_NATIVE(Number, Name, Declaration)
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
    // Tokens without a handler in the interpreter's table. The code that executes the surrounding statement
    // reads them.
    EX_Return = 0x04,
    EX_LabelTable = 0x0C,
    EX_Skip = 0x18,
    EX_IteratorExit = 0x30,
    EX_IteratorContinue = 0x31,

    EX_FirstConversion = 0x3A,
    EX_ExtendedNative = 0x60,
    EX_FirstNative = 0x70,
    EX_Max = 0x1000
};

constexpr INT DEBUGINFO_VERSION = 100;
constexpr INT CASE_Default = 0xFFFF; // marks the default case of a switch, in place of the next case's offset

// Indices of the root class's operators and functions in the table GNatives. For example, the function at
// index NATIVE_Add_IntInt adds two integers. Compiled script calls the functions by these numbers.
enum ENativeNumber : INT
{
#define KV_TOKEN(Number, Name, Type)
#define KV_NATIVE(Number, Name, Declaration) NATIVE_##Name = Number,
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
};

// ---- Native functions --------------------------------------------------------------------------------------

extern CORE_API FNativeFunc GNatives[EX_Max];
// The index of the last native function that was registered wrongly: its index in the table GNatives is out
// of range, or was already in use. 0 if there is no such function.
extern CORE_API INT GNativeDuplicate;

// Adds a native function to the table GNatives, at the index iNative. Functions that script finds by name
// aren't in the table: for them, iNative is INDEX_NONE. Always returns 0, so that a static variable can be
// initialised with a call.
CORE_API BYTE GRegisterNative(INT iNative, FNativeFunc Func);

// Tells the script machine which type of value a native function returns. iNative is the function's index in
// the table GNatives. Script can use the function's result only after this call. If there are several calls
// for one index, only the first one counts.
CORE_API void GDeclareNative(INT iNative, const UProperty* ReturnProperty);

// Adds to the error history where script has called a native function.
CORE_API void appUnwindCall(const FFrame& Stack);

// TNativeFunc turns an exec member function into a plain function. Script can call a native function on any
// object, so the plain function first checks the object's class. If it is the wrong one, appFailNative
// reports the error.
CORE_API void appFailNative(FFrame& Stack, const UObject* Context, const UClass* Class);
template<auto Member>
struct TNativeFunc;
template<class T, void (T::*Member)(FFrame&, void*)>
struct TNativeFunc<Member>
{
    static void Call(UObject* Context, FFrame& Stack, void* Result)
    {
        if constexpr (!std::is_same_v<T, UObject>)
            if (!Context->IsA(T::StaticClass())) [[unlikely]]
                appFailNative(Stack, Context, T::StaticClass());
        (static_cast<T*>(Context)->*Member)(Stack, Result);
    }
};

// Makes the member function execFunction of class TClass callable from script. Use this macro only for
// classes without a member table (KvMembers.h).
//
// Script finds the native function by its name, through the variable that this macro exports. So Number is
// normally INDEX_NONE. Only functions that end a wait, such as PollSleep, need a number that no other native
// function has: while state code waits, it is stored in FStateFrame::LatentAction.
#define KV_IMPLEMENT_NATIVE(TClass, Number, Function)                                                        \
    KV_EXPORT FNativeFunc int##TClass##exec##Function = &TNativeFunc<&TClass::exec##Function>::Call;         \
    static const BYTE Registered##TClass##exec##Function =                                                   \
        GRegisterNative(Number, &TNativeFunc<&TClass::exec##Function>::Call);

// ---- Value types and variables -----------------------------------------------------------------------------

// The type of a value. Script passes values as untyped memory, so each one is checked against its
// destination's type.
struct FValueType
{
    BYTE Kind; // kind of the value, an EValueKind
    INT Size;  // size of the value in bytes; for a static array, of one element
    // The property whose value this is. It tells more about the type than Kind and Size, such as the members
    // of a struct. It is null if the value belongs to no property, such as the result of a native function.
    const UProperty* Property;

    template<class T>
    static constexpr FValueType Of()
    {
        return {NativeKind<T>(), sizeof(T), nullptr};
    }

private:
    template<class T>
    static constexpr EValueKind NativeKind()
    {
        if constexpr (std::is_pointer_v<T>)
            return VALUE_Object;
        else if constexpr (std::is_same_v<T, FName>)
            return VALUE_Name;
        else if constexpr (std::is_base_of_v<FString, T>)
            return VALUE_String;
        else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>)
            return sizeof(T) == 1 ? VALUE_Byte : VALUE_Number;
        else
        {
            static_assert(std::is_trivially_copyable_v<T>, "Natives take no such parameter");
            return VALUE_Plain;
        }
    }
};

// The result of an expression that names a variable. Script that runs later can move the variable if it lies
// in a dynamic array, so call GetAddress for each access.
class CORE_API FVariable
{
public:
    FVariable() = default;
    ~FVariable();
    FVariable(const FVariable&) = delete;
    FVariable& operator=(const FVariable&) = delete;

    BYTE* GetAddress(); // returns null if the expression wasn't a variable
    FValueType GetType() const { return {Kind, Property->ElementSize, Property}; }

    // Assigns an object to the variable. It is a fatal script error if the variable doesn't allow the
    // object's class.
    void PutObject(FFrame& Stack, UObject* Value);

    // Access to a boolean variable, which is a single bit of a word
    UBOOL IsBit() const { return Address && Kind == VALUE_Bit; }
    UBOOL GetBit() const;
    void PutBit(UBOOL Value);

private:
    friend class FEvaluator;
    struct FElement;

    BYTE* Address = nullptr;
    const UProperty* Property = nullptr;
    BYTE Kind = VALUE_None;      // kind of the property's value, or of one array element
    UBOOL IsForWriting = 0;      // the variable is used for assignment, not only read
    FElement* Element = nullptr; // the dynamic array elements that contain the variable, innermost first
    // Element points to a linked list on the memory stack. Mark is the position that the stack had before the
    // list was allocated. The destructor returns to this position, which frees the list.
    FMemMark Mark;
};

// Returns the value of a parameter that the caller left out: zero or an empty object.
template<class T>
T GetEmptyValue()
{
    if constexpr (!std::is_trivially_copyable_v<T>)
        return T();
    else
    {
        T Value;
        std::memset(static_cast<void*>(&Value), 0, sizeof(Value));
        return Value;
    }
}

template<class T>
class TParmRef;

// ---- Stack frames, out parameters and iterators ------------------------------------------------------------

// Property and address of the variable that FFrame::Step evaluated last. GPropAddr is null if the expression
// was no variable.
extern CORE_API UProperty* GProperty;
extern CORE_API BYTE* GPropAddr;

// One activation of script code. Text written to a frame is logged as a script warning with the current
// position in the script; with the event Critical, it is a fatal error.
//
// A native function reads its parameters in the order of their declaration. KV_FUNCTION (KvNativeFunction.h)
// does the same as this code:
//
//     void UCounter::execAdd(FFrame& Stack, void* Result)
//     {
//         INT Amount = Stack.Parm<INT>();
//         FString Reason = Stack.Parm<FString>(TEXT("none")); // may be left out by the caller
//         TParmRef<INT> Total = Stack.ParmRef<INT>();         // the caller's variable
//         Stack.FinishParms();
//         *static_cast<INT*>(Result) = *Total += Amount;
//     }
struct CORE_API FFrame : public FOutputDevice
{
    UStruct* Node;     // the function, state or class whose script is running
    UObject* Object;   // the object that the script runs on
    BYTE* Code;        // next byte of Node's script; null when there is nothing to run
    BYTE* Locals;      // parameters and local variables of the running function
    FFrame* PrevFrame; // the frame of the calling function

    explicit FFrame(UObject* InObject)
        : Node(InObject ? InObject->GetClass() : nullptr)
        , Object(InObject)
        , Code(nullptr)
        , Locals(nullptr)
        , PrevFrame(nullptr)
    {
    }
    FFrame(UObject* InObject, UStruct* InNode, INT CodeOffset, void* InLocals, FFrame* InPrevFrame = nullptr)
        : Node(InNode)
        , Object(InObject)
        , Code(InNode->Script.GetData() + CodeOffset)
        , Locals(static_cast<BYTE*>(InLocals))
        , PrevFrame(InPrevFrame)
    {
    }

    void Serialize(const TCHAR* Text, EName Event) override;
    const TCHAR* Describe() const; // returns the call chain as text

    // Evaluates the expression at Code on a context object. Result must have room for its value. Prefer the
    // functions below.
    void Step(UObject* Context, void* Result)
    {
        const INT Token = *Code++;
        GNatives[Token](Context, *this, Result);
        if (!MayNameVariable(Token))
            GPropAddr = nullptr;
    }
    void RunStatement(); // evaluates the expression at Code and discards its value

    // Read an operand of the bytecode at Code, and move Code behind it. Operands are not aligned.
    template<class T>
    T Read()
    {
        T Value;
        std::memcpy(static_cast<void*>(&Value), Code, sizeof(T));
        Code += sizeof(T);
        return Value;
    }
    INT ReadInt() { return Read<INT>(); }
    FLOAT ReadFloat() { return Read<FLOAT>(); }
    INT ReadWord() { return Read<_WORD>(); }
    UObject* ReadObject() { return Read<UObject*>(); }
    FName ReadName() { return Read<FName>(); }

    // Read a native function's parameters. Booleans are read as UBOOL. If an object isn't of the requested
    // class, the result is null.
    template<class T>
    T Parm(T Default = GetEmptyValue<T>())
    {
        if constexpr (std::is_convertible_v<T*, FArray*>)
        {
            using TElement = typename T::Element;
            static_assert(!std::is_pointer_v<TElement> || std::is_same_v<TElement, UObject*>,
                          "Arrays may hold objects of any class");
            ReadArray(Default, FValueType::Of<TElement>());
        }
        else
            ReadValue(&Default, FValueType::Of<T>());
        if constexpr (std::is_pointer_v<T>)
            return Cast<std::remove_pointer_t<T>>(Default);
        else
            return Default;
    }
    // returns 0 if the caller left out the next parameter
    UBOOL HasParm() const { return *Code != EX_Nothing && *Code != EX_EndFunctionParms; }
    template<class T>
    TParmRef<T> ParmRef(T Default = GetEmptyValue<T>());
    void FinishParms();

    // Reads all remaining parameters of a call into a parameter block, so that the call can be sent to
    // another machine.
    void ReadParms(const UFunction* Function, void* Block);

    void ReadValue(void* Value, const FValueType& Type);
    void ReadArray(FArray& Array, const FValueType& Element);
    void ReadVariable(FVariable& Variable, void* Value, const FValueType& Type);

private:
    static constexpr UBOOL MayNameVariable(INT Token)
    {
        for (const INT Variable :
             {EX_LocalVariable, EX_InstanceVariable, EX_DefaultVariable, EX_DynArrayElement, EX_ClassContext,
              EX_Context, EX_ArrayElement, EX_NativeParm, EX_BoolVariable, EX_StructMember})
            if (Token == Variable)
                return 1;
        return 0;
    }
};

// Registers a running script function with the garbage collector while its parameters and locals exist. The
// collector then keeps the function's object, and all objects and names in its variables. Running statements
// of state code are registered in the same way.
class CORE_API FRunningFunction
{
public:
    explicit FRunningFunction(FFrame& InStack) : Stack(InStack), Caller(Innermost) { Innermost = this; }
    ~FRunningFunction() { Innermost = Caller; }
    FRunningFunction(const FRunningFunction&) = delete;
    FRunningFunction& operator=(const FRunningFunction&) = delete;

    static void SerializeAll(FArchive& Ar);

private:
    FFrame& Stack;
    FRunningFunction* Caller;
    static FRunningFunction* Innermost;
};

// An out parameter of a native function. It refers directly to the caller's variable, or to a temporary value
// if the caller didn't pass a variable. Booleans are an exception: in script, a boolean variable is a single
// bit, to which C++ can't refer. The native function therefore changes a copy, and the destructor writes the
// copy back to the bit.
template<class T>
class TParmRef
{
public:
    TParmRef(FFrame& InStack, T Default) : Stack(InStack), Value(Default)
    {
        Stack.ReadVariable(Variable, &Value, FValueType::Of<T>());
    }
    ~TParmRef()
    {
        if constexpr (std::is_same_v<T, UBOOL>)
            if (Variable.IsBit())
                Variable.PutBit(Value);
    }
    TParmRef& operator=(const T& NewValue)
    {
        if constexpr (std::is_pointer_v<T>)
        {
            Value = NewValue;
            if (Variable.GetAddress())
                Variable.PutObject(Stack, Value);
        }
        else
            **this = NewValue;
        return *this;
    }
    T GetValue()
    {
        if constexpr (std::is_pointer_v<T>)
            return Cast<std::remove_pointer_t<T>>(**this);
        else
            return **this;
    }
    std::conditional_t<std::is_pointer_v<T>, const T&, T&> operator*()
    {
        BYTE* Address = Variable.IsBit() ? nullptr : Variable.GetAddress();
        return Address ? *reinterpret_cast<T*>(Address) : Value;
    }
    T* operator->() { return &**this; }

private:
    FFrame& Stack;
    T Value;
    FVariable Variable;
};

template<class T>
TParmRef<T> FFrame::ParmRef(T Default)
{
    return TParmRef<T>(*this, Default);
}

// The frame of an object's state code. It exists as long as the object can run script.
//
// State code can wait, for example for some seconds. This takes two native functions. State code calls the
// first one, which begins the wait: it stores the number of the second one in LatentAction. While the state
// code waits, ProcessState of the object's class calls the second one in each tick, with the elapsed time.
// The second function ends the wait by setting LatentAction to 0.
//
// Both functions are declared in the class's member table (KvMembers.h):
//
//     KV_LATENT(256, Sleep, "void(float Seconds)")
//     KV_POLL(384, PollSleep)
//
// A source file defines them:
//
//     KV_FUNCTION(void, UClock, Sleep, (FLOAT Seconds))
//     {
//         TimeLeft = Seconds;
//         GetStateFrame()->LatentAction = NATIVE_PollSleep;
//     }
//
//     void UClock::execPollSleep(FFrame& Stack, void* Result)
//     {
//         TimeLeft -= *static_cast<FLOAT*>(Result);
//         if (TimeLeft <= 0)
//             GetStateFrame()->LatentAction = 0;
//     }
struct CORE_API FStateFrame final : public FFrame
{
    UState* StateNode; // the current state, or the object's class if there is none
    // The probe events that the object currently reacts to. Probe events are those that a state can ignore
    // and script can disable, such as Touch. Bit n stands for the event with the hardcoded name 197 + n.
    QWORD ProbeMask;
    // While the state code waits, this is the number of the native function that each tick calls to check
    // whether the wait is over. Otherwise it is 0.
    INT LatentAction;

    explicit FStateFrame(UObject* InObject)
        : FFrame(InObject)
        , StateNode(InObject->GetClass())
        , ProbeMask(~QWORD(0))
        , LatentAction(0)
    {
    }
    const TCHAR* Describe() const;

    // Runs the next statement of the state code, at the position Code. The statement can call a function that
    // changes the object's state. Such a change stores a new position in Code, but the rest of the statement
    // must still run. So the statement runs in a temporary copy of this frame, which has its own position.
    // Meanwhile, Code is null, so that nothing else can continue the state code.
    //
    // Afterwards, Code is the position behind the statement. If the statement has changed the state or jumped
    // to a label, Code keeps the new position instead.
    void RunStatement();
    UBOOL IsRunning(const FFrame& Frame) const { return Statement == &Frame; }

    // Makes the state code continue at another position, or stops it if InCode is null. Ends all iterator
    // loops that the state code is running.
    void Continue(UStruct* InNode, BYTE* InCode);

    // Returns where the state code continues after the current statement: the offset of the next statement in
    // the bytecode of Node, which is the state whose code is running. Returns INDEX_NONE if the state code is
    // stopped.
    INT GetPosition() const;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("ObjectStateFrame")); }
    static void operator delete(void* Block) { appFree(Block); }

private:
    // The temporary frame in which RunStatement is running a statement, or null if it isn't running one. If
    // the statement changes the state or jumps to a label, Continue stores the new position in Code, and sets
    // Statement to null. When the statement ends, RunStatement sees the null. It then keeps the new position
    // instead of going on with the next statement.
    const FFrame* Statement = nullptr;
};

constexpr INT PROBE_First = NAME_Spawned;
constexpr INT PROBE_Last = NAME_All;

// Runs the body of a foreach loop. Such a loop is controlled by an iterator, which is a native function that
// finds the objects for the loop. The iterator first reads its parameters, and then creates an FIteratorLoop:
//
//     for (FIteratorLoop Loop(Stack); AActor* Next = FindNext();)
//     {
//         Out = Next;
//         if (!Loop.RunBody())
//             return; // the script left the loop
//     }
//
// When the iterator returns, the script continues behind the loop.
class CORE_API FIteratorLoop
{
public:
    explicit FIteratorLoop(FFrame& InStack);
    ~FIteratorLoop();
    FIteratorLoop(const FIteratorLoop&) = delete;
    FIteratorLoop& operator=(const FIteratorLoop&) = delete;

    UBOOL RunBody();

private:
    UBOOL IsStopped() const;

    FFrame& Stack;
    // If the foreach loop is in state code, this is the frame of that state code. If the loop is in a
    // function, this is null.
    FStateFrame* StateCode;
    BYTE* Body;
    BYTE* End;
    UBOOL HasExited = 0;
};

// ---- Endless-loop detection, timing and debugger -----------------------------------------------------------

CORE_API void GInitRunaway();        // resets the counters that detect endless loops and recursion
extern CORE_API INT GScriptEntryTag; // number of active calls from native code into script
extern CORE_API INT GScriptCycles;   // processor cycles spent in script

// Measures the time spent in script. Create an object of this class on the stack while native code runs
// script. The outermost object adds the elapsed cycles to GScriptCycles.
class FScriptEntry
{
public:
    FScriptEntry()
    {
        if (++GScriptEntryTag == 1)
            GScriptCycles -= INT(__builtin_ia32_rdtsc());
    }
    ~FScriptEntry()
    {
        if (--GScriptEntryTag == 0)
            GScriptCycles += INT(__builtin_ia32_rdtsc()) - CYCLES_TO_MEASURE;
    }
    FScriptEntry(const FScriptEntry&) = delete;
    FScriptEntry& operator=(const FScriptEntry&) = delete;
};

// The interface of a script debugger. The engine includes no implementation.
class CORE_API UDebugger
{
public:
    virtual void DebugInfo(UObject* Object, FFrame* Stack, const FString& Text, INT Line, INT Pos) = 0;
};

// The road that most script takes: statements one after the other, and expressions that yield a number or an
// object. The position in the code stays in a register here, and so do the values. Whatever is rare goes on in
// FEvaluator::Evaluate, which knows all of the language.

#include "KvEvaluate.h"
#include "KvNativeTypes.h"

// A value, and where the code goes on behind it. As one 64-bit number the two are returned in registers.
struct FOutcome
{
    // The position goes into the upper 32 bits and the value into the lower ones, so this needs
    // pointers of 32 bits. Position 0x00401005 with the value 7 gives 0x0040100500000007.
    FOutcome(BYTE* Code, DWORD Value) : Packed(QWORD(reinterpret_cast<uintptr_t>(Code)) << 32 | Value) {}
    explicit FOutcome(QWORD InPacked) : Packed(InPacked) {}
    BYTE* GetCode() const { return reinterpret_cast<BYTE*>(uintptr_t(Packed >> 32)); }
    DWORD GetValue() const { return DWORD(Packed); }
    QWORD Packed;
};

// Copies an operand out of the bytecode. Operands stand right behind tokens of one byte, so they
// can begin at unaligned addresses, where reading through a typed pointer isn't allowed.
template<class T>
static KV_INLINE T Peek(const BYTE* Code)
{
    T Value;
    std::memcpy(static_cast<void*>(&Value), Code, sizeof(T));
    return Value;
}

// Gives the bits that stand for a value in an outcome. A float keeps its pattern, so 1.0 becomes
// 0x3F800000; a plain conversion would make it 1 and lose fractions. A bool becomes 0 or 1.
template<class T>
static KV_INLINE DWORD ToBits(T Value)
{
    if constexpr (std::is_same_v<T, FLOAT>)
        return std::bit_cast<DWORD>(Value);
    else
        return DWORD(Value);
}

// ---- Variables ---------------------------------------------------------------------------------------------

// The variable that an operand names, if it is of that kind and belongs there; FEvaluator tells what is wrong.
static KV_INLINE BYTE* FindLocal(const BYTE* Operand, const FFrame* Stack, EValueKind Kind)
{
    const UProperty* Property = Peek<UProperty*>(Operand);
    // A local's offset has meaning only in a frame of the function that owns it, so the property's
    // outer must be the node that runs. The kind is compared because callers read the place as raw
    // bits without another check.
    if (!Property || Property->GetOuter() != Stack->Node || Property->ValueKind != Kind) [[unlikely]]
        return nullptr;
    return Stack->Locals + Property->Offset;
}

// Like FindLocal, but for a variable inside of Object. HasProperty is asked before the offset is
// used, because in an unrelated object the same offset would lead to other data.
static KV_INLINE BYTE* FindMember(const BYTE* Operand, UObject* Object, EValueKind Kind)
{
    const UProperty* Property = Peek<UProperty*>(Operand);
    if (!Property || !HasProperty(Object, Property) || Property->ValueKind != Kind) [[unlikely]]
        return nullptr;
    return reinterpret_cast<BYTE*>(Object) + Property->Offset;
}

// ---- Objects -----------------------------------------------------------------------------------------------

// Follows a path of variables to an object. If None or anything but variables is on the way, there is no code
// behind it either: then nothing has happened yet, and FEvaluator takes over.
KV_REGISTERS static QWORD ObjectAt(BYTE* Code, FFrame* Stack, UObject* Context)
{
    const BYTE Token = *Code;
    if (Token == EX_Self)
        return FOutcome(Code + 1, reinterpret_cast<uintptr_t>(Context)).Packed;
    // None is a valid result here: the value is 0, but the code isn't. AreSameAt needs this to
    // compare with None, while EnterContext tests the value and refuses it.
    if (Token == EX_NoObject)
        return FOutcome(Code + 1, 0).Packed;
    if (Token == EX_Context)
    {
        // Resolves the owner first, then the rest of the path inside of it. With Context at offset
        // 10, an instance variable at 11 takes five bytes, so the owner's code is 16. Three bytes
        // on, at 19, begins the expression that is read in the owner.
        const FOutcome Owner(ObjectAt(Code + 1, Stack, Context));
        if (!Owner.GetValue())
            return 0;
        return ObjectAt(Owner.GetCode() + 3, Stack, reinterpret_cast<UObject*>(Owner.GetValue()));
    }
    const BYTE* Place = Token == EX_LocalVariable      ? FindLocal(Code + 1, Stack, VALUE_Object)
                        : Token == EX_InstanceVariable ? FindMember(Code + 1, Context, VALUE_Object)
                                                       : nullptr;
    if (!Place)
        return 0;
    return FOutcome(Code + 5, *reinterpret_cast<const DWORD*>(Place)).Packed;
}

// Enters the object that a Context token names, if that is simple.
static KV_INLINE UBOOL EnterContext(BYTE*& Code, FFrame* Stack, UObject*& Context)
{
    // Code and Context change only on success. After a failure, the caller can still hand the
    // untouched Context token to FEvaluator.
    const FOutcome Object(ObjectAt(Code + 1, Stack, Context));
    if (!Object.GetValue())
        return 0;
    Context = reinterpret_cast<UObject*>(Object.GetValue());
    Code = Object.GetCode() + 3;
    return 1;
}

// ---- Numbers -----------------------------------------------------------------------------------------------

KV_REGISTERS static QWORD NumberAt(BYTE* Code, FFrame* Stack, UObject* Context);

static QWORD __attribute__((noinline)) KV_REGISTERS OtherNumberAt(BYTE* Code, FFrame* Stack, UObject* Context)
{
    Stack->Code = Code;
    const DWORD Value = FEvaluator::Scalar(Context, *Stack, VALUE_Number);
    return FOutcome(Stack->Code, Value).Packed;
}

// Reads one operand and moves Code behind it. Locals are tried first, and all else goes through
// NumberAt. VALUE_Number covers ints and floats alike, so T only tells how to read the four bytes:
// nothing is converted.
template<class T>
static KV_INLINE T OperandAt(BYTE*& Code, FFrame* Stack)
{
    if (*Code == EX_LocalVariable) [[likely]]
        if (const BYTE* Place = FindLocal(Code + 1, Stack, VALUE_Number)) [[likely]]
        {
            Code += 5;
            return *reinterpret_cast<const T*>(Place);
        }
    // Operands belong to the object that runs the script, even if the operator itself was reached
    // through a Context token. That is why Stack->Object is passed here.
    const FOutcome Outcome(NumberAt(Code, Stack, Stack->Object));
    Code = Outcome.GetCode();
    return std::bit_cast<T>(Outcome.GetValue());
}

// Comparing references to objects. Gives no code if one of them isn't simple.
static KV_INLINE FOutcome AreSameAt(BYTE* Code, FFrame* Stack)
{
    const FOutcome A(ObjectAt(Code, Stack, Stack->Object));
    // The second operand is looked up only if the first one gave code. ObjectAt only reads, so
    // after a failure the whole comparison can be evaluated again from its token without doing
    // anything twice.
    const FOutcome B(A.GetCode() ? ObjectAt(A.GetCode(), Stack, Stack->Object) : 0);
    if (!B.GetCode())
        return FOutcome(0);
    return FOutcome(FEvaluator::FinishCall(B.GetCode(), *Stack), A.GetValue() == B.GetValue());
}

// The second operand stands behind a skip token and its length, and its end token counts.
static KV_INLINE FOutcome ShortCircuitAt(BYTE* Code, FFrame* Stack, UBOOL Deciding)
{
    const FOutcome A(NumberAt(Code, Stack, Stack->Object));
    BYTE* Second = A.GetCode() + 3;
    // Any nonzero value counts as true, so the operand is reduced to 0 or 1 before it is compared
    // with Deciding. An operand of 2 decides || just as 1 does.
    if ((A.GetValue() != 0) == Deciding)
        return FOutcome(Second + Peek<_WORD>(A.GetCode() + 1), Deciding);
    const FOutcome B(NumberAt(Second, Stack, Stack->Object));
    return FOutcome(B.GetCode() + 1, B.GetValue() != 0);
}

// The value of a number expression.
static KV_INLINE QWORD ComputeAt(BYTE* Code, FFrame* Stack, UObject* Context)
{
    // A case that can't finish breaks out with Code still at its token, and OtherNumberAt starts
    // over from there. So a case must not break once it has evaluated anything that can have
    // effects, such as a function call.
    switch (*Code)
    {
    case EX_LocalVariable:
        if (const BYTE* Place = FindLocal(Code + 1, Stack, VALUE_Number))
            return FOutcome(Code + 5, *reinterpret_cast<const DWORD*>(Place)).Packed;
        break;
    case EX_InstanceVariable:
        if (const BYTE* Place = FindMember(Code + 1, Context, VALUE_Number))
            return FOutcome(Code + 5, *reinterpret_cast<const DWORD*>(Place)).Packed;
        break;
    case EX_BoolVariable:
    {
        const BYTE* Place = Code[1] == EX_LocalVariable      ? FindLocal(Code + 2, Stack, VALUE_Bit)
                            : Code[1] == EX_InstanceVariable ? FindMember(Code + 2, Context, VALUE_Bit)
                                                             : nullptr;
        if (!Place)
            break;
        // Bools are stored as bits of a DWORD, and the mask picks the one that is meant. With the
        // mask 4, a DWORD of 6 gives 1 and one of 3 gives 0.
        const DWORD BitMask = Peek<UBoolProperty*>(Code + 2)->BitMask;
        return FOutcome(Code + 6, (*reinterpret_cast<const DWORD*>(Place) & BitMask) != 0).Packed;
    }
    case EX_Context:
        if (EnterContext(Code, Stack, Context))
            return NumberAt(Code, Stack, Context);
        break;
    case NATIVE_AndAnd_BoolBool: return ShortCircuitAt(Code + 1, Stack, 0).Packed;
    case NATIVE_OrOr_BoolBool: return ShortCircuitAt(Code + 1, Stack, 1).Packed;
    case NATIVE_EqualEqual_ObjectObject:
    case NATIVE_NotEqual_ObjectObject:
    {
        const FOutcome AreSame = AreSameAt(Code + 1, Stack);
        if (!AreSame.GetCode())
            break;
        return FOutcome(AreSame.GetCode(), AreSame.GetValue() ^ (*Code == NATIVE_NotEqual_ObjectObject))
            .Packed;
    }
    case EX_IntConst:
    case EX_FloatConst: return FOutcome(Code + 5, Peek<DWORD>(Code + 1)).Packed;
    case EX_IntConstByte: return FOutcome(Code + 2, Code[1]).Packed;
    case EX_IntZero:
    case EX_False: return FOutcome(Code + 1, 0).Packed;
    case EX_IntOne:
    case EX_True: return FOutcome(Code + 1, 1).Packed;

#define KV_UNARY(Name, Type, Value)                                                                          \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        Code++;                                                                                              \
        const Type A = OperandAt<Type>(Code, Stack);                                                         \
        return FOutcome(FEvaluator::FinishCall(Code, *Stack), ToBits(Value)).Packed;                         \
    }
// The operands are read in the order of the script. Each OperandAt moves Code, so B begins where A
// ended, and FinishCall gets the position behind the last operand.
#define KV_BINARY(Name, Type, Value)                                                                         \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        Code++;                                                                                              \
        const Type A = OperandAt<Type>(Code, Stack);                                                         \
        const Type B = OperandAt<Type>(Code, Stack);                                                         \
        return FOutcome(FEvaluator::FinishCall(Code, *Stack), ToBits(Value)).Packed;                         \
    }
#define KV_ASSIGNMENT(Name, Type, TypeB, Value)
#define KV_STEP(Name, Type, Value, Yielded)
#include "KvOperators.h"
    default: break;
    }
    return OtherNumberAt(Code, Stack, Context);
}

KV_REGISTERS static QWORD NumberAt(BYTE* Code, FFrame* Stack, UObject* Context)
{
    return ComputeAt(Code, Stack, Context);
}

// Unlike OtherNumberAt, this hands Place itself on instead of returning a value. A function that
// returns a number and has no iNative gets Place as its result directly; other calls and
// expressions go through Target.
static BYTE* OtherNumberInto(BYTE* Code, FFrame* Stack, UObject* Context, DWORD* Place)
{
    Stack->Code = Code;
    const UBOOL IsCall =
        *Code == EX_VirtualFunction || *Code == EX_FinalFunction || *Code == EX_GlobalFunction;
    FTarget Target(Place, FValueType::Of<INT>());
    if (!IsCall)
        FEvaluator::Evaluate(Context, *Stack, Target);
    else if (UFunction* Function = FEvaluator::ReadFunction(Context, *Stack);
             Function->ReturnProperty && Function->ReturnProperty->ValueKind == VALUE_Number &&
             !Function->iNative)
        Context->CallFunction(*Stack, Place, Function);
    else
        FEvaluator::Call(Context, *Stack, Function, Target);
    return Stack->Code;
}

// An expression without a value leaves the place as it was.
KV_REGISTERS BYTE* FEvaluator::NumberInto(BYTE* Code, FFrame* Stack, DWORD* Place)
{
    if (*Code == EX_LocalVariable) [[likely]]
        if (const BYTE* Variable = FindLocal(Code + 1, Stack, VALUE_Number)) [[likely]]
        {
            *Place = *reinterpret_cast<const DWORD*>(Variable);
            return Code + 5;
        }

    // Simple Context tokens in a row are consumed first, so that the switch sees what stands
    // behind them, such as a call on another object. The loop stops at an object that isn't
    // simple, with Code at its Context token.
    UObject* Context = Stack->Object;
    while (*Code == EX_Context && EnterContext(Code, Stack, Context))
        ;
    switch (*Code)
    {
    // These tokens may yield no value, or their object couldn't be found the simple way. NumberAt
    // gives a number in every case, and storing that would overwrite the place, so they must not
    // get there.
    case EX_VirtualFunction:
    case EX_FinalFunction:
    case EX_GlobalFunction:
    case EX_Nothing:
    case EX_EndFunctionParms:
    case EX_Context:
    case EX_ClassContext: return OtherNumberInto(Code, Stack, Context, Place);
    default: break;
    }
    const FOutcome Number(NumberAt(Code, Stack, Context));
    *Place = Number.GetValue();
    return Number.GetCode();
}

// ---- Statements --------------------------------------------------------------------------------------------

// The number variable that a simple expression names, or null; Code moves behind it.
static KV_INLINE BYTE* FindNumber(BYTE*& Code, FFrame* Stack)
{
    // At moves instead of Code, so that Code stays where it was if no variable is found. The
    // caller can then run the whole expression another way.
    BYTE* At = Code;
    UObject* Context = Stack->Object;
    if (*At == EX_Context && !EnterContext(At, Stack, Context))
        return nullptr;
    BYTE* Place = *At == EX_LocalVariable      ? FindLocal(At + 1, Stack, VALUE_Number)
                  : *At == EX_InstanceVariable ? FindMember(At + 1, Context, VALUE_Number)
                                               : nullptr;
    if (Place)
        Code = At + 5;
    return Place;
}

void FEvaluator::RunStatements(FFrame& Stack)
{
    // The cases below have the meaning of their tokens built in. If any token is replaced, each
    // statement goes through RunStatement instead.
    if (FReplacedTokens::HasAny()) [[unlikely]]
    {
        while (Stack.Code && *Stack.Code != EX_Return)
            Stack.RunStatement();
        return;
    }
    // From here on, Code holds the position, and Stack.Code may be out of date. Before a call that
    // reads Stack.Code, the position must be stored there, and fetched again afterwards, as the
    // case for LetBool does.
    BYTE* Code = Stack.Code;
    for (;;)
    {
        switch (*Code)
        {
        case EX_Return: Stack.Code = Code; return;
        case EX_Jump:
            CountJump(Stack, Code);
            Code = Stack.Node->Script.GetData() + Peek<_WORD>(Code + 1);
            continue;
        case EX_JumpIfNot:
        {
            CountJump(Stack, Code);
            const INT Target = Peek<_WORD>(Code + 1);
            const FOutcome Condition(ComputeAt(Code + 3, &Stack, Stack.Object));
            // Jump targets are offsets from the start of the node's script. A condition of 0 jumps
            // there, and any other value goes on behind the condition.
            Code = Condition.GetValue() ? Condition.GetCode() : Stack.Node->Script.GetData() + Target;
            continue;
        }
        case EX_Let:
        {
            BYTE* Value = Code + 1;
            if (BYTE* Place = FindNumber(Value, &Stack))
                Code = NumberInto(Value, &Stack, reinterpret_cast<DWORD*>(Place));
            else
            {
                // FindNumber didn't move Value, so it still stands right behind the Let token. Let
                // therefore reads the destination from its beginning.
                Stack.Code = Value;
                Let(Stack);
                Code = Stack.Code;
            }
            continue;
        }
        case EX_LetBool:
            Stack.Code = Code + 1;
            LetBool(Stack);
            Code = Stack.Code;
            continue;
#define KV_UNARY(Name, Type, Value)
#define KV_BINARY(Name, Type, Value)
// The place is found before B is evaluated, but the variable is read after it, as in the token
// handlers. The break comes before B, so RunStatement can begin anew at the token without
// evaluating B twice. The result isn't passed on, because a statement yields nothing.
#define KV_ASSIGNMENT(Name, Type, TypeB, Value)                                                              \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        BYTE* Operand = Code + 1;                                                                            \
        BYTE* Place = FindNumber(Operand, &Stack);                                                           \
        if (!Place)                                                                                          \
            break;                                                                                           \
        const TypeB B = OperandAt<TypeB>(Operand, &Stack);                                                   \
        Type& Variable = *reinterpret_cast<Type*>(Place);                                                    \
        const Type A = Variable;                                                                             \
        Variable = Value;                                                                                    \
        Code = FinishCall(Operand, Stack);                                                                   \
        continue;                                                                                            \
    }
#define KV_STEP(Name, Type, Value, Yielded)                                                                  \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        BYTE* Operand = Code + 1;                                                                            \
        BYTE* Place = FindNumber(Operand, &Stack);                                                           \
        if (!Place)                                                                                          \
            break;                                                                                           \
        Type& Variable = *reinterpret_cast<Type*>(Place);                                                    \
        const Type A = Variable;                                                                             \
        Variable = Value;                                                                                    \
        Code = FinishCall(Operand, Stack);                                                                   \
        continue;                                                                                            \
    }
#include "KvOperators.h"
        default: break;
        }
        // Code still stands at the token of the statement, so RunStatement executes all of it. It
        // can leave a null position, and then there is nothing to go on with.
        Stack.Code = Code;
        Stack.RunStatement();
        Code = Stack.Code;
        if (!Code)
            return;
    }
}

// The fast path of the script machine, for script that computes with numbers. It runs decoded statements.
// These are lists of simple instructions, such as the addition of two variables, in which the address of each
// operand is already known. It also evaluates bytecode expressions that yield a number or an object, and
// keeps their values and the code position in registers. Rare cases are left to FEvaluator::Evaluate, which
// handles the whole language.
//
// The results must equal those of the token handlers, which are the functions that evaluate each kind of
// bytecode expression. KvInterpreterTest.cpp compares both. Other modules can replace a token handler. The
// fast path doesn't call these handlers, so it is no longer used after that.

#include "KvDecodedScript.h"
#include "KvNativeTable.h"

// A value, and the code position behind its expression. Functions return both as one 64-bit number, which
// stays in registers.
struct FOutcome
{
    FOutcome(BYTE* Code, DWORD Value) : Packed(QWORD(reinterpret_cast<uintptr_t>(Code)) << 32 | Value) {}
    FOutcome(QWORD InPacked) : Packed(InPacked) {}
    operator QWORD() const { return Packed; }
    BYTE* GetCode() const { return reinterpret_cast<BYTE*>(uintptr_t(Packed >> 32)); }
    DWORD GetValue() const { return DWORD(Packed); }

private:
    QWORD Packed;
};

template<class T>
static KV_INLINE DWORD ToBits(T Value)
{
    if constexpr (std::is_same_v<T, FLOAT>)
        return std::bit_cast<DWORD>(Value);
    else
        return DWORD(Value);
}

// Returns the address of the variable that the expression at Code names. Returns null if the expression isn't
// a variable, or if the variable's value isn't of the given kind, such as a number or an object.
static KV_INLINE BYTE* FindVariable(const BYTE* Code, const FFrame& Stack, UObject* Context, EValueKind Kind)
{
    BYTE* Address = FindVariable(Code, Stack, Context);
    return Address && Peek<UProperty*>(Code + 1)->ValueKind == Kind ? Address : nullptr;
}

// The length in bytes of a struct member, such as Location.X, in the bytecode. The expression consists of two
// parts. The first part is the token StructMember with a pointer to the property X. The second part is the
// variable Location, which also consists of a token and a pointer. So both parts have the same length.
constexpr INT MEMBER_Length = VARIABLE_Length + VARIABLE_Length;

// Returns the address of the struct member that the expression at Code names. Returns null if the struct is
// neither a variable of the running function nor a member of Context.
static KV_INLINE BYTE* FindMember(const BYTE* Code, const FFrame& Stack, UObject* Context)
{
    BYTE* Address = FindVariable(Code + VARIABLE_Length, Stack, Context);
    const UProperty* Member = Peek<UProperty*>(Code + 1);
    if (!Address || !Member)
        return nullptr;
    const UStructProperty* Owner = Peek<UStructProperty*>(Code + VARIABLE_Length + 1);
    if ((Owner->ValueKind != VALUE_Plain && Owner->ValueKind != VALUE_Struct) ||
        Owner->Struct != Member->GetOuter())
        return nullptr;
    return Address + Member->Offset;
}

// ---- Object expressions ------------------------------------------------------------------------------------

// Evaluates an object expression that consists only of variables, such as Owner.Weapon. Returns an FOutcome
// with the object and the code position behind the expression.
//
// This position is null if the function can't evaluate the expression. The reason can be that Owner is None,
// or that the expression contains something else, such as a function call. The caller can then let FEvaluator
// evaluate the whole expression, because nothing has changed.
KV_REGISTERS static QWORD ObjectAt(BYTE* Code, FFrame& Stack, UObject* Context)
{
    const BYTE Token = *Code;
    if (Token == EX_Self)
        return FOutcome(Code + 1, reinterpret_cast<uintptr_t>(Context));
    if (Token == EX_NoObject)
        return FOutcome(Code + 1, 0);
    if (Token == EX_Context)
    {
        const FOutcome Owner = ObjectAt(Code + 1, Stack, Context);
        if (!Owner.GetValue())
            return 0;
        return ObjectAt(Owner.GetCode() + CONTEXT_Length, Stack,
                        reinterpret_cast<UObject*>(Owner.GetValue()));
    }
    const BYTE* Address = FindVariable(Code, Stack, Context, VALUE_Object);
    if (!Address)
        return 0;
    return FOutcome(Code + VARIABLE_Length, *reinterpret_cast<const DWORD*>(Address));
}

// Evaluates the first part of an expression such as Owner.Health, which begins with a Context token in the
// bytecode. Sets Context to the object, here Owner, and moves Code to the member that follows. If the object
// is None, or if ObjectAt can't evaluate it, changes nothing and returns 0. The caller must then leave the
// whole expression to FEvaluator.
static KV_INLINE UBOOL EnterContext(BYTE*& Code, FFrame& Stack, UObject*& Context)
{
    const FOutcome Object = ObjectAt(Code + 1, Stack, Context);
    if (!Object.GetValue())
        return 0;
    Context = reinterpret_cast<UObject*>(Object.GetValue());
    Code = Object.GetCode() + CONTEXT_Length;
    return 1;
}

// ---- Number expressions ------------------------------------------------------------------------------------

KV_REGISTERS static QWORD NumberAt(BYTE* Code, FFrame& Stack, UObject* Context);

static QWORD __attribute__((noinline)) KV_REGISTERS OtherNumberAt(BYTE* Code, FFrame& Stack, UObject* Context)
{
    Stack.Code = Code;
    const DWORD Value = FEvaluator::EvaluateScalar(Context, Stack, VALUE_Number);
    return FOutcome(Stack.Code, Value);
}

template<class T>
static KV_INLINE T OperandAt(BYTE*& Code, FFrame& Stack)
{
    if (*Code == EX_LocalVariable) [[likely]]
        if (const BYTE* Address = FindVariable(Code, Stack, nullptr, VALUE_Number)) [[likely]]
        {
            Code += VARIABLE_Length;
            return *reinterpret_cast<const T*>(Address);
        }
    const FOutcome Outcome = NumberAt(Code, Stack, Stack.Object);
    Code = Outcome.GetCode();
    return std::bit_cast<T>(Outcome.GetValue());
}

// Compares two object references. Returns the result, and the code position behind the comparison. If
// ObjectAt can't evaluate one of the references, this position is null, and the caller must leave the
// comparison to FEvaluator.
static KV_INLINE FOutcome AreSameAt(BYTE* Code, FFrame& Stack)
{
    const FOutcome A = ObjectAt(Code, Stack, Stack.Object);
    const FOutcome B = A.GetCode() ? ObjectAt(A.GetCode(), Stack, Stack.Object) : 0;
    if (!B.GetCode())
        return 0;
    return FOutcome(FEvaluator::FinishCall(B.GetCode(), Stack), A.GetValue() == B.GetValue());
}

// Evaluates && (Deciding is 0) or || (Deciding is 1). Code contains the first operand, a skip token, the
// 16-bit length of the rest, the second operand and an end token. If the first operand equals Deciding, the
// second one is skipped.
static KV_INLINE FOutcome ShortCircuitAt(BYTE* Code, FFrame& Stack, UBOOL Deciding)
{
    const FOutcome A = NumberAt(Code, Stack, Stack.Object);
    BYTE* Second = A.GetCode() + 3;
    if ((A.GetValue() != 0) == Deciding)
        return FOutcome(FEvaluator::HandleDebugInfo(Second + Peek<_WORD>(A.GetCode() + 1), Stack), Deciding);
    const FOutcome B = NumberAt(Second, Stack, Stack.Object);
    return FOutcome(FEvaluator::HandleDebugInfo(B.GetCode() + 1, Stack), B.GetValue() != 0);
}

// Evaluates a number expression. The function is inlined at several places, because processors predict the
// branches of a switch better if each place has its own copy of the switch.
static KV_INLINE QWORD InlineNumberAt(BYTE* Code, FFrame& Stack, UObject* Context)
{
    switch (*Code)
    {
    case EX_LocalVariable:
        if (const BYTE* Address = FindVariable(Code, Stack, nullptr, VALUE_Number))
            return FOutcome(Code + VARIABLE_Length, *reinterpret_cast<const DWORD*>(Address));
        break;
    case EX_InstanceVariable:
        if (const BYTE* Address = FindVariable(Code, Stack, Context, VALUE_Number))
            return FOutcome(Code + VARIABLE_Length, *reinterpret_cast<const DWORD*>(Address));
        break;
    case EX_StructMember:
        if (const BYTE* Address = FindMember(Code, Stack, Context))
            if (Peek<UProperty*>(Code + 1)->ValueKind == VALUE_Number)
                return FOutcome(Code + MEMBER_Length, *reinterpret_cast<const DWORD*>(Address));
        break;
    case EX_BoolVariable:
    {
        const BYTE* Address = FindVariable(Code + 1, Stack, Context, VALUE_Bit);
        if (!Address)
            break;
        const DWORD BitMask = Peek<UBoolProperty*>(Code + 2)->BitMask;
        return FOutcome(Code + 1 + VARIABLE_Length,
                        (*reinterpret_cast<const DWORD*>(Address) & BitMask) != 0);
    }
    case EX_Context:
        if (EnterContext(Code, Stack, Context))
            return NumberAt(Code, Stack, Context);
        break;
    case NATIVE_AndAnd_BoolBool: return ShortCircuitAt(Code + 1, Stack, 0);
    case NATIVE_OrOr_BoolBool: return ShortCircuitAt(Code + 1, Stack, 1);
    case NATIVE_EqualEqual_ObjectObject:
    case NATIVE_NotEqual_ObjectObject:
    {
        const FOutcome AreSame = AreSameAt(Code + 1, Stack);
        if (!AreSame.GetCode())
            break;
        return FOutcome(AreSame.GetCode(), AreSame.GetValue() ^ (*Code == NATIVE_NotEqual_ObjectObject));
    }
    case EX_IntConst:
    case EX_FloatConst: return FOutcome(Code + 5, Peek<DWORD>(Code + 1));
    case EX_IntConstByte: return FOutcome(Code + 2, Code[1]);
    case EX_IntZero:
    case EX_False: return FOutcome(Code + 1, 0);
    case EX_IntOne:
    case EX_True: return FOutcome(Code + 1, 1);

#define KV_UNARY(Name, Type, Value)                                                                          \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        Code++;                                                                                              \
        const Type A = OperandAt<Type>(Code, Stack);                                                         \
        return FOutcome(FEvaluator::FinishCall(Code, Stack), ToBits(Value));                                 \
    }
#define KV_BINARY(Name, Type, Value)                                                                         \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        Code++;                                                                                              \
        const Type A = OperandAt<Type>(Code, Stack);                                                         \
        const Type B = OperandAt<Type>(Code, Stack);                                                         \
        return FOutcome(FEvaluator::FinishCall(Code, Stack), ToBits(Value));                                 \
    }
#define KV_ASSIGNMENT(Name, Type, TypeB, Value)
#define KV_INCREMENT(Name, Type, Value, Yielded)
#include "KvOperators.h"
    default: break;
    }
    return OtherNumberAt(Code, Stack, Context);
}

KV_REGISTERS static QWORD NumberAt(BYTE* Code, FFrame& Stack, UObject* Context)
{
    return InlineNumberAt(Code, Stack, Context);
}

static BYTE* OtherNumberInto(BYTE* Code, FFrame& Stack, UObject* Context, DWORD* Address)
{
    Stack.Code = Code;
    FTarget Target(Address, FValueType::Of<INT>());
    if (*Code != EX_VirtualFunction && *Code != EX_FinalFunction && *Code != EX_GlobalFunction)
    {
        FEvaluator::Evaluate(Context, Stack, Target);
        return Stack.Code;
    }
    UFunction* Function = FEvaluator::ReadFunction(Context, Stack);
    const UProperty* Return = Function->ReturnProperty;
    if (!Function->iNative && Return && Return->ValueKind == VALUE_Number)
        Context->CallFunction(Stack, Address, Function); // the result is a number: no type check needed
    else
        FEvaluator::Call(Context, Stack, Function, Target);
    return Stack.Code;
}

KV_REGISTERS BYTE* FEvaluator::ComputeNumberInto(BYTE* Code, FFrame& Stack, DWORD* Address)
{
    UObject* Context = Stack.Object;
    while (*Code == EX_Context && EnterContext(Code, Stack, Context))
        ;
    // These expressions may have no value. For example, the caller of a function can leave out a parameter.
    // OtherNumberInto then writes nothing, and the memory at Address keeps the default value that it already
    // contains.
    switch (*Code)
    {
    case EX_VirtualFunction:
    case EX_FinalFunction:
    case EX_GlobalFunction:
    case EX_Nothing:
    case EX_EndFunctionParms:
    case EX_Context:
    case EX_ClassContext: return OtherNumberInto(Code, Stack, Context, Address);
    default: break;
    }
    const FOutcome Number = InlineNumberAt(Code, Stack, Context);
    *Address = Number.GetValue();
    return Number.GetCode();
}

// ---- Statement execution -----------------------------------------------------------------------------------

static void RunCode(FFrame& Stack)
{
    while (Stack.Code && *Stack.Code != EX_Return)
        Stack.RunStatement();
}

// The base addresses for the operands of a running function
class FBases
{
public:
    explicit FBases(const FFrame& Stack)
    {
        Bases[BASE_Fixed] = 0;
        Bases[BASE_Locals] = reinterpret_cast<uintptr_t>(Stack.Locals);
        Bases[BASE_Object] = reinterpret_cast<uintptr_t>(Stack.Object);
        Bases[BASE_Temps] = reinterpret_cast<uintptr_t>(Temps);
    }
    template<class T>
    KV_INLINE T Get(const FOperand& Operand) const
    {
        return Peek<T>(GetAddress(Operand)); // constants in the bytecode can be unaligned
    }
    template<class T>
    KV_INLINE void Put(const FOperand& Operand, T Value)
    {
        *reinterpret_cast<T*>(GetAddress(Operand)) = Value;
    }
    KV_INLINE BYTE* GetAddress(const FOperand& Operand) const
    {
        return reinterpret_cast<BYTE*>(Bases[Operand.Base] + Operand.Offset);
    }
    KV_INLINE UBOOL EnterContext(const FInstruction& Instruction)
    {
        const UObject* Object = Get<UObject*>(Instruction.A);
        const UStruct* Class = reinterpret_cast<UStruct*>(Instruction.B.Offset);
        if (!Object || (Object->GetClass() != Class && !Object->GetClass()->IsChildOf(Class)) ||
            // Only the default object of a class has no index in the object table. Script from a server must
            // not change such an object, but decoded instructions don't check this. So this function returns
            // 0 for it. The caller then runs the whole statement from bytecode, which makes the check.
            Object->GetIndex() == INDEX_NONE)
            return 0;
        Bases[Instruction.To.Base] = reinterpret_cast<uintptr_t>(Object);
        return 1;
    }

private:
    uintptr_t Bases[BASE_Count];
    DWORD Temps[MAX_TEMPS];
};

// Counts jumps of script, whose number is limited to stop endless loops. Returns 0 if the limit is exceeded.
// The caller then runs the original bytecode of the statement instead of its decoded instructions, because
// only the bytecode reports this error.
static KV_INLINE UBOOL CountJumps(INT Count)
{
    if (GJumpCount > MAX_JUMPS - Count) [[unlikely]]
        return 0;
    GJumpCount += Count;
    return 1;
}

void FEvaluator::RunStatements(FFrame& Stack)
{
    FDecodedScript* Script = FDecodedScript::Find(Stack);
    if (!Script)
        return RunCode(Stack);
    const FDecodedScript::FUseGuard Guard;
    BYTE* const Start = Stack.Node->Script.GetData();
    FBases Bases(Stack);
    const FInstruction* Instruction = Script->GetStatement(INT(Stack.Code - Start));
    for (;;)
    {
        DWORD Result;
        switch (Instruction->Kind)
        {
        case OP_Return: Stack.Code = Start + Instruction->Code; return;
        case OP_Jump:
            if (!CountJumps(1))
                goto Statement;
            [[fallthrough]];
        case OP_JumpUncounted: Instruction = Script->GetStatement(Instruction->To.Offset); continue;
        case OP_EnterContext:
            if (!Bases.EnterContext(*Instruction))
                goto Statement;
            Instruction++;
            continue;
        case OP_Copy: Result = Bases.Get<DWORD>(Instruction->A); break;
        case OP_GetBit: Result = (Bases.Get<DWORD>(Instruction->A) & Instruction->B.Offset) != 0; break;
        case OP_PutBit:
        {
            const DWORD Word = Bases.Get<DWORD>(Instruction->To), BitMask = Instruction->B.Offset;
            Bases.Put(Instruction->To, Bases.Get<DWORD>(Instruction->A) ? Word | BitMask : Word & ~BitMask);
            Instruction++;
            continue;
        }

        case OP_IncrementAndLoop:
            [[likely]]
            {
                const INT Number = Bases.Get<INT>(Instruction->To) + 1;
                Bases.Put(Instruction->To, Number);
                if (Number < Bases.Get<INT>(Instruction->B) && CountJumps(2))
                    Instruction = Script->GetStatement(Instruction->A.Offset);
                else
                    // The loop doesn't jump back if its counter has reached the limit, or if script has made
                    // too many jumps. The following instructions are the loop's normal condition and jump.
                    // They end the loop, or report the error.
                    Instruction++;
                continue;
            }

#define KV_UNARY(Name, Type, Value)                                                                          \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        const Type A = Bases.Get<Type>(Instruction->A);                                                      \
        Result = ToBits(Value);                                                                              \
        break;                                                                                               \
    }
#define KV_BINARY(Name, Type, Value)                                                                         \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        const Type A = Bases.Get<Type>(Instruction->A);                                                      \
        const Type B = Bases.Get<Type>(Instruction->B);                                                      \
        Result = ToBits(Value);                                                                              \
        break;                                                                                               \
    }
#define KV_ASSIGNMENT(Name, Type, TypeB, Value)                                                              \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        const Type A = Bases.Get<Type>(Instruction->To);                                                     \
        const TypeB B = Bases.Get<TypeB>(Instruction->B);                                                    \
        Bases.Put<Type>(Instruction->To, Value);                                                             \
        Instruction++;                                                                                       \
        continue;                                                                                            \
    }
#define KV_INCREMENT(Name, Type, Value, Yielded)                                                             \
    case NATIVE_##Name:                                                                                      \
    {                                                                                                        \
        const Type A = Bases.Get<Type>(Instruction->To);                                                     \
        Bases.Put<Type>(Instruction->To, Value);                                                             \
        Instruction++;                                                                                       \
        continue;                                                                                            \
    }
#include "KvOperators.h"

        case OP_Number:
        {
            const FOutcome Number = NumberAt(Start + Instruction->B.Offset, Stack, Stack.Object);
            Bases.Put(Instruction->To, Number.GetValue());
            Stack.Code = Number.GetCode();
            Instruction++;
            continue;
        }
        case OP_FinishCall:
            FinishCall(Stack);
            Instruction++;
            continue;
        case OP_LetNumber:
            Stack.Code = EvaluateNumberInto(Start + Instruction->B.Offset, Stack,
                                            reinterpret_cast<DWORD*>(Bases.GetAddress(Instruction->To)));
            goto Next;
        case OP_Let:
        {
            const UProperty* Property = reinterpret_cast<UProperty*>(Instruction->A.Offset);
            Stack.Code = Start + Instruction->B.Offset;
            EvaluateInto(Stack, Bases.GetAddress(Instruction->To),
                         {Property->ValueKind, Property->ElementSize, Property});
            goto Next;
        }
        case OP_JumpIfNot:
        {
            CountJump(Stack, Start + Instruction->Code + 1);
            const INT Target = Instruction->To.Offset;
            const FOutcome Condition = NumberAt(Start + Instruction->B.Offset, Stack, Stack.Object);
            Stack.Code = Condition.GetValue() ? Condition.GetCode() : Start + Target;
            goto Next;
        }
        case OP_Statement:
        Statement:
            Stack.Code = Start + Instruction->Code;
            Stack.RunStatement();
            [[fallthrough]];
        case OP_NextStatement:
        Next:
            Instruction = Script->GetNext(Stack);
            if (!Instruction)
                return RunCode(Stack);
            continue;
        default: __builtin_unreachable();
        }

        if (Instruction->To.Base < TO_Condition)
        {
            Bases.Put(Instruction->To, Result);
            Instruction++;
            continue;
        }
        const UBOOL IsLoop = Instruction->To.Base == TO_Loop;
        if (!CountJumps(IsLoop ? 2 : 1))
            goto Statement;
        if ((Result != 0) == IsLoop)
            Instruction = Script->GetStatement(Instruction->To.Offset);
        else
            Instruction++;
    }
}

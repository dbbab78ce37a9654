#pragma once
// The statements of a function, decoded at their first execution. Statements on numbers become instructions
// with known operand addresses, so that nothing has to be looked up or checked again. All other statements
// stay bytecode, and an instruction refers to them.
//
// Only the last instruction of a statement has side effects. So if an instruction can't handle a value, such
// as an object variable that is None, the whole statement can still be run from its bytecode.

#include "KvEvaluate.h"

// A decoded instruction stores the address of each operand as a base and an offset. This is the base, for
// example the beginning of the function's local variables. The values that begin with TO_ aren't addresses.
// They mark a result that isn't stored, because it only decides whether to jump.
enum EBase : INT
{
    BASE_Fixed, // the operand is an absolute address
    BASE_Locals,
    BASE_Object,
    BASE_Temps,
    // The first of four bases for members of other objects. For example, the operand Owner.Health has the
    // address of the object Owner as its base. There are four such bases, so a decoded statement can use the
    // members of up to four other objects.
    BASE_Contexts,
    BASE_Count = BASE_Contexts + 4,

    TO_Condition = BASE_Count, // if the result is zero, the instruction jumps to another statement
    TO_Loop                    // if the result isn't zero, the instruction jumps back to repeat a loop
};

constexpr INT MAX_TEMPS = 8;

struct FOperand
{
    EBase Base = BASE_Fixed;
    // Offset in bytes from the address that Base stands for. If Base is TO_Condition or TO_Loop, the position
    // in the bytecode to which the instruction jumps.
    INT Offset = 0;

    UBOOL operator==(const FOperand& Other) const { return Base == Other.Base && Offset == Other.Offset; }
};

// What a decoded instruction does. Instead of one of these values, it can also be an operator from
// KvOperators.h, such as NATIVE_Add_IntInt. Most instructions read the operands A and B, and write their
// result to the operand To.
enum EOpcode : BYTE
{
    OP_Statement, // runs a statement from bytecode
    OP_Return,
    OP_Jump,
    // Continues at another statement. OP_Jump does the same, but also counts the jump: the number of jumps
    // is limited, to stop endless loops.
    OP_JumpUncounted,
    // Prepares access to the members of another object. The operand A contains a reference to this object,
    // and the operand B the class to which it must belong. Stores the object's address as the base that the
    // operand To names. Later instructions find the object's members through this base.
    OP_EnterContext,
    OP_Copy,
    // Reads a boolean variable, which is one bit of a 32-bit word. The operand A refers to the word. The
    // operand B contains the mask that selects the bit.
    OP_GetBit,
    // Writes a boolean variable. The operand To refers to the word that contains its bit, and the operand B
    // contains the mask that selects the bit. The operand A refers to the new value.
    OP_PutBit,
    // Ends a loop that counts upwards. Adds 1 to the loop's counter, to which the operand To refers. If the
    // counter is still less than the operand B, repeats the loop: jumps to the statement whose position the
    // operand A contains.
    OP_IncrementAndLoop,

    // Some expressions can't be translated into instructions, such as a call of a script function. The
    // following instructions are for statements that contain such an expression. OP_Number, OP_LetNumber,
    // OP_Let and OP_JumpIfNot evaluate the expression directly from its bytecode, which begins at the offset
    // in the operand B. Bytecode doesn't store the length of the expression. So the position of the next
    // statement is known only after the expression was evaluated. The translation therefore stops here, and
    // continues when the next statement is about to run.
    OP_Number,
    OP_LetNumber,
    // Evaluates an expression from its bytecode, and assigns the value, for example a string, to a variable.
    // The operand To refers to the variable. The operand A contains a pointer to the UProperty that describes
    // the variable. For numbers, OP_LetNumber is used instead.
    OP_Let,
    OP_JumpIfNot,
    OP_FinishCall, // skips the token that ends a call's parameters, and debug information that can follow it
    // Ends a statement in which OP_Number has evaluated an expression from its bytecode. Only now is it known
    // where the statement ends in the bytecode. The interpreter continues there with the next statement.
    OP_NextStatement,
};

struct FInstruction
{
    BYTE Kind;
    INT Code; // position in the bytecode at which the instruction's statement begins
    FOperand To, A, B;
};

class FDecodedScript
{
public:
    // Returns the decoded script of the frame's function, or null if the function must run from bytecode.
    static FDecodedScript* Find(const FFrame& Stack)
    {
        const INT Index = Stack.Node->GetIndex();
        FDecodedScript* Found = Cache.IsValidIndex(Index) && !IsOutdated ? Cache(Index) : nullptr;
        if (Found && Stack.Object->GetClass() == Found->LastClass) [[likely]]
            return Found;
        return FindOther(Stack);
    }

    const FInstruction* GetStatement(INT Offset)
    {
        const FInstruction* Instruction = Statements(Offset);
        return Instruction ? Instruction : Decode(Offset);
    }

    // Returns the first decoded instruction of the statement at which the frame continues. Returns null if
    // the decoded instructions are outdated. The caller must then run the rest of the function from its
    // bytecode. Also returns null if a "stop" statement has ended the function, so that nothing is left to
    // run.
    const FInstruction* GetNext(const FFrame& Stack)
    {
        const DWORD Offset = DWORD(Stack.Code - Function->Script.GetData());
        return !IsOutdated && Offset < DWORD(Statements.Num()) ? GetStatement(INT(Offset)) : nullptr;
    }

    // Discards the decoded instructions of all functions. Call this after linking a class, because the
    // instructions contain the offsets of variables, which linking can change. Also call it after changing
    // any script.
    static void ForgetAll();

    // Protects decoded instructions from being freed while they run. The interpreter holds an FUseGuard
    // during that time. While any FUseGuard exists, ForgetAll only marks the instructions as outdated, and
    // they are freed later.
    class FUseGuard
    {
    public:
        FUseGuard() { UseCount++; }
        ~FUseGuard() { UseCount--; }
        FUseGuard(const FUseGuard&) = delete;
        FUseGuard& operator=(const FUseGuard&) = delete;
    };

    KV_OPERATOR_NEW

private:
    friend class FStatementDecoder;
    explicit FDecodedScript(UFunction* InFunction);
    static FDecodedScript* FindOther(const FFrame& Stack);
    const FInstruction* Decode(INT Offset);

    UFunction* Function;
    // The class to which the function belongs. The decoded instructions contain the offsets of its members,
    // so they can run only on objects of this class or a subclass.
    const UClass* Owner;
    const UClass* LastClass = nullptr; // class of the object that ran the function last: Owner or a subclass
    TArray<const FInstruction*> Statements; // first instruction of the statement at each script offset
    // The decoded instructions. Each call of Decode adds an inner array with the instructions of one or more
    // statements that follow each other in the bytecode.
    TArray<TArray<FInstruction>> Blocks;

    static TArray<FDecodedScript*> Cache; // decoded functions, by the function's index in the object table
    static UBOOL IsOutdated;
    static INT UseCount;
};

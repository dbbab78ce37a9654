#pragma once
// The statements of a function, decoded at their first execution. Statements on numbers become steps with
// known operand addresses, so that nothing has to be looked up or checked again. All other statements stay
// bytecode, and a step refers to them.
//
// Only the last step of a statement has side effects. So if a step can't handle a value, such as an object
// variable that is None, the whole statement can still be run from its bytecode, which handles all cases.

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
    BASE_Entered, // up to four objects that the statement accesses besides its own
    BASE_Count = BASE_Entered + 4,

    TO_Condition = BASE_Count, // if the result is zero, the instruction jumps to another statement
    TO_Loop                    // at a loop's end: a zero result leaves the loop, any other repeats it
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
// KvOperators.h, such as NATIVE_Add_IntInt.
enum EStepKind : BYTE
{
    STEP_Statement, // runs a statement from bytecode
    STEP_Return,
    STEP_Jump,
    // Continues at another statement. STEP_Jump does the same, but also counts the jump: the number of jumps
    // is limited, to stop endless loops.
    STEP_GoOn,
    // Prepares access to the members of another object. Reads the object from the operand A, checks that it
    // is of the class B, and stores its address as the base To. Later instructions find the object's members
    // through this base.
    STEP_Enter,
    STEP_Copy,
    STEP_GetBit, // reads a bit of the word A; B is its mask
    STEP_PutBit, // writes the value A into a bit of the word To; B is its mask
    STEP_Turn,   // ends a counting loop: increments To, and jumps to the statement A if To is less than B

    // These instructions handle expressions that can't be decoded, such as calls of other functions. The
    // first four evaluate the expression from its bytecode, which begins at the offset in the operand B.
    // Bytecode doesn't store the length of such an expression, so its end is known only after it was
    // evaluated. Decoding therefore stops at the expression, and continues with the next statement when that
    // statement is about to run.
    STEP_Number,
    STEP_LetNumber,
    STEP_Let, // writes the value to the variable To; the operand A points to the variable's UProperty
    STEP_JumpIfNot,
    STEP_FinishCall,      // reads the end of a parameter list, and debug information that can follow
    STEP_FinishStatement, // runs the rest of the statement from bytecode
};

struct FStep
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
        FDecodedScript* Found = Known.IsValidIndex(Index) && !IsOutdated ? Known(Index) : nullptr;
        if (Found && Stack.Object->GetClass() == Found->LastClass) [[likely]]
            return Found;
        return FindOther(Stack);
    }

    const FStep* GetStatement(INT Offset)
    {
        const FStep* Step = Statements(Offset);
        return Step ? Step : Decode(Offset);
    }

    // Returns the first decoded instruction of the statement at which the frame continues. Returns null if
    // the decoded instructions are outdated, or if the frame has no next statement. The caller must then run
    // the rest of the function from its bytecode.
    const FStep* GetNext(const FFrame& Stack)
    {
        const DWORD Offset = DWORD(Stack.Code - Function->Script.GetData());
        return !IsOutdated && Offset < DWORD(Statements.Num()) ? GetStatement(INT(Offset)) : nullptr;
    }

    // Discards the decoded instructions of all functions. Call this after linking a class, because the
    // instructions contain the offsets of variables, which linking can change. Also call it after changing
    // any script.
    static void ForgetAll();

    // Protects decoded instructions from being freed while they run. The interpreter holds an FUser during
    // that time. While any FUser exists, ForgetAll only marks the instructions as outdated, and they are
    // freed later.
    class FUser
    {
    public:
        FUser() { Users++; }
        ~FUser() { Users--; }
        FUser(const FUser&) = delete;
        FUser& operator=(const FUser&) = delete;
    };

    KV_OPERATOR_NEW

private:
    friend class FStepMaker;
    explicit FDecodedScript(UFunction* InFunction);
    static FDecodedScript* FindOther(const FFrame& Stack);
    const FStep* Decode(INT Offset);

    UFunction* Function;
    const UClass* Owner;               // the function's class; decoded code contains its members' offsets
    const UClass* LastClass = nullptr; // class of the object that ran the function last: Owner or a subclass
    TArray<const FStep*> Statements;   // first decoded instruction of the statement at each script offset
    // The decoded instructions. Each call of Decode adds an inner array with the instructions of one or more
    // statements that follow each other in the bytecode.
    TArray<TArray<FStep>> Runs;

    static TArray<FDecodedScript*> Known; // decoded functions, by the function's index in the object table
    static UBOOL IsOutdated;
    static INT Users;
};

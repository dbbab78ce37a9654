#pragma once
// The statements of a function, decoded at their first execution. Statements on numbers become steps with
// known operand addresses, so that nothing has to be looked up or checked again. All other statements stay
// bytecode, and a step refers to them.
//
// Only the last step of a statement has side effects. So if a step can't handle a value, such as an object
// variable that is None, the whole statement can still be run from its bytecode, which handles all cases.

#include "KvEvaluate.h"

// Base addresses of a step's operands. The TO_ values are for results that aren't stored, but decide where
// execution continues.
enum EBase : INT
{
    BASE_Fixed, // the operand is an absolute address
    BASE_Locals,
    BASE_Object,
    BASE_Temps,
    BASE_Entered, // up to four objects that the statement accesses besides its own
    BASE_Count = BASE_Entered + 4,

    TO_Condition = BASE_Count, // the result is a condition: zero jumps to another statement
    TO_Loop                    // at a loop's end: a zero result leaves the loop, any other repeats it
};

constexpr INT MAX_TEMPS = 8;

struct FOperand
{
    EBase Base = BASE_Fixed;
    INT Offset = 0; // offset from the base; for a result that decides the flow, the target statement

    UBOOL operator==(const FOperand& Other) const { return Base == Other.Base && Offset == Other.Offset; }
};

// Kinds of steps. The operators of KvOperators.h are further kinds, with their native numbers as values.
enum EStepKind : BYTE
{
    STEP_Statement, // runs a statement from bytecode
    STEP_Return,
    STEP_Jump,
    STEP_GoOn,  // continues at the statement To; doesn't count as a jump
    STEP_Enter, // sets the base To to the object A, which must be of class B
    STEP_Copy,
    STEP_GetBit, // reads a bit of the word A; B is its mask
    STEP_PutBit, // writes the value A into a bit of the word To; B is its mask
    STEP_Turn,   // ends a counting loop: increments To, and jumps to the statement A if To is less than B

    // These steps evaluate an expression from its bytecode, which begins at the script offset B. The
    // expression's end is known only afterwards.
    STEP_Number,
    STEP_LetNumber,
    STEP_Let, // assigns the expression to the variable To; A is the variable's property
    STEP_JumpIfNot,
    STEP_FinishCall,      // runs the rest of a function call after its last parameter
    STEP_FinishStatement, // runs the rest of the statement from bytecode
};

struct FStep
{
    BYTE Kind;
    INT Code; // script offset of the statement that the step belongs to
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

    // Returns the step for the frame's current position, or null if the rest must run from bytecode.
    const FStep* GetNext(const FFrame& Stack)
    {
        const DWORD Offset = DWORD(Stack.Code - Function->Script.GetData());
        return !IsOutdated && Offset < DWORD(Statements.Num()) ? GetStatement(INT(Offset)) : nullptr;
    }

    // Discards all decoded steps. Call this after linking a class, which moves variables, and after changing
    // any script.
    static void ForgetAll();

    // Code that runs steps holds an FUser: ForgetAll doesn't free steps while any FUser exists.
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
    const UClass* Owner;               // the class whose member offsets the steps contain
    const UClass* LastClass = nullptr; // class of the last object that ran the steps; inherits from Owner
    TArray<const FStep*> Statements;   // first step of each statement, indexed by its script offset
    TArray<TArray<FStep>> Runs;        // each run contains the steps of consecutive statements

    static TArray<FDecodedScript*> Known; // decoded functions, by the function's index in the object table
    static UBOOL IsOutdated;
    static INT Users;
};

#pragma once
// A function's statements, decoded when they first run. Those on numbers become steps that know where their operands
// lie, so that nothing needs to be found or checked again; all others stay in the code, and a step leads there.
//
// The steps of a statement change nothing before the last one. Whenever something unusual shows up, such as a variable
// of None, the whole statement can still be run from the code, which knows what to do.

#include "KvEvaluate.h"

// The bases from which operands' places are counted. A result may also decide where the code goes on.
enum EBase : INT
{
    BASE_Fixed, // the place is an address
    BASE_Locals,
    BASE_Object,
    BASE_Temps,
    BASE_Entered, // other objects that the statement deals with
    BASE_Count = BASE_Entered + 4,

    TO_Condition = BASE_Count, // zero leads to another statement
    TO_Loop // zero leads out of a loop that ends here, anything else back to its first statement
};

constexpr INT MAX_TEMPS = 8;

struct FOperand
{
    EBase Base = BASE_Fixed;
    INT Offset = 0; // of a result that decides where the code goes on: the statement

    UBOOL operator==(const FOperand& Other) const { return Base == Other.Base && Offset == Other.Offset; }
};

// The other steps are the operators of KvOperators.h, by their numbers.
enum EStepKind : BYTE
{
    STEP_Statement, // runs from the code
    STEP_Return,
    STEP_Jump,
    STEP_GoOn,  // at the statement To, which isn't a jump
    STEP_Enter, // the object A, of the class B, becomes the base To
    STEP_Copy,
    STEP_GetBit, // of the word A, by the mask B
    STEP_PutBit, // the value A into the word To, by the mask B
    STEP_Turn,   // of a loop: To grows by one and, while it is less than B, leads to the statement A

    // These run the expression at B from the code. Where it ends shows only then.
    STEP_Number,
    STEP_LetNumber,
    STEP_Let, // into a variable of the property A
    STEP_JumpIfNot,
    STEP_FinishCall,      // of which that number was the last parameter
    STEP_FinishStatement, // of which it was a part
};

struct FStep
{
    BYTE Kind;
    INT Code; // where the statement begins
    FOperand To, A, B;
};

class FDecodedScript
{
public:
    // Null when the function must run from the code.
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

    // Where the code has led. Null when the rest must run from the code.
    const FStep* GetNext(const FFrame& Stack)
    {
        const DWORD Offset = DWORD(Stack.Code - Function->Script.GetData());
        return !IsOutdated && Offset < DWORD(Statements.Num()) ? GetStatement(INT(Offset)) : nullptr;
    }

    // Linking moves variables, and new code takes the place of what was decoded.
    static void ForgetAll();

    // Held while steps run: they are kept until the last one has ended.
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
    const UClass* Owner;               // whose members the steps know
    const UClass* LastClass = nullptr; // of the last object, which has them
    TArray<const FStep*> Statements;   // by their places in the script
    TArray<TArray<FStep>> Runs;        // of statements that follow each other

    static TArray<FDecodedScript*> Known; // by the functions' numbers in the table of objects
    static UBOOL IsOutdated;
    static INT Users;
};

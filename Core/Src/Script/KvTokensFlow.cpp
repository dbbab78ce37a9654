// Tokens with effects: assignments, jumps, switches and loops.

#include "KvEvaluate.h"

// ---- Assignment --------------------------------------------------------------------------------------------

// Assigns a value to a variable. Evaluates the value directly into the variable, unless the variable is in a
// dynamic array, which evaluating could move.
void FEvaluator::Let(FFrame& Stack)
{
    FVariable Variable;
    FScratch Value;
    {
        FScratch NoVariable;
        LocateToWrite(Stack, Variable, NoVariable);
    }
    if (!Variable.Address)
    {
        Stack.Log(NAME_ScriptWarning, TEXT("Attempt to assigned variable through None"));
        return Evaluate(Stack.Object, Stack, Value);
    }
    if (Variable.Kind == VALUE_Bit)
        return Variable.PutBit(INT(EvaluateScalar(Stack.Object, Stack, VALUE_Number, Variable.GetBit())));
    if (!Variable.Element)
        return EvaluateInto(Stack, Variable.Address, Variable.GetType());
    Evaluate(Stack.Object, Stack, Value);
    if (!Value.GetData())
        return;
    FTarget Target(Variable.GetAddress(), Variable.GetType());
    void* Address = Target.Accept(Stack, Value.GetType());
    CopyValue(Variable.GetType(), Address, Value.GetData());
    CheckClass(Stack, Address, Variable.GetType());
}

void FEvaluator::LetBool(FFrame& Stack)
{
    FVariable Variable;
    FScratch NoVariable;
    LocateToWrite(Stack, Variable, NoVariable);
    const UProperty* BoolProperty = Variable.Property;
    const UBOOL Value = Number(Stack);
    if (!Variable.Address)
        return;
    checkthat(BoolProperty->IsA(UBoolProperty::StaticClass()));
    Variable.PutBit(Value);
}

void UObject::execLet(FFrame& Stack, void* Result)
{
    FEvaluator::Let(Stack);
}

void UObject::execLetBool(FFrame& Stack, void* Result)
{
    FEvaluator::LetBool(Stack);
}

// ---- Jumps and assertions ----------------------------------------------------------------------------------

void UObject::execJump(FFrame& Stack, void* Result)
{
    CountJump(Stack, Stack.Code);
    Stack.Code = Stack.Node->Script.GetData() + Stack.ReadWord();
}

void UObject::execJumpIfNot(FFrame& Stack, void* Result)
{
    CountJump(Stack, Stack.Code);
    const INT Target = Stack.ReadWord();
    if (!FEvaluator::Number(Stack))
        Stack.Code = Stack.Node->Script.GetData() + Target;
}

void UObject::execNothing(FFrame& Stack, void* Result) {}

void UObject::execAssert(FFrame& Stack, void* Result)
{
    const INT Line = Stack.ReadWord();
    if (!FEvaluator::Number(Stack))
        Stack.Logf(NAME_Critical, TEXT("Assertion failed, line %i"), Line);
}

// ---- Switches ----------------------------------------------------------------------------------------------

// Returns whether the value of a switch equals that of a case. Compares strings without regard to letter
// case, and other values as Size bytes. If the expression of the switch or of the case reads a member of an
// object that is None, it has no value. It then counts as zero, or as an empty string.
static UBOOL IsCase(FFrame& Stack, FScratch& Value, FScratch& Case, INT Size)
{
    static const BYTE Empty[256] = {};
    const BYTE* A = Value.GetData() ? Value.GetData() : Empty;
    const BYTE* B = Case.GetData() ? Case.GetData() : Empty;
    if (Size > 0)
    {
        for (FScratch* Side : {&Value, &Case})
            if (Side->GetData())
                Size = Min(Size, Max(Side->GetType().Size, FScratch::MinReadableSize));
        return appMemcmp(A, B, Size) == 0;
    }
    for (FScratch* Side : {&Value, &Case})
        if (Side->GetData() && Side->GetType().Kind != VALUE_String)
            Stack.Logf(NAME_Critical, TEXT("Type mismatch: a string switch over another type"));
    return *reinterpret_cast<const FString*>(A) == *reinterpret_cast<const FString*>(B);
}

void UObject::execSwitch(FFrame& Stack, void* Result)
{
    const INT Size = *Stack.Code++;
    FScratch Value;
    FEvaluator::Evaluate(Stack.Object, Stack, Value);
    for (;;)
    {
        Stack.Code++;
        const INT Next = Stack.ReadWord();
        if (Next == CASE_Default)
            return;
        FScratch Case;
        FEvaluator::Evaluate(Stack.Object, Stack, Case);
        if (IsCase(Stack, Value, Case, Size))
            return;
        Stack.Code = Stack.Node->Script.GetData() + Next;
    }
}

// Runs when the statements of a switch's previous case continue into this one: skips this case's value.
void UObject::execCase(FFrame& Stack, void* Result)
{
    if (Stack.ReadWord() == CASE_Default)
        return;
    FScratch Unused;
    FEvaluator::Evaluate(Stack.Object, Stack, Unused);
}

// ---- Iterator loops ----------------------------------------------------------------------------------------

// Where the innermost running iterator loop begins in the bytecode: directly behind the call of its iterator
// function. FIteratorLoop uses this position to detect iterator functions that are called outside of a loop.
static BYTE* LoopStart = nullptr;

// Runs a loop over elements: calls the iterator function, which executes the loop's body for each element.
// Skips the loop if the function can't be called, because its object is None.
void UObject::execIterator(FFrame& Stack, void* Result)
{
    BYTE* Script = Stack.Node->Script.GetData();
    INT End = INT(Stack.Code - Script);
    FArchive Measure;
    Stack.Node->SerializeExpr(End, Measure);

    const TScopedValue<BYTE*> Outer(LoopStart, Script + End);
    FScratch Unused;
    FEvaluator::Evaluate(Stack.Object, Stack, Unused);
    if (Stack.Code == Script + End)
        Stack.Code = Script + Stack.ReadWord() + 1;
}

FIteratorLoop::FIteratorLoop(FFrame& InStack) : Stack(InStack)
{
    if (Stack.Code != LoopStart)
        Stack.Logf(NAME_Critical, TEXT("An iterator runs outside of a loop"));
    End = Stack.Node->Script.GetData() + Stack.ReadWord() + 1;
    Body = Stack.Code;
    StateCode = Stack.Node->IsA(UFunction::StaticClass()) ? nullptr : Stack.Object->GetStateFrame();
}

FIteratorLoop::~FIteratorLoop()
{
    if (!HasExited)
        Stack.Code = End;
}

UBOOL FIteratorLoop::IsStopped() const
{
    return !Stack.Code || (StateCode && !StateCode->IsRunning(Stack));
}

UBOOL FIteratorLoop::RunBody()
{
    CountRepeat(Stack);
    for (Stack.Code = Body; !IsStopped(); Stack.RunStatement())
    {
        if (*Stack.Code == EX_IteratorContinue)
            return 1;
        if (*Stack.Code == EX_IteratorExit)
        {
            Stack.Code++;
            break;
        }
    }
    HasExited = 1;
    return 0;
}

// ---- Debug information -------------------------------------------------------------------------------------

void FEvaluator::FinishCall(FFrame& Stack)
{
    if (*Stack.Code != EX_EndFunctionParms) [[unlikely]]
        Stack.Logf(NAME_Critical, TEXT("Too many parameters"));
    Stack.Code++;
    if (IsDebugInfo(Stack.Code)) [[unlikely]]
        RunDebugInfo(Stack);
}

// Runs the token handler for the debug information at Stack.Code. Skips the information if it has another
// version.
void FEvaluator::RunDebugInfo(FFrame& Stack)
{
    if (IsDebugInfo(Stack.Code))
    {
        Stack.Code++;
        GNatives[EX_DebugInfo](Stack.Object, Stack, nullptr);
        return;
    }
    Stack.Code += 1 + 3 * sizeof(INT);
    Stack.Code += std::strlen(reinterpret_cast<ANSICHAR*>(Stack.Code)) + 1;
}

// Handles debug information, which can follow a function call in the bytecode. Other data behind a call, such
// as a 16-bit length, can begin with the same byte as the token for debug information. So the token must be
// followed by the number DEBUGINFO_VERSION. If it isn't, Code moves back to that byte, which is then read as
// other data.
void UObject::execDebugInfo(FFrame& Stack, void* Result)
{
    if (Stack.ReadInt() != DEBUGINFO_VERSION)
    {
        Stack.Code -= 5;
        return;
    }
    const INT First = Stack.ReadInt();
    const INT Second = Stack.ReadInt();
    const ANSICHAR* Text = reinterpret_cast<ANSICHAR*>(Stack.Code);
    Stack.Code += std::strlen(Text) + 1;
    if (GDebugger)
        GDebugger->DebugInfo(this, &Stack, appFromAnsi(Text), First, Second);
}

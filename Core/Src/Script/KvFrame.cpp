// Script frames: reading parameters for natives, running statements, and describing the call stack.

#include "KvEvaluate.h"
#include "KvNativeTable.h"

// ---- Running statements and reading parameters -------------------------------------------------------------

void FFrame::RunStatement()
{
    // Takes the statement's result, which nobody needs.
    FScratch Unused;
    FEvaluator::Evaluate(Object, *this, Unused);
}

void FFrame::ReadValue(void* Value, const FValueType& Type)
{
    // Plain numbers take a shorter way that writes the DWORD directly and returns the position
    // after the expression. It is left out as soon as there are replaced tokens, and the general
    // evaluator does the work.
    if (Type.Kind == VALUE_Number && !FReplacedTokens::HasAny()) [[likely]]
    {
        Code = FEvaluator::EvaluateNumberInto(Code, *this, static_cast<DWORD*>(Value));
        return;
    }
    FTarget Target(Value, Type);
    FEvaluator::Evaluate(Object, *this, Target);
}

// Reads an array parameter of a native function. Accepts every array whose elements have the given type.
void FFrame::ReadArray(FArray& Array, const FValueType& Element)
{
    // The expression goes to a scratch value first, because its actual type has to be checked
    // before Array is touched. If it yields no data, Array stays as it is.
    FScratch Value;
    FEvaluator::Evaluate(Object, *this, Value);
    if (!Value.GetData())
        return;
    // Property may be treated as an array property only if the kind says so.
    const UArrayProperty* Property = Value.GetType().Kind == VALUE_Array
                                         ? static_cast<const UArrayProperty*>(Value.GetType().Property)
                                         : nullptr;
    const UProperty* Inner = Property ? Property->Inner : nullptr;
    // Compares kind and size of the elements, but not the class of objects they refer to.
    if (!Inner || Inner->ValueKind != Element.Kind || Inner->ElementSize != Element.Size)
        Logf(NAME_Critical, TEXT("Type mismatch: %s where another array belongs"),
             Property ? Property->GetFullName() : TEXT("a value"));
    // Exchanges the array headers, not the elements. Copying the header would leave two arrays
    // that own the same elements.
    std::swap_ranges(reinterpret_cast<BYTE*>(&Array), reinterpret_cast<BYTE*>(&Array + 1), Value.GetData());
}

void FFrame::ReadVariable(FVariable& Variable, void* Value, const FValueType& Type)
{
    FTarget Target(Value, Type);
    FEvaluator::LocateToWrite(*this, Variable, Target);
    // A single bit has no address of its own, so its value is fetched through Variable. Other
    // variables are read from their address, if there is one.
    if (Variable.IsBit())
        FEvaluator::Fetch(*this, Variable, Target);
    else if (Variable.GetAddress())
        Target.Accept(*this, Variable.GetType());
}

void FFrame::FinishParms()
{
    FEvaluator::FinishCall(*this);
}

// ---- Error messages and frame descriptions -----------------------------------------------------------------

static INT GetOffset(const FFrame& Stack)
{
    // A frame without code counts as being at offset 0.
    return Stack.Code ? INT(Stack.Code - Stack.Node->Script.GetData()) : 0;
}

void appUnwindCall(const FFrame& Stack)
{
    appUnwindf(TEXT("(%s @ %s : %04X)"), Stack.Object->GetFullName(), Stack.Node->GetFullName(),
               GetOffset(Stack));
}

void FFrame::Serialize(const TCHAR* Text, EName Event)
{
    static constexpr const TCHAR* Format = TEXT("%s (%s:%04X) %s");
    const INT Offset = GetOffset(*this);
    // Critical messages go to GError, such as the type mismatch in ReadArray. GIsStrict sends
    // plain warnings there, too.
    if (Event == NAME_Critical || GIsStrict)
        GError->Logf(Format, Object->GetFullName(), Node->GetFullName(), Offset, Text);
    else
        GLog->Logf(NAME_ScriptWarning, Format, Object->GetFullName(), Node->GetFullName(), Offset, Text);
}

const TCHAR* FFrame::Describe() const
{
    constexpr INT Size = 1024;
    TCHAR* Result = appStaticString1024();
    *Result = 0;
    if (!Object)
        return Result;
    // Paths are given relative to the package of the object's class, which keeps them short.
    UObject* Package = Object->GetClass()->GetOuter();
    // Runs from the current frame out to its callers, with "<" between them, as in
    // "A.F(12)<A.G(40)". Frames without a node are passed over.
    for (const FFrame* Frame = this; Frame; Frame = Frame->PrevFrame)
    {
        if (!Frame->Node)
            continue;
        TCHAR Path[Size], Entry[Size];
        appSprintf(Entry, TEXT("%s%s(%d)"), Frame == this ? TEXT("") : TEXT("<"),
                   Frame->Node->GetPathName(Package, Path), Frame->Node->Line);
        // Size limits the whole text, so a deep stack loses its outermost callers.
        appStrncat(Result, Entry, Size);
    }
    return Result;
}

const TCHAR* FStateFrame::Describe() const
{
    // A state frame can be without a node, hence the test.
    return Node ? Node->GetFullName() : TEXT("None");
}

// Changes the states of objects, and sets where their state code continues.

#include "KvEvaluate.h"
#include "Script/KvLabels.h"
#include "Script/KvNativeFunction.h"

// ---- Changing state ----------------------------------------------------------------------------------------

// Returns the name of an object's current state, or None if the object isn't in a state. In this case,
// StateNode refers to the object's class, whose name must not be returned.
static FName GetCurrentState(const UObject* Object)
{
    const FStateFrame* Frame = Object->GetStateFrame();
    return Frame && Frame->StateNode != Object->GetClass() ? Frame->StateNode->GetFName() : FName(NAME_None);
}

static UState* FindAutoState(UClass* Class)
{
    for (TFieldCursor<UState> It(Class); It; ++It)
        if (It->StateFlags & STATE_Auto)
            return *It;
    return nullptr;
}

QWORD GetProbeMask(const UClass* Class, const UState* State)
{
    return (Class->ProbeMask | State->ProbeMask) & State->IgnoreMask;
}

// Returns the state that an actor's InitialState names, as chosen in the level editor, or else the auto state.
static UState* FindInitialState(UObject* Object)
{
    const UProperty* Initial = FindField(Object->GetClass(), *FName(NAME_InitialState));
    UState* State =
        Initial && Initial->IsA(UNameProperty::StaticClass())
            ? Object->FindState(*reinterpret_cast<FName*>(reinterpret_cast<BYTE*>(Object) + Initial->Offset))
            : nullptr;
    return State ? State : FindAutoState(Object->GetClass());
}

void BeginInitialState(UObject* Object)
{
    FStateFrame& Frame = *Object->GetStateFrame();
    UClass* Class = Object->GetClass();
    UState* State = FindInitialState(Object);
    Frame.StateNode = State ? State : Class;
    Frame.ProbeMask = GetProbeMask(Class, Frame.StateNode);
    Frame.Continue(Frame.StateNode, nullptr);
    Object->GotoLabel(NAME_Begin);
}

// Prevents a second EndState event while the first one runs.
struct FEndingState
{
    explicit FEndingState(UObject* InObject) : Object(InObject) { Object->SetFlags(RF_EndingState); }
    ~FEndingState() { Object->ClearFlags(RF_EndingState); }
    UObject* Object;
};

EGotoState UObject::GotoState(FName StateName)
{
    guard(UObject::GotoState);
    if (!StateFrame)
        return GOTOSTATE_NotFound;
    StateFrame->LatentAction = 0;

    UState* NewState = StateName == NAME_Auto ? FindAutoState(Class) : FindState(StateName);
    const FName OldName = GetCurrentState(this);
    const FName NewName = NewState ? NewState->GetFName() : FName(NAME_None);
    if (!NewState)
        NewState = Class;

    // Script that handles EndState or BeginState can itself change the state. The object then keeps that
    // state, and this call returns GOTOSTATE_Preempted.
    if (OldName != NAME_None && OldName != NewName && IsProbing(NAME_EndState) &&
        !(ObjectFlags & RF_EndingState))
    {
        ClearFlags(RF_StateSwitched);
        {
            const FEndingState Ending(this);
            eventEndState();
        }
        if (ObjectFlags & RF_StateSwitched)
            return GOTOSTATE_Preempted;
    }

    StateFrame->StateNode = NewState;
    StateFrame->ProbeMask = GetProbeMask(Class, NewState);
    StateFrame->Continue(NewState, nullptr);
    if (NewName == NAME_None)
        return GOTOSTATE_NotFound;

    if (OldName != NewName && IsProbing(NAME_BeginState))
    {
        ClearFlags(RF_StateSwitched);
        eventBeginState();
        if (ObjectFlags & RF_StateSwitched)
            return GOTOSTATE_Preempted;
    }
    SetFlags(RF_StateSwitched);
    return GOTOSTATE_Success;
    unguardf((TEXT("(%s, %s)"), GetFullName(), *StateName));
}

// Changes the state of an object. A script that makes too many jumps between two ticks is stopped, because it
// may be in an endless loop. Each call of GotoState counts as a jump, too: states that switch to each other
// form an endless loop without a jump token.
KV_FUNCTION(void, UObject, GotoState, (FFrame & Stack, std::optional<FName> NewState, FName Label))
{
    CountJump(Stack, Stack.Code);
    const FName OldState = GetCurrentState(this);
    const FName State = NewState.value_or(OldState);
    if (State != OldState)
    {
        const EGotoState Outcome = GotoState(State);
        if (Outcome == GOTOSTATE_NotFound && State != NAME_None && State != NAME_Auto)
            Stack.Logf(TEXT("GotoState (%s %s): State not found"), *State, *Label);
        if (Outcome != GOTOSTATE_Success)
            return;
    }
    if (!GotoLabel(Label == NAME_None ? FName(NAME_Begin) : Label) && Label != NAME_None)
        Stack.Logf(TEXT("GotoState (%s %s): Label not found"), *State, *Label);
}

// ---- State code --------------------------------------------------------------------------------------------

void FStateFrame::Continue(UStruct* InNode, BYTE* InCode)
{
    Node = InNode;
    Code = InCode;
    Statement = nullptr;
}

void FStateFrame::RunStatement()
{
    FFrame Running(*this);
    const FRunningFunction Guard(Running);
    const TScopedValue<const FFrame*> Scope(Statement, &Running);
    Code = nullptr;
    Running.RunStatement();
    if (Statement == &Running)
        Code = Running.Code;
    else
        // The statement has moved the state code to another position. In Sleep(F()), for example, F may call
        // GotoState. Sleep then still starts to wait, which would delay the code of the new state. So this
        // line cancels the wait.
        LatentAction = 0;
}

// Returns the position in the bytecode at which the object's state code continues. While a statement is
// running, this is the start of the next statement. Saved games store this position, and state code can't
// continue in the middle of a statement.
INT FStateFrame::GetPosition() const
{
    const BYTE* Next = Statement ? Statement->Code : Code;
    if (!Next)
        return INDEX_NONE;
    const INT Offset = INT(Next - Node->Script.GetData());
    return Statement ? Node->FindStatement(Offset) : Offset;
}

INT FindLabel(const UState* State, FName Label)
{
    if (State->LabelTableOffset == NO_LABELS)
        return INDEX_NONE;
    const BYTE* Table = State->Script.GetData() + State->LabelTableOffset;
    const FLabelEntry* Entry = reinterpret_cast<const FLabelEntry*>(Table);
    for (; Entry->Name != NAME_None; Entry++)
        if (Entry->Name == Label)
            return Entry->CodeOffset;
    return INDEX_NONE;
}

UBOOL UObject::GotoLabel(FName Label)
{
    guard(UObject::GotoLabel);
    if (!StateFrame)
        return 0;
    StateFrame->LatentAction = 0;
    if (Label != NAME_None)
        for (UState* State = StateFrame->StateNode; State; State = State->GetSuperState())
            if (const INT Offset = FindLabel(State, Label); Offset != INDEX_NONE)
            {
                StateFrame->Continue(State, State->Script.GetData() + Offset);
                return 1;
            }
    StateFrame->Continue(StateFrame->Node, nullptr);
    return 0;
    unguardf((TEXT("(%s, %s)"), GetFullName(), *Label));
}

void UObject::execGotoLabel(FFrame& Stack, void* Result)
{
    CountJump(Stack, Stack.Code);
    const FName Label = Stack.Parm<FName>();
    if (!GotoLabel(Label))
        Stack.Logf(TEXT("GotoLabel (%s): Label not found"), *Label);
}

void UObject::execStop(FFrame& Stack, void* Result)
{
    Stack.Code = nullptr;
}

// ---- Probe events ------------------------------------------------------------------------------------------

// Returns the bit that stands for an event in masks such as ProbeMask, or 0 if it isn't a probe event. Probe
// events are those that a state can ignore and script can disable, such as Touch.
static QWORD GetProbeBit(FName Event)
{
    const INT Number = Event.GetIndex();
    return Number >= PROBE_First && Number <= PROBE_Last ? QWORD(1) << (Number - PROBE_First) : 0;
}

static constexpr const TCHAR* NotProbeFunction = TEXT("Enable: '%s' is not a probe function");

KV_FUNCTION(void, UObject, Enable, (FFrame & Stack, FName Event))
{
    const QWORD Bit = GetProbeBit(Event);
    if (Bit && StateFrame)
        StateFrame->ProbeMask |= GetProbeMask(Class, StateFrame->StateNode) & Bit;
    else
        Stack.Logf(NotProbeFunction, *Event);
}

KV_FUNCTION(void, UObject, Disable, (FFrame & Stack, FName Event))
{
    const QWORD Bit = GetProbeBit(Event);
    if (Bit && StateFrame)
        StateFrame->ProbeMask &= ~Bit;
    else
        Stack.Logf(NotProbeFunction, *Event);
}

// ---- State queries -----------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, UObject, IsInState, (FName StateName))
{
    const UState* State = StateFrame ? StateFrame->StateNode : nullptr;
    while (State && State->GetFName() != StateName)
        State = State->GetSuperState();
    return State != nullptr;
}

KV_FUNCTION(FName, UObject, GetStateName, ())
{
    return StateFrame ? StateFrame->StateNode->GetFName() : FName(NAME_None);
}

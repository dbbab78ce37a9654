// States and their code, executed in the same way as for the game's actors.

#include "KvPackageFixture.h"
#include "KvTestClass.h"
#include "Script/KvClassTable.h"
#include "Script/KvNativeFunction.h"

using namespace KvCode;
using testing::ElementsAre;

// An object whose state code runs in ProcessState. Sleep is latent: it pauses the state code until PollSleep,
// which is called once per ProcessState, finds that the time is up.
class KV_EXPORT KV_RECORD USleeper : public UObject
{
    // ProcessState drives the two latent functions of the member table. Sleep stores the time and
    // sets LatentAction, and a later ProcessState call hands its time step to execPollSleep, which
    // clears LatentAction when the time has run out.
    KV_OBJECT_CLASS(USleeper, UObject, 0)
public:
// The same table is included here in the class body and again below with KV_CLASS set, so both
// places must name the same file.
#define KV_MEMBERS "KvSleeperMembers.h"
#include "Members/KvMembers.h"

    void StaticConstructor()
    {
        DeclareMembers(StaticClass());
    }
    // Polls a pending latent action first, and then runs statements until the code ends or a
    // statement starts a new latent action. A poll that clears LatentAction therefore lets the
    // state code continue within the same call.
    void ProcessState(FLOAT DeltaSeconds) override
    {
        FScriptEntry Entry;
        // The state frame is dereferenced without a check, so the object must have one.
        // NewTraveller calls InitExecution before it hands out an object.
        FStateFrame& Frame = *GetStateFrame();
        // The time step travels in the parameter that otherwise points to a native function's
        // result. execPollSleep casts it back to FLOAT, so the type must match on both sides.
        if (Frame.LatentAction)
            GNatives[Frame.LatentAction](this, Frame, &DeltaSeconds);
        // Both conditions are read again after each statement, because a statement can stop the
        // code, change the state or go to sleep.
        while (Frame.Code && !Frame.LatentAction)
            Frame.RunStatement();
    }
};
KV_IMPLEMENT_CLASS(USleeper)

#define KV_CLASS USleeper
#define KV_MEMBERS "KvSleeperMembers.h"
#include "Members/KvDeclareClass.h"

KV_FUNCTION(void, USleeper, Sleep, (FLOAT Seconds))
{
    // No time is deducted here. The first deduction comes with the next ProcessState call: with
    // steps of 1, Sleep(2.5) leaves 1.5, 0.5 and then -0.5, so the third poll ends the pause.
    TimeLeft = Seconds;
    GetStateFrame()->LatentAction = NATIVE_PollSleep;
}
void USleeper::execPollSleep(FFrame& Stack, void* Result)
{
    // Result is an input here: it points to the DeltaSeconds that ProcessState passes.
    TimeLeft -= *static_cast<FLOAT*>(Result);
    if (TimeLeft <= 0)
        GetStateFrame()->LatentAction = 0;
}

// Base of the state tests. It builds a script class derived from USleeper, adds states that log
// their events to the string Trace, and reads that log back. The tests that load a package use
// this fixture directly and call MakeClass in a child process, so that the class does not yet
// exist in the process that loads it.
class FStatesTest : public FPackageTest, protected FTestClass
{
protected:
    FStatesTest()
    {
        GIsScriptable = 1;
        // Saves a file for package ScriptTest, which contains the native class USleeper. Some tests load a
        // package with a subclass of USleeper. Loading such a package also opens the file of ScriptTest.
        EXPECT_TRUE(Save(NewPackage(TEXT("ScriptTest"))));
    }

    // Sets Class, which Variable, AddState and NewTraveller depend on, so it must run before them.
    void MakeClass()
    {
        Class =
            DeclareClass(NewPackage(TEXT("States")), TEXT("Traveller"), USleeper::StaticClass(),
                         {TEXT("string Trace"), TEXT("int Count"), TEXT("name State"), TEXT("bool bWalks")});
        // The class itself gets empty versions of both events. The versions that AddState gives to
        // a state write to Trace, so an object that is in no state logs nothing.
        for (const TCHAR* Event : {TEXT("BeginState"), TEXT("EndState")})
            FFunctionBuilder(Class, *FString::Printf(TEXT("void %s()"), Event)).Finish();
    }

    // Returns the statement Trace = Trace $ Text. Nothing is written until the script runs.
    FCode Write(const TCHAR* Text) const
    {
        return Let(Variable(TEXT("Trace")),
                   Native(NATIVE_Concat_StringString, {Variable(TEXT("Trace")), Str(Text)}));
    }

    // Adds a state that appends its BeginState and EndState events to Trace, and then runs OnBegin or OnEnd.
    UState* AddState(const TCHAR* Name, DWORD Flags = 0, const FCode& OnBegin = {}, const FCode& OnEnd = {},
                     UState* Super = nullptr)
    {
        // Super is the state to inherit from. Without it, the new state has no parent state.
        UState* State = DeclareState(Class, Name, Flags, Super);
        const FString Begins = FString(TEXT("+")) + Name + TEXT(" "),
                      Ends = FString(TEXT("-")) + Name + TEXT(" ");
        // The name is logged before OnBegin runs. If OnBegin changes the state, the entry into
        // this state still stands ahead of the events that the change causes.
        FFunctionBuilder(State, TEXT("void BeginState()")).Finish(Write(*Begins) + OnBegin);
        FFunctionBuilder(State, TEXT("void EndState()")).Finish(Write(*Ends) + OnEnd);
        return State;
    }
    static FCode GotoState(const TCHAR* State) { return Native(NATIVE_GotoState, {Name(State)}); }

    UObject* NewTraveller()
    {
        // The object is placed in the package of its class, so saving that package also saves the
        // object. After loading it is found as States.Hero.
        UObject* Result = NewObject(Class, Class->GetOuter(), TEXT("Hero"));
        Result->InitExecution();
        return Result;
    }
    // Returns what was logged since the last call, and clears the log. Each expectation thus
    // covers just the steps since the one before it.
    std::string TakeTrace(UObject* Object)
    {
        FString& Trace = Field<FString>(Object, TEXT("Trace"));
        const std::string Result = appToUtf8(*Trace);
        Trace.Empty();
        return Result;
    }
    // For an object that is in no state, StateNode is the class, so the result is the class name,
    // Traveller.
    static std::string StateOf(UObject* Object)
    {
        return appToUtf8(Object->GetStateFrame()->StateNode->GetName());
    }
};

// Builds the class in the constructor, for tests that stay within one process.
class FStateChangeTest : public FStatesTest
{
protected:
    FStateChangeTest() { MakeClass(); }
};

TEST_F(FStateChangeTest, TheLastChangeWins)
{
    // Home asks for another state while it is being left, and Restless does so while it is being
    // entered. These are the two moments at which a nested change can overtake the outer one.
    AddState(TEXT("Home"), STATE_Auto, {}, GotoState(TEXT("Lost")));
    AddState(TEXT("Away"));
    AddState(TEXT("Lost"));
    AddState(TEXT("Restless"), 0, GotoState(TEXT("Away")));
    AddState(TEXT("Drifting"), 0, {}, GotoState(TEXT("None")));
    UObject* Traveller = NewTraveller();

    // NAME_Auto stands for the state that is flagged STATE_Auto, here Home.
    EXPECT_EQ(Traveller->GotoState(NAME_Auto), GOTOSTATE_Success);
    EXPECT_EQ(TakeTrace(Traveller), "+Home ");
    // Going to the state that the object is already in succeeds without calling EndState or
    // BeginState.
    EXPECT_EQ(Traveller->GotoState(TEXT("Home")), GOTOSTATE_Success);
    EXPECT_EQ(TakeTrace(Traveller), "");

    // EndState of Home goes to Lost before Away is entered. The nested change wins: Away does not
    // appear in the trace, and the outer call reports that it was preempted.
    EXPECT_EQ(Traveller->GotoState(TEXT("Away")), GOTOSTATE_Preempted);
    EXPECT_EQ(TakeTrace(Traveller), "-Home +Lost ");
    EXPECT_EQ(StateOf(Traveller), "Lost");
    // Here the requested state is entered, but its BeginState moves on to Away at once. The outer
    // call still returns GOTOSTATE_Preempted, since the object does not end up in Restless.
    EXPECT_EQ(Traveller->GotoState(TEXT("Restless")), GOTOSTATE_Preempted);
    EXPECT_EQ(TakeTrace(Traveller), "-Lost +Restless -Restless +Away ");
    EXPECT_EQ(StateOf(Traveller), "Away");

    // The object enters the state Drifting, and then leaves it for the state Away. Leaving Drifting calls its
    // EndState event, which calls GotoState with the name None. This must not prevent the object from
    // entering Away.
    EXPECT_EQ(Traveller->GotoState(TEXT("Drifting")), GOTOSTATE_Success);
    EXPECT_EQ(Traveller->GotoState(TEXT("Away")), GOTOSTATE_Success);
    EXPECT_EQ(TakeTrace(Traveller), "-Away +Drifting -Drifting +Away ");

    // An unknown name is not simply refused: the object leaves Away, with its EndState event, and
    // ends up in no state.
    EXPECT_EQ(Traveller->GotoState(TEXT("Nowhere")), GOTOSTATE_NotFound);
    EXPECT_EQ(TakeTrace(Traveller), "-Away ");
    EXPECT_EQ(StateOf(Traveller), "Traveller");
}

TEST_F(FStateChangeTest, ProbeEventsFollowTheState)
{
    FFunctionBuilder(Class, TEXT("void Touch()")).Finish(Write(TEXT("touched ")));
    // The last argument lists the events that the state ignores. Touch is declared in the class,
    // so without this list Deaf would respond to it.
    FinishState(AddState(TEXT("Deaf")), Stop(), {NAME_Touch});
    AddState(TEXT("Open"));
    UObject* Traveller = NewTraveller();
    // Returns the whole trace since the last call, so the first result after a state change also
    // contains the entries of that change.
    const auto Touch = [&]
    {
        Traveller->ProcessEvent(Traveller->FindFunctionChecked(NAME_Touch), nullptr);
        return TakeTrace(Traveller);
    };
    const auto Set = [&](INT Number, FName Event) { Do(Traveller, Native(Number, {Name(Event)})); };

    Traveller->GotoState(TEXT("Deaf"));
    // Enable does not override the state's own ignore list: the result below holds the entry into
    // Deaf but no touched.
    Set(NATIVE_Enable, NAME_Touch);
    EXPECT_EQ(Touch(), "+Deaf ");
    Traveller->GotoState(TEXT("Open"));
    EXPECT_EQ(Touch(), "-Deaf +Open touched ");
    // In Open the event is not ignored by the state, so Disable and Enable switch it off and on
    // again.
    Set(NATIVE_Disable, NAME_Touch);
    EXPECT_EQ(Touch(), "");
    Set(NATIVE_Enable, NAME_Touch);
    EXPECT_EQ(Touch(), "touched ");

    // Sing is not the name of a probe function, so each of the two calls produces a warning.
    Set(NATIVE_Enable, TEXT("Sing"));
    Set(NATIVE_Disable, TEXT("Sing"));
    EXPECT_THAT(TakeWarnings(), ElementsAre("Enable: 'Sing' is not a probe function",
                                            "Enable: 'Sing' is not a probe function"));
}

TEST_F(FStateChangeTest, ScriptChangesAndAsksForStates)
{
    UState* Walk = AddState(TEXT("Walk"));
    // Walk has two entry points. The Stop before Turn keeps code that starts at Begin from running
    // on into it.
    FinishState(Walk, Label(FName(NAME_Begin)) + Write(TEXT("begin ")) + Stop() + Label(FName(TEXT("Turn"))) +
                          Write(TEXT("turn ")) + Stop());
    // Run inherits from Walk and has code of its own, but no label. The search for Begin must
    // therefore go on to Walk and run its code, and the statement in Run must not be reached.
    FinishState(AddState(TEXT("Run"), 0, {}, {}, Walk), Write(TEXT("never ")) + Stop());
    UObject* Traveller = NewTraveller();
    // Changes the state from script and then runs the state code with a time step of 0, so a sleep
    // that has begun cannot end here.
    const auto Goto = [&](const FCode& State, const FCode& Label)
    {
        Do(Traveller, Native(NATIVE_GotoState, {State, Label}));
        Traveller->ProcessState(0);
        return TakeTrace(Traveller);
    };
    const FCode Turn = Name(TEXT("Turn"));
    EXPECT_EQ(Goto(Name(TEXT("Run")), Nothing()), "+Run begin ");
    // Without a state name the object stays in its state and just continues at the given label, so
    // no events are logged. Without a label either, the code starts again at Begin.
    EXPECT_EQ(Goto(Nothing(), Turn), "turn ");
    EXPECT_EQ(Goto(Nothing(), Nothing()), "begin ");

    FinishState(AddState(TEXT("Nap")), Label(FName(NAME_Begin)) + Native(USleeper::NATIVE_Sleep, {Float(9)}) +
                                           Write(TEXT("never ")) + Stop());
    EXPECT_EQ(Goto(Name(TEXT("Nap")), Nothing()), "-Run +Nap ");
    // Nap is still asleep with 9 seconds left. The change of state must also drop its latent
    // action, or the code of Run would wait for the sleep and begin would be missing.
    EXPECT_EQ(Goto(Name(TEXT("Run")), Nothing()), "-Nap +Run begin ");
    EXPECT_TRUE(TakeWarnings().empty());

    // IsInState also accepts a state that the current one inherits from: the object is in Run, and
    // the question is about Walk.
    Do(Traveller, Let(Variable(TEXT("State")), Native(NATIVE_GetStateName, {})) +
                      Let(Variable(TEXT("bWalks")), Native(NATIVE_IsInState, {Name(TEXT("Walk"))})));
    EXPECT_EQ(appToUtf8(*Field<FName>(Traveller, TEXT("State"))), "Run");
    EXPECT_TRUE(Field<DWORD>(Traveller, TEXT("bWalks")));

    // The first GotoLabel jumps over the Stop to Two. The second names a label that does not
    // exist, which gives a warning and ends the code before the last statement.
    FinishState(AddState(TEXT("Dance")), Label(FName(NAME_Begin)) + Write(TEXT("one ")) +
                                             GotoLabel(Name(TEXT("Two"))) + Stop() +
                                             Label(FName(TEXT("Two"))) + Write(TEXT("two ")) +
                                             GotoLabel(Name(TEXT("Three"))) + Write(TEXT("never ")));
    EXPECT_EQ(Goto(Name(TEXT("Dance")), Nothing()), "-Run +Dance one two ");
    EXPECT_THAT(TakeWarnings(), ElementsAre("GotoLabel (Three): Label not found"));

    // The object stays in Dance if just the label is missing, but leaves Dance if the state is
    // missing. From then on it is in no state, so the two calls that follow log nothing. Neither
    // of them gives a warning, although the class has no state flagged STATE_Auto.
    EXPECT_EQ(Goto(Nothing(), Name(TEXT("Fly"))), "");
    EXPECT_EQ(Goto(Name(TEXT("Swim")), Turn), "-Dance ");
    EXPECT_EQ(Goto(Name(NAME_Auto), Nothing()), "");
    EXPECT_EQ(Goto(Name(NAME_None), Nothing()), "");
    EXPECT_THAT(TakeWarnings(), ElementsAre("GotoState (Dance Fly): Label not found",
                                            "GotoState (Swim Turn): State not found"));
}

// A statement can change the state while it runs. The rest of the statement must still be read from the old
// state's code.
TEST_F(FStateChangeTest, AStatementMayLeaveItsState)
{
    const FCode Count = Variable(TEXT("Count")), One = Int(1);
    // Declares a function that changes the state and then returns 0, and gives back a call of it.
    // The call can be placed inside a larger statement, so the state changes while the rest of
    // that statement is still unread.
    const auto LeaveFor = [&](const TCHAR* Function, const TCHAR* State)
    {
        FFunctionBuilder(Class, *FString::Printf(TEXT("int %s()"), Function))
            .Finish(GotoState(State) + Return(Int(0)));
        return Call(Function, {}, sizeof(INT));
    };
    // The text stayed follows the statement under test. It would show up in the trace if the old
    // state's code went on after the change.
    const auto Code = [&](const TCHAR* Text, const FCode& Last)
    { return Label(FName(NAME_Begin)) + Write(Text) + Last + Write(TEXT("stayed ")) + Stop(); };

    // The condition is 0, so the If skips its body. That jump belongs to the code of A and must
    // not move the position in the code of B.
    FinishState(AddState(TEXT("A")),
                Code(TEXT("a "), If(LeaveFor(TEXT("ToB"), TEXT("B")), Write(TEXT("then ")))));
    // After the call returns, the operand 1 must still be read from B and the sum assigned: 0 + 1
    // leaves 1 in Count.
    FinishState(
        AddState(TEXT("B")),
        Code(TEXT("b "), Let(Count, Native(NATIVE_Add_IntInt, {LeaveFor(TEXT("ToC"), TEXT("C")), One}))));
    // Sleep runs after the object has already gone to D. The pause must not hold up D, because the
    // trace expects its code to run in the same ProcessState call.
    FinishState(AddState(TEXT("C")),
                Code(TEXT("c "), Native(USleeper::NATIVE_Sleep,
                                        {Convert(EX_IntToFloat, LeaveFor(TEXT("ToD"), TEXT("D")))})));
    FinishState(AddState(TEXT("D")), Code(TEXT("d "), Call(TEXT("Missing"), {})));
    FFunctionBuilder(Class, TEXT("void Missing()")).Finish(Native(NATIVE_GotoState, {Name(TEXT("E"))}));
    // E has no code, so the chain ends here with its BeginState event.
    AddState(TEXT("E"));

    UObject* Traveller = NewTraveller();
    Do(Traveller, GotoState(TEXT("A")));
    // One call runs through all the states, since no latent action stays in force on the way.
    Traveller->ProcessState(0);
    EXPECT_EQ(TakeTrace(Traveller), "+A a -A +B b -B +C c -C +D d -D +E ");
    EXPECT_EQ(Field<INT>(Traveller, TEXT("Count")), 1);
}

TEST_F(FStateChangeTest, StateCodeCantGoRoundForEver)
{
    constexpr INT Times = 4999990; // just below the limit of jumps, as each iteration takes two
    // Uses up jumps before the state code runs. 4999990 iterations take 9999980 of the 10000000
    // jumps, so the endless state code needs few rounds to pass the limit.
    FFunctionBuilder Spend(Class, TEXT("void Spend(int Times)"));
    Spend.Finish(While(Native(NATIVE_Greater_IntInt, {Spend(TEXT("Times")), Int(0)}),
                       Native(NATIVE_SubtractSubtract_Int, {Spend(TEXT("Times"))})));
    FinishState(AddState(TEXT("Dizzy")), Label(FName(NAME_Begin)) + GotoLabel(Name(NAME_Begin)));
    // Without arguments, GotoState starts the current state again at Begin. This goes round
    // without any GotoLabel, and must be counted too.
    FinishState(AddState(TEXT("Lost")), Label(FName(NAME_Begin)) + Native(NATIVE_GotoState, {}));
    UObject* Traveller = NewTraveller();
    for (const TCHAR* State : {TEXT("Dizzy"), TEXT("Lost")})
    {
        // Starts the count afresh for each state. Otherwise the second call of Spend would itself
        // pass the limit, outside the code that expects the fatal error.
        GInitRunaway();
        Do(Traveller, GotoState(State) + Call(TEXT("Spend"), {Int(Times)}));
        EXPECT_THAT(Fatal([&] { Traveller->ProcessState(0); }),
                    testing::EndsWith("Runaway loop detected (over 10000000 iterations)"));
    }
}

TEST_F(FStateChangeTest, TheCollectorKeepsAnObjectWhoseStateCodeRuns)
{
    constexpr INT CollectNumber = 3002;
    // Registers a native function that collects garbage while the state code that called it is
    // still running.
    GRegisterNative(CollectNumber,
                    [](UObject*, FFrame& Stack, void*)
                    {
                        Stack.FinishParms();
                        UObject::CollectGarbage(RF_Native);
                    });
    FinishState(AddState(TEXT("Alone")),
                Label(FName(NAME_Begin)) + Native(CollectNumber, {}) + Write(TEXT("still here ")) + Stop());
    // Just this local pointer refers to the object, and the collector does not see local
    // variables.
    UObject* Traveller = NewTraveller();
    Do(Traveller, GotoState(TEXT("Alone")));
    Traveller->ProcessState(0);
    // Stops the test if the object is gone, since TakeTrace would then read freed memory.
    ASSERT_TRUE(Traveller->IsValid());
    EXPECT_EQ(TakeTrace(Traveller), "+Alone still here ");
}

// A native iterator function that counts to three
static void CountToThree(UObject*, FFrame& Stack, void*)
{
    // The parameter list must be read to its end before the loop object takes over the stack at
    // the loop body.
    Stack.FinishParms();
    FIteratorLoop Loop(Stack);
    // RunBody returns false once the loop has been left. The function must then return without
    // running the body again.
    for (INT i = 0; i < 3; i++)
        if (!Loop.RunBody())
            return;
}

TEST_F(FStateChangeTest, LoopsEndWithTheirStateCode)
{
    constexpr INT Number = 3000;
    GRegisterNative(Number, &CountToThree);
    const FCode Each = Native(Number, {});
    // The loop in this function outlives the change of state, so it writes f three times. The
    // second and third GotoState find the object already in Rest and log nothing.
    FFunctionBuilder(Class, TEXT("void Loop()"))
        .Finish(ForEach(Each, Write(TEXT("f ")) + GotoState(TEXT("Rest"))));
    // Both loops belong to the code of Work and must end when Loop returns, because the object is
    // then in Rest. So s appears once, and stayed does not appear.
    FinishState(AddState(TEXT("Work")),
                Label(FName(NAME_Begin)) +
                    ForEach(Each, ForEach(Each, Write(TEXT("s ")) + Call(TEXT("Loop"), {}))) +
                    Write(TEXT("stayed ")) + Stop());
    // Stop inside the body ends the state code and its loop after the first r, and leaves Code
    // null.
    FinishState(AddState(TEXT("Rest")), Label(FName(NAME_Begin)) + ForEach(Each, Write(TEXT("r ")) + Stop()));

    UObject* Traveller = NewTraveller();
    Do(Traveller, GotoState(TEXT("Work")));
    Traveller->ProcessState(0);
    EXPECT_EQ(TakeTrace(Traveller), "+Work s f -Work +Rest f f r ");
    EXPECT_EQ(Traveller->GetStateFrame()->Code, nullptr);
}

TEST_F(FStatesTest, ALatentActionContinuesAfterLoading)
{
    // Lets one second pass and returns what was logged in it.
    const auto Wait = [&](UObject* Traveller)
    {
        Traveller->ProcessState(1);
        return TakeTrace(Traveller);
    };
    const auto SaveWhileWaiting = [&]
    {
        MakeClass();
        FinishState(AddState(TEXT("Tired")), Label(FName(NAME_Begin)) + Write(TEXT("sleeps ")) +
                                                 Native(USleeper::NATIVE_Sleep, {Float(2.5f)}) +
                                                 Write(TEXT("woke ")) + Stop());
        UObject* Traveller = NewTraveller();
        Do(Traveller, GotoState(TEXT("Tired")));
        // The first call starts the sleep of 2.5 seconds without counting its own second. The
        // second call leaves 1.5, and this is what the file contains.
        EXPECT_EQ(Wait(Traveller), "+Tired sleeps ");
        EXPECT_EQ(Wait(Traveller), "");
        EXPECT_TRUE(Save(static_cast<UPackage*>(Class->GetOuter())));
    };
    // The class and its object are made in another process, so here they can come from the file
    // alone.
    RunInChildProcess(SaveWhileWaiting);

    UObject::LoadPackage(nullptr, TEXT("States.kv"));
    UObject* Traveller = FindObject<USleeper>(nullptr, TEXT("States.Hero"));
    ASSERT_TRUE(Traveller);
    // The sleep goes on with the saved time: 1.5 becomes 0.5, and then -0.5, which wakes the code
    // at the statement after Sleep. The position in the code, the latent action and TimeLeft must
    // all have been restored for this.
    EXPECT_EQ(Wait(Traveller), "");
    EXPECT_EQ(Wait(Traveller), "woke ");
    EXPECT_EQ(Traveller->GetStateFrame()->Code, nullptr);
}

// State code can save the game while it runs. When that game is loaded, the saving statement must not run a
// second time.
TEST_F(FStatesTest, StateCodeSavesItself)
{
    constexpr INT SaveNumber = 3001;
    // Registered before the child process starts and needed on both sides: the saved state code
    // refers to the function by its number.
    GRegisterNative(SaveNumber,
                    [](UObject* Object, FFrame& Stack, void* Result)
                    {
                        // Moves past the end of the call before saving. The save happens in the
                        // middle of a statement, while the sum and the assignment are still to
                        // come.
                        Stack.FinishParms();
                        *static_cast<INT*>(Result) = Save(CastChecked<UPackage>(Object->GetOuter()));
                    });
    DeclareNative(USleeper::StaticClass(), SaveNumber, TEXT("Save"), TEXT("int()"));
    const auto SaveFromState = [&]
    {
        MakeClass();
        const FCode Count = Variable(TEXT("Count")), SaveAll = Native(SaveNumber, {});
        FinishState(AddState(TEXT("Saving")), Label(FName(NAME_Begin)) +
                                                  Let(Count, Native(NATIVE_Add_IntInt, {SaveAll, Int(1)})) +
                                                  Write(TEXT("saved ")) + Stop());
        UObject* Traveller = NewTraveller();
        Do(Traveller, GotoState(TEXT("Saving")));
        Traveller->ProcessState(0);
        EXPECT_EQ(TakeTrace(Traveller), "+Saving saved ");
        // Save returned 1, and the statement added 1.
        EXPECT_EQ(Field<INT>(Traveller, TEXT("Count")), 2);
    };
    RunInChildProcess(SaveFromState);

    UObject::LoadPackage(nullptr, TEXT("States.kv"));
    UObject* Traveller = FindObject<USleeper>(nullptr, TEXT("States.Hero"));
    ASSERT_TRUE(Traveller);
    // The trace in the file already held the entry into Saving. After loading, the code goes on
    // behind the saving statement and adds saved.
    Traveller->ProcessState(0);
    EXPECT_EQ(TakeTrace(Traveller), "+Saving saved ");
    // The file was written before the assignment, and the statement is not repeated, so Count
    // keeps the 0 that it had at the time of saving.
    EXPECT_EQ(Field<INT>(Traveller, TEXT("Count")), 0);
}

// Script functions calling each other, events called from native code, and the limits of depth and loops.

#include "KvScriptFixture.h"
#include "Script/KvVisit.h"

using testing::ElementsAre;

// The native function RecordParms adds the parameters of each of its calls here, as one number.
// FRecordingDebugger adds the line numbers that it finds in the debug information.
static std::vector<INT> RecordedValues;

static void RecordParms(UObject* Context, FFrame& Stack, void* Result)
{
    const INT A = Stack.Parm<INT>(1), B = Stack.Parm<INT>(2), C = Stack.Parm<INT>(3);
    Stack.FinishParms();
    RecordedValues.push_back(A * 100 + B * 10 + C);
}

static void Collect(UObject* Context, FFrame& Stack, void* Result)
{
    Stack.FinishParms();
    UObject::StaticExec(TEXT("OBJ GARBAGE"), *GNull);
}

// A class whose function "Far" is sent over the network instead of running
class URemote : public UObject
{
    KV_OBJECT_CLASS(URemote, UObject, CLASS_Transient)
public:
    UBOOL ProcessRemoteFunction(UFunction* Function, void* Parms, FFrame* Stack) override
    {
        if (Function->GetFName() != FName(TEXT("Far")))
            return 0;
        Calls++;
        return 1;
    }
    UBOOL IsPendingKill() override { return IsDying; }
    INT Calls;
    UBOOL IsDying;
};
KV_IMPLEMENT_CLASS(URemote)

class FCallTest : public FScriptTest
{
protected:
    FCallTest()
    {
        GRegisterNative(RecordParmsNumber, &RecordParms);
        GRegisterNative(CollectNumber, &Collect);
        Class = DeclareClass(Package, TEXT("Caller"), URemote::StaticClass(),
                             {TEXT("int X"), TEXT("int Y"), TEXT("Caller Other")});
        Caller = New(Class);
        RecordedValues.clear();
    }

    static constexpr INT RecordParmsNumber = 3000, CollectNumber = 3001;
    UObject* Caller;
};

TEST_F(FCallTest, ParametersLeftOut)
{
    const FCode Debug =
        FCode(EX_DebugInfo).Put<INT>(DEBUGINFO_VERSION).Put<INT>(1).Put<INT>(2).Put<BYTE>('x').Put<BYTE>(0);
    const FCode OtherVersion = FCode(EX_DebugInfo).Put<INT>(99).Put<INT>(1).Put<INT>(2).Put<BYTE>(0);
    FFunctionBuilder Test(Class, TEXT("int Test(int A, int B, int C)"));
    Test.Finish(Native(RecordParmsNumber, {Test(TEXT("A")), Test(TEXT("B")), Test(TEXT("C"))}) +
                Return(Int(9)));
    FFunctionBuilder(Class, TEXT("void Main()"))
        .Finish(Native(RecordParmsNumber, {}) + Debug + Native(RecordParmsNumber, {Int(5)}) + OtherVersion +
                Native(RecordParmsNumber, {Nothing(), Int(6)}) + Call(TEXT("Test"), {Nothing(), Int(7)}) +
                Debug + Call(TEXT("Test"), {}) +
                Native(RecordParmsNumber, {Call(TEXT("Test"), {Int(1), Int(1), Int(1)})}));
    Run(Caller, TEXT("Main"));
    EXPECT_THAT(RecordedValues, ElementsAre(123, 523, 163, 70, 0, 111, 923));
}

class FRecordingDebugger : public UDebugger
{
    void DebugInfo(UObject*, FFrame*, const FString&, INT Line, INT) override
    {
        RecordedValues.push_back(Line);
    }
};

// Debug information, such as a line number, can follow each function call in the bytecode, even inside of an
// expression. The script machine must pass all of it to the debugger. Normally the code that ends a call does
// this. Two cases need code of their own: the operators && and ||, and a call that is skipped because its
// object is None.
TEST_F(FCallTest, DebugInformationInsideOfExpressions)
{
    FRecordingDebugger Debugger;
    GDebugger = &Debugger;
    const auto At = [](INT Line)
    { return FCode(EX_DebugInfo).Put<INT>(DEBUGINFO_VERSION).Put(Line).Put<INT>(0).Put<BYTE>(0); };
    const FCode Yes = Bool(1), No = Bool(0);
    FFunctionBuilder(Class, TEXT("int Test()")).Finish();
    FFunctionBuilder(Class, TEXT("void Main()"))
        .Finish(Native(RecordParmsNumber, {And(And(Yes, Yes) + At(1), Or(No, Yes) + At(2)) + At(3), Int(7),
                                           In(Variable(TEXT("Other")), Call(TEXT("Test"), {}, 4)) + At(4)}) +
                At(5) + Native(RecordParmsNumber, {And(No, Yes) + At(6)}) +
                If(Native(NATIVE_Less_StringString, {Str(TEXT("b")), Str(TEXT("a"))}) + At(8), At(99)) +
                Return() + At(7));
    Run(Caller, TEXT("Main"));
    GDebugger = nullptr;
    EXPECT_THAT(RecordedValues, ElementsAre(1, 2, 3, 4, 5, 170, 6, 23, 8, 7));
}

TEST_F(FCallTest, OutParametersGoBackLastFirst)
{
    FFunctionBuilder Split(Class, TEXT("void Split(out int A, out int B, out string Text)"));
    Split.Finish(Let(Split(TEXT("A")), Native(NATIVE_Add_IntInt, {Split(TEXT("A")), Int(1)})) +
                 Let(Split(TEXT("B")), Int(2)) +
                 Let(Split(TEXT("Text")), Str(TEXT("long enough to own memory"))));
    FFunctionBuilder Main(Class, TEXT("string Main()"));
    Main.Local(TEXT("string Text"));
    Main.Finish(
        Let(Variable(TEXT("X")), Int(10)) +
        Call(TEXT("Split"), {Variable(TEXT("X")), Variable(TEXT("Y")), Main(TEXT("Text"))}) +
        Call(TEXT("Split"), {Native(NATIVE_Add_IntInt, {Variable(TEXT("X")), Variable(TEXT("X"))}), Int(5)}) +
        Return(Main(TEXT("Text"))));
    FString Text;
    Run(Caller, TEXT("Main"), Text);
    EXPECT_EQ(Text, TEXT("long enough to own memory"));
    EXPECT_EQ(Field<INT>(Caller, TEXT("X")), 11);
    EXPECT_EQ(Field<INT>(Caller, TEXT("Y")), 2);
    FFunctionBuilder(Class, TEXT("void Same()"))
        .Finish(Call(TEXT("Split"), {Variable(TEXT("X")), Variable(TEXT("X"))}));
    Run(Caller, TEXT("Same"));
    EXPECT_EQ(Field<INT>(Caller, TEXT("X")), 12);
}

TEST_F(FCallTest, DepthAndJumpsAreLimited)
{
    FFunctionBuilder Down(Class, TEXT("int Down(int Levels)"));
    const FCode Levels = Down(TEXT("Levels"));
    Down.Finish(
        If(Native(NATIVE_LessEqual_IntInt, {Levels, Int(1)}), Return(Int(1))) +
        Return(Native(NATIVE_Add_IntInt,
                      {Int(1), Call(TEXT("Down"), {Native(NATIVE_Subtract_IntInt, {Levels, Int(1)})}, 4)})));
    FFunctionBuilder Double(Class, TEXT("int Double(int Times)"));
    const FCode Once =
        Call(TEXT("Double"), {Native(NATIVE_Subtract_IntInt, {Double(TEXT("Times")), Int(1)})}, 4);
    Double.Finish(If(Native(NATIVE_Less_IntInt, {Double(TEXT("Times")), Int(1)}), Return(Int(1))) +
                  Return(Native(NATIVE_Add_IntInt, {Once, Once})));
    FFunctionBuilder Loop(Class, TEXT("int Loop(int Times)"));
    Loop.Finish(While(Native(NATIVE_Greater_IntInt, {Loop(TEXT("Times")), Int(0)}),
                      Native(NATIVE_SubtractSubtract_Int, {Loop(TEXT("Times"))})) +
                Return(Int(1)));
    const auto Call = [&](const TCHAR* Function, INT Parm)
    {
        struct
        {
            INT Parm, Result;
        } Parms = {Parm, 0};
        GInitRunaway();
        const std::string Error = Fatal([&] { Run(Caller, Function, Parms); });
        return Error == "(none)" ? std::to_string(Parms.Result) : Error.substr(Error.find(") ") + 2);
    };
    EXPECT_EQ(Call(TEXT("Down"), 250), "250");
    EXPECT_EQ(Call(TEXT("Down"), 251), "Infinite script recursion (250 calls) detected");
    EXPECT_EQ(Call(TEXT("Down"), 250), "250");

    // The interpreter limits the number of jumps: each iteration of the loop counts as two, and leaving the
    // loop as one more.
    EXPECT_EQ(Call(TEXT("Loop"), 4999999), "1");
    EXPECT_EQ(Call(TEXT("Loop"), 5000000), "Runaway loop detected (over 10000000 iterations)");

    // Function Double calls itself twice, so the number of calls doubles with each level.
    EXPECT_EQ(Call(TEXT("Double"), 10), "1024");
    EXPECT_EQ(Call(TEXT("Double"), 60), "Runaway loop detected (over 10000000 iterations)");
}

TEST_F(FCallTest, AGuestsOwnScriptHasLimitsOfItsOwn)
{
    FFunctionBuilder Loop(Class, TEXT("void Loop()"));
    Loop.Local(TEXT("int Times"));
    const FCode Times = Loop(TEXT("Times"));
    Loop.Finish(While(Native(NATIVE_Less_IntInt, {Times, Int(3000000)}), Native(NATIVE_AddAdd_Int, {Times})));
    // Each call of Loop uses more than half of the permitted jumps. So the second call succeeds only because
    // FLocalScriptScope resets the number of jumps.
    FVisit::Begin();
    EXPECT_EQ(Fatal([&] { Run(Caller, TEXT("Loop")); }), "(none)");
    {
        const FVisit::FLocalScriptScope Own;
        EXPECT_EQ(Fatal([&] { Run(Caller, TEXT("Loop")); }), "(none)");
    }
    FVisit::End();
}

TEST_F(FCallTest, SingularFunctionsDontReenterTheirObject)
{
    FFunctionBuilder(Class, TEXT("singular void Touch()"))
        .Finish(Native(NATIVE_AddAdd_Int, {Variable(TEXT("X"))}) + Call(TEXT("Touch"), {}) +
                If(Native(NATIVE_NotEqual_IntInt, {Variable(TEXT("Y")), Int(0)}), Assert(12, Bool(0))) +
                If(Convert(EX_ObjectToBool, Variable(TEXT("Other"))),
                   In(Variable(TEXT("Other")), Call(TEXT("Touch"), {}))));
    UObject* Other = New(Class);
    Field<UObject*>(Caller, TEXT("Other")) = Other;
    Run(Caller, TEXT("Touch"));
    EXPECT_EQ(Field<INT>(Caller, TEXT("X")), 1);
    EXPECT_EQ(Field<INT>(Other, TEXT("X")), 1);

    Field<INT>(Caller, TEXT("Y")) = 1;
    EXPECT_THAT(Fatal([&] { Run(Caller, TEXT("Touch")); }), testing::EndsWith("Assertion failed, line 12"));
    Field<INT>(Caller, TEXT("Y")) = 0;
    Run(Caller, TEXT("Touch"));
    EXPECT_EQ(Field<INT>(Caller, TEXT("X")), 3);
}

TEST_F(FCallTest, EventsThatDontRun)
{
    FFunctionBuilder(Class, TEXT("int Timer()")).Finish(Return(Int(5)));
    FFunctionBuilder(Class, TEXT("int Far(int A)")).Finish(Return(Int(5)));
    FFunctionBuilder(Class, TEXT("int CallFar()"))
        .Finish(Return(Native(NATIVE_Add_IntInt, {Call(TEXT("Far"), {Int(3)}), Int(2)})));
    const auto Event = [&](const TCHAR* Name)
    {
        INT Result = -1;
        UFunction* Function = Caller->FindFunction(Name);
        Caller->ProcessEvent(Function, &Result);
        return Result;
    };
    URemote* Remote = static_cast<URemote*>(Caller);
    EXPECT_EQ(Event(TEXT("Timer")), 5);
    Caller->InitExecution();
    Caller->GetStateFrame()->ProbeMask = 0;
    EXPECT_EQ(Event(TEXT("Timer")), -1);
    Caller->GetStateFrame()->ProbeMask = ~QWORD(0);
    Remote->IsDying = 1;
    EXPECT_EQ(Event(TEXT("Timer")), -1);
    Remote->IsDying = 0;
    GIsScriptable = 0;
    EXPECT_EQ(Event(TEXT("Timer")), -1);
    GIsScriptable = 1;

    EXPECT_EQ(Event(TEXT("CallFar")), 2);
    EXPECT_EQ(Remote->Calls, 1);

    // Removes all code of the function Timer: calling it must do nothing.
    Caller->FindFunction(TEXT("Timer"))->AllocateScript(0);
    EXPECT_EQ(ValueOf<INT>(Caller, TEXT("int"), Call(TEXT("Timer"), {})), 0);
}

// Animation notifies call functions by name, without parameters. If the function declares some, they are
// zero.
TEST_F(FCallTest, ParametersThatNobodyGivesAreEmpty)
{
    FFunctionBuilder Test(Class, TEXT("void Test(int A, string Text)"));
    Test.Finish(Let(Test(TEXT("Text")), Str(TEXT("a text of its own"))) +
                Let(Variable(TEXT("X")), Test(TEXT("A"))));
    Field<INT>(Caller, TEXT("X")) = 7;
    Caller->ProcessEvent(Caller->FindFunction(TEXT("Test")), nullptr);
    EXPECT_EQ(Field<INT>(Caller, TEXT("X")), 0);
}

// Native code calls a script function with a string as its parameter. The function assigns a longer text to
// the parameter, which frees the memory of the old text, and then fails with an error. The caller must get
// the new text back in spite of the error. Otherwise its string would still refer to the freed memory.
TEST_F(FCallTest, ErrorsLeaveTheParametersOfEventsWhole)
{
    FFunctionBuilder Test(Class, TEXT("void Test(string Text)"));
    Test.Finish(Let(Test(TEXT("Text")), Str(TEXT("a text that is longer than before"))) + Assert(3, Bool(0)));
    FString Text = TEXT("before");
    EXPECT_THAT(Fatal([&] { Run(Caller, TEXT("Test"), Text); }), testing::EndsWith("failed, line 3"));
    EXPECT_EQ(Text, TEXT("a text that is longer than before"));
}

// Some native functions have a number, their index in the table of native functions. Others have none, and
// are found by name. Both script and native code can call a function without a number. It must get the same
// parameters in both cases.
TEST_F(FCallTest, NativesWithoutNumber)
{
    FFunctionBuilder Join(Class, TEXT("native string Join(string A, int B, optional string C)"));
    UFunction* Function = Join.Finish();
    Function->Func = [](UObject*, FFrame& Stack, void* Result)
    {
        const FString A = Stack.Parm<FString>();
        const INT B = Stack.Parm<INT>();
        const FString C = Stack.Parm<FString>();
        Stack.FinishParms();
        *static_cast<FString*>(Result) = FString::Printf(TEXT("%s-%i-%s"), *A, B, *C);
    };
    struct
    {
        FString A;
        INT B;
        FString C, Result;
    } Parms = {TEXT("a"), 7, TEXT("c"), {}};
    Run(Caller, TEXT("Join"), Parms);
    EXPECT_EQ(Parms.Result, TEXT("a-7-c"));
    EXPECT_EQ(ValueOf<FString>(Caller, TEXT("string"), Call(TEXT("Join"), {Str(TEXT("x")), Int(1)})),
              TEXT("x-1-"));
}

TEST_F(FCallTest, NativesMayReturnLargeStructs)
{
    constexpr INT WideNumber = 3003;
    GRegisterNative(WideNumber,
                    [](UObject*, FFrame& Stack, void* Result)
                    {
                        Stack.FinishParms();
                        static_cast<INT*>(Result)[99] = 7;
                    });
    DeclareStruct(UObject::StaticClass(), TEXT("Wide"), TEXT("int Numbers[100]"));
    DeclareNative(UObject::StaticClass(), WideNumber, TEXT("GetWide"), TEXT("Wide()"));
    UClass* Holder = DeclareClass(Package, TEXT("Holder"), UObject::StaticClass(), {TEXT("Wide Value")});
    UObject* Object = New(Holder);
    Do(Object, Let(Var(FindField(Holder, TEXT("Value"))), Native(WideNumber, {})));
    EXPECT_EQ((&Field<INT>(Object, TEXT("Value")))[99], 7);
}

// The garbage collector must not free an object that running script still needs. Here the script assigns a
// function's result to a member of an object, while the function removes the last reference to that object
// and starts the collector.
TEST_F(FCallTest, TheCollectorWaitsForRunningScript)
{
    Caller->AddToRoot();
    UObject* Other = New(Class);
    const INT Index = Other->GetIndex();
    Field<UObject*>(Caller, TEXT("Other")) = Other;
    FFunctionBuilder Drop(Class, TEXT("int Drop()"));
    Drop.Finish(Let(Variable(TEXT("Other")), Object(nullptr)) + Native(CollectNumber, {}) + Return(Int(7)));
    Do(Caller, Let(In(Variable(TEXT("Other")), Variable(TEXT("X"))), Call(TEXT("Drop"), {})));
    ASSERT_EQ(UObject::GetIndexedObject(Index), Other);
    EXPECT_EQ(Field<INT>(Other, TEXT("X")), 7);
    UObject::StaticTick();
    EXPECT_NE(UObject::GetIndexedObject(Index), Other);
}

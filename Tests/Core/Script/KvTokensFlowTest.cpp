// Switch statements, iterator loops, and statements that leave them.

#include "KvScriptFixture.h"

using testing::ElementsAre;

// Runs script functions that log digits to the int Trace, so that one number shows which
// statements ran and in which order. Digit builds the logging statement, and TakeTrace reads the
// number and resets it.
class FFlowTest : public FScriptTest
{
protected:
    FFlowTest()
    {
        Class = DeclareClass(Package, TEXT("Runner"), UObject::StaticClass(),
                             {TEXT("int Trace"), TEXT("string Text"), TEXT("Runner Other")});
        Runner = New(Class);
    }

    // Returns a statement that appends a digit to Trace.
    FCode Digit(const FCode& Value)
    {
        // Computes Trace * 10 + Value, so the digits 1 and then 2 give 12. A leading 0 would not
        // be visible.
        const FCode Trace = Variable(TEXT("Trace"));
        return Let(Trace,
                   Native(NATIVE_Add_IntInt, {Native(NATIVE_Multiply_IntInt, {Trace, Int(10)}), Value}));
    }
    INT TakeTrace() { return std::exchange(Field<INT>(Runner, TEXT("Trace")), 0); }

    UObject* Runner;
};

TEST_F(FFlowTest, Switches)
{
    FFunctionBuilder Number(Class, TEXT("void Number(int Value)"));
    const FCodeLabel End, TextEnd;
    // Just the first case jumps to End. The others fall through: the value 2 runs cases 2 and 3
    // and the default, and the digit 0 behind the switch makes this 2390.
    Number.Finish(
        Switch(Number(TEXT("Value")),
               {{Int(1), Digit(Int(1)) + Jump(End)}, {Int(2), Digit(Int(2))}, {Byte(3), Digit(Int(3))}},
               Digit(Int(9)), End) +
        Digit(Int(0)));
    const auto Run = [&](INT Value)
    {
        FScriptTest::Run(Runner, TEXT("Number"), Value);
        return TakeTrace();
    };
    EXPECT_EQ(Run(1), 10);
    EXPECT_EQ(Run(2), 2390);
    EXPECT_EQ(Run(3), 390);
    // 259 has the low byte 3. The case is a byte constant, but the whole int is compared, so the
    // default runs.
    EXPECT_EQ(Run(256 + 3), 90);

    FFunctionBuilder Text(Class, TEXT("void Named(string Value)"));
    Text.Finish(Switch(
        Text(TEXT("Value")),
        {{Str(TEXT("Fire")), Digit(Int(1)) + Jump(TextEnd)}, {Str(TEXT("")), Digit(Int(2)) + Jump(TextEnd)}},
        Digit(Int(9)), TextEnd));
    // Strings are compared without regard to case, an empty string is a case like any other, and a
    // longer text with the same beginning does not match.
    for (const auto& [Value, Trace] :
         {std::pair{TEXT("fIRE"), 1}, std::pair{TEXT(""), 2}, std::pair{TEXT("Fires"), 9}})
    {
        FString Parm = Value;
        FScriptTest::Run(Runner, TEXT("Named"), Parm);
        EXPECT_EQ(TakeTrace(), Trace);
    }
}

// An iterator that counts from 1 to a limit.
static void CountTo(UObject*, FFrame& Stack, void*)
{
    // Parameters are read in the order in which the script passes them, and FinishParms must
    // follow the last one. With a limit below 1 the body does not run.
    const INT Limit = Stack.Parm<INT>();
    TParmRef<INT> Out = Stack.ParmRef<INT>();
    Stack.FinishParms();
    FIteratorLoop Loop(Stack);
    for (INT i = 1; i <= Limit; i++)
    {
        *Out = i;
        if (!Loop.RunBody())
            return;
    }
}

TEST_F(FFlowTest, LoopsOverElements)
{
    constexpr INT Number = 3001;
    GRegisterNative(Number, &CountTo);
    FFunctionBuilder Loop(Class, TEXT("int Loop(int Limit)"));
    Loop.Local(TEXT("int i")).Local(TEXT("int k"));
    const FCode i = Loop(TEXT("i")), k = Loop(TEXT("k"));
    const FCodeLabel Behind;
    // The inner loop counts to i and is left at 3. With the limit 4 it logs 1, then 12 three
    // times, which gives 1121212. ExitForEach must come before a jump or return that leaves a
    // loop.
    Loop.Finish(
        ForEach(Native(Number, {Loop(TEXT("Limit")), i}),
                ForEach(Native(Number, {i, k}),
                        If(Native(NATIVE_EqualEqual_IntInt, {k, Int(3)}), ExitForEach() + Jump(Behind)) +
                            Digit(k)) +
                    Label(Behind) +
                    If(Native(NATIVE_EqualEqual_IntInt, {i, Int(5)}), ExitForEach() + Return(Int(-1)))) +
        ForEach(In(Variable(TEXT("Other")), Native(Number, {Int(3), i})), Digit(Int(7))) + Return(i));
    // Laid out like the parameters of the function: first Limit, then the return value.
    struct
    {
        INT Limit, Result;
    } Parms = {4, 0};
    Run(Runner, TEXT("Loop"), Parms);
    EXPECT_EQ(TakeTrace(), 1121212);
    // The loop through Other, which is None, does not run its body and does not write to i. So i
    // still holds the 4 from the first loop.
    EXPECT_EQ(Parms.Result, 4);
    EXPECT_THAT(TakeWarnings(), ElementsAre("Accessed None: Other"));
    // With a higher limit the outer loop reaches 5 and returns -1 from within its body.
    Parms.Limit = 9;
    Run(Runner, TEXT("Loop"), Parms);
    EXPECT_EQ(Parms.Result, -1);
}

TEST_F(FFlowTest, AStopEndsItsFunction)
{
    // Stop ends Halt before its second digit, but the calling function goes on and logs 3.
    FFunctionBuilder(Class, TEXT("void Halt()")).Finish(Digit(Int(1)) + Stop() + Digit(Int(2)));
    FFunctionBuilder(Class, TEXT("void Main()")).Finish(Call(TEXT("Halt"), {}) + Digit(Int(3)));
    Run(Runner, TEXT("Main"));
    EXPECT_EQ(TakeTrace(), 13);
}

// Switches, loops over elements, and the conversions between types.

#include "KvScriptFixture.h"

using testing::ElementsAre;

// Gives each test a Runner object whose Trace field records, digit by digit, which statements ran
// and in what order. Nothing here sets Other, so it stays None.
class FFlowTest : public FScriptTest
{
protected:
    FFlowTest()
    {
        Class = DeclareClass(Package, TEXT("Runner"), UObject::StaticClass(),
                             {TEXT("int Trace"), TEXT("string Text"), TEXT("Runner Other")});
        Runner = New(Class);
    }

    // Appends a digit to Trace.
    FCode Digit(const FCode& Value)
    {
        // Computes Trace * 10 + Value, so 2 followed by 3 reads 23. A 0 appended to an empty trace
        // leaves no mark.
        const FCode Trace = Of(TEXT("Trace"));
        return Let(Trace,
                   Native(NATIVE_Add_IntInt, {Native(NATIVE_Multiply_IntInt, {Trace, Int(10)}), Value}));
    }
    // Resets Trace as it reads it, so that the next run starts from 0.
    INT TakeTrace() { return std::exchange(Field<INT>(Runner, TEXT("Trace")), 0); }

    UObject* Runner;
};

TEST_F(FFlowTest, Switches)
{
    FFunctionBuilder Number(Class, TEXT("void Number(int Value)"));
    const FCodeLabel End, TextEnd;
    // Only case 1 jumps to End. Case 2 falls through case 3 into the default, and the 0 behind the
    // switch is appended on each path, hence 10 for 1 and 2390 for 2.
    Number.Finish(
        Switch(Number(TEXT("Value")),
               {{Int(1), Digit(Int(1)) + Jump(End)}, {Int(2), Digit(Int(2))}, {Byte(3), Digit(Int(3))}},
               Digit(Int(9)), End) +
        Digit(Int(0)));
    const auto Run = [&](INT Value)
    {
        // The qualified name is needed because the lambda itself is called Run.
        FScriptTest::Run(Runner, TEXT("Number"), Value);
        return TakeTrace();
    };
    EXPECT_EQ(Run(1), 10);
    EXPECT_EQ(Run(2), 2390);
    EXPECT_EQ(Run(3), 390);
    // 259 has the low byte 3 but must not match Byte(3): the value is compared as a full int.
    EXPECT_EQ(Run(256 + 3), 90);

    FFunctionBuilder Text(Class, TEXT("void Named(string Value)"));
    Text.Finish(Switch(
        Text(TEXT("Value")),
        {{Str(TEXT("Fire")), Digit(Int(1)) + Jump(TextEnd)}, {Str(TEXT("")), Digit(Int(2)) + Jump(TextEnd)}},
        Digit(Int(9)), TextEnd));
    // Case is ignored, but the whole string has to match, so "Fires" reaches the default.
    for (const auto& [Value, Trace] :
         {std::pair{TEXT("fIRE"), 1}, std::pair{TEXT(""), 2}, std::pair{TEXT("Fires"), 9}})
    {
        FString Parm = Value;
        FScriptTest::Run(Runner, TEXT("Named"), Parm);
        EXPECT_EQ(TakeTrace(), Trace);
    }
}

// Counts from 1 to a limit.
static void CountTo(UObject*, FFrame& Stack, void*)
{
    // Operands are read in the order of the call, and FinishParms comes before the loop takes over
    // the stack. A limit below 1 leaves the out variable untouched; otherwise it keeps the last
    // value counted.
    const INT Limit = Stack.Parm<INT>();
    TParmRef<INT> Out = Stack.ParmRef<INT>();
    Stack.FinishParms();
    FIteratorLoop Loop(Stack);
    for (INT i = 1; i <= Limit; i++)
    {
        *Out = i;
        // False means that the body left the loop for good, so the native must not step on.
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
    // With a limit of 4 the inner loop logs 1, 12, 12 and 12, since k == 3 leaves it before a
    // digit is added. ExitForEach precedes each Jump or Return that leaves a loop body. The last
    // loop runs on None: its body is skipped, no 7 appears and i is still 4.
    Loop.Finish(
        ForEach(Native(Number, {Loop(TEXT("Limit")), i}),
                ForEach(Native(Number, {i, k}),
                        If(Native(NATIVE_EqualEqual_IntInt, {k, Int(3)}), ExitForEach() + Jump(Behind)) +
                            Digit(k)) +
                    Label(Behind) +
                    If(Native(NATIVE_EqualEqual_IntInt, {i, Int(5)}), ExitForEach() + Return(Int(-1)))) +
        ForEach(In(Of(TEXT("Other")), Native(Number, {Int(3), i})), Digit(Int(7))) + Return(i));
    struct
    {
        INT Limit, Result;
    } Parms = {4, 0};
    Run(Runner, TEXT("Loop"), Parms);
    EXPECT_EQ(TakeTrace(), 1121212);
    EXPECT_EQ(Parms.Result, 4);
    EXPECT_THAT(TakeWarnings(), ElementsAre("Accessed None: Other"));
    // Now i reaches 5, which returns from inside the outer loop.
    Parms.Limit = 9;
    Run(Runner, TEXT("Loop"), Parms);
    EXPECT_EQ(Parms.Result, -1);
}

TEST_F(FFlowTest, AStopEndsItsFunction)
{
    // Stop ends Halt before its 2, yet Main carries on with its 3.
    FFunctionBuilder(Class, TEXT("void Halt()")).Finish(Digit(Int(1)) + Stop() + Digit(Int(2)));
    FFunctionBuilder(Class, TEXT("void Main()")).Finish(Call(TEXT("Halt"), {}) + Digit(Int(3)));
    Run(Runner, TEXT("Main"));
    EXPECT_EQ(TakeTrace(), 13);
}

TEST_F(FFlowTest, Conversions)
{
    // Each helper runs one conversion as a script expression; the type name given to ValueOf has
    // to agree with its template argument.
    const auto Text = [&](EExprToken Token, const FCode& Value)
    { return Narrow(*ValueOf<FString>(Runner, TEXT("string"), Convert(Token, Value))); };
    const auto Number = [&](EExprToken Token, const FCode& Value)
    { return ValueOf<INT>(Runner, TEXT("int"), Convert(Token, Value)); };
    const auto Real = [&](EExprToken Token, const FCode& Value)
    { return ValueOf<FLOAT>(Runner, TEXT("float"), Convert(Token, Value)); };
    const auto Small = [&](EExprToken Token, const FCode& Value)
    { return INT(ValueOf<BYTE>(Runner, TEXT("byte"), Convert(Token, Value))); };

    EXPECT_EQ(Number(EX_ByteToInt, Byte(200)), 200);
    EXPECT_EQ(Small(EX_IntToByte, Int(-1)), 255);
    EXPECT_EQ(Number(EX_FloatToInt, Float(-2.7f)), -2);
    // 3e9 exceeds the int range, and the result is pinned to MININT.
    EXPECT_EQ(Number(EX_FloatToInt, Float(3e9f)), MININT);
    // The fraction is dropped, then the low byte kept: 300 - 256 = 44.
    EXPECT_EQ(Small(EX_FloatToByte, Float(300.5f)), 44);
    // 16777217 is 2^24 + 1, which a float can't hold, so it rounds to the even neighbour.
    EXPECT_EQ(Real(EX_IntToFloat, Int(16777217)), 16777216.f);
    // NaN counts as false, although NaN != 0 is true in C++.
    EXPECT_EQ(Number(EX_FloatToBool, Float(std::nanf(""))), 0);
    EXPECT_EQ(Number(EX_FloatToBool, Float(-0.f)), 0);
    EXPECT_EQ(Number(EX_FloatToBool, Float(0.1f)), 1);
    for (const auto& [Value, Result] :
         {std::pair{TEXT("TRUE"), 1}, std::pair{TEXT("false"), 0}, std::pair{TEXT("2"), 1},
          std::pair{TEXT("0"), 0}, std::pair{TEXT("yes"), 0}})
        EXPECT_EQ(Number(EX_StringToBool, Str(Value)), Result);
    EXPECT_EQ(Number(EX_StringToInt, Str(TEXT("-12 apples"))), -12);
    EXPECT_EQ(Real(EX_StringToFloat, Str(TEXT("1.5"))), 1.5f);
    EXPECT_EQ(Text(EX_FloatToString, Float(1.f / 3)), "0.333333");
    EXPECT_EQ(Text(EX_BoolToString, Bool(1)), "True");
    EXPECT_EQ(Text(EX_ObjectToString, Object(Runner)), "TestPackage.Runner0");
    EXPECT_EQ(Text(EX_ObjectToString, Object(nullptr)), "None");
    EXPECT_EQ(Text(EX_NameToString, Name(NAME_None)), "None");
    EXPECT_EQ(ValueOf<FName>(Runner, TEXT("name"), Convert(EX_StringToName, Str(TEXT("runner")))),
              FName(TEXT("Runner")));
    // Taken before the conversion, to show that looking up an unknown string yields None without
    // registering it.
    const INT NameCount = FName::GetMaxNames();
    EXPECT_EQ(ValueOf<FName>(Runner, TEXT("name"), Convert(EX_StringToName, Str(TEXT("no such name")))),
              FName(NAME_None));
    EXPECT_LE(FName::GetMaxNames(), NameCount + 1); // that of the function

    EXPECT_EQ(ValueOf<FString>(Runner, TEXT("string"), Str(TEXT("\u00fc\u4e2d"))), TEXT("\u00fc\u4e2d"));
    const std::u16string Long(1500, 'x');
    // Longer string constants are cut to 1023 characters.
    EXPECT_EQ(ValueOf<FString>(Runner, TEXT("string"), Str(Long.c_str())).Len(), 1023);
    // Class is itself an object but no instance of Runner, so the cast gives null.
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("object"), CastTo(Class, Object(Class))), nullptr);
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("object"), CastTo(Class, Self())), Runner);
    // A null target class lets the object through here, whereas CastToClass below answers null for
    // it.
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("object"), CastTo(nullptr, Self())), Runner);
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("class"), CastToClass(UObject::StaticClass(), Object(Class))),
              Class);
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("class"), CastToClass(Class, Object(UObject::StaticClass()))),
              nullptr);
    EXPECT_EQ(ValueOf<UObject*>(Runner, TEXT("class"), CastToClass(nullptr, Object(Class))), nullptr);
}

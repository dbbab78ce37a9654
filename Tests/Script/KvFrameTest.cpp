// What frames say, the table of natives, and the operators on numbers.

#include "KvScriptFixture.h"

using testing::ElementsAre;

// Gives each test a script class and one object of it, whose generated name Talker0 appears in the
// expected texts.
class FFrameTest : public FScriptTest
{
protected:
    FFrameTest()
    {
        Class = DeclareClass(Package, TEXT("Talker"), UObject::StaticClass());
        Talker = New(Class);
    }
    UClass* Class;
    UObject* Talker;
};

TEST_F(FFrameTest, WarningsNameTheirPosition)
{
    // The destination is a constant, so running Talk finds no place to store the 2. Only the
    // strict run at the end executes this code.
    FFunctionBuilder Builder(Class, TEXT("void Talk()"));
    UFunction* Function = Builder.Finish(Let(Int(1), Int(2)));
    // The last argument links a frame to its caller, so Describe lists Inner first and Outer last.
    // Middle runs the class itself, so its entry names no function.
    FFrame Outer(Talker, Function, 0, nullptr), Middle(Talker, Class, 0, nullptr, &Outer),
        Inner(Talker, Function, 6, nullptr, &Middle);
    // Describe shows this line number for both function frames, while the log shows Inner's code
    // position, 6, as 0006.
    Function->Line = 12;
    Inner.Logf(TEXT("%s"), TEXT("done"));
    EXPECT_THAT(Log.Of(NAME_ScriptWarning),
                ElementsAre("Talker TestPackage.Talker0 (Function TestPackage.Talker.Talk:0006) done"));
    EXPECT_EQ(Narrow(Inner.Describe()), "Talker.Talk(12)<Talker(0)<Talker.Talk(12)");
    EXPECT_EQ(Narrow(FFrame(nullptr).Describe()), "");

    GIsStrict = 1;
    EXPECT_EQ(Fatal([&] { Run(Talker, TEXT("Talk")); }),
              "Talker TestPackage.Talker0 (Function TestPackage.Talker.Talk:0006) Attempt to assigned "
              "variable through None");
    GIsStrict = 0;
}

// Code that reads its operands by itself finds out whether they are variables.
TEST_F(FFrameTest, StepsTellTheVariable)
{
    UClass* Owner =
        DeclareClass(Package, TEXT("Owner"), UObject::StaticClass(), {TEXT("int X"), TEXT("Owner Other")});
    UObject* Object = New(Owner);
    UProperty *X = FindField(Owner, TEXT("X")), *Other = FindField(Owner, TEXT("Other"));
    INT& Value = Field<INT>(Object, TEXT("X"));
    Value = 5;
    FFunctionBuilder Get(Owner, TEXT("int Get()"));
    // Expected pairs with this list by index, so both must keep the same order.
    const FCode Code[] = {
        Var(X), In(Self(), Var(X)),    Native(NATIVE_Add_IntInt, {Var(X), Var(X)}), Call(TEXT("Get"), {}, 4),
        Int(7), In(Var(Other), Var(X))};
    // GPropAddr must point at X after a variable and be null after a computed value. The sum and
    // Get both read X on the way, so an address left over from that would show up here. Other is
    // None: reading through it yields 0, no address and one warning.
    const std::pair<INT, BYTE*> Expected[] = {{5, reinterpret_cast<BYTE*>(&Value)},
                                              {5, reinterpret_cast<BYTE*>(&Value)},
                                              {10, nullptr},
                                              {5, nullptr},
                                              {7, nullptr},
                                              {0, nullptr}};
    FCode All;
    for (const FCode& Expression : Code)
        All.Put(Expression);
    Get.Finish(Return(Var(X)));
    UFunction* Function = FFunctionBuilder(Owner, TEXT("void Test()")).Finish(All);
    FFrame Stack(Object, Function, 0, nullptr);
    for (const auto& [Result, Place] : Expected)
    {
        // No expected result is -1, so an expression that writes nothing fails the test, even the
        // one through None.
        INT Local = -1;
        Stack.Step(Object, &Local);
        EXPECT_EQ(Local, Result);
        EXPECT_EQ(GPropAddr, Place);
    }
    EXPECT_THAT(TakeWarnings(), ElementsAre("Accessed None: Other"));
}

static void First(UObject*, FFrame&, void*) {}
static void Second(UObject*, FFrame&, void*) {}

TEST_F(FFrameTest, NativesAreRegisteredOnce)
{
    GNativeDuplicate = 0;
    GRegisterNative(INDEX_NONE, &First);
    GRegisterNative(3500, &First);
    EXPECT_EQ(GNativeDuplicate, 0);
    UObject::StaticTick();
    // 3500 is taken by now, and the other two are reported in the same way. Adding 0 turns the
    // enumerator into an integer, as the list needs a single element type.
    for (const INT Number : {3500, EX_Max + 0, -2})
    {
        GRegisterNative(Number, &Second);
        // Registering a taken number returns normally; the error comes with the next tick.
        EXPECT_EQ(Fatal([] { UObject::StaticTick(); }),
                  "Duplicate native registered: " + std::to_string(Number));
    }
    EXPECT_EQ(GNatives[3500], &Second);
    EXPECT_EQ(GNatives[3501], GNatives[EX_Max - 1]);
}

// A token that another module takes over runs there, whoever evaluates it.
TEST_F(FFrameTest, TokensCanBeReplaced)
{
    GRegisterNative(EX_IntOne, [](UObject*, FFrame&, void* Result) { *static_cast<INT*>(Result) = 11; });
    FFunctionBuilder Test(Class, TEXT("int Test()"));
    Test.Local(TEXT("int i"));
    // The assignment evaluates the token once and the native's operand evaluates it again: 11 + 11
    // = 22. If either bypassed the replaced entry, the sum would differ.
    Test.Finish(Let(Test(TEXT("i")), FCode(EX_IntOne)) +
                Return(Native(NATIVE_Add_IntInt, {Test(TEXT("i")), FCode(EX_IntOne)})));
    INT Result = 0;
    Run(Talker, TEXT("Test"), Result);
    EXPECT_EQ(Result, 22);
}

TEST_F(FFrameTest, Operators)
{
    const FLOAT Nan = std::nanf("");
    // Division cuts towards zero, and dividing by 0 gives 0. Results that don't fit keep their low
    // 32 bits: 0x10000 * 0x10001 is 0x100010000, which leaves 0x10000. A shift by 33 counts as a
    // shift by 1, so 3 becomes 6. The triple shift fills with zeros: 0xFFFFFFF8 moved by 28 leaves
    // 15.
    const struct
    {
        INT Number;
        INT A, B, Result;
    } Ints[] = {
        {NATIVE_Divide_IntInt, -7, 2, -3},
        {NATIVE_Divide_IntInt, 7, 0, 0},
        {NATIVE_Divide_IntInt, MININT, -1, MININT},
        {NATIVE_Multiply_IntInt, 0x10000, 0x10001, 0x10000},
        {NATIVE_LessLess_IntInt, 3, 33, 6},
        {NATIVE_GreaterGreater_IntInt, -8, 1, -4},
        {NATIVE_GreaterGreaterGreater_IntInt, -8, 28, 15},
        {NATIVE_Less_IntInt, -1, 1, 1},
        {NATIVE_XorXor_BoolBool, 4, 8, 0},
        {NATIVE_EqualEqual_BoolBool, 4, 8, 1},
    };
    for (const auto& Case : Ints)
        EXPECT_EQ(ValueOf<INT>(Talker, TEXT("int"), Native(Case.Number, {Int(Case.A), Int(Case.B)})),
                  Case.Result)
            << Case.Number;

    const struct
    {
        INT Number;
        // With NaN on the left, less, less-or-equal and equal are true and not-equal is false. C++
        // operators on IEEE floats give the opposite for these four.
        INT WithNan, WithLess, WithEqual;
    } Comparisons[] = {
        {NATIVE_Less_FloatFloat, 1, 1, 0},         {NATIVE_LessEqual_FloatFloat, 1, 1, 1},
        {NATIVE_EqualEqual_FloatFloat, 1, 0, 1},   {NATIVE_Greater_FloatFloat, 0, 0, 0},
        {NATIVE_GreaterEqual_FloatFloat, 0, 0, 1}, {NATIVE_NotEqual_FloatFloat, 0, 1, 0},
    };
    for (const auto& Case : Comparisons)
    {
        const auto Compare = [&](FLOAT A, FLOAT B) {
            return ValueOf<INT>(Talker, TEXT("bool"), Native(Case.Number, {Float(A), Float(B)}));
        };
        EXPECT_THAT((std::vector<INT>{Compare(Nan, 1), Compare(1, 2), Compare(2, 2)}),
                    ElementsAre(Case.WithNan, Case.WithLess, Case.WithEqual))
            << Case.Number;
    }

    // What is no variable yields the value all the same.
    EXPECT_EQ(
        ValueOf<INT>(Talker, TEXT("int"), Native(NATIVE_MultiplyEqual_IntFloat, {Int(-7), Float(0.5f)})), -3);
    EXPECT_EQ(
        ValueOf<INT>(Talker, TEXT("int"), Native(NATIVE_MultiplyEqual_IntFloat, {Int(7), Float(1e20f)})),
        MININT);
    // The result is 0, not MININT as for the product above that is too large for an INT.
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("int"), Native(NATIVE_DivideEqual_IntFloat, {Int(7), Float(0)})), 0);
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("int"), Native(NATIVE_AddAdd_Int, {Int(7)})), 7);
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("int"), Native(NATIVE_AddAdd_PreInt, {Int(7)})), 8);

    // The second operand is run only when it matters.
    const FCode Error = Native(NATIVE_Add_IntInt, {Str(TEXT("")), Int(0)});
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("bool"), And(Bool(0), Error)), 0);
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("bool"), Or(Int(2), Error)), 1);
    EXPECT_EQ(ValueOf<INT>(Talker, TEXT("bool"), And(Int(4), Or(Bool(0), Int(8)))), 1);
}

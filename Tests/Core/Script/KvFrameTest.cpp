// Script frames, which store the state of running script functions. Tests the warnings that name the current
// position in the script, the evaluation of expressions, and the table of native functions.

#include "KvScriptFixture.h"

using testing::ElementsAre;

class FFrameTest : public FScriptTest
{
protected:
    FFrameTest()
    {
        Class = DeclareClass(Package, TEXT("Talker"), UObject::StaticClass());
        Talker = New(Class);
    }
    UObject* Talker;
};

TEST_F(FFrameTest, WarningsNameTheirPosition)
{
    FFunctionBuilder Builder(Class, TEXT("void Talk()"));
    UFunction* Function = Builder.Finish(Let(Int(1), Int(2)));
    FFrame Outer(Talker, Function, 0, nullptr), Middle(Talker, Class, 0, nullptr, &Outer),
        Inner(Talker, Function, 6, nullptr, &Middle);
    Function->Line = 12;
    Inner.Logf(TEXT("%s"), TEXT("done"));
    EXPECT_THAT(Log.Of(NAME_ScriptWarning),
                ElementsAre("Talker TestPackage.Talker0 (Function TestPackage.Talker.Talk:0006) done"));
    EXPECT_EQ(appToUtf8(Inner.Describe()), "Talker.Talk(12)<Talker(0)<Talker.Talk(12)");
    EXPECT_EQ(appToUtf8(FFrame(nullptr).Describe()), "");

    GIsStrict = 1;
    EXPECT_EQ(Fatal([&] { Run(Talker, TEXT("Talk")); }),
              "Talker TestPackage.Talker0 (Function TestPackage.Talker.Talk:0006) Attempt to assigned "
              "variable through None");
    GIsStrict = 0;
}

// After FFrame::Step has evaluated a variable, GPropAddr is the variable's address. After other expressions
// it is null.
TEST_F(FFrameTest, StepsTellTheVariable)
{
    UClass* Owner =
        DeclareClass(Package, TEXT("Owner"), UObject::StaticClass(), {TEXT("int X"), TEXT("Owner Other")});
    UObject* Object = New(Owner);
    UProperty *X = FindField(Owner, TEXT("X")), *Other = FindField(Owner, TEXT("Other"));
    INT& Value = Field<INT>(Object, TEXT("X"));
    Value = 5;
    FFunctionBuilder Get(Owner, TEXT("int Get()"));
    const FCode Code[] = {
        Var(X), In(Self(), Var(X)),    Native(NATIVE_Add_IntInt, {Var(X), Var(X)}), Call(TEXT("Get"), {}, 4),
        Int(7), In(Var(Other), Var(X))};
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
    for (const INT Number : {3500, EX_Max + 0, -2})
    {
        GRegisterNative(Number, &Second);
        EXPECT_EQ(Fatal([] { UObject::StaticTick(); }),
                  "Duplicate native registered: " + std::to_string(Number));
    }
    EXPECT_EQ(GNatives[3500], &Second);
    EXPECT_EQ(GNatives[3501], GNatives[EX_Max - 1]);
}

// A module can replace the function that executes a token, which is one instruction of the bytecode. This
// test replaces the function for the token EX_IntOne. Normally the result of this token is 1, and the new
// function returns 11. The script machine must call the new function wherever a script contains the token.
TEST_F(FFrameTest, TokensCanBeReplaced)
{
    GRegisterNative(EX_IntOne, [](UObject*, FFrame&, void* Result) { *static_cast<INT*>(Result) = 11; });
    FFunctionBuilder Test(Class, TEXT("int Test()"));
    Test.Local(TEXT("int i"));
    Test.Finish(Let(Test(TEXT("i")), FCode(EX_IntOne)) +
                Return(Native(NATIVE_Add_IntInt, {Test(TEXT("i")), FCode(EX_IntOne)})));
    INT Result = 0;
    Run(Talker, TEXT("Test"), Result);
    EXPECT_EQ(Result, 22);
}

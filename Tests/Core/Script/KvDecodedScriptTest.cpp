// Statements stay decoded after they ran once, while what they were decoded from may change.

#include "KvScriptFixture.h"

static void LinkAgain(UObject* Context, FFrame& Stack, void* Result)
{
    Stack.FinishParms();
    FArchive Ar;
    Context->GetClass()->Link(Ar, 0);
}

class FDecodedScriptTest : public FScriptTest
{
protected:
    FDecodedScriptTest()
    {
        GRegisterNative(LinkNumber, &LinkAgain);
        Class = DeclareClass(Package, TEXT("Adder"), UObject::StaticClass(),
                             {TEXT("int Pad"), TEXT("int Total")});
        Adder = New(Class);
    }

    static constexpr INT LinkNumber = 3000;
    UObject* Adder;
};

TEST_F(FDecodedScriptTest, CodeAndClassesChange)
{
    FFunctionBuilder Sum(Class, TEXT("int Sum(int Count)"));
    Sum.Local(TEXT("int i"));
    const FCode i = Sum(TEXT("i")), Total = Of(TEXT("Total"));
    const auto Loop = [&](const FCode& Body)
    {
        return Let(Total, Int(0)) +
               While(Native(NATIVE_Less_IntInt, {i, Sum(TEXT("Count"))}),
                     Body + Native(NATIVE_AddAdd_Int, {i})) +
               Return(Total);
    };
    const auto SumTo = [&](INT Count)
    {
        struct
        {
            INT Count, Result;
        } Parms = {Count, 0};
        Run(Adder, TEXT("Sum"), Parms);
        return Parms.Result;
    };
    const FCode Add = Native(NATIVE_AddEqual_IntInt, {Total, i});
    UFunction* Function = Sum.Finish(Loop(Add));
    EXPECT_EQ(SumTo(0), 0);
    EXPECT_EQ(SumTo(1), 0);
    EXPECT_EQ(SumTo(5), 10);

    Loop(Add + Native(LinkNumber, {}) + Add).Store(Function);
    EXPECT_EQ(SumTo(5), 20);
    EXPECT_EQ(SumTo(6), 30);
}

// Packages may come from anywhere: a call can name the function of another class.
TEST_F(FDecodedScriptTest, ObjectsOfOtherClasses)
{
    UFunction* Reset = FFunctionBuilder(Class, TEXT("void Reset()")).Finish(Let(Of(TEXT("Total")), Int(7)));
    Run(Adder, TEXT("Reset"));
    EXPECT_EQ(Field<INT>(Adder, TEXT("Total")), 7);

    UClass* Stranger = DeclareClass(Package, TEXT("Stranger"), UObject::StaticClass(), {});
    EXPECT_THAT(Fatal([&] { Do(New(Stranger), Call(Reset, {})); }),
                testing::EndsWith("Total doesn't belong here"));

    UClass* Below = DeclareClass(Package, TEXT("Below"), Class, {});
    UObject* Object = New(Below);
    Do(Object, Call(Reset, {}));
    EXPECT_EQ(Field<INT>(Object, TEXT("Total")), 7);
}

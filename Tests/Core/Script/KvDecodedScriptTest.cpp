// The interpreter keeps statements in decoded form after their first run. Later changes to the bytecode or to
// its classes must also change the decoded statements.

#include <malloc.h>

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
    const FCode i = Sum(TEXT("i")), Total = Variable(TEXT("Total"));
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

// Downloaded packages can contain any bytecode, such as a call of another class's function. The call must
// fail with an error if the function uses a variable that the object doesn't have.
TEST_F(FDecodedScriptTest, ObjectsOfOtherClasses)
{
    UFunction* Reset =
        FFunctionBuilder(Class, TEXT("void Reset()")).Finish(Let(Variable(TEXT("Total")), Int(7)));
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

class FCountingMalloc final : public FTestMalloc
{
public:
    void* Malloc(DWORD Count, const TCHAR* Tag) override { return Add(FTestMalloc::Malloc(Count, Tag)); }
    void* Realloc(void* Block, DWORD Count, const TCHAR* Tag) override
    {
        Used -= malloc_usable_size(Block);
        return Add(FTestMalloc::Realloc(Block, Count, Tag));
    }
    void Free(void* Block) override
    {
        Used -= malloc_usable_size(Block);
        FTestMalloc::Free(Block);
    }
    INT Used = 0;

private:
    void* Add(void* Block)
    {
        Used += malloc_usable_size(Block);
        return Block;
    }
};

// When a function first runs, its bytecode is decoded, and the decoded form stays in memory. A game keeps
// thousands of decoded functions, so the test checks that one of them takes little memory. The test function
// consists of calls, as most functions do.
TEST_F(FDecodedScriptTest, TakesLittleMemory)
{
    FCode Body;
    for (INT i = 0; i < 200; i++)
        Body.Put(Let(Variable(TEXT("Total")), Native(NATIVE_Max, {Variable(TEXT("Total")), Int(i)})));
    const UFunction* Function = FFunctionBuilder(Class, TEXT("void Raise()")).Finish(Body);

    FCountingMalloc Malloc;
    const TScopedValue<FMalloc*> Scope(GMalloc, &Malloc);
    Run(Adder, TEXT("Raise"));
    EXPECT_EQ(Field<INT>(Adder, TEXT("Total")), 199);
    EXPECT_LT(Malloc.Used, 15 * Function->Script.Num());
    FArchive Ar;
    Class->Link(Ar, 0);
    EXPECT_EQ(Malloc.Used, 0);
}

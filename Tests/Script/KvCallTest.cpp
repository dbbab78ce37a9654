/*
 * Builds a script function that counts its argument down to zero while adding it to a field, then
 * calls it through ProcessEvent and reads the sum back from the parameter block.
 */
#include "KvScriptFixture.h"

TCHAR GPackage[64] = TEXT("ScriptTest");

TEST_F(FScriptTest, SumsWithALoop)
{
    UClass* Class = DeclareClass(Package, TEXT("Adder"), UObject::StaticClass(), {TEXT("int Total")});
    FFunctionBuilder Sum(Class, TEXT("int Sum(int N)"));
    const FCode N = Sum(TEXT("N")), Total = Sum(TEXT("Total"));
    Sum.Finish(While(Native(NATIVE_Greater_IntInt, {N, Int(0)}),
                     Let(Total, Native(NATIVE_Add_IntInt, {Total, N})) +
                         Let(N, Native(NATIVE_Add_IntInt, {N, Int(-1)}))) +
               Return(Total));
    UObject* Adder = UObject::StaticConstructObject(Class, Package);
    struct
    {
        // The parameter comes first and the return value follows it.
        INT N, Result;
    } Parms = {100, 0};
    Adder->ProcessEvent(Adder->FindFunctionChecked(TEXT("Sum")), &Parms);
    EXPECT_EQ(Parms.Result, 5050);
}

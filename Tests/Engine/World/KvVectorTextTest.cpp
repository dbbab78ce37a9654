/*
 * Checks that vectors, rotators and bracketed text are parsed correctly, and what incomplete input
 * leaves behind.
 */
#include "KvCoreTest.h"
#include "KvMathTest.h"
#include "World/KvVectorText.h"

TEST_F(FCoreTest, VectorsAndRotatorsAreReadFromText)
{
    const struct
    {
        const TCHAR* Text;
        UBOOL Result;
        FVector Value;
    } Vectors[] = {
        {TEXT("X=1 Y=2.5 Z=-3"), 1, {1, 2.5f, -3}},
        {TEXT("1,2.5,-3"), 1, {1, 2.5f, -3}},
        {TEXT("X=1 Y=2"), 0, {1, 2, 9}},
        {TEXT("1,2"), 0, {1, 2, 9}},
        {TEXT("1"), 0, {1, 9, 9}},
    };
    for (const auto& Case : Vectors)
    {
        // Starting from 9 shows which components were written: "1,2" fails, yet gives (1, 2, 9).
        FVector Value(9.f);
        EXPECT_EQ(GetFVECTOR(Case.Text, Value), Case.Result);
        EXPECT_THAT(Value, IsNear(Case.Value));
    }

    FRotator Rotation;
    // The last argument scales the angles: 0.5 * 10 = 5.
    EXPECT_TRUE(GetFROTATOR(TEXT("PITCH=0.5 YAW=1 ROLL=2"), Rotation, 10));
    EXPECT_TRUE(Rotation == FRotator(5, 10, 20));
    EXPECT_TRUE(GetFROTATOR(TEXT("Turn=(0.5,1,2) Place=(1,2,3)"), TEXT("Turn="), Rotation, 100));
    EXPECT_TRUE(Rotation == FRotator(50, 100, 200));

    // Five characters hold four letters and the terminating zero, so the text is cut to "abcd".
    TCHAR Text[5] = {};
    EXPECT_TRUE(GetSUBSTRING(TEXT("Place=(abcdefgh)"), TEXT("Place="), Text, 5));
    EXPECT_STREQ(appToUtf8(Text).c_str(), "abcd");
    EXPECT_FALSE(GetSUBSTRING(TEXT("Place= (a)"), TEXT("Place="), Text, 5));
}

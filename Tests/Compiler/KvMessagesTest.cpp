// What the compiler tells about texts that are wrong.

#include "KvCompilerFixture.h"

using FMessagesTest = FCompilerFixture;

TEST_F(FMessagesTest, EachMistakeIsToldOnceWithItsPlace)
{
    RunInCore(
        []
        {
            MakeForms();
            EXPECT_EQ(Compile(TEXT("Broken"), {ReadText("Tonic.kvc")}), ReadText("Tonic.txt"));
        });
}

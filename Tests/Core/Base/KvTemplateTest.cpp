#include "KvCoreTest.h"

using testing::ElementsAre;
using testing::StartsWith;

class FArrayTest : public FCoreTest
{
protected:
    static TArray<FString> Letters(const char* Text)
    {
        TArray<FString> Result;
        for (; *Text; Text++)
            Result.AddItem(FString::Chr(*Text));
        return Result;
    }
    static std::string Joined(const TArray<FString>& Array)
    {
        std::string Result;
        for (const FString& Item : Array)
            Result += appToUtf8(*Item);
        return Result;
    }
};

TEST_F(FArrayTest, GrowsAndShrinksWithSlack)
{
    TArray<INT> Array;
    Array.Add();
    EXPECT_EQ(Array.Capacity(), 33);
    Array.Add(33);
    EXPECT_EQ(Array.Capacity(), 78);

    const struct
    {
        INT Num, Removed, Capacity;
    } Cases[] = {
        {100, 1, 100}, // the array keeps its memory: only 1 % is unused
        // A small array frees unused memory only if over a third of its elements, and more than 64 of them,
        // are unused. Here 40 of 100 elements are unused. This is over a third, but not more than 64, so the
        // array keeps its memory.
        {100, 40, 100},
        // 90 of the array's 200 elements are unused. This is over a third, and more than 64, so the array
        // frees their memory.
        {200, 90, 110},
        {10000, 4000, 6000}, // the array's memory shrinks: over a third is unused
        {100, 100, 0},
    };
    for (const auto& [Num, Removed, Capacity] : Cases)
    {
        TArray<INT> Sized;
        Sized.Empty(Num);
        Sized.Add(Num);
        Sized.Remove(0, Removed);
        EXPECT_EQ(Sized.Capacity(), Capacity) << Num << " less " << Removed;
    }
}

TEST_F(FArrayTest, MovesElementsThatOwnMemory)
{
    TArray<FString> Array = Letters("abcdefgh");
    Array.Insert(2, 2);
    EXPECT_EQ(Joined(Array), "abcdefgh");
    Array(3) = TEXT("X");
    Array.Remove(1, 2);
    EXPECT_EQ(Joined(Array), "aXcdefgh");
    EXPECT_EQ(Array.Pop(), TEXT("h"));

    TArray<FString> Other = Array;
    Other += Other;
    Array = Other;
    EXPECT_EQ(Joined(Array), "aXcdefgaXcdefg");
    EXPECT_EQ(Array.RemoveItem(Array(1)), 2);
    EXPECT_EQ(Joined(Array), "acdefgacdefg");
    while (Array.Num() < Array.Capacity())
        Array.AddItem(Array(0));
    Array.AddItem(Array(1)); // adding moves the array's memory, which contains the argument
    EXPECT_EQ(Array.Last(), TEXT("c"));
    EXPECT_EQ(Joined(Other), "aXcdefgaXcdefg");
}

TEST_F(FArrayTest, AssertsWhatItRemoves)
{
    TArray<INT> Array;
    Array.AddZeroed(3);
    const struct
    {
        std::function<void()> Code;
        const char* Assertion;
    } Cases[] = {
        {[&] { Array.Remove(-1); }, "Index>=0"},
        {[&] { Array.Remove(4, 0); }, "Index<=ArrayNum"},
        {[&] { Array.Remove(2, 2); }, "Index+Count<=ArrayNum"},
        {[&] { Array.Remove(1, MAXINT); }, "Index+Count<=ArrayNum"},
        {[&] { Array.Last(3); }, "c<ArrayNum"},
        {[&] { TArray<INT>().Pop(); }, "ArrayNum>0"},
    };
    for (const auto& [Code, Assertion] : Cases)
        EXPECT_THAT(Fatal(Code), StartsWith("Assertion failed: " + std::string(Assertion) +
                                            " [File:..\\Inc\\KvTemplate.h] [Line: "));
    EXPECT_EQ(Array.Num(), 3);
}

TEST_F(FArrayTest, RefusesSizesThatWrap)
{
    TArray<QWORD> Array;
    EXPECT_NE(Fatal([&] { Array.Add(0x20000001); }), "(none)"); // the array's size in bytes exceeds 32 bits
    EXPECT_EQ(Array.Num(), 0);
    EXPECT_EQ(Array.Capacity(), 0);
}

/*
 * Checks small runtime helpers that share no state with each other: the rounded-up logarithm, the
 * random numbers, the time texts and the swapping of memory blocks. The time zone test changes the
 * environment of the process, which the helper reads through the C library.
 */
#include "KvCoreTest.h"

class FRuntimeTest : public FCoreTest
{
};

TEST_F(FRuntimeTest, BitsOfANumber)
{
    // The result is the smallest number of bits whose power of two reaches the argument: 5 lies
    // between 4 and 8 and gives 3. Zero has no logarithm and gives 0.
    const std::pair<DWORD, INT> Cases[] = {
        {0, 0},   {1, 0},      {2, 1},      {3, 2},        {4, 2},          {5, 3},          {256, 8},
        {257, 9}, {65536, 16}, {65537, 17}, {1 << 24, 24}, {0x1000001, 25}, {0xFFFFFFFF, 32}};
    for (const auto& [Arg, Bits] : Cases)
        EXPECT_EQ(appCeilLogTwo(Arg), Bits) << Arg;
}

TEST_F(FRuntimeTest, RandomNumbersStayInRange)
{
    appSRand(1);
    INT Lowest = MAXINT, Highest = MININT;
    FLOAT Least = 1.f, Most = 0.f;
    bool Seen[2] = {};
    // With 32768 possible values, 200000 draws make it very likely that both ends of the range
    // occur. The checks below need both ends.
    for (INT i = 0; i < 200000; i++)
    {
        const INT Value = appRand();
        Lowest = Min(Lowest, Value);
        Highest = Max(Highest, Value);
        const FLOAT Fraction = appFrand();
        Least = Min(Least, Fraction);
        Most = Max(Most, Fraction);
        // The upper bound is excluded, so this gives 0 or 1. An empty or reversed range returns
        // its lower argument, as the last two checks show.
        const INT Coin = appRandRange(0, 2);
        ASSERT_TRUE(Coin == 0 || Coin == 1);
        Seen[Coin] = true;
    }
    EXPECT_EQ(Lowest, 0);
    EXPECT_EQ(Highest, 32767);
    EXPECT_EQ(Least, 0.f);
    EXPECT_EQ(Most, 1.f);
    EXPECT_TRUE(Seen[0] && Seen[1]);
    EXPECT_EQ(appRandRange(5, 5), 5);
    EXPECT_EQ(appRandRange(7, 3), 7);
}

TEST_F(FRuntimeTest, TimeTexts)
{
    EXPECT_THAT(appToUtf8(appTimestamp()),
                testing::MatchesRegex("[01][0-9]/[0-3][0-9]/[0-9][0-9] [0-2][0-9]:[0-5][0-9]:[0-6][0-9]"));

    // In TZ, a positive offset lies west of Greenwich, so AAA-1 is one hour ahead and gives +1.0.
    // The half hour of AAA-5:30 is dropped.
    const std::pair<const char*, const TCHAR*> Cases[] = {
        {"UTC0", TEXT("0.0")}, {"AAA-1", TEXT("+1.0")}, {"AAA5", TEXT("-5.0")}, {"AAA-5:30", TEXT("+5.0")}};
    for (const auto& [Zone, Reference] : Cases)
    {
        setenv("TZ", Zone, 1);
        // The C library takes over the changed TZ only when tzset runs.
        tzset();
        EXPECT_EQ(appGetGMTRef(), Reference) << Zone;
    }
}

TEST_F(FRuntimeTest, SwapsBlocksOfAnySize)
{
    // The last byte lies behind the swapped block and shows that nothing is written past its end.
    std::vector<BYTE> A(10001, 'a'), B(10001, 'b');
    appMemswap(A.data(), B.data(), 10000);
    EXPECT_EQ(std::count(A.begin(), A.end(), 'b'), 10000);
    EXPECT_EQ(std::count(B.begin(), B.end(), 'a'), 10000);
    EXPECT_EQ(A.back(), 'a');
}

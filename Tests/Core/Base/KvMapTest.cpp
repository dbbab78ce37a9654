/*
 * Checks that the maps resize their hash table with the number of pairs, and still find the right
 * value after changes and after loading.
 */
#include "KvCoreTest.h"

class FMapTest : public FCoreTest
{
protected:
    template<class T>
    INT SlotsOf(const T& Map)
    {
        FTestLog Out;
        Map.Dump(Out);
        // The dump has one line more than there are slots.
        return INT(Out.Lines.size()) - 1;
    }
};

TEST_F(FMapTest, HashFollowsThePairs)
{
    TMap<INT, INT> Map;
    // The limits for growing are 2 * slots + 8 pairs: 24 for 8 slots, and 40 for 16.
    const std::pair<INT, INT> Growth[] = {{24, 8}, {25, 16}, {40, 16}, {41, 32}};
    for (const auto& [Num, Slots] : Growth)
    {
        while (Map.Num() < Num)
            Map.Set(Map.Num(), -Map.Num());
        EXPECT_EQ(SlotsOf(Map), Slots) << Num;
    }
    // Shrinking starts far below the limits for growing, so adding and removing one pair in turn
    // doesn't resize the table each time.
    const std::pair<INT, INT> Shrinkage[] = {{12, 32}, {11, 16}, {4, 16}, {3, 8}};
    for (const auto& [Num, Slots] : Shrinkage)
    {
        while (Map.Num() > Num)
            EXPECT_EQ(Map.Remove(Map.Num() - 1), 1);
        EXPECT_EQ(SlotsOf(Map), Slots) << Num;
    }
    for (INT i = 0; i < 3; i++)
        EXPECT_EQ(*Map.Find(i), -i);
    EXPECT_EQ(Map.Find(3), nullptr);
}

TEST_F(FMapTest, OneOrSeveralValuesForAKey)
{
    TMap<FString, INT> Map;
    Map.Set(TEXT("Key"), 1);
    Map.Set(TEXT("KEY"), 2);
    EXPECT_EQ(Map.Num(), 1);
    EXPECT_EQ(*Map.Find(TEXT("key")), 2);

    TMultiMap<FString, INT> Multi;
    Multi.Add(TEXT("Key"), 1);
    Multi.Add(TEXT("Other"), 3);
    Multi.Add(TEXT("Key"), 2);
    // Of several values, Find returns the one added last. Loading must keep this order.
    EXPECT_EQ(*Multi.Find(TEXT("Key")), 2);

    TMultiMap<FString, INT> Loaded;
    const TArray<BYTE> Bytes = ToBytes(Multi);
    FBufferReader Reader(Bytes);
    Reader << Loaded;
    EXPECT_EQ(*Loaded.Find(TEXT("Key")), 2);

    // The key passed here lies in the map itself, within a pair that this call removes. Both pairs
    // must still be found.
    EXPECT_EQ(Loaded.Remove(Loaded.GetPairs()(2).Key), 2);
    EXPECT_EQ(Loaded.Find(TEXT("Key")), nullptr);
    EXPECT_EQ(*Loaded.Find(TEXT("Other")), 3);
    EXPECT_EQ(Multi.Num(), 3);
}

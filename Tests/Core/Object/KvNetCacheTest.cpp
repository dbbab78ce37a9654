// Tests the numbers that replicated fields and their replication conditions get.

#include "KvNetworkFixture.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Checks how a class net cache numbers the replicated fields and conditions of a class, with the
// fields of the super class first. The classes Pawn and Hero come from the fixture, and NewMap
// makes a package map for the class it is given. GetClassNetCache builds a cache on the first
// request and returns the same one later, so a test has to change the map's list before it asks.
// Copies of a map share these caches.
TEST_F(FNetworkTest, FieldsAreNumberedThroughTheClassesAndShareConditions)
{
    UPackageMap* Map = NewMap(Hero);
    FClassNetCache* Cache = Map->GetClassNetCache(Hero);
    ASSERT_TRUE(Cache);
    EXPECT_EQ(Map->GetClassNetCache(Hero), Cache);
    std::vector<std::string> Names;
    for (INT i = 0; i < Cache->GetMaxIndex(); i++)
    {
        FFieldNetCache* Entry = Cache->GetFromIndex(i);
        ASSERT_TRUE(Entry);
        EXPECT_EQ(Entry->NetIndex, i);
        EXPECT_EQ(Cache->GetFromField(Entry->Field), Entry);
        Names.push_back(appToUtf8(Entry->Field->GetName()));
    }
    EXPECT_TRUE(std::ranges::is_sorted(Pawn->ReplicatedFields, {}, &UObject::GetLinkerIndex));
    const auto Own = Names.begin() + Map->GetClassNetCache(Pawn)->GetMaxIndex();
    EXPECT_THAT(std::vector(Names.begin(), Own), UnorderedElementsAre("Health", "Armor", "Ammo", "Fire"));
    EXPECT_THAT(std::vector(Own, Names.end()), UnorderedElementsAre("Slots", "Mana")) << "no overriding";
    EXPECT_FALSE(Cache->GetFromIndex(Cache->GetMaxIndex()) || Cache->GetFromIndex(-1));
    EXPECT_FALSE(Cache->GetFromField(FindField(Pawn, TEXT("bOwned"))));

    const auto ConditionOf = [&](const TCHAR* Name)
    { return Cache->GetFromField(FindField(Hero, Name))->ConditionIndex; };
    EXPECT_EQ(ConditionOf(TEXT("Health")), ConditionOf(TEXT("Ammo")));
    EXPECT_EQ(ConditionOf(TEXT("Armor")), ConditionOf(TEXT("Slots"))) << "of the super class";
    EXPECT_THAT(
        (std::vector{ConditionOf(TEXT("Ammo")), ConditionOf(TEXT("Armor")), ConditionOf(TEXT("Mana"))}),
        UnorderedElementsAre(0, 1, 2))
        << "two bare booleans are two conditions";
    EXPECT_EQ(Cache->GetRepConditionCount(), 3);
    EXPECT_EQ(Cache->GetFromField(FindObject<UFunction>(Pawn, TEXT("Fire")))->ConditionIndex, -1);
}

TEST_F(FNetworkTest, NativeReplicationIsNumberedButNotCompared)
{
    UClass* Monster = LoadObject<UClass>(nullptr, TEXT("Game.Monster"));
    UPackageMap* Map = NewMap(Hero);
    FClassNetCache* Cache = Map->GetClassNetCache(Monster);
    EXPECT_TRUE(Cache->GetFromField(FindField(Monster, TEXT("Rage"))));
    EXPECT_EQ(Cache->ReplicatedProperties.Num(), 3);
    // The five are Health, Armor, Ammo, Slots and Mana. Fire has a number too, but as a function
    // it isn't a property.
    EXPECT_EQ(Map->GetClassNetCache(Hero)->ReplicatedProperties.Num(), 5);
}

TEST_F(FNetworkTest, ElementsStandBehindThoseOfTheSuperClass)
{
    std::vector<std::string> Elements;
    for (INT i = 0; i < Hero->ReplicatedElements.Num(); i++)
    {
        const auto& [Property, Index] = Hero->ReplicatedElements(i);
        // An array takes one place per element. Slots has RepIndex 3 and fills places 3 to 5, so
        // Mana follows at 6.
        EXPECT_EQ(Property->RepIndex + Index, i);
        Elements.push_back(appToUtf8(Property->GetName()) + std::to_string(Index));
    }
    EXPECT_THAT(Elements, ElementsAre("Health0", "Armor0", "Ammo0", "Slots0", "Slots1", "Slots2", "Mana0"));
}

TEST_F(FNetworkTest, ClassesThatTheOtherEndLacksHaveNoNumbers)
{
    UPackageMap* Map = NewMap(Pawn);
    EXPECT_FALSE(Map->GetClassNetCache(Hero));
    // The second request must fail like the first: a failed lookup may not leave a cache behind.
    EXPECT_FALSE(Map->GetClassNetCache(Hero));

    // Class Hero inherits from a class in package Base. If the other end of the connection lacks this
    // package, the inherited fields get no numbers. The numbers of Hero's own fields then begin at 0.
    Map = NewMap(Hero);
    for (FPackageInfo& Info : Map->List)
        if (Info.Package == Pawn->GetOuter())
            Info.ObjectCount = 0;
    FClassNetCache* Cache = Map->GetClassNetCache(Hero);
    EXPECT_EQ(Cache->GetMaxIndex(), 2);
    // Slots shares a condition with Armor when the super class is numbered. Here that condition is
    // counted for Hero itself, together with the one of Mana.
    EXPECT_EQ(Cache->GetRepConditionCount(), 2);
}

TEST_F(FNetworkTest, CopiesShareTheCachesUntilTheLastIsGone)
{
    UPackageMap* Source = NewMap(Hero);
    const FClassNetCache* Shared = Source->GetClassNetCache(Pawn);
    UPackageMap* Copy = NewMap();
    Copy->Copy(Source);
    // Copying a map onto itself must not release the caches that it is about to take over.
    Copy->Copy(Copy);
    EXPECT_EQ(Copy->GetClassNetCache(Pawn), Shared);
    FClassNetCache* Cache = Copy->GetClassNetCache(Hero);
    delete Source;
    EXPECT_EQ(Cache->SuperCache, Shared);
    // Hero's cache was made through Copy, but index 3 lies in Pawn's range of 0 to 3. The lookup
    // therefore reads the shared super cache after Source is gone.
    EXPECT_EQ(Cache->GetFromIndex(3)->NetIndex, 3);
    delete Copy;
}

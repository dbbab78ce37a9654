/*
 * Tests the memory cache on one fixed block of memory, so that the place of an item can be
 * predicted. Create and Get return an item with a lock on it, which the caller must give back with
 * Unlock; locked items can't be evicted to make room. Ticks age the items that aren't locked, and
 * Create replaces the cheapest run of neighbours if it finds no free place. The tests see the
 * state through the DUMPCACHE command, the costs of items and the texts of fatal errors.
 */
#include <random>

#include "KvCoreTest.h"

using testing::ElementsAre;

class FCacheTest : public FCoreTest
{
protected:
    // Exit may come a second time here, as GivesUpTheCheapestRun already calls it after each case.
    ~FCacheTest() override { Cache.Exit(0); }
    void Init(INT Bytes, INT Items, INT SegSize = 0) { Cache.Init(Bytes, Items, Memory, SegSize); }
    // Creates an unlocked cache item, and returns its offset in the cache.
    INT Add(QWORD Id, INT Size)
    {
        FMemCache::FCacheItem* Item = nullptr;
        // With an alignment of 1, no padding comes before the data, so this is where the item
        // itself starts.
        const INT Position = INT(Cache.Create(Id, Item, Size, 1) - Memory);
        Item->Unlock();
        return Position;
    }
    bool Has(QWORD Id)
    {
        FMemCache::FCacheItem* Item = nullptr;
        if (!Cache.Get(Id, Item, 1))
            return false;
        Item->Unlock();
        return true;
    }
    std::vector<std::string> Dump()
    {
        FTestLog Out;
        EXPECT_TRUE(Cache.Exec(TEXT("DUMPCACHE"), Out));
        return Out.Of(NAME_Log);
    }

    FMemCache Cache;
    // The aligned start makes the padding of an item depend only on its offset, for alignments up
    // to 256.
    alignas(256) BYTE Memory[100000];
};

TEST_F(FCacheTest, DividesItsBlockIntoSegments)
{
    Init(1000, 10, 300);
    EXPECT_THAT(Dump(),
                ElementsAre("00 [300]: Empty", "00 [300]: Empty", "00 [300]: Empty", "00 [100]: Empty"));
    // No item can span two segments, so 350 bytes fail although all 1000 are free.
    EXPECT_EQ(Fatal([&] { Add(0x500000007, 350); }),
              "Create 00000005.00000007 failed: Size=350 Pad=0 Align=1 NumLocked=0 BytesLocked=0/1000");
    Add(1, 300);
    EXPECT_EQ(Add(2, 200), 300) << "rather than half of a segment in use";
    EXPECT_THAT(Fatal([&] { Init(1000, 10); }), testing::HasSubstr("Initialized==0"));
}

TEST_F(FCacheTest, LocksWhatItHandsOut)
{
    Init(1000, 10);
    FMemCache::FCacheItem* Item = nullptr;
    BYTE* Data = Cache.Create(0x100000005, Item, 100, 16);
    // Each lock adds 0x1000000 to the cost, on top of the size: 0x64 is 100.
    EXPECT_EQ(Item->GetCost(), 0x1000064);
    EXPECT_THAT(Dump(), ElementsAre("05 [100]: Locked", "00 [900]: Empty"));
    EXPECT_EQ(Cache.Get(0x100000005, Item, 16), Data);
    EXPECT_EQ(Item->GetCost(), 0x2000064);
    FMemCache::FCacheItem* Other = nullptr;
    EXPECT_EQ(Cache.Get(5, Other, 16), nullptr) << "the same lower half";
    // The dump shows free memory with the ID 0, but Get must not hand it out as an item.
    EXPECT_EQ(Cache.Get(0, Other, 16), nullptr);
    EXPECT_EQ(Other, nullptr);

    // Takes back one of two locks, so the item stays locked and only 900 bytes can be used. The
    // failed request for 901 must not evict item 2.
    Item->Unlock();
    Add(2, 900);
    EXPECT_EQ(Fatal([&] { Add(3, 901); }),
              "Create 00000000.00000003 failed: Size=901 Pad=0 Align=1 NumLocked=1 BytesLocked=100/1000");
    EXPECT_TRUE(Has(2) && Has(0x100000005));
}

TEST_F(FCacheTest, GivesUpTheCheapestRun)
{
    const struct
    {
        INT First, Second, New, Place;
    } Cases[] = {
        {600, 400, 300, 600}, // the cache frees the smaller item, as the new item fits into its memory
        {500, 500, 300, 0},   // the cache frees the first of two items of the same size
        {600, 400, 500, 0},   // the cache frees the larger item, as only its memory is enough
        {600, 400, 700, 0},   // the cache frees both items, as the new item needs the memory of both
    };
    for (const auto& [First, Second, New, Place] : Cases)
    {
        Init(1000, 10);
        Add(1, First);
        Add(2, Second);
        EXPECT_EQ(Add(3, New), Place) << New;
        Cache.CheckState();
        // Init is fatal for a cache that is still initialized, so each case has to close it.
        Cache.Exit(0);
    }
}

TEST_F(FCacheTest, UnusedItemsAge)
{
    Init(10000, 10);
    FMemCache::FCacheItem *Held = nullptr, *Item = nullptr;
    Cache.Create(1, Held, 3000, 1);
    Cache.Create(2, Item, 1000, 1);
    Item->Unlock();
    Cache.Tick();
    // The first tick only makes the item stale. Its cost starts to fall with the second one.
    EXPECT_EQ(Item->GetCost(), 1000);
    EXPECT_THAT(Dump(), ElementsAre("01 [3000]: Locked", "02 [1000]: Stale", "00 [6000]: Empty"));
    Cache.Tick();
    EXPECT_EQ(Item->GetCost(), 969);
    EXPECT_EQ(Held->GetCost(), 0x1000000 + 3000) << "a lock doesn't wear off";
    EXPECT_TRUE(Has(2));
    Cache.Tick();
    TCHAR Status[1024];
    Cache.Status(Status);
    // The free rest of the memory counts as the third item.
    EXPECT_THAT(appToUtf8(Status),
                testing::MatchesRegex("Gets=0001 .* Crts=002 .* Fresh=000K Stale=002K Items=003 .*"));

    // Cache items store the time of their last use in 16 bits. An item that was just used must not count as
    // old when the clock exceeds 16 bits.
    while (Cache.GetTime() < 70000)
        Cache.Tick();
    EXPECT_TRUE(Has(2));
    // Has(2) has just renewed the time of last use, so a single tick must leave the cost alone.
    const INT Cost = Item->GetCost();
    Cache.Tick();
    EXPECT_EQ(Item->GetCost(), Cost);
}

TEST_F(FCacheTest, FlushesByMask)
{
    const auto Fill = [&]
    {
        for (const QWORD Id : {0x12345ull, 0x700016789ull, 0x22345ull})
            Add(Id, 100);
    };
    Init(1000, 20, 500);
    Fill();
    // The mask drops the lower 16 bits, and the upper half of the ID doesn't count: 0x12345 and
    // 0x700016789 both become 0x10000, but 0x22345 becomes 0x20000.
    Cache.Flush(0x12345, 0xFFFF0000, 0);
    EXPECT_TRUE(!Has(0x12345) && !Has(0x700016789) && Has(0x22345));
    Cache.Flush(0x99999);
    Cache.Flush(0x22345, 0xFFFFFFFF, 0);
    EXPECT_FALSE(Has(0x22345));

    Fill();
    // An ID of 0 flushes everything. The freed items must also merge again into one free piece for
    // each segment.
    Cache.Flush(0, 0xFFFFFFFF, 0);
    EXPECT_THAT(Dump(), ElementsAre("00 [500]: Empty", "00 [500]: Empty"));

    Fill();
    FMemCache::FCacheItem* Item = nullptr;
    Cache.Get(0x700016789, Item, 1);
    const char* Locked = "Flushed locked cache object 00000007.00016789";
    EXPECT_EQ(Fatal([&] { Cache.Flush(0x700016789, 0xFFFFFFFF, 0); }), Locked);
    EXPECT_EQ(Fatal([&] { Cache.Flush(0, 0, 0); }), Locked);
    // Without the 0 as third argument, Flush passes over locked items instead of failing.
    Cache.Flush();
    EXPECT_TRUE(Has(0x700016789) && !Has(0x22345));
    Item->Unlock();
}

TEST_F(FCacheTest, StaysSoundUnderLoad)
{
    Init(100000, 64, 40000);
    std::mt19937 Random(1);
    std::vector<std::pair<FMemCache::FCacheItem*, BYTE*>> Held;
    for (INT Round = 0; Round < 20000; Round++)
    {
        // IDs run from 1 to 100, so they are never 0 and fit into the single byte that fills the
        // item.
        const QWORD Id = 1 + Random() % 100;
        // Derived from the ID, so that each Get asks for the same alignment as the Create before
        // it. It ranges from 1 to 128.
        const INT Alignment = 1 << Id % 8;
        FMemCache::FCacheItem* Item = nullptr;
        BYTE* Data = Cache.Get(Id, Item, Alignment);
        if (!Data)
        {
            Data = Cache.Create(Id, Item, 1 + Random() % 5000, Alignment, Random() % 100);
            // Data may lie behind the start of the item because of the alignment, so this padding
            // is subtracted from the size.
            std::memset(Data, INT(Id), Item->GetSize() - (Data - Item->GetData()));
        }
        ASSERT_EQ(reinterpret_cast<uintptr_t>(Data) % Alignment, 0u);
        ASSERT_EQ(*Data, Id);
        Held.push_back({Item, Data});
        if (Held.size() > 5)
        {
            // The item was locked since it was put into the list, so nothing may have overwritten
            // its memory.
            ASSERT_EQ(*Held.front().second, Held.front().first->GetId());
            Held.front().first->Unlock();
            Held.erase(Held.begin());
        }
        if (Round % 20 == 0)
            Cache.Tick();
        if (Round % 500 == 0)
        {
            // Flushes the unlocked items whose IDs have the same lowest three bits.
            Cache.Flush(Id, 7);
            Cache.CheckState();
        }
    }
    for (const auto& [Item, Data] : Held)
        Item->Unlock();
}

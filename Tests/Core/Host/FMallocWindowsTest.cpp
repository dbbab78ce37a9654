#include <map>
#include <random>
#include <thread>
#include "KvCoreTest.h"
#include "Host/FMallocWindows.h"

namespace
{
// All tests share one memory allocator: it is too large for the stack, and never returns its memory to the
// system.
class FMallocTest : public testing::Test
{
protected:
    FMallocTest()
    {
        static FMallocWindows Allocator;
        static FTestError Error;
        Malloc = &Allocator;
        GError = &Error;
        GLog = &Log;
        Malloc->Init();
    }
    std::string Report()
    {
        Log.Lines.clear();
        Malloc->DumpAllocs();
        return testing::PrintToString(Log.Of(NAME_Log));
    }
    FMalloc* Malloc;
    FTestLog Log;
};

INT Distance(void* From, void* To)
{
    return INT(static_cast<BYTE*>(To) - static_cast<BYTE*>(From));
}

// Allocates, resizes and frees memory blocks at random, and checks that every byte keeps its value.
void LoadAtRandom(FMalloc& Malloc, DWORD Seed, INT Steps)
{
    struct FExpected
    {
        DWORD Size;
        BYTE Fill;
    };
    std::map<BYTE*, FExpected> Model;
    std::mt19937 Random(Seed);
    const auto PickSize = [&]() -> DWORD
    {
        switch (Random() % 8)
        {
        case 0: return 4096 * (1 + Random() % 16) - Random() % 16; // sizes just below multiples of 4096 bytes
        case 1: return 1 + Random() % 200000;
        default: return 1 + Random() % 300;
        }
    };
    const auto Verify = [](const BYTE* Data, DWORD Size, BYTE Fill)
    {
        for (DWORD i = 0; i < Size; i++)
            if (Data[i] != Fill)
                FAIL() << "byte " << i << " of " << Size << " changed";
    };

    for (INT i = 0; i < Steps && !testing::Test::HasFailure(); i++)
    {
        auto Old = Model.empty() ? Model.end() : Model.lower_bound(reinterpret_cast<BYTE*>(Random()));
        const UBOOL Frees = Random() % 100 < (Model.size() < 500 ? 20u : 50u);
        const DWORD Size = Frees ? 0 : PickSize();
        const BYTE Fill = BYTE(Random());
        BYTE* Block = nullptr;
        if (Old == Model.end())
            Block = static_cast<BYTE*>(Malloc.Malloc(Size, TEXT("Test")));
        else
        {
            const auto [Place, Expected] = *Old;
            Verify(Place, Expected.Size, Expected.Fill);
            Model.erase(Old);
            Block = static_cast<BYTE*>(Malloc.Realloc(Place, Size, TEXT("Test")));
            Verify(Block, std::min(Size, Expected.Size), Expected.Fill);
        }
        if (Block)
        {
            ASSERT_EQ(reinterpret_cast<uintptr_t>(Block) % 4, 0u);
            ASSERT_GE(DWORD(Malloc.MemSize(Block)), Size);
            std::memset(Block, Fill, Size);
            Model[Block] = {Size, Fill};
        }
    }
    for (const auto& [Block, Expected] : Model)
    {
        Verify(Block, Expected.Size, Expected.Fill);
        Malloc.Free(Block);
    }
}
} // namespace

TEST_F(FMallocTest, KeepsItsPromisesUnderRandomLoadFromTwoThreads)
{
    std::thread Second([&] { LoadAtRandom(*Malloc, 1, 30000); });
    LoadAtRandom(*Malloc, 2, 30000);
    Second.join();
    EXPECT_THAT(Report(), testing::HasSubstr("Curr Memory  0.000 MB Use"));
    EXPECT_THAT(Report(), testing::HasSubstr("Allocs           0 Current"));
}

TEST_F(FMallocTest, RoundsAndCutsBlocks)
{
    void* Blocks[5];
    for (INT i = 0; i < 5; i++)
        Blocks[i] = Malloc->Malloc(i < 2 ? i : 9, TEXT(""));
    EXPECT_EQ(Distance(Blocks[0], Blocks[1]), 8 + 4);
    EXPECT_EQ(Distance(Blocks[1], Blocks[2]), 8 + 4);
    EXPECT_EQ(Distance(Blocks[2], Blocks[3]), 12 + 4);

    // A memory block grows into the free space behind it, and returns the space when it shrinks
    Malloc->Free(Blocks[3]);
    EXPECT_EQ(Malloc->Realloc(Blocks[2], 28, TEXT("")), Blocks[2]);
    EXPECT_EQ(Malloc->Realloc(Blocks[2], 10, TEXT("")), Blocks[2]);
    EXPECT_EQ(Malloc->Malloc(12, TEXT("")), Blocks[3]);
}

TEST_F(FMallocTest, GivesPagesAndLargeRequestsTheirOwnRegion)
{
    void* Page = Malloc->Malloc(4096, TEXT(""));
    void* Large = Malloc->Malloc(65536, TEXT(""));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(Page) % 4096, 0u);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(Large) % 4096, 0u);
    EXPECT_THAT(Report(), testing::HasSubstr("(2 Pools)"));

    // A large memory block has a region of its own, which the allocator gets from the system. If the block is
    // made smaller, it stays there as long as it fills at least three quarters of the region. Otherwise it
    // moves to a smaller region.
    EXPECT_EQ(Malloc->Realloc(Large, 50000, TEXT("")), Large);
    void* Moved = Malloc->Realloc(Large, 40000, TEXT(""));
    EXPECT_NE(Moved, Large);
    Malloc->Free(Page);
    Malloc->Free(Moved);
    EXPECT_THAT(Report(), testing::HasSubstr("0.000 MB Use"));
}

// Each round allocates and frees blocks of other sizes, as a server does that changes its map again and again.
TEST_F(FMallocTest, UsesFreedMemoryForBlocksOfAllSizes)
{
    const auto GetSystemMegabytes = [&] { return std::stof(Report().substr(Report().find("MB Use /") + 8)); };
    const auto Run = [&](INT Round)
    {
        std::vector<void*> Blocks;
        for (INT i = 0; i < 2000; i++)
            Blocks.push_back(Malloc->Malloc(i < 1900 ? 100 + 4 * Round : 15000 + 4 * Round, TEXT("")));
        for (void* Block : Blocks)
            Malloc->Free(Block);
    };
    for (INT Round = 0; Round < 10; Round++)
        Run(Round);
    const FLOAT Megabytes = GetSystemMegabytes();
    for (INT Round = 10; Round < 100; Round++)
        Run(Round);
    EXPECT_LT(GetSystemMegabytes(), 2 * Megabytes);
}

// The undo history of a large level consists of hundreds of megabytes in small blocks. Each region takes 64 KB of
// addresses, however small it is, and a program has addresses for 4 GB.
TEST_F(FMallocTest, SmallBlocksLeaveMostAddressesFree)
{
    constexpr INT Bytes = 32 << 20, BlockSize = 1500;
    std::vector<void*> Blocks;
    for (INT i = 0; i < Bytes / BlockSize; i++)
        Blocks.push_back(Malloc->Malloc(BlockSize, TEXT("")));
    const std::string Text = Report();
    const INT Regions = std::stoi(Text.substr(Text.find("MB Sys (") + 8));
    EXPECT_LT(Regions * 64 * 1024., 3. * Bytes);
    for (void* Block : Blocks)
        Malloc->Free(Block);
}

TEST_F(FMallocTest, RefusesWhatNoMachineHas)
{
    void* Block = Malloc->Malloc(100, TEXT(""));
    for (const DWORD Size : {0xFFFFFFFFu, 0xFFFFF000u, 0x80000000u})
    {
        EXPECT_THROW(Malloc->Malloc(Size, TEXT("")), FFatalError);
        EXPECT_THROW(Malloc->Realloc(Block, Size, TEXT("")), FFatalError);
    }
    Malloc->Free(Block);
    EXPECT_EQ(Malloc->Realloc(Malloc->Realloc(nullptr, 24, TEXT("")), 0, TEXT("")), nullptr);
}

// Opening one map after the other must not leak memory.

#include <mutex>
#include <unordered_map>
#include "KvEditorTest.h"

namespace
{
// Counts the memory that is allocated from now on and not freed.
class FCountingMalloc : public FMalloc
{
public:
    FCountingMalloc() { GMalloc = this; }
    ~FCountingMalloc() { GMalloc = Real; }

    void* Malloc(DWORD Size, const TCHAR* Tag) override { return RecordBlock(Real->Malloc(Size, Tag), Size); }
    void* Realloc(void* Block, DWORD Size, const TCHAR* Tag) override
    {
        Forget(Block);
        return RecordBlock(Real->Realloc(Block, Size, Tag), Size);
    }
    void Free(void* Block) override
    {
        Forget(Block);
        Real->Free(Block);
    }
    void DumpAllocs() override {}
    void HeapCheck() override {}
    void Init() override {}
    void Exit() override {}

    DWORD GetUsed()
    {
        const std::lock_guard Lock(Mutex);
        return Used;
    }

private:
    void* RecordBlock(void* Block, DWORD Size)
    {
        const std::lock_guard Lock(Mutex);
        if (Block)
            Used += Sizes[Block] = Size;
        return Block;
    }
    void Forget(void* Block)
    {
        const std::lock_guard Lock(Mutex);
        if (const auto Known = Sizes.find(Block); Known != Sizes.end())
        {
            Used -= Known->second;
            Sizes.erase(Known);
        }
    }

    FMalloc* const Real = GMalloc;
    std::mutex Mutex;
    std::unordered_map<void*, DWORD> Sizes;
    DWORD Used = 0;
};

class FMapMemoryTest : public FEditorTest
{
};
} // namespace

TEST_F(FMapMemoryTest, OldMapsLeaveNothing)
{
    const auto OpenAll = [this]
    {
        for (const TCHAR* Map : {TEXT("Cellar"), TEXT("Entry")})
        {
            Run(*FString::Printf(TEXT("MAP LOAD FILE=..\\Maps\\%s.kvnr"), Map));
            SetBox(FVector(-64, -64, 0), FVector(64, 64, 256));
            Run(TEXT("BRUSH SUBTRACT; TRANSACTION UNDO; TRANSACTION REDO; MAYBEAUTOSAVE"));
        }
    };
    // Opens the maps once before the memory is counted. The first time also allocates memory that is kept for
    // all later maps.
    OpenAll();
    FCountingMalloc Memory;
    OpenAll();
    const DWORD Used = Memory.GetUsed();
    OpenAll();
    // The memory may grow by this number of bytes, because opening a map can add names to the table of all
    // names. A level that isn't freed would need far more.
    constexpr DWORD Tolerance = 4096;
    EXPECT_LT(Memory.GetUsed(), Used + Tolerance);
}

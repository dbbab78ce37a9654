#pragma once
// The memory allocators that a program can hand to the engine's core.

#include <atomic>
#include "Core.h"

// Small blocks are carved out of regions of whole pages and recycled through free lists, one for each size.
// Large requests get a region of their own, which is returned to the system when it is freed. Thread-safe.
class FMallocWindows : public FMalloc
{
public:
    void* Malloc(DWORD Size, const TCHAR* Tag) override;
    void* Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag) override;
    void Free(void* Ptr) override;
    INT MemSize(void* Ptr) override;
    void DumpAllocs() override;
    void HeapCheck() override {}
    void Init() override;
    void Exit() override {}

protected:
    // Adds the processor cycles of a scope to a statistics counter. Reading the cycle counter costs more than
    // most allocations do, so only one scope in 64 is measured, and its cycles count 64 times.
    class FSampledCycleCounter
    {
    public:
        FSampledCycleCounter(DWORD& Total, DWORD& Scopes) : Total(++Scopes % Interval ? nullptr : &Total)
        {
            if (this->Total)
                Start = DWORD(__builtin_ia32_rdtsc());
        }
        ~FSampledCycleCounter()
        {
            if (Total)
                *Total += (DWORD(__builtin_ia32_rdtsc()) - Start - CYCLES_TO_MEASURE) * Interval;
        }
        FSampledCycleCounter(const FSampledCycleCounter&) = delete;
        FSampledCycleCounter& operator=(const FSampledCycleCounter&) = delete;

    private:
        static constexpr DWORD Interval = 64;
        DWORD* Total;
        DWORD Start = 0;
    };

private:
    // A memory block: a header word, then the payload. A free block stores its list links in the payload.
    struct FBlock
    {
        static constexpr DWORD InUse = 0x80000000;
        DWORD Header; // size of the block's payload; the top bit is set while the block is in use
        FBlock* Next;
        FBlock* Previous;

        static FBlock* FromPayload(void* Ptr)
        {
            return reinterpret_cast<FBlock*>(static_cast<DWORD*>(Ptr) - 1);
        }
        void* Payload() { return &Next; }
        DWORD Size() const { return Header & ~InUse; }
        FBlock* Neighbour() { return reinterpret_cast<FBlock*>(static_cast<BYTE*>(Payload()) + Size()); }
    };
    static constexpr DWORD HeaderSize = sizeof(DWORD);
    static constexpr DWORD MinBlockSize = sizeof(FBlock) - HeaderSize;

    // A range of memory pages that the operating system provided in one piece. It starts at a multiple of
    // Granule. FindRegion finds the region that contains an address.
    struct FRegion
    {
        // The address where the region begins. The table RegionPages has an FRegion for every granule, which
        // is a block of 64 KB of addresses. Granules that are reserved but not in use form a linked list:
        // there, Base is the address of the next one.
        BYTE* Base;
        DWORD OsSize;
        INT UsedBytes;
        INT BlockCount; // memory blocks in use; 0 for a region that is a single allocation
    };
    static constexpr DWORD Granule = 0x10000;
    static constexpr DWORD ListCount = Granule / 4;

    // A spin lock. The critical sections are so short that spinning costs less than sleeping.
    class FLock
    {
    public:
        explicit FLock(std::atomic<UBOOL>& Busy);
        ~FLock() { Busy.store(0, std::memory_order_release); }
        FLock(const FLock&) = delete;
        FLock& operator=(const FLock&) = delete;

    private:
        std::atomic<UBOOL>& Busy;
    };

    // Find, add, resize and remove memory regions
    FRegion& FindRegion(const void* Address) const
    {
        const uintptr_t Bits = reinterpret_cast<uintptr_t>(Address);
        return RegionPages[Bits >> 24][Bits >> 16 & 0xFF];
    }
    FRegion* AddRegion(DWORD OsSize);
    DWORD GetRegionSize(DWORD WholePages) const;
    UBOOL RemoveRegion(FRegion& Region);
    void* ResizeRegion(FRegion& Old, DWORD NewSize);
    BYTE* MapRegion(DWORD Size);
    UBOOL AddSpareGranules();

    // Allocate, resize and free memory for callers
    void* Allocate(DWORD Size);
    void* AllocateBlock(DWORD Size, DWORD WholePages);
    UBOOL Release(void* Ptr);
    UBOOL ResizeInPlace(void* Ptr, DWORD NewSize, DWORD& OldSize);
    void CountUse(FRegion& Region, INT Bytes);
    void CountOsMemory(INT Bytes);

    // Find, divide and join free blocks, and keep their lists
    void MergeFreeBlocks();
    FBlock* FindFreeBlock(DWORD Size) const;
    void SplitBlock(FBlock* Block, DWORD Size);
    void LinkFreeBlock(FBlock* Block, DWORD Size);
    void UnlinkFreeBlock(FBlock* Block);

    // A table in two levels, to find the memory region at an address. The top 8 bits of the address select an
    // array of 256 regions, and the next 8 bits select a region in it. Each entry therefore stands for 64 KB
    // of addresses, which is one granule.
    FRegion* RegionPages[256] = {};
    FBlock* FreeLists[ListCount] = {}; // list k holds free blocks of 4 * k bytes; the last freed comes first
    UBOOL MemInit = 0;
    INT OsCurrent = 0, OsPeak = 0;
    INT UsedCurrent = 0, UsedPeak = 0;
    INT PoolsCurrent = 0, PoolsPeak = 0;
    INT AllocsCurrent = 0, AllocsTotal = 0;
    // Bytes that were freed since free blocks were last joined. Joining them takes time, so it must be worth it.
    SQWORD FreedBytes = 0;
    static constexpr INT MinBytesToMerge = 1 << 20;

    DWORD FilledLists[ListCount / 32] = {};   // bit k is set if FreeLists[k] isn't empty
    DWORD FilledWords[ListCount / 1024] = {}; // bit k is set if FilledLists[k] isn't 0
    BYTE* SpareGranules = nullptr;
    DWORD CountedScopes = 0;
    std::atomic<UBOOL> Busy = 0;
};

// Passes every allocation to the C library, so that memory checkers see each one.
class FMallocSystem : public FMalloc
{
public:
    void* Malloc(DWORD Size, const TCHAR* Tag) override;
    void* Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag) override;
    void Free(void* Ptr) override;
    INT MemSize(void* Ptr) override;
    void DumpAllocs() override {}
    void HeapCheck() override {}
    void Init() override {}
    void Exit() override {}
};

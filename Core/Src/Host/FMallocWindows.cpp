#include <malloc.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>
#include <bit>
#include <cstdlib>
#include "Host/FMallocWindows.h"
#include "Script/KvVisit.h"

// Reports that memory is exhausted. Looking up the message allocates memory, too; if that fails, only the
// message's key is reported.
static void ReportOutOfMemory()
{
    static UBOOL Reporting = 0;
    const UBOOL Again = Reporting;
    const TScopedValue<UBOOL> Scope(Reporting, 1);
    GError->Log(Again ? TEXT("OutOfMemory") : LocalizeError("OutOfMemory", TEXT("Core")));
}

FMallocWindows::FLock::FLock(std::atomic<UBOOL>& Busy) : Busy(Busy)
{
    while (Busy.exchange(1, std::memory_order_acquire))
        [[unlikely]] sched_yield();
}

// The allocator's interface. Errors are reported after the lock is released, because reporting allocates.

void* FMallocWindows::Malloc(DWORD Size, const TCHAR* Tag)
{
    guard(FMallocWindows::Malloc);
    void* Result;
    {
        FLock Lock(Busy);
        FSampledCycleCounter Counter(GStat.MallocCycles, CountedScopes);
        Result = Allocate(Size);
    }
    if (!Result) [[unlikely]]
        ReportOutOfMemory();
    return Result;
    unguard;
}

void FMallocWindows::Free(void* Ptr)
{
    guard(FMallocWindows::Free);
    if (!Ptr)
        return;
    UBOOL Released;
    {
        FLock Lock(Busy);
        FSampledCycleCounter Counter(GStat.MallocCycles, CountedScopes);
        Released = Release(Ptr);
    }
    checktext(Released, "VirtualFree( Ptr, 0, MEM_RELEASE )!=0");
    unguard;
}

void* FMallocWindows::Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag)
{
    guard(FMallocWindows::Realloc);
    if (!Ptr)
        return NewSize ? FMallocWindows::Malloc(NewSize, Tag) : nullptr;
    if (!NewSize)
    {
        FMallocWindows::Free(Ptr);
        return nullptr;
    }
    DWORD OldSize;
    {
        FLock Lock(Busy);
        if (ResizeInPlace(Ptr, NewSize, OldSize))
            return Ptr;
        if (void* Moved = ResizeRegion(FindRegion(Ptr), NewSize))
            return Moved;
    }
    void* Result = FMallocWindows::Malloc(NewSize, Tag);
    appMemcpy(Result, Ptr, Min(OldSize, NewSize));
    FMallocWindows::Free(Ptr);
    return Result;
    unguardf((TEXT("%08X %i %s"), Ptr, NewSize, Tag));
}

// Returns the size of a block, including its share of the unused space in its region.
INT FMallocWindows::MemSize(void* Ptr)
{
    guard(FMallocWindows::MemSize);
    if (!Ptr)
        return 0;
    FLock Lock(Busy);
    FSampledCycleCounter Counter(GStat.MallocCycles, CountedScopes);
    const FRegion& Region = FindRegion(Ptr);
    if (Region.BlockCount < 1)
        return Region.OsSize;
    return FBlock::FromPayload(Ptr)->Size() + (Region.OsSize - Region.UsedBytes) / DWORD(Region.BlockCount);
    unguard;
}

void FMallocWindows::Init()
{
    guard(FMallocWindows::Init);
    checkthat(!MemInit);
    MemInit = 1;
    GPageSize = DWORD(sysconf(_SC_PAGESIZE));
    checktext(!(GPageSize & (GPageSize - 1)), "!(GPageSize&(GPageSize-1))");
    unguard;
}

void FMallocWindows::DumpAllocs()
{
    guard(FMallocWindows::DumpAllocs);
    HeapCheck();
    constexpr FLOAT Mega = 1.f / 1048576.f;
    GLog->Log(TEXT("Memory Allocation Status"));
    GLog->Logf(TEXT("Curr Memory % .3f MB Use / % .3f MB Sys (%d Pools)"), UsedCurrent * Mega,
               OsCurrent * Mega, PoolsCurrent);
    GLog->Logf(TEXT("Peak Memory % .3f MB Use / % .3f MB Sys (%d Pools)"), UsedPeak * Mega, OsPeak * Mega,
               PoolsPeak);
    GLog->Logf(TEXT("Allocs      % 6i Current / % 6i Total"), AllocsCurrent, AllocsTotal);

    // The C library's heap, which other libraries use: allocated and free bytes
    const auto Heap = mallinfo2();
    GLog->Logf(TEXT("Heap Memory % .3f MB + %.3f MB U"), FLOAT(Heap.uordblks + Heap.hblkhd) * Mega,
               FLOAT(Heap.fordblks) * Mega);

    rusage Usage;
    if (getrusage(RUSAGE_THREAD, &Usage) == 0)
        GLog->Logf(TEXT("Thread User=%f, Kernel=%f, App=%f"),
                   DOUBLE(Usage.ru_utime.tv_sec) + Usage.ru_utime.tv_usec * 1e-6,
                   DOUBLE(Usage.ru_stime.tv_sec) + Usage.ru_stime.tv_usec * 1e-6, appSeconds().GetDouble());
    unguard;
}

// Functions that allocate and free memory. The caller must hold the lock.

inline void* FMallocWindows::Allocate(DWORD Size)
{
    if (Size > DWORD(MAXINT))
        return nullptr;
    const DWORD Rounded = Max(Align(Size, 4), MinBlockSize);
    const DWORD WholePages = Align(Rounded, GPageSize);

    void* Result = nullptr;
    if (Rounded < Granule && Rounded != WholePages)
        Result = AllocateBlock(Rounded, WholePages);
    else if (FRegion* Region = AddRegion(WholePages))
    {
        CountUse(*Region, Rounded);
        Result = Region->Base;
    }
    if (Result)
    {
        AllocsCurrent++;
        AllocsTotal++;
    }
    return Result;
}

// Returns the size of a new region for blocks, of which the first one needs WholePages. A region takes a whole granule
// of addresses, whatever its size is. Regions of 4 KB would use up all addresses when the program needs 200 MB, so
// regions grow with the memory in use.
inline DWORD FMallocWindows::GetRegionSize(DWORD WholePages) const
{
    return Clamp(Align(DWORD(OsCurrent) / 256, GPageSize), WholePages, Granule);
}

inline void* FMallocWindows::AllocateBlock(DWORD Size, DWORD WholePages)
{
    FBlock* Block = FindFreeBlock(Size);
    if (!Block && FreedBytes > Max(MinBytesToMerge, (OsCurrent - UsedCurrent) / 4)) [[unlikely]]
    {
        MergeFreeBlocks();
        Block = FindFreeBlock(Size);
    }
    if (Block)
        UnlinkFreeBlock(Block);
    else if (FRegion* Region = AddRegion(GetRegionSize(WholePages)))
    {
        Block = reinterpret_cast<FBlock*>(Region->Base);
        Block->Header = Region->OsSize - HeaderSize;
    }
    else
        return nullptr;

    Block->Header |= FBlock::InUse;
    SplitBlock(Block, Size);
    FRegion& Region = FindRegion(Block);
    Region.BlockCount++;
    CountUse(Region, Block->Size());
    return Block->Payload();
}

// Frees an allocation. Returns 0 if the system refused to unmap its memory.
inline UBOOL FMallocWindows::Release(void* Ptr)
{
    AllocsCurrent--;
    FRegion& Region = FindRegion(Ptr);
    if (Region.BlockCount < 1)
    {
        CountUse(Region, -Region.UsedBytes);
        return RemoveRegion(Region);
    }
    FBlock* Block = FBlock::FromPayload(Ptr);
    Region.BlockCount--;
    CountUse(Region, -INT(Block->Size()));
    FreedBytes += Block->Size();
    LinkFreeBlock(Block, Block->Size());
    return 1;
}

// Joins all free blocks that lie side by side. Freeing a block doesn't do this, because most blocks are soon
// needed again in their old size. But allocations cut free blocks into ever smaller ones. Without this function,
// a server would need new regions after each change of its map, until the address space is full.
void FMallocWindows::MergeFreeBlocks()
{
    FreedBytes = 0;
    for (FBlock* First : FreeLists)
        for (FBlock *Block = First, *Next; Block; Block = Next)
        {
            const FRegion& Region = FindRegion(Block);
            const BYTE* RegionEnd = Region.Base + Region.OsSize;
            const DWORD OldSize = Block->Size();
            DWORD Size = OldSize;
            for (FBlock* Other = Block->Neighbour();
                 reinterpret_cast<BYTE*>(Other) < RegionEnd && !(Other->Header & FBlock::InUse);
                 Other = Other->Neighbour())
            {
                UnlinkFreeBlock(Other);
                Size += HeaderSize + Other->Size();
            }
            Next = Block->Next; // not earlier, as this block may have been one of those that were joined
            if (Size == OldSize)
                continue;
            UnlinkFreeBlock(Block);
            LinkFreeBlock(Block, Size);
        }
}

// Shrinks a block, or grows it into free space behind it. A large allocation keeps its region, unless more
// than a quarter would be unused.
UBOOL FMallocWindows::ResizeInPlace(void* Ptr, DWORD NewSize, DWORD& OldSize)
{
    FRegion& Region = FindRegion(Ptr);
    if (Region.BlockCount < 1)
    {
        OldSize = Region.OsSize;
        return NewSize <= OldSize && NewSize >= QWORD(OldSize) * 3 >> 2;
    }

    FBlock* Block = FBlock::FromPayload(Ptr);
    OldSize = Block->Size();
    if (NewSize >= Granule)
        return 0;
    const DWORD Rounded = Max(Align(NewSize, 4), MinBlockSize);
    FBlock* Next = Block->Neighbour();
    const BYTE* RegionEnd = Region.Base + Region.OsSize;
    if (Rounded > OldSize && reinterpret_cast<BYTE*>(Next) < RegionEnd && !(Next->Header & FBlock::InUse) &&
        OldSize + HeaderSize + Next->Size() >= Rounded)
    {
        UnlinkFreeBlock(Next);
        Block->Header += HeaderSize + Next->Size();
    }
    if (Rounded > Block->Size())
        return 0;
    SplitBlock(Block, Rounded);
    CountUse(Region, Block->Size() - OldSize);
    return 1;
}

inline void FMallocWindows::CountUse(FRegion& Region, INT Bytes)
{
    Region.UsedBytes += Bytes;
    UsedCurrent += Bytes;
    UsedPeak = Max(UsedPeak, UsedCurrent);
}

void FMallocWindows::CountOsMemory(INT Bytes)
{
    OsCurrent += Bytes;
    OsPeak = Max(OsPeak, OsCurrent);
    FVisit::CheckMemory(OsCurrent);
}

// Functions that manage the blocks of a memory region. The blocks leave no gaps, so every block except the
// last one has a neighbour behind it.

inline FMallocWindows::FBlock* FMallocWindows::FindFreeBlock(DWORD Size) const
{
    const DWORD List = Size / 4;
    DWORD Word = List / 32;
    DWORD Bits = FilledLists[Word] & ~0u << List % 32;
    if (!Bits)
    {
        DWORD Group = ++Word / 32;
        DWORD Words = Group < std::size(FilledWords) ? FilledWords[Group] & ~0u << Word % 32 : 0;
        while (!Words && ++Group < std::size(FilledWords))
            Words = FilledWords[Group];
        if (!Words)
            return nullptr;
        Word = Group * 32 + std::countr_zero(Words);
        Bits = FilledLists[Word];
    }
    return FreeLists[Word * 32 + std::countr_zero(Bits)];
}

// Shortens a block to Size bytes. The rest becomes a free block, if it is large enough.
inline void FMallocWindows::SplitBlock(FBlock* Block, DWORD Size)
{
    const DWORD Rest = Block->Size() - Size;
    if (Rest < HeaderSize + MinBlockSize)
        return;
    Block->Header -= Rest;
    LinkFreeBlock(Block->Neighbour(), Rest - HeaderSize);
}

inline void FMallocWindows::LinkFreeBlock(FBlock* Block, DWORD Size)
{
    const DWORD List = Size / 4;
    Block->Header = Size;
    Block->Next = FreeLists[List];
    Block->Previous = nullptr;
    FreeLists[List] = Block;
    if (Block->Next)
    {
        Block->Next->Previous = Block;
        return;
    }
    FilledLists[List / 32] |= 1u << List % 32;
    FilledWords[List / 1024] |= 1u << List / 32 % 32;
}

inline void FMallocWindows::UnlinkFreeBlock(FBlock* Block)
{
    if (Block->Next)
        Block->Next->Previous = Block->Previous;
    if (Block->Previous)
    {
        Block->Previous->Next = Block->Next;
        return;
    }
    const DWORD List = Block->Size() / 4;
    FreeLists[List] = Block->Next;
    if (Block->Next)
        return;
    FilledLists[List / 32] &= ~(1u << List % 32);
    if (!FilledLists[List / 32])
        FilledWords[List / 1024] &= ~(1u << List / 32 % 32);
}

// Functions that manage memory regions. A region is a range of memory pages for one large allocation or for
// many small ones. The address space is divided into granules of 64 KB, and each region starts at the
// beginning of a granule. So the top 16 bits of an allocation's address are enough to find its region. The
// system's function mmap aligns memory only to pages, which are smaller than granules. MapAligned therefore
// makes sure that new memory starts at a granule.

static BYTE* MapPages(DWORD Size)
{
    void* Start = mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return Start == MAP_FAILED ? nullptr : static_cast<BYTE*>(Start);
}

// Maps memory whose address is a multiple of Alignment. First maps Size bytes at any address. The system
// usually places new memory directly beside the memory that it mapped before, and almost all sizes are
// multiples of Alignment. So the new address is usually a multiple, too. If it isn't, maps a larger range,
// and unmaps the parts in front of the aligned memory and behind it.
static BYTE* MapAligned(DWORD Size, DWORD Alignment)
{
    BYTE* Start = MapPages(Size);
    const auto GetGap = [&] { return -reinterpret_cast<uintptr_t>(Start) & (Alignment - 1); };
    if (!Start || !GetGap())
        return Start;
    munmap(Start, Size);
    Start = MapPages(Size + Alignment);
    if (!Start)
        return nullptr;
    const DWORD Gap = GetGap();
    if (Gap)
        munmap(Start, Gap);
    munmap(Start + Gap + Size, Alignment - Gap);
    return Start + Gap;
}

// Maps memory for one large region, or for 16 small ones side by side. Each region needs a record in the
// table RegionPages. The table is divided into pages, and each page has the records for 16 MB of the address
// space. A page is allocated when one of its records is needed for the first time, which is done here.
//
// A large region has only one record, which belongs to its first address. The 16 small regions take 1 MB
// together, so their records are in one page, or in two neighbouring pages. In both cases it is enough to
// allocate the pages for the first and the last address of the new memory.
BYTE* FMallocWindows::MapRegion(DWORD Size)
{
    BYTE* Start = MapAligned(Size, Granule);
    if (!Start)
        return nullptr;

    for (const BYTE* Address : {Start, Start + Size - 1})
    {
        FRegion*& Page = RegionPages[reinterpret_cast<uintptr_t>(Address) >> 24];
        if (!Page)
            Page = reinterpret_cast<FRegion*>(MapPages(256 * sizeof(FRegion)));
        if (!Page)
        {
            munmap(Start, Size);
            return nullptr;
        }
    }
    return Start;
}

FMallocWindows::FRegion* FMallocWindows::AddRegion(DWORD OsSize)
{
    BYTE* Base;
    if (OsSize > Granule)
    {
        Base = MapRegion(Align(OsSize, Granule));
        if (!Base)
            return nullptr;
    }
    else
    {
        if (!SpareGranules && !AddSpareGranules())
            return nullptr;
        Base = std::exchange(SpareGranules, FindRegion(SpareGranules).Base);
    }
    CountOsMemory(OsSize);
    PoolsCurrent++;
    PoolsPeak = Max(PoolsPeak, PoolsCurrent);
    FRegion& Region = FindRegion(Base);
    Region = {Base, OsSize, 0, 0};
    return &Region;
}

UBOOL FMallocWindows::RemoveRegion(FRegion& Region)
{
    CountOsMemory(-INT(Region.OsSize));
    PoolsCurrent--;
    if (Region.OsSize > Granule)
        return munmap(Region.Base, Align(Region.OsSize, Granule)) == 0;
    const UBOOL Released = madvise(Region.Base, Region.OsSize, MADV_DONTNEED) == 0;
    SpareGranules = std::exchange(Region.Base, SpareGranules);
    return Released;
}

static UBOOL ResizePages(BYTE* Start, DWORD OldSize, DWORD NewSize)
{
    if (NewSize > OldSize)
        return mremap(Start, OldSize, NewSize, 0) != MAP_FAILED;
    return NewSize == OldSize || munmap(Start + NewSize, OldSize - NewSize) == 0;
}

// Resizes a large allocation in place, or remaps its pages without copying. Returns null if neither is
// possible.
void* FMallocWindows::ResizeRegion(FRegion& Old, DWORD NewSize)
{
    const DWORD OsSize = Align(NewSize, GPageSize);
    if (Old.BlockCount || Old.OsSize <= Granule || OsSize <= Granule || NewSize > DWORD(MAXINT))
        return nullptr;

    FRegion* New = &Old;
    const DWORD OldMapped = Align(Old.OsSize, Granule), Mapped = Align(OsSize, Granule);
    if (!ResizePages(Old.Base, OldMapped, Mapped))
    {
        BYTE* Base = MapRegion(Mapped);
        if (!Base)
            return nullptr;
        if (mremap(Old.Base, OldMapped, Mapped, MREMAP_MAYMOVE | MREMAP_FIXED, Base) == MAP_FAILED)
        {
            munmap(Base, Mapped);
            return nullptr;
        }
        New = &FindRegion(Base);
        *New = {Base, Old.OsSize, Old.UsedBytes, 0};
    }
    CountUse(*New, INT(Align(NewSize, 4)) - New->UsedBytes);
    CountOsMemory(INT(OsSize) - INT(New->OsSize));
    New->OsSize = OsSize;
    return New->Base;
}

// Reserves address space for many small regions at once. It takes no physical memory until it is used.
UBOOL FMallocWindows::AddSpareGranules()
{
    constexpr DWORD Size = 16 * Granule;
    BYTE* Start = MapRegion(Size);
    if (!Start)
        return 0;
    for (DWORD Offset = 0; Offset < Size; Offset += Granule)
        FindRegion(Start + Offset).Base = std::exchange(SpareGranules, Start + Offset);
    return 1;
}

// An allocator that uses the C library's heap

void* FMallocSystem::Malloc(DWORD Size, const TCHAR* Tag)
{
    void* Result = malloc(Size);
    if (!Result)
        ReportOutOfMemory();
    return Result;
}

void* FMallocSystem::Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag)
{
    if (!NewSize)
    {
        free(Ptr);
        return nullptr;
    }
    void* Result = realloc(Ptr, NewSize);
    if (!Result)
        ReportOutOfMemory();
    return Result;
}

void FMallocSystem::Free(void* Ptr)
{
    free(Ptr);
}

INT FMallocSystem::MemSize(void* Ptr)
{
    return INT(malloc_usable_size(Ptr));
}

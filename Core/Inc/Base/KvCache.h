#pragma once
// A cache of derived data that can be rebuilt at any time.

#include "Base/KvOutput.h"

// All items lie in one fixed block of memory. Init sets up this block and can divide it into segments. No
// item crosses the border between two segments, and nothing is allocated after Init.
//
// To make room for a new item, the cache evicts adjacent items, chosen so that their total cost is as low as
// possible. An item's cost begins with its size and decays while the item isn't used. Get and Create lock an
// item. A locked item stays in its place until each lock is matched by an Unlock.
//
// The items cover the block without gaps, in address order. Free space is an item with id 0.
class CORE_API FMemCache
{
public:
    class FCacheItem
    {
    public:
        QWORD GetId() const { return Id; }
        // Returns where the item's memory begins. The data begins at the next address that has the alignment
        // passed to Create.
        BYTE* GetData() const { return Data; }
        INT GetSize() const { return INT(LinearNext->Data - Data); }
        INT GetCost() const { return Cost; }
        _WORD GetTime() const { return Time; }
        BYTE GetExtra() const { return Extra; }
        void SetExtra(BYTE InExtra) { Extra = InExtra; }
        void Unlock() { Cost -= LockCost; }

    private:
        friend class FMemCache;
        UBOOL IsLocked() const { return Cost >= LockCost; }
        UBOOL IsFreeIn(BYTE InSegment) const { return Id == 0 && Segment == InSegment; }

        QWORD Id;
        BYTE* Data;
        _WORD Time; // time stamp of the item's last use, counted in calls of Tick
        BYTE Segment;
        BYTE Extra; // a byte that the cache's user may use freely
        INT Cost;   // eviction cost, plus LockCost for each lock
        FCacheItem* LinearNext;
        FCacheItem* LinearPrev;
        FCacheItem* HashNext;
    };

    // Sets up the cache in a block of BytesMax bytes. The block is at Mem; if Mem is null, this function
    // allocates it. The block is divided into segments of SegSize bytes each. There can be at most 256
    // segments. If SegSize is 0, the whole block is one segment.
    void Init(INT BytesMax, INT MaxItems, void* Mem = nullptr, INT SegSize = 0);
    void Exit(UBOOL FreeMemory);

    // Find or create an item. Alignment is a power of two. SafetyPad is for code that reads a few bytes past
    // the end of its data: the cache's memory continues for at least so many bytes after the new item. These
    // bytes can belong to other items, so they must not be written.
    BYTE* Get(QWORD Id, FCacheItem*& Item, INT Alignment);
    BYTE* Create(QWORD Id, FCacheItem*& Item, INT CreateSize, INT Alignment, INT SafetyPad = 0);

    // Frees the item with this id, or all items if Id is 0.
    //
    // With a Mask, frees all items whose ids equal Id in the bits that are set in Mask. For example, the ids
    // of all poses of one actor differ only in their lowest 8 bits, so the mask 0xFFFFFF00 frees all these
    // poses. An id has 64 bits and the mask only 32, so the upper half of the ids is ignored. This doesn't
    // apply to the default mask, which stands for the whole id.
    //
    // Locked items aren't freed. If IgnoreLocked is 0, a locked item is a fatal error.
    void Flush(QWORD Id = 0, DWORD Mask = 0xFFFFFFFF, UBOOL IgnoreLocked = 1);
    // Lowers the cost of all items that weren't used since the last call. The cache evicts items with a low
    // cost first. Call this function once a frame.
    void Tick();

    // Functions for the cache's console commands, statistics and checks
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar);
    void Status(TCHAR (&Result)[1024]);
    void CheckState();
    void ConditionalCheckState() {}

    // Iterate over the cache's items. Last returns an end marker, which holds no data.
    INT GetTime() const { return Time; }
    FCacheItem* First() const { return CacheItems; }
    FCacheItem* Last() const { return EndItem; }
    FCacheItem* Next(FCacheItem* Item) const { return Item->LinearNext; }

private:
    static constexpr INT LockCost = 0x1000000;
    static constexpr INT BucketCount = 16384;

    static INT GHash(QWORD Id)
    {
        const DWORD Low = DWORD(Id);
        return (Low >> 12 ^ Low >> 24 ^ Low) & (BucketCount - 1);
    }
    BYTE* Lock(FCacheItem* Found, FCacheItem*& Item, INT Alignment);
    FCacheItem* FindRoom(SQWORD Size, INT Alignment, FCacheItem*& LastItem);
    void ReportNoRoom(QWORD Id, INT CreateSize, INT Alignment, INT SafetyPad);
    void Unhash(QWORD Id);
    FCacheItem* FlushItem(FCacheItem* Item, UBOOL IgnoreLocked);
    FCacheItem* MergeWithNext(FCacheItem* Item);
    FCacheItem* CreateNewFreeSpace(BYTE* Start, FCacheItem* Prev, FCacheItem* Next, INT Segment);

    UBOOL Initialized = 0;
    INT Time = 0;
    QWORD HitId = 0; // the id of the item that was last found or created
    FCacheItem* HitItem = nullptr;
    FCacheItem* ItemRecords = nullptr;
    FCacheItem* CacheItems = nullptr;
    FCacheItem* EndItem = nullptr;
    FCacheItem* UnusedItems = nullptr;
    FCacheItem* HashBuckets[BucketCount];
    BYTE* CacheMemory = nullptr;

    // Statistics of the cache since the last call of Status
    INT GetCount = 0, CreateCount = 0;
    INT CreateCycles = 0, GetCycles = 0, TickCycles = 0;

    // Items and bytes counted by the last Tick; ItemsTotal and MemTotal are the cache's capacity
    INT FreshItemCount = 0, StaleItemCount = 0, ItemsTotal = 0, OtherItemCount = 0;
    INT FreshBytes = 0, StaleBytes = 0, MemTotal = 0;
};

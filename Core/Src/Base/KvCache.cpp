/*
 * Keeps data blocks in one large piece of memory and drops the cheapest ones when room is needed.
 * A list sorted by address covers this memory without gaps, from CacheItems to the empty end
 * marker EndItem. Free space is an item with id 0, and each item ends where the next one begins.
 * Records that aren't in the list wait in UnusedItems. After Init, Get looks up an id and locks
 * its item, and Create makes an item that Get didn't find. Tick lowers the cost of items that
 * aren't used, which decides what Create drops later.
 */
#include "Core.h"
#include "Platform/KvCycles.h"

// Start and shutdown of the memory cache (FMemCache)

void FMemCache::Init(INT BytesMax, INT MaxItems, void* Mem, INT SegSize)
{
    guard(FMemCache::Init);
    checktext(Initialized == 0, "Initialized==0");
    HitId = 0;
    HitItem = nullptr;
    MemTotal = BytesMax;
    ItemsTotal = MaxItems;
    CacheMemory = static_cast<BYTE*>(Mem ? Mem : appMalloc(BytesMax, TEXT("CacheMemory")));
    ItemRecords = static_cast<FCacheItem*>(appMalloc(MaxItems * sizeof(FCacheItem), TEXT("CacheItems")));
    appMemzero(ItemRecords, MaxItems * sizeof(FCacheItem));
    for (INT i = 0; i < MaxItems - 1; i++)
        ItemRecords[i].LinearNext = &ItemRecords[i + 1];
    UnusedItems = ItemRecords;
    CacheItems = EndItem = nullptr;

    if (SegSize == 0)
        SegSize = BytesMax;
    // Items never span two segments. For example, 4 MB with a SegSize of 1 MB give segments 0 to
    // 3. The end marker gets number 4, so that it isn't merged with the free space before it. This
    // takes 5 records.
    INT Segment = 0;
    for (INT Start = 0; Start < BytesMax; Start += SegSize)
        EndItem = CreateNewFreeSpace(CacheMemory + Start, EndItem, nullptr, Segment++);
    EndItem = CreateNewFreeSpace(CacheMemory + BytesMax, EndItem, nullptr, Segment);

    for (FCacheItem*& First : HashBuckets)
        First = nullptr;
    Initialized = 1;
    CheckState();
    unguard;
}

void FMemCache::Exit(UBOOL FreeMemory)
{
    guard(FMemCache::Exit);
    if (!Initialized)
        return;
    CheckState();
    appFree(ItemRecords);
    // This also frees a block that the caller passed to Init, so FreeMemory must be 0 if appFree
    // can't release that block.
    if (FreeMemory)
        appFree(CacheMemory);
    CacheItems = EndItem = nullptr;
    Initialized = 0;
    unguard;
}

// Functions that find and lock items of the memory cache

BYTE* FMemCache::Lock(FCacheItem* Found, FCacheItem*& Item, INT Alignment)
{
    // Cost also counts the locks, in steps of LockCost. The remainder, which is below LockCost, is
    // the cost of dropping the item.
    Found->Cost += LockCost;
    Item = Found;
    return AlignUp(Found->Data, Alignment);
}

BYTE* FMemCache::Get(QWORD Id, FCacheItem*& Item, INT Alignment)
{
    GetCount++;
    // This shortcut needn't update the item's Time: Tick clears HitId, so the first Get after a
    // tick takes the long way below. The test of HitItem keeps an Id of 0 from matching a cleared
    // HitId.
    if (Id == HitId && HitItem)
        return Lock(HitItem, Item, Alignment);

    const FCycleCounter Counter(GetCycles);
    FCacheItem* Found = HashBuckets[GHash(Id)];
    while (Found && Found->Id != Id)
        Found = Found->HashNext;
    if (!Found)
        return nullptr;
    HitId = Id;
    HitItem = Found;
    Found->Time = _WORD(Time);
    return Lock(Found, Item, Alignment);
}

// Functions that create items of the memory cache

// Chooses the items that are dropped from the cache to make room for Size bytes. These items must be
// unlocked, adjacent in memory and in the same segment. Of all groups of items that are large enough, chooses
// the one with the lowest total cost. The cost of an item is high if it is large or was used recently. If
// several groups have this cost, chooses the one that ends first.
//
// Returns the first item of the group, and sets LastItem to its last item. Returns null if no group is large
// enough.
FMemCache::FCacheItem* FMemCache::FindRoom(SQWORD Size, INT Alignment, FCacheItem*& LastItem)
{
    FCacheItem* Best = nullptr;
    SQWORD BestCost = 0, Cost = 0;
    INT Locked = 0;
    // Moves a window from First to Last over the list. When it is large enough, it is compared
    // with the best one, and First moves on. For a Size of 200 and three items of 100 bytes with
    // costs 50, 10 and 20, the first two cost 60 and the last two 30, so the last two are chosen.
    // Free space costs 0.
    FCacheItem* First = CacheItems;
    for (FCacheItem* Last = CacheItems; Last != EndItem; Last = Last->LinearNext)
    {
        Cost += Last->Cost;
        Locked += Last->IsLocked();
        // Size must be above 0, or First could move past Last.
        while (Last->LinearNext->Data - AlignUp(First->Data, Alignment) >= Size)
        {
            if (!Locked && First->Segment == Last->Segment && (!Best || Cost < BestCost))
            {
                Best = First;
                LastItem = Last;
                BestCost = Cost;
            }
            Cost -= First->Cost;
            Locked -= First->IsLocked();
            First = First->LinearNext;
        }
    }
    return Best;
}

void FMemCache::ReportNoRoom(QWORD Id, INT CreateSize, INT Alignment, INT SafetyPad)
{
    INT LockedCount = 0, LockedBytes = 0, Bytes = 0;
    for (FCacheItem* Item = CacheItems; Item != EndItem; Item = Item->LinearNext)
    {
        Bytes += Item->GetSize();
        if (!Item->IsLocked())
            continue;
        LockedCount++;
        LockedBytes += Item->GetSize();
    }
    Exec(TEXT("DUMPCACHE"), *GLog);
    GError->Logf(TEXT("Create %08x.%08X failed: Size=%i Pad=%i Align=%i NumLocked=%i BytesLocked=%i/%i"),
                 DWORD(Id >> 32), DWORD(Id), CreateSize, SafetyPad, Alignment, LockedCount, LockedBytes,
                 Bytes);
}

// The new item is locked, and its memory isn't cleared. Id must not be in the cache yet: Create
// doesn't look for it, and CheckState fails if two items share an id.
BYTE* FMemCache::Create(QWORD Id, FCacheItem*& Item, INT CreateSize, INT Alignment, INT SafetyPad)
{
    guard(FMemCache::Create);
    checkthat(Initialized);
    checkthat(CreateSize > 0);
    checkthat(Id != 0);
    CreateCount++;
    const FCycleCounter Counter(CreateCycles);

    FCacheItem* LastEvicted = nullptr;
    FCacheItem* Created = FindRoom(SQWORD(CreateSize) + SafetyPad, Alignment, LastEvicted);
    if (!Created)
        ReportNoRoom(Id, CreateSize, Alignment, SafetyPad);
    // Merges the group from its end to its start, until Created covers all of it. Each merge
    // returns a record to UnusedItems.
    while (LastEvicted != Created)
    {
        if (LastEvicted->Id)
            Unhash(LastEvicted->Id);
        LastEvicted = MergeWithNext(LastEvicted->LinearPrev);
    }
    if (Created->Id)
        Unhash(Created->Id);

    // The id must be set before CreateNewFreeSpace is called below, which would otherwise take
    // Created for free space and not split it.
    Created->Id = Id;
    Created->Time = _WORD(Time);
    // The item starts with one lock. The limit of LockCost - 1 keeps a large size from counting as
    // another lock.
    Created->Cost = Min(CreateSize, LockCost - 1) + LockCost;
    Created->HashNext = std::exchange(HashBuckets[GHash(Id)], Created);

    BYTE* Result = AlignUp(Created->Data, Alignment);
    FCacheItem* Next = Created->LinearNext;
    // Turns the rest of the group into free space. This includes the SafetyPad bytes, which exist
    // behind the data in the same segment but may later belong to another item. Without an unused
    // record, the rest stays in Created.
    if (UnusedItems && Result + CreateSize < Next->Data)
        CreateNewFreeSpace(Result + CreateSize, Created, Next, Created->Segment);
    if (UnusedItems && Result - Created->Data >= 256)
        GError->Log(TEXT("Bizarre cache alignment"));

    HitId = Id;
    HitItem = Item = Created;
    return Result;
    unguard;
}

// Functions that release items of the memory cache

void FMemCache::Unhash(QWORD Id)
{
    // Link is the address of the pointer to the current item, so the first item of a chain needs
    // no special case.
    for (FCacheItem** Link = &HashBuckets[GHash(Id)]; *Link; Link = &(*Link)->HashNext)
        if ((*Link)->Id == Id)
        {
            *Link = (*Link)->HashNext;
            return;
        }
    GError->Log(TEXT("Unhashed item"));
}

// Frees a cache item that is no longer in its hash chain, and merges it with free neighbours. Returns the
// next item in memory.
FMemCache::FCacheItem* FMemCache::FlushItem(FCacheItem* Item, UBOOL IgnoreLocked)
{
    guard(FMemCache::FlushItem);
    if (Item->IsLocked())
    {
        if (!IgnoreLocked)
            GError->Logf(TEXT("Flushed locked cache object %08X.%08X"), DWORD(Item->Id >> 32),
                         DWORD(Item->Id));
        return Item->LinearNext;
    }
    Item->Id = 0;
    Item->Cost = 0;
    // Merging on both sides ensures that no two free items of a segment are adjacent, which
    // CheckState tests. After the first merge, the old record is unused, so Item must become the
    // previous one.
    if (Item->LinearPrev && Item->LinearPrev->IsFreeIn(Item->Segment))
        Item = MergeWithNext(Item->LinearPrev);
    if (Item->LinearNext && Item->LinearNext->IsFreeIn(Item->Segment))
        MergeWithNext(Item);
    return Item->LinearNext;
    unguard;
}

void FMemCache::Flush(QWORD Id, DWORD Mask, UBOOL IgnoreLocked)
{
    guard(FMemCache::Flush);
    HitId = 0;
    HitItem = nullptr;
    if (!Initialized)
        return;
    // A Mask of 0 makes every comparison below succeed, so an Id of 0 selects all items.
    if (Id == 0)
        Mask = 0;

    // The item must leave its hash chain before FlushItem sets its id to 0. A locked item stays in
    // the cache and so in its chain.
    const auto FlushOne = [&](FCacheItem* Item)
    {
        if (!Item->IsLocked())
            Unhash(Item->Id);
        return FlushItem(Item, IgnoreLocked);
    };
    // A full mask stands for one exact id, of which all 64 bits are compared.
    if (Mask == 0xFFFFFFFF)
    {
        for (FCacheItem* Item = HashBuckets[GHash(Id)]; Item; Item = Item->HashNext)
            if (Item->Id == Id)
            {
                FlushOne(Item);
                return;
            }
        return;
    }
    // Other masks compare only bits of the lower half of the id. With Mask 0xFF and Id 0x4012,
    // item 0x7712 is dropped too, because the ids differ only by 0x3700. FlushOne must supply the
    // next item, as merging can put the current record into UnusedItems.
    for (FCacheItem* Item = CacheItems; Item;)
        Item = Item->Id && ((Item->Id ^ Id) & Mask) == 0 ? FlushOne(Item) : Item->LinearNext;

    // After a flush of all items, each segment must be a single free item.
    if (Mask || IgnoreLocked)
        return;
    checktext(CacheItems != nullptr, "CacheItems!=NULL");
    INT ExpectSegment = 0;
    for (FCacheItem* TestItem = CacheItems; TestItem != EndItem; TestItem = TestItem->LinearNext)
    {
        checktext(TestItem->Id == 0, "TestItem->Id==0");
        checktext(TestItem->Segment == ExpectSegment++, "TestItem->Segment==ExpectSegment++");
    }
    unguard;
}

// Functions that change the list of cache items, which is sorted by address

FMemCache::FCacheItem* FMemCache::MergeWithNext(FCacheItem* Item)
{
    // Item needs no new size, because it now ends where the item after Next begins. If Next has an
    // id, the caller must unhash it first.
    FCacheItem* Next = Item->LinearNext;
    Item->LinearNext = Next->LinearNext;
    if (Item->LinearNext)
        Item->LinearNext->LinearPrev = Item;
    Next->LinearNext = UnusedItems;
    UnusedItems = Next;
    return Item;
}

// Turns the cache's memory from Start to the next item into free space, and merges it with a free neighbour.
FMemCache::FCacheItem* FMemCache::CreateNewFreeSpace(BYTE* Start, FCacheItem* Prev, FCacheItem* Next,
                                                     INT Segment)
{
    guard(FMemCache::CreateNewFreeSpace);
    // Prev already reaches up to the next item, so nothing needs to change.
    if (Prev && Prev->IsFreeIn(BYTE(Segment)))
        return Prev;
    if (Next && Next->IsFreeIn(BYTE(Segment)))
    {
        Next->Data = Start;
        return Next;
    }
    checkthat(UnusedItems != NULL);
    FCacheItem* Item = UnusedItems;
    UnusedItems = Item->LinearNext;
    *Item = {};
    Item->Data = Start;
    Item->Segment = BYTE(Segment);
    Item->LinearPrev = Prev;
    Item->LinearNext = Next;
    (Prev ? Prev->LinearNext : CacheItems) = Item;
    if (Next)
        Next->LinearPrev = Item;
    return Item;
    unguard;
}

// Functions that let cache items age, and that report about the cache

void FMemCache::Tick()
{
    const FCycleCounter Counter(TickCycles);
    HitId = 0;
    HitItem = nullptr;
    FreshItemCount = StaleItemCount = OtherItemCount = FreshBytes = StaleBytes = 0;
    for (FCacheItem* Item = CacheItems; Item != EndItem; Item = Item->LinearNext)
    {
        if (Item->Id == 0)
        {
            OtherItemCount++;
            continue;
        }
        const UBOOL Fresh = Item->Time == _WORD(Time);
        (Fresh ? FreshItemCount : StaleItemCount)++;
        (Fresh ? FreshBytes : StaleBytes) += Item->GetSize();
        // An unused item loses 1/32 of its cost per tick: 3200 falls to 3100, and costs below 32
        // stay. Locked items are left out, because the subtraction would also reduce their lock
        // count.
        if (!Fresh && !Item->IsLocked())
            Item->Cost -= Item->Cost >> 5;
    }
    Time++;
}

UBOOL FMemCache::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(FMemCache::Exec);
    if (!ParseCommand(&Cmd, TEXT("DUMPCACHE")))
        return 0;
    for (FCacheItem* Item = CacheItems; Item != EndItem; Item = Item->LinearNext)
    {
        const TCHAR* State = Item->IsLocked()            ? TEXT("Locked")
                             : Item->Id == 0             ? TEXT("Empty")
                             : Item->Time == _WORD(Time) ? TEXT("Fresh")
                                                         : TEXT("Stale");
        Ar.Logf(TEXT("%02X [%i]: %s"), BYTE(Item->Id), Item->GetSize(), State);
    }
    return 1;
    unguard;
}

void FMemCache::Status(TCHAR (&Result)[1024])
{
    const DOUBLE Milliseconds = DOUBLE(GSecondsPerCycle) * 1000.0;
    appSprintf(
        Result, TEXT("Gets=%04i (%04.1f) Crts=%03i (%04.1f) Fresh=%03iK Stale=%03iK Items=%03i Tick=%04.1f"),
        GetCount, GetCycles * Milliseconds, CreateCount, CreateCycles * Milliseconds, FreshBytes / 1024,
        StaleBytes / 1024, FreshItemCount + StaleItemCount + OtherItemCount, TickCycles * Milliseconds);
    // The next report counts calls and cycles from here on. The numbers of items and bytes come
    // from the last Tick instead.
    TickCycles = GetCount = CreateCount = CreateCycles = GetCycles = 0;
}

void FMemCache::CheckState()
{
    guard(FMemCache::CheckState);
    checkthat(Initialized == 1);
    checkthat(CacheItems != NULL);

    // Checks that every byte of the cache belongs to one item, and that every item with an id is in one hash
    // chain.
    INT ItemCount = 0, UsedItemCount = 0;
    guard(1);
    BYTE* ExpectedPointer = CacheMemory;
    UBOOL WasFree = 0;
    for (FCacheItem* Item = CacheItems; Item != EndItem; Item = Item->LinearNext)
    {
        checkthat(Item->Data == ExpectedPointer);
        checkthat(Item->LinearNext);
        checkthat(Item->LinearNext->LinearPrev == Item);
        if (Item != CacheItems)
        {
            checkthat(Item->LinearPrev);
            checkthat(Item->LinearPrev->LinearNext == Item);
            WasFree = Item->LinearPrev->IsFreeIn(Item->Segment);
        }
        if (Item->Id == 0)
            checkthat(!WasFree);
        else
        {
            INT HashedCount = 0;
            for (FCacheItem* Other = HashBuckets[GHash(Item->Id)]; Other; Other = Other->HashNext)
                HashedCount += Other == Item;
            checktext(HashedCount != 0, "HashedCount!=0");
            checktext(HashedCount == 1, "HashedCount==1");
            UsedItemCount++;
        }
        ExpectedPointer += Item->GetSize();
        ItemCount++;
    }
    checkthat(ExpectedPointer == CacheMemory + MemTotal);
    for (FCacheItem* Item = UnusedItems; Item; Item = Item->LinearNext)
        ItemCount++;
    // The 1 is for EndItem, which uses a record but isn't counted by the loop above.
    checktext(ItemCount + 1 == ItemsTotal, "ItemCount+1==ItemsTotal");
    unguard;

    INT HashCount = 0;
    guard(3);
    for (INT i = 0; i < BucketCount; i++)
        for (FCacheItem* Item = HashBuckets[i]; Item; Item = Item->HashNext)
        {
            checkthat(GHash(Item->Id) == i);
            for (FCacheItem* Other = Item->HashNext; Other; Other = Other->HashNext)
                checkthat(Other->Id != Item->Id);
            HashCount++;
        }
    unguard;
    // Each item with an id was found in its chain, so equal counts show that the chains contain no
    // other items.
    checkthat(HashCount == UsedItemCount);
    unguard;
}

#include <algorithm>
#include "TMallocLog.h"

// ---- Allocation tags ---------------------------------------------------------------------------------------

const TCHAR* TMallocLog::GetName(const TCHAR* Text)
{
    return Names.insert(Text).first->c_str();
}

TMallocLog::FTag* TMallocLog::GetChild(FTag* Parent, const TCHAR* Name)
{
    for (const auto& Child : Parent->Children)
        if (Child->Name == Name)
            return Child.get();
    Parent->Children.push_back(std::make_unique<FTag>(Name, Parent));
    return Parent->Children.back().get();
}

void TMallocLog::SetTag(const TCHAR* Tag)
{
    const FSampledCycleCounter Counter(GStat.MallocLogCycles, CountedScopes);
    const std::lock_guard Guard(Lock);
    if (!Tag)
    {
        if (Current->Entries)
            Current->Entries--;
        else if (Current->Parent)
            Current = Current->Parent;
        return;
    }
    const TCHAR* Name = GetName(Tag);
    if (Name == Current->Name)
        Current->Entries++;
    else
        Current = GetChild(Current, Name);
}

// ---- Allocations -------------------------------------------------------------------------------------------

void* TMallocLog::Malloc(DWORD Size, const TCHAR* Tag)
{
    void* Ptr = FMallocWindows::Malloc(Size, Tag);
    const FSampledCycleCounter Counter(GStat.MallocLogCycles, CountedScopes);
    const std::lock_guard Guard(Lock);
    Records[Ptr] = {INT(Size), Current, Tag && *Tag ? GetName(Tag) : None};
    return Ptr;
}

void* TMallocLog::Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag)
{
    if (!Ptr)
        return NewSize ? Malloc(NewSize, Tag) : nullptr;
    if (!NewSize)
    {
        Free(Ptr);
        return nullptr;
    }
    // Removes the allocation's record before freeing the memory, as another thread could get the same address
    // at once.
    std::unique_lock Guard(Lock);
    auto Record = Records.extract(Ptr);
    Guard.unlock();
    void* NewPtr = FMallocWindows::Realloc(Ptr, NewSize, Tag);
    Guard.lock();
    if (Record)
    {
        Record.key() = NewPtr;
        Record.mapped().Size = INT(NewSize);
        Records.insert(std::move(Record));
    }
    return NewPtr;
}

void TMallocLog::Free(void* Ptr)
{
    if (!Ptr)
        return;
    {
        const FSampledCycleCounter Counter(GStat.MallocLogCycles, CountedScopes);
        const std::lock_guard Guard(Lock);
        Records.erase(Ptr);
    }
    FMallocWindows::Free(Ptr);
}

// ---- Memory report -----------------------------------------------------------------------------------------

// The report lists allocations by tags, which name the phases of the program. A tag gets its own line only if
// its allocations have at least this size in bytes. Smaller tags with the same parent tag are added up in one
// line, "Misc".
static constexpr INT MinReported = 8192;

void TMallocLog::FTag::Add(INT InCount, INT InSize, INT InMemSize)
{
    Count += InCount;
    Size += InSize;
    MemSize += InMemSize;
}

void TMallocLog::Clear(FTag& Tag)
{
    Tag.Count = Tag.Size = Tag.MemSize = 0;
    for (const auto& Child : Tag.Children)
        Clear(*Child);
}

void TMallocLog::Sum(FTag& Tag)
{
    for (const auto& Child : Tag.Children)
    {
        Sum(*Child);
        Tag.Add(Child->Count, Child->Size, Child->MemSize);
    }
}

void TMallocLog::ReportLine(const FTag& Tag, const TCHAR* Name, INT Depth)
{
    constexpr DOUBLE Megabyte = 1024 * 1024;
    GLog->Logf(TEXT("%s %6.3f MB alloc, %6.3f MB wasted, %5i allocs:  %s"),
               *FString(TEXT("++++++++")).Left(Depth), Tag.MemSize / Megabyte,
               (Tag.MemSize - Tag.Size) / Megabyte, Tag.Count, Name);
}

// Prints how much memory belongs to a tag. A tag names what the memory is used for, such as "Level". It can
// have children, such as "Textures", which are printed below it, the largest first.
//
// Memory that belongs to the tag but to none of these children is counted by a child without a name. The line
// of this child repeats the tag's name. In this example, 2 MB of the level's memory aren't used for textures:
//
//     5 MB Level
//   + 3 MB Textures
//   + 2 MB Level
//
// If no other child is large enough for a line of its own, the child without a name gets no line, either. Its
// line would show almost the same size as the line of the tag.
void TMallocLog::Report(const FTag& Tag, const TCHAR* Name, INT Depth) const
{
    ReportLine(Tag, Name, Depth);
    std::vector<const FTag*> Children;
    for (const auto& Child : Tag.Children)
        Children.push_back(Child.get());
    std::stable_sort(Children.begin(), Children.end(),
                     [](const FTag* A, const FTag* B) { return A->Size > B->Size; });
    if (!Children.empty() && Children[0]->Name == None &&
        (Children.size() == 1 || Children[1]->MemSize < MinReported))
        Children.erase(Children.begin());

    FTag Misc{None, nullptr};
    for (const FTag* Child : Children)
        if (Child->MemSize >= MinReported)
            Report(*Child, Child->Name == None ? Name : Child->Name, Depth + 1);
        else
            Misc.Add(Child->Count, Child->Size, Child->MemSize);
    if (Misc.MemSize >= MinReported)
        ReportLine(Misc, TEXT("Misc"), Depth + 1);
}

void TMallocLog::DumpAllocs()
{
    guard(TMallocLog::DumpAllocs);
    if (FName::GetInitialized())
    {
        FTag Overhead{None, nullptr};
        {
            const std::lock_guard Guard(Lock);
            Clear(Root);
            for (const auto& [Ptr, Record] : Records)
                GetChild(Record.Tag, Record.Name == Record.Tag->Name ? None : Record.Name)
                    ->Add(1, Record.Size, MemSize(Ptr));
            Sum(Root);
            const INT RecordSize = INT(Records.size() * sizeof(*Records.begin()));
            Overhead.Add(1, RecordSize, RecordSize);
        }
        Report(Overhead, TEXT("Overhead"), 0);
        Report(Root, TEXT("Total"), 0);
    }
    FMallocWindows::DumpAllocs();
    unguard;
}

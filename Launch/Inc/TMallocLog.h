#pragma once
// The memory allocator that the switch -MEMSTAT selects: it records all allocations.

#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>
#include "Host/FMallocWindows.h"

// Records every live allocation under a tag. A tag is a name for what the program was doing when the memory
// was allocated, such as "InitEngine". Tags can be nested, so they form a tree. The records use the C++
// library's memory, so they aren't recorded themselves. Never destroy this object, because other static
// objects free memory until the process ends.
class TMallocLog : public FMallocWindows
{
public:
    void* Malloc(DWORD Size, const TCHAR* Tag) override;
    void* Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag) override;
    void Free(void* Ptr) override;
    void SetTag(const TCHAR* Tag) override; // sets the tag of the next allocations; null ends the current tag
    const TCHAR* GetTag() override { return Current->Name; }
    // Prints how much memory is allocated under each tag (see SetTag), as a tree with the largest tags first.
    // Then prints the statistics of the base class.
    void DumpAllocs() override;

private:
    struct FTag
    {
        const TCHAR* Name; // the tag's name; names that differ only in letter case share one pointer
        FTag* Parent;
        INT Entries = 0; // number of nested SetTag calls with this tag
        std::vector<std::unique_ptr<FTag>> Children = {};

        // The allocations under this tag and its children, added up for a report: their number, the bytes
        // that were requested, and the bytes that they occupy
        INT Count = 0, Size = 0, MemSize = 0;

        void Add(INT InCount, INT InSize, INT InMemSize);
    };
    struct FRecord
    {
        INT Size;
        FTag* Tag;
        const TCHAR* Name;
    };
    struct FIgnoreCase
    {
        bool operator()(const std::u16string& A, const std::u16string& B) const
        {
            return appStricmp(A.c_str(), B.c_str()) < 0;
        }
    };

    const TCHAR* GetName(const TCHAR* Text);
    static FTag* GetChild(FTag* Parent, const TCHAR* Name);
    static void Clear(FTag& Tag);
    static void Sum(FTag& Tag);
    void Report(const FTag& Tag, const TCHAR* Name, INT Depth) const;
    static void ReportLine(const FTag& Tag, const TCHAR* Name, INT Depth);

    std::mutex Lock;
    std::set<std::u16string, FIgnoreCase> Names;
    const TCHAR* const None = GetName(TEXT("None"));
    FTag Root{None, nullptr};
    FTag* Current = &Root;
    std::unordered_map<void*, FRecord> Records;
    DWORD CountedScopes = 0;
};

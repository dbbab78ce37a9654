#pragma once
// The allocator of the switch MEMSTAT.

#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>
#include "FMallocWindows.h"

// Keeps a record of every live allocation, under the tag that was current when it was made. Tags form a tree, as phases of
// the program enter and leave them. Its own memory comes from the C++ library, so it never records itself. Other static
// objects free memory until the process has ended: never destroy one.
class TMallocLog : public FMallocWindows
{
public:
    void* Malloc(DWORD Size, const TCHAR* Tag) override;
    void* Realloc(void* Ptr, DWORD NewSize, const TCHAR* Tag) override;
    void Free(void* Ptr) override;
    void SetTag(const TCHAR* Tag) override; // null leaves the current one
    const TCHAR* GetTag() override { return Current->Name; }
    void DumpAllocs() override; // the tree, largest branches first, then the usual statistics

private:
    struct FTag
    {
        const TCHAR* Name; // one pointer for each name, whatever its letter case
        FTag* Parent;
        INT Entries = 0; // repeated ones: each has to be left
        std::vector<std::unique_ptr<FTag>> Children = {};

        // Made for a report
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
    DWORD ChargedScopes = 0;
};

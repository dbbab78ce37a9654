#include "KvCoreTest.h"
#include "TMallocLog.h"

using testing::ElementsAre;

namespace
{
class FMallocLogTest : public FCoreTest
{
protected:
    FMallocLogTest() { Allocator.Init(); }

    // Returns the report's lines, except for the one about the memory that the log itself uses.
    std::vector<std::string> Report()
    {
        Log.Lines.clear();
        Allocator.DumpAllocs();
        std::vector<std::string> Lines;
        for (const auto& [Event, Line] : Log.Lines)
            if (Line.find(" allocs:") != Line.npos && Line.find("Overhead") == Line.npos)
                Lines.push_back(Line);
        return Lines;
    }
    void* Allocate(INT Megabytes, const TCHAR* Tag) { return Allocator.Malloc(Megabytes << 20, Tag); }

    TMallocLog& Allocator = *new TMallocLog;
};
} // namespace

TEST_F(FMallocLogTest, ShowsWhatEachPhaseOfTheProgramHolds)
{
    Allocator.SetTag(TEXT("Load"));
    void* Map = Allocate(1, TEXT("Map"));
    Allocate(2, TEXT("load")); // this allocation is named like the current tag, but in lower case
    Allocator.SetTag(TEXT("Textures"));
    void* Texture = Allocate(4, TEXT("Texture"));
    for (INT i = 0; i < 3; i++)
        Allocator.Malloc(4096, *FString::Printf(TEXT("Small%i"), i));
    Allocator.SetTag(nullptr);
    Allocator.SetTag(nullptr);
    // A tag is a label for the allocations that follow. SetTag(nullptr) removes the tag that was set last.
    // Only two tags were set above, and both are removed already. So this third call must do nothing.
    Allocator.SetTag(nullptr);
    Allocate(1, TEXT(""));
    EXPECT_THAT(Report(), ElementsAre("  8.012 MB alloc,  0.000 MB wasted,     7 allocs:  Total",
                                      "+  7.012 MB alloc,  0.000 MB wasted,     6 allocs:  Load",
                                      "++  4.012 MB alloc,  0.000 MB wasted,     4 allocs:  Textures",
                                      "+++  4.000 MB alloc,  0.000 MB wasted,     1 allocs:  Texture",
                                      "+++  0.012 MB alloc,  0.000 MB wasted,     3 allocs:  Misc",
                                      "++  2.000 MB alloc,  0.000 MB wasted,     1 allocs:  Load",
                                      "++  1.000 MB alloc,  0.000 MB wasted,     1 allocs:  Map",
                                      "+  1.000 MB alloc,  0.000 MB wasted,     1 allocs:  Total"));

    Allocator.Free(Map);
    Texture = Allocator.Realloc(Texture, 6 << 20, TEXT("Other"));
    Allocator.Realloc(Texture, 0, TEXT(""));
    EXPECT_THAT(Report(), ElementsAre("  3.012 MB alloc,  0.000 MB wasted,     5 allocs:  Total",
                                      "+  2.012 MB alloc,  0.000 MB wasted,     4 allocs:  Load",
                                      "++  2.000 MB alloc,  0.000 MB wasted,     1 allocs:  Load",
                                      "++  0.012 MB alloc,  0.000 MB wasted,     3 allocs:  Textures",
                                      "+++  0.012 MB alloc,  0.000 MB wasted,     3 allocs:  Misc",
                                      "+  1.000 MB alloc,  0.000 MB wasted,     1 allocs:  Total"));
}

TEST_F(FMallocLogTest, ARepeatedTagIsLeftAsOftenAsItWasEntered)
{
    Allocator.SetTag(TEXT("Outer"));
    Allocator.SetTag(TEXT("Inner"));
    Allocator.SetTag(TEXT("INNER"));
    std::vector<std::string> Tags;
    for (INT i = 0; i < 4; i++)
    {
        Tags.push_back(appToAnsi(Allocator.GetTag()));
        Allocator.SetTag(nullptr);
    }
    EXPECT_THAT(Tags, ElementsAre("Inner", "Inner", "Outer", "None"));
}

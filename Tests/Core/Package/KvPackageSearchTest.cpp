/*
 * Tests how appFindPackageFile turns a package name into the path of a file. The fixture starts
 * the object system, gives GSys three search patterns and a cache folder, and empties the log.
 * Each test then creates files and calls Find, which returns the path as text or "(none)". The
 * result also depends on the globals GCdPath and GFileManager and on the current language, so a
 * test sets these before the searches they should affect.
 */
#include "Base/KvBuffer.h"
#include "KvFilesFixture.h"

using testing::ElementsAre;

// A file manager with case-sensitive file names
class FExactFileManager : public FFileManagerWindows
{
public:
    INT FileSize(const TCHAR* Filename) override
    {
        // FindFiles may return a file whose name differs in letter case. Its result has no folder,
        // so it is compared with the end of the path. Without an exact match the file counts as
        // absent, with size -1.
        const FString Name = Filename;
        for (const FString& Found : FindFiles(Filename, 1, 0))
            if (appStrcmp(*Found, *Name.Right(Found.Len())) == 0)
                return FFileManagerWindows::FileSize(Filename);
        return -1;
    }
};

class FPackageSearchTest : public FFilesTest
{
protected:
    FPackageSearchTest()
    {
        UObject::StaticInit();
        GSys = ConstructObject<USystem>(USystem::StaticClass());
        // The order of these patterns matters: Entry exists in Maps and in the current folder, and
        // the search for it must end in Maps.
        for (const TCHAR* Path : {TEXT("..\\Maps\\*.kvnr"), TEXT("..\\Sounds\\*.kvax"), TEXT("*.kv")})
            GSys->Paths.AddItem(Path);
        GSys->CachePath = TEXT("..\\Cache");
        GSys->CacheExt = TEXT(".kxx");
        Log.Lines.clear();
    }

    std::string Find(const TCHAR* Name, const FGuid* Guid = nullptr)
    {
        TCHAR Path[256];
        return appFindPackageFile(Name, Guid, Path) ? appToUtf8(Path) : "(none)";
    }
};

TEST_F(FPackageSearchTest, SearchesInOrder)
{
    for (const ANSICHAR* Name :
         {"Maps/Entry.kvnr", "System/Entry.kv", "Disc/System/Entry.kv", "Disc/System/Far.kv",
          "Sounds/Talk.kvax", "Sounds/Talk.det_kvax", "System/Core.so", "Maps/Plain"})
        WriteFile(Name, "");
    EXPECT_EQ(Find(TEXT("Entry")), "..\\Maps\\Entry.kvnr");
    EXPECT_EQ(Find(TEXT("Entry.kv")), "Entry.kv");
    EXPECT_EQ(Find(TEXT("..\\Maps\\Entry.kvnr")), "..\\Maps\\Entry.kvnr");
    EXPECT_EQ(Find(TEXT("Plain")), "..\\Maps\\Plain");
    EXPECT_EQ(Find(TEXT("Core.SO")), "(none)");
    EXPECT_EQ(Find(TEXT("Far")), "(none)");
    appStrcpy(GCdPath, TEXT("..\\Disc\\"));
    // The same name wasn't found above, because the disc's folder is searched only once GCdPath is
    // set.
    EXPECT_EQ(Find(TEXT("Far")), "..\\Disc\\System\\Far.kv");

    EXPECT_EQ(Find(TEXT("Talk")), "..\\Sounds\\Talk.kvax");
    UObject::SetLanguage(TEXT("det"));
    EXPECT_EQ(Find(TEXT("Talk")), "..\\Sounds\\Talk.det_kvax");
    // Entry has no file for the language det, so the search falls back to the plain extension.
    EXPECT_EQ(Find(TEXT("Entry")), "..\\Maps\\Entry.kvnr");
}

TEST_F(FPackageSearchTest, ACrashedProgramsMemoryDumpIsNoPackage)
{
    // The literal is in two parts because E is a hexadecimal digit and would otherwise be read as
    // part of the escape \x7F.
    WriteFile("System/core", "\x7F"
                             "ELF\1\1\1");
    EXPECT_EQ(Find(TEXT("Core")), "(none)");
    WriteFile("System/Core.kv", "");
    EXPECT_EQ(Find(TEXT("Core")), "Core.kv");
}

TEST_F(FPackageSearchTest, AUsedFileOfTheCacheStaysYoung)
{
    const FGuid Guid{0x00112233, 0x44556677, 0x8899AABB, 0xCCDDEEFF};
    const std::filesystem::path Cached = Scratch / "Cache/00112233445566778899AABBCCDDEEFF.kxx";
    WriteFile(Cached, "content");
    std::filesystem::last_write_time(Cached,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::days(9));
    // A search without a GUID doesn't look in the cache, where the file name consists of the
    // GUID's digits.
    EXPECT_EQ(Find(TEXT("Remote")), "(none)");
    EXPECT_EQ(Find(TEXT("Remote"), &Guid), "..\\Cache\\00112233445566778899AABBCCDDEEFF.kxx");
    EXPECT_LT(std::filesystem::file_time_type::clock::now() - std::filesystem::last_write_time(Cached),
              std::chrono::days(1));
    EXPECT_EQ(ReadFile(Cached), "content");
}

TEST_F(FPackageSearchTest, APathThatDoesNotFitIsNotFound)
{
    const std::string Folder(200, 'f'), Name(60, 'n');
    WriteFile(std::filesystem::path(Folder) / (Name + ".kv"), "");
    // The full path has 3 + 200 + 1 + 60 + 3 = 267 characters, more than the 256 that Find's
    // buffer holds. The second name is too long even without a folder.
    GSys->Paths.AddItem(appFromUtf8("..\\" + Folder + "\\*.kv"));
    EXPECT_EQ(Find(*appFromUtf8(Name)), "(none)");
    EXPECT_EQ(Find(*appFromUtf8(std::string(300, 'n'))), "(none)");
}

TEST_F(FPackageSearchTest, FindsOtherLetterCaseWhereTheDiskDoesNot)
{
    FExactFileManager Exact;
    GFileManager = &Exact;
    WriteFile("Maps/ENTRY.kvnr", "");
    EXPECT_EQ(Find(TEXT("Entry")), "..\\Maps\\ENTRY.kvnr");
    EXPECT_THAT(Log.Of(NAME_Log), ElementsAre("Case-insensitive search: Entry -> ..\\Maps\\ENTRY.kvnr"));
}

TEST_F(FPackageSearchTest, TheGuidChoosesAmongFilesThatDifferOnlyInLetterCase)
{
    FExactFileManager Exact;
    GFileManager = &Exact;
    const std::string Names[] = {"ENTRY.kvnr", "entry.kvnr"};
    for (DWORD i = 0; i < 2; i++)
    {
        FKalvexfileSummary Summary;
        Summary.Tag = PACKAGE_FILE_TAG;
        Summary.FileVersion = PACKAGE_FILE_VERSION;
        Summary.Guid = {1, 1, 1, i};
        TArray<BYTE> Bytes;
        FByteArrayWriter Writer(Bytes);
        // A summary alone is enough here, since the search needs no more of the file than its
        // GUID.
        Writer << Summary;
        WriteFile("Maps/" + Names[i], {reinterpret_cast<const char*>(Bytes.GetData()), size_t(Bytes.Num())});
    }
    for (DWORD i = 0; i < 2; i++)
    {
        const FGuid Guid{1, 1, 1, i};
        EXPECT_EQ(Find(TEXT("Entry"), &Guid), "..\\Maps\\" + Names[i]);
    }
}

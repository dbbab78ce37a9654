/*
 * Checks the file manager behind GFileManager against real files. The tests prepare and inspect
 * files with helpers that take host paths with forward slashes, relative to the scratch folder.
 * The calls under test get Windows-style paths instead, mostly relative to the folder System.
 * Names, ReadAll and WriteAll turn the program's types into std::string and back, so that results
 * can be compared directly. Errors show up as return values, as lines in Log, as exceptions from
 * GThrow, or as the text that Fatal returns.
 */
#include <sys/stat.h>
#include "KvFilesFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

static std::vector<std::string> Names(const TArray<FString>& Array)
{
    std::vector<std::string> Result;
    for (const FString& Name : Array)
        Result.push_back(appToUtf8(*Name));
    return Result;
}

// Returns "(no file)" if loading fails, so that a test can tell a missing file from an empty one.
static std::string ReadAll(const TCHAR* Filename)
{
    TArray<BYTE> Bytes;
    return appLoadFileToArray(Bytes, Filename) ? std::string(Bytes.begin(), Bytes.end()) : "(no file)";
}

// Returns 0 both if the file can't be opened for writing and if writing fails later, so callers
// can't tell the two cases apart.
static UBOOL WriteAll(const TCHAR* Filename, const std::string& Text, DWORD Flags = 0)
{
    FArchive* Writer = GFileManager->CreateFileWriter(Filename, Flags);
    if (!Writer)
        return 0;
    Writer->Serialize(const_cast<ANSICHAR*>(Text.data()), INT(Text.size()));
    // The result of Close must be fetched before the writer is deleted. A failed write may show up
    // only here, after Serialize has returned.
    const UBOOL Success = Writer->Close();
    delete Writer;
    return Success;
}

// Each call spells the path in a different letter case. The list of files then proves that no
// second file or folder came into being beside the existing one, and that the existing names kept
// their spelling.
TEST_F(FFilesTest, FindsEverythingWhateverItsLetterCase)
{
    WriteFile("Maps/Old/Entry.KVNR", "map");
    EXPECT_EQ(ReadAll(TEXT("..\\maps\\OLD\\entry.kvnr")), "map");
    EXPECT_EQ(GFileManager->FileSize(TEXT("../MAPS/old/ENTRY.kvnr")), 3);
    EXPECT_THAT(Names(GFileManager->FindFiles(TEXT("..\\MAPS\\old\\*.kvnr"), 1, 0)),
                ElementsAre("Entry.KVNR"));

    EXPECT_TRUE(WriteAll(TEXT("..\\maps\\old\\ENTRY.kvnr"), "new"));
    // Copy and Move take the destination first and the source second. The text "new" thus travels
    // from Entry.KVNR to Copy.kvnr and back again, and the move removes Copy.kvnr.
    EXPECT_TRUE(GFileManager->Copy(TEXT("..\\MAPS\\Copy.kvnr"), TEXT("..\\Maps\\OLD\\ENTRY.KVNR")));
    EXPECT_TRUE(GFileManager->Move(TEXT("..\\maps\\OLD\\Entry.kvnr"), TEXT("..\\maps\\COPY.KVNR")));
    EXPECT_TRUE(GFileManager->MakeDirectory(TEXT("..\\maps\\OLD\\Sub\\sub"), 1));
    EXPECT_THAT(ListFiles(), ElementsAre("Maps", "Maps/Old", "Maps/Old/Entry.KVNR", "Maps/Old/Sub",
                                         "Maps/Old/Sub/sub", "System"));
    EXPECT_EQ(ReadFile("Maps/Old/Entry.KVNR"), "new");

    EXPECT_TRUE(GFileManager->SetDefaultDirectory(TEXT("..\\MAPS")));
    // The folder was set as "MAPS", but the answer has the spelling that the folder has on the
    // disk.
    EXPECT_EQ(appToUtf8(*GFileManager->GetDefaultDirectory().Right(5)), "\\Maps");
    EXPECT_TRUE(GFileManager->Delete(TEXT("old\\entry.kvnr"), 1));
    EXPECT_TRUE(GFileManager->DeleteDirectory(TEXT("OLD"), 1, 1));
    EXPECT_THAT(ListFiles(), ElementsAre("Maps", "System"));
}

TEST_F(FFilesTest, ReadsThroughItsBufferAtTheRightPlace)
{
    std::string Content;
    // The values repeat after 251 bytes and don't repeat within that distance. A read from a wrong
    // position therefore gives wrong bytes, unless it is off by a multiple of 251.
    for (INT i = 0; i < 3000; i++)
        Content += ANSICHAR(i * 7 % 251);
    WriteFile("System/Data", Content);
    FArchive* Reader = GFileManager->CreateFileReader(TEXT("Data"), 0, &Log);
    EXPECT_TRUE(Reader->IsLoading() && Reader->IsPersistent());

    // Reads small and large parts of a file, forwards and backwards, some after a Precache.
    ANSICHAR Buffer[2000];
    // The third read starts at 1505, exactly where the second one ended (5 + 1500). The fifth ends
    // exactly at the end of the file, and the sixth reads nothing there, which is no error.
    for (const auto& [Pos, Length] :
         {std::pair<INT, INT>{1020, 10}, {5, 1500}, {1505, 3}, {0, 2000}, {2990, 10}, {3000, 0}, {1, 1}})
    {
        Reader->Seek(Pos);
        // Asks for 0 to 5 bytes in advance. At position 3000 these are 4 bytes behind the end of
        // the file (3000 % 7 = 4), which must not count as an error either.
        Reader->Precache(Pos % 7);
        Reader->Serialize(Buffer, Length);
        EXPECT_EQ(std::string(Buffer, Length), Content.substr(Pos, Length)) << Pos;
        EXPECT_EQ(Reader->Tell(), Pos + Length);
    }
    EXPECT_EQ(Reader->TotalSize(), 3000);
    EXPECT_TRUE(Reader->Close());
    delete Reader;
    EXPECT_THAT(Log.Lines, IsEmpty());
}

TEST_F(FFilesTest, ReadingBeyondTheEndIsAnErrorThatStopsNobody)
{
    WriteFile("System/Data", std::string(2000, 'x'));
    // Reads Length bytes at Pos from a file of 2000 bytes, and expects one message, a failing
    // Close, and zeros in place of the bytes that the file doesn't have.
    const auto Fails = [&](INT Pos, INT Length, const ANSICHAR* Message)
    {
        FArchive* Reader = GFileManager->CreateFileReader(TEXT("data"), 0, &Log);
        // The letter 'o' occurs neither in the file nor in the expected result, so bytes that the
        // reader leaves untouched are noticed.
        std::string Buffer(Length, 'o');
        Reader->Seek(Pos);
        Reader->Serialize(Buffer.data(), Length);
        // For Pos 1995 and Length 10 this gives 5, and for Pos 2001 it gives 0. For Pos -1 it
        // would give 10, although nothing can be read there. That is why the next statement treats
        // negative positions separately.
        const size_t Read = std::clamp(2000 - Pos, 0, Length);
        EXPECT_EQ(Buffer,
                  std::string(Pos < 0 ? 0 : Read, 'x') + std::string(Length - (Pos < 0 ? 0 : Read), 0));
        EXPECT_FALSE(Reader->Close());
        delete Reader;
        // A failed Seek is followed by Serialize, Close and delete, but the log must still contain
        // a single message. The assertion also protects the access to the first line below.
        ASSERT_EQ(Log.Lines.size(), 1u);
        EXPECT_THAT(Log.Lines[0].second, HasSubstr(Message));
        Log.Lines.clear();
    };
    Fails(0, 3000, "ReadFile failed: Count=2000 Length=3000 Error=");
    Fails(1995, 10, "ReadFile beyond EOF 2000+5/2000");
    Fails(2001, 10, "SetFilePointer Failed 2001/2000: 0 ");
    Fails(-1, 10, "SetFilePointer Failed -1/2000: 0 ");

    // A damaged package file can contain a wrong file position, which lies behind the end of the file. Moving
    // the reader to this position must only log a message, and must not end the program. This needs a test,
    // because package files report their errors to GError, and a message to GError normally ends the program.
    FArchive* Reader = GFileManager->CreateFileReader(TEXT("data"), 0, GError);
    EXPECT_EQ(Fatal([&] { Reader->Seek(2001); }), "(none)");
    EXPECT_TRUE(Reader->IsError());
    delete Reader;
}

TEST_F(FFilesTest, WritesAppendsAndGoesBack)
{
    FArchive* Writer = GFileManager->CreateFileWriter(TEXT("Data"), 0, &Log);
    std::string Block(5000, 'a');
    Writer->Serialize(Block.data(), 5000);
    Writer->Seek(4094);
    // Overwrites the memory that the first Serialize was given. The writer must have copied or
    // written those bytes by now, otherwise letters 'b' would appear at the start of the file.
    Writer->Serialize(Block.assign("bbbb").data(), 4);
    EXPECT_EQ(Writer->Tell(), 4098);
    EXPECT_TRUE(Writer->Close());
    delete Writer;
    // Going back overwrites 4 bytes in place and doesn't shorten the file: 4094 + 4 + 902 = 5000.
    EXPECT_EQ(ReadFile("System/Data"), std::string(4094, 'a') + "bbbb" + std::string(902, 'a'));

    WriteFile("System/Data", std::string(500, 'x'));
    Writer = GFileManager->CreateFileWriter(TEXT("Data"), FILEWRITE_Append, &Log);
    EXPECT_EQ(Writer->Tell(), 500);
    FName Name(TEXT("SomeName")), None = NAME_None;
    *Writer << Name << None;
    delete Writer; // deleting the archive closes the file
    // A name is stored as a length of 4 bytes and its characters of 2 bytes each, including the
    // final zero: "SomeName" takes 9 * 2 = 18 bytes, "None" takes 5 * 2 = 10.
    EXPECT_EQ(GFileManager->FileSize(TEXT("Data")), 500 + 4 + 18 + 4 + 10);

    FArchive* Reader = GFileManager->CreateFileReader(TEXT("Data"), 0, &Log);
    Reader->Seek(500);
    FName Read = NAME_None, Kept(TEXT("Kept"));
    *Reader << Read;
    EXPECT_EQ(Read, Name);
    Reader->Seek(0); // reading fails: the data at this position isn't a name
    *Reader << Kept;
    // A name that can't be read keeps its old value. The reader only remembers the error and, as
    // the last check shows, logs nothing.
    EXPECT_STREQ(appToAnsi(*Kept), "Kept");
    EXPECT_TRUE(Reader->IsError());
    delete Reader;
    EXPECT_THAT(Log.Lines, IsEmpty());
}

TEST_F(FFilesTest, FailedWritesAreToldOnceTheFileIsClosed)
{
    // Returns the lowest free file handle, since dup always picks that one. If the number is the
    // same before and after some work, the work has left no lower handle open.
    const auto FreeHandle = []
    {
        const INT Handle = dup(0);
        close(Handle);
        return Handle;
    };
    const INT Before = FreeHandle();
    ANSICHAR Text[] = "text";
    // Linux lets a program open /dev/full, but each write to it fails as if the disk were full.
    FArchive* Writer = GFileManager->CreateFileWriter(TEXT("\\dev\\full"), 0, &Log);
    Writer->Serialize(Text, 4);
    EXPECT_FALSE(Writer->Close());
    delete Writer;
    EXPECT_THAT(Log.Of(NAME_Log), ElementsAre("WriteFailed"));

    Writer = GFileManager->CreateFileWriter(TEXT("\\dev\\full"), 0, GThrow);
    Writer->Serialize(Text, 4);
    // The exception leaves the destructor of the writer, so that destructor must be declared to
    // allow exceptions. The handle must be closed nevertheless, which the next line checks.
    EXPECT_THROW(delete Writer, const TCHAR*);
    EXPECT_EQ(FreeHandle(), Before);
}

TEST_F(FFilesTest, KeepsWhatItMayNotReplace)
{
    WriteFile("System/Old", "old");
    WriteFile("System/New", "new");
    // The system resolves this name against the current folder of the process, which therefore
    // must be System.
    chmod("Old", 0444);
    EXPECT_FALSE(WriteAll(TEXT("New"), "x", FILEWRITE_NoReplaceExisting));
    EXPECT_FALSE(WriteAll(TEXT("Old"), "x"));
    EXPECT_FALSE(GFileManager->Copy(TEXT("Old"), TEXT("New")));
    EXPECT_FALSE(GFileManager->Copy(TEXT("New"), TEXT("Old"), 0));
    // A missing source must be noticed before the destination is opened for writing, otherwise New
    // would lose its content.
    EXPECT_FALSE(GFileManager->Copy(TEXT("New"), TEXT("Missing")));
    EXPECT_FALSE(GFileManager->Delete(TEXT("Old")));
    EXPECT_FALSE(appSaveStringToFile(TEXT("x"), TEXT("Old")));
    EXPECT_FALSE(GFileManager->Move(TEXT("New"), TEXT("Missing")));
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre("Error moving file 'Missing' to 'New' Error 2"));
    EXPECT_EQ(ReadFile("System/Old") + ReadFile("System/New"), "oldnew");

    // With its parameters Replace and EvenIfReadOnly, Copy overwrites even a read-only file.
    EXPECT_TRUE(GFileManager->Copy(TEXT("Old"), TEXT("New"), 1, 1));
    EXPECT_EQ(ReadFile("System/Old"), "new");
    // Each of the next steps needs a read-only file, whatever mode the previous step has left
    // behind.
    chmod("Old", 0444);
    EXPECT_TRUE(WriteAll(TEXT("Old"), "x", FILEWRITE_EvenIfReadOnly));
    chmod("Old", 0444);
    EXPECT_TRUE(GFileManager->Delete(TEXT("Old"), 1, 1));
    EXPECT_THAT(ListFiles(), ElementsAre("System", "System/New"));
}

TEST_F(FFilesTest, AMissingFileIsAnAnswerUnlessItMustExist)
{
    EXPECT_EQ(GFileManager->FileSize(TEXT("Missing")), -1);
    // A folder has no file size, so it gets the same answer as a missing file.
    EXPECT_EQ(GFileManager->FileSize(TEXT("..\\System")), -1);
    EXPECT_EQ(GFileManager->GetGlobalTime(TEXT("Missing")), 0);
    EXPECT_TRUE(GFileManager->Delete(TEXT("Missing")));
    EXPECT_FALSE(GFileManager->Delete(TEXT("Missing"), 1));
    EXPECT_TRUE(GFileManager->DeleteDirectory(TEXT("Missing")));
    EXPECT_FALSE(GFileManager->DeleteDirectory(TEXT("Missing"), 1));
    EXPECT_EQ(GFileManager->CreateFileReader(TEXT("Missing")), nullptr);
    EXPECT_EQ(Fatal([] { GFileManager->CreateFileReader(TEXT("No"), FILEREAD_NoFail); }),
              "Failed to read file: No");
    EXPECT_EQ(Fatal([] { GFileManager->CreateFileWriter(TEXT("No\\No"), FILEWRITE_NoFail); }),
              "Failed to create file: No\\No");
}

TEST_F(FFilesTest, MakesAndDeletesTrees)
{
    EXPECT_TRUE(GFileManager->MakeDirectory(TEXT("..\\Save\\Slot1"), 1));
    // A folder that exists already counts as success.
    EXPECT_TRUE(GFileManager->MakeDirectory(TEXT("..\\Save\\Slot1"), 1));
    EXPECT_TRUE(GFileManager->MakeDirectory(*appFromHostPath(Scratch / "Save/Slot2"), 1));
    // With 1 as its second parameter, MakeDirectory creates all missing folders of a path except the first
    // one, which must exist. So it refuses a path that consists of a single folder.
    EXPECT_FALSE(GFileManager->MakeDirectory(TEXT("Alone"), 1));
    EXPECT_FALSE(GFileManager->MakeDirectory(TEXT("No\\No\\No"), 1));
    WriteFile("Save/Slot1/File", "");
    // A read-only file must not stop the deletion of the whole tree further down.
    chmod((Scratch / "Save/Slot1/File").c_str(), 0444);
    // With 0 as its third parameter, DeleteDirectory refuses a folder that isn't empty.
    EXPECT_FALSE(GFileManager->DeleteDirectory(TEXT("..\\Save"), 0, 0));

    // Deleting a folder tree deletes a symbolic link in it, but not the content of the folder to which the
    // link points.
    WriteFile("Elsewhere/Precious", "");
    std::filesystem::create_directory_symlink(Scratch / "Elsewhere", Scratch / "Save/Link");
    EXPECT_TRUE(GFileManager->DeleteDirectory(TEXT("..\\Save"), 0, 1));
    EXPECT_THAT(ListFiles(), ElementsAre("Elsewhere", "Elsewhere/Precious", "System"));
}

TEST_F(FFilesTest, WildcardsMatchAsNamesDo)
{
    for (const ANSICHAR* Name : {"b_pa.kv", "A.kv", "readme", "a.b.KV", "\xC3\x84.txt"})
        WriteFile(std::filesystem::path("Data") / Name, "");
    // This folder matches "*.kv" too, but must not be found when only files are wanted.
    std::filesystem::create_directory(Scratch / "Data/Folder.kv");
    static const struct
    {
        const TCHAR* Wildcard;
        std::vector<std::string> Names;
    } Cases[] = {
        {TEXT("..\\Data\\*.*"), {"A.kv", "a.b.KV", "b_pa.kv", "readme", "\xC3\x84.txt"}},
        {TEXT("..\\Data\\*"), {"A.kv", "a.b.KV", "b_pa.kv", "readme", "\xC3\x84.txt"}},
        {TEXT("..\\Data\\*.kv"), {"A.kv", "a.b.KV", "b_pa.kv"}},
        {TEXT("..\\Data\\*_PA.*"), {"b_pa.kv"}},
        {TEXT("..\\Data\\?.??"), {"A.kv"}},
        {TEXT("..\\Data\\README"), {"readme"}},
        {TEXT("..\\Data\\*.kvx"), {}},
        {TEXT("*"), {}},
        {TEXT("..\\Missing\\*"), {}},
    };
    for (const auto& Case : Cases)
    {
        std::vector<std::string> Found = Names(GFileManager->FindFiles(Case.Wildcard, 1, 0));
        EXPECT_THAT(Found, testing::UnorderedElementsAreArray(Case.Names)) << appToUtf8(Case.Wildcard);
    }
    EXPECT_THAT(Names(GFileManager->FindFiles(TEXT("..\\Data\\*"), 0, 1)), ElementsAre("Folder.kv"));
    EXPECT_EQ(GFileManager->FindFiles(TEXT("..\\Data\\*"), 1, 1).Num(), 6);
}

TEST_F(FFilesTest, KnowsDrivesFromFolders)
{
    // A share on a server counts as a drive, but a folder in it doesn't. A trailing backslash
    // makes "c:\" a folder, and "1:" isn't a drive because it has no letter.
    FFileManagerWindows Files;
    for (const TCHAR* Drive :
         {TEXT(""), TEXT("c:"), TEXT("\\"), TEXT("\\\\"), TEXT("\\\\Server"), TEXT("\\\\Server\\Share")})
        EXPECT_TRUE(Files.IsDrive(Drive)) << appToUtf8(Drive);
    for (const TCHAR* Folder : {TEXT("c"), TEXT("1:"), TEXT("c:\\"), TEXT("\\home"),
                                TEXT("\\\\Server\\Share\\Dir"), TEXT(".."), TEXT("Maps")})
        EXPECT_FALSE(Files.IsDrive(Folder)) << appToUtf8(Folder);
}

// Records the progress of copying a file, and can cancel it.
struct FTestProgress : FCopyProgress
{
    explicit FTestProgress(FLOAT StopAt) : StopAt(StopAt) {}
    UBOOL Poll(FLOAT Fraction) override
    {
        Fractions.push_back(Fraction);
        // Cancels as soon as StopAt is reached, not only when it is exceeded. Fractions end at 1,
        // so a StopAt of 2 never cancels.
        return Fraction < StopAt;
    }
    std::vector<FLOAT> Fractions;
    FLOAT StopAt;
};

TEST_F(FFilesTest, CopiesWithProgress)
{
    WriteFile("System/Data", std::string(16384, 'x'));
    FTestProgress All(2.f), Half(0.5f);
    EXPECT_TRUE(GFileManager->Copy(TEXT("Copy"), TEXT("Data"), 1, 0, 0, &All));
    EXPECT_THAT(All.Fractions, ElementsAre(0.f, 0.f, 0.25f, 0.5f, 0.75f, 1.f));
    EXPECT_FALSE(GFileManager->Copy(TEXT("Stopped"), TEXT("Data"), 1, 0, 0, &Half));
    // The copy stops at 0.5, skips 0.75, and still reports 1 at its end. The half-written file
    // "Stopped" must be gone afterwards.
    EXPECT_THAT(Half.Fractions, ElementsAre(0.f, 0.f, 0.25f, 0.5f, 1.f));
    EXPECT_THAT(ListFiles(), ElementsAre("System", "System/Copy", "System/Data"));
}

TEST_F(FFilesTest, AFullDiskCostsNothingButTheNewFile)
{
    FSmallDisk Disk(Scratch / "Disk");
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    WriteFile("Disk/Old", "old");
    WriteFile("System/New", std::string(20000, 'n'));
    Disk.Fill();

    EXPECT_FALSE(WriteAll(TEXT("..\\Disk\\Direct"), std::string(20000, 'x')));
    EXPECT_FALSE(GFileManager->Copy(TEXT("..\\Disk\\Old"), TEXT("New")));
    // tries to move New to the full disk, which is another file system
    EXPECT_FALSE(GFileManager->Move(TEXT("..\\Disk\\Old"), TEXT("New")));
    TArray<BYTE> Bytes(20000);
    EXPECT_FALSE(appSaveArrayToFile(Bytes, TEXT("..\\Disk\\Old")));
    // WriteAll writes straight into its file, so an incomplete "Direct" remains. The other calls
    // must leave neither a changed "Old" nor a temporary file.
    EXPECT_THAT(ListFiles(),
                ElementsAre("Disk", "Disk/Direct", "Disk/Filler", "Disk/Old", "System", "System/New"));
    EXPECT_EQ(ReadFile("Disk/Old"), "old");
    EXPECT_EQ(ReadFile("System/New").size(), 20000u);

    FArchive* Writer = GFileManager->CreateFileWriter(TEXT("..\\Disk\\Direct"), 0, GThrow);
    Writer->Serialize(Bytes.GetData(), 4096);
    // Serialize above must not throw yet. The error belongs to Flush, and once it has been
    // reported, deleting the writer must not throw a second time.
    EXPECT_THROW(Writer->Flush(), const TCHAR*);
    delete Writer;

    Disk.Clear();
    // Moves between two file systems, where a plain rename is impossible. The data must be copied
    // before the source disappears.
    EXPECT_TRUE(GFileManager->Move(TEXT("..\\Disk\\Old"), TEXT("New")));
    EXPECT_EQ(ReadFile("Disk/Old").size(), 20000u);
    EXPECT_FALSE(Exists("System/New"));
}

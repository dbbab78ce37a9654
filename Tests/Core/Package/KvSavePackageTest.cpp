// Saving packages: the bytes of the file, which objects it contains, and when it replaces the old file.

#include "KvProbe.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST_F(FPackageTest, AnEmptyPackageIsItsSummary)
{
    std::string File = ReadFile("Core.kv");
    ASSERT_EQ(File.size(), 64u);
    // The GUID takes the 16 bytes from position 36. It must not be all zero, and without it 48 of
    // the 64 bytes remain to be compared.
    EXPECT_NE(File.substr(36, 16), std::string(16, '\0'));
    File.erase(36, 16); // removes the package's GUID, which differs at each save
    const BYTE Expected[] = {0xC1, 0x83, 0x2A, 0x9E, 0x4F, 0, 0, 0, 1,    0, 0, 0, 0, 0, 0, 0,
                             0x40, 0,    0,    0,    0,    0, 0, 0, 0x40, 0, 0, 0, 0, 0, 0, 0,
                             0x40, 0,    0,    0,    1,    0, 0, 0, 0,    0, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(File, std::string(std::begin(Expected), std::end(Expected)));
}

class FSavePackageTest : public FProbeTest
{
protected:
    // Opens a package file under the name of another package.
    static ULinkerLoad* Open(const TCHAR* PackageName, const TCHAR* Filename)
    {
        // The linker is requested between BeginLoad and EndLoad. The package's name need not match
        // the file's, so a file saved from World can be examined while World itself stays in
        // memory.
        UObject::BeginLoad();
        ULinkerLoad* Linker = UObject::GetPackageLinker(NewPackage(PackageName), Filename, 0);
        UObject::EndLoad();
        return Linker;
    }
    static std::vector<std::string> Names(const ULinkerLoad& Linker)
    {
        // The order of the table is kept, because a name's position in it is its number.
        std::vector<std::string> Result;
        for (const FName& Name : Linker.NameMap)
            Result.push_back(appToUtf8(*Name));
        return Result;
    }
    static std::vector<std::string> Exports(const ULinkerLoad& Linker)
    {
        std::vector<std::string> Result;
        for (const FObjectExport& Export : Linker.ExportMap)
            Result.push_back(appToUtf8(*Export.ObjectName));
        return Result;
    }
};

TEST_F(FSavePackageTest, AConformalSaveKeepsOldNumbers)
{
    UPackage* World = NewPackage(TEXT("World"));
    UProbe* A = NewProbe(World, TEXT("A"));
    // B and C both refer to A, which makes A the most used object and puts it first.
    UProbe* B = NewProbe(World, TEXT("B"), A);
    NewProbe(World, TEXT("C"), A);
    ASSERT_TRUE(Save(World, TEXT("Old.kv")));
    const ULinkerLoad* Old = Open(TEXT("Old"), TEXT("Old.kv"));
    ASSERT_TRUE(Old);
    EXPECT_THAT(Exports(*Old), ElementsAre("A", "B", "C")) << "the most used first, then by name";

    delete B;
    NewProbe(World, TEXT("D"), NewProbe(World, TEXT("AA")));
    // Passing the linker of the old file makes this a conformal save: the old file's tables decide
    // the numbers of what it already contained.
    ASSERT_TRUE(Save(World, TEXT("New.kv"), Open(TEXT("Old"), TEXT("Old.kv"))));
    const ULinkerLoad* New = Open(TEXT("New"), TEXT("New.kv"));
    ASSERT_TRUE(New);
    // A and C keep the numbers 0 and 2, and the deleted B leaves an empty entry at 1. The new
    // objects follow as 3 and 4.
    EXPECT_THAT(Exports(*New), ElementsAre("A", "None", "C", "AA", "D"));
    std::vector<std::string> NewNames = Names(*New);
    EXPECT_THAT(std::vector(NewNames.begin() + Old->NameMap.Num(), NewNames.end()), ElementsAre("AA", "D"));
    NewNames.resize(Old->NameMap.Num());
    EXPECT_EQ(NewNames, Names(*Old)) << "B among them, which nothing uses any more";
    EXPECT_TRUE(New->Summary.Guid == Old->Summary.Guid);
    // The history grows by one entry for each conformal save, so the old count of 3 stays next to
    // the new count of 5.
    ASSERT_EQ(New->Summary.Generations.Num(), 2);
    EXPECT_EQ(New->Summary.Generations(0).ExportCount, 3);
    EXPECT_EQ(New->Summary.Generations(1).ExportCount, 5);

    // Replaces the file Old.kv by a package without objects. In network games, players refer to objects by
    // their numbers in the file, and some players may still have the old file. So the new file must not use
    // the numbers of the three removed objects again: it keeps an empty entry for each of them.
    delete A;
    ASSERT_TRUE(Save(NewPackage(TEXT("Old")), TEXT("Old.kv"), Open(TEXT("Old"), TEXT("Old.kv"))));
    EXPECT_THAT(Exports(*Open(TEXT("Old"), TEXT("Old.kv"))), ElementsAre("None", "None", "None"));
}

TEST_F(FSavePackageTest, OnlyWhatCanBeFoundAgainIsReferredTo)
{
    UPackage* Stock = NewPackage(TEXT("Stock"));
    UPackage* World = NewPackage(TEXT("World"));
    UProbe* Private = new (Stock, TEXT("Private")) UProbe;
    UProbe* Passing = new (Stock, TEXT("Passing"), RF_Public | RF_Transient) UProbe;
    // Passing is public but transient. The save succeeds, and the reference is dropped from the
    // file.
    UProbe* User = NewProbe(World, TEXT("User"), Passing);
    ASSERT_TRUE(Save(World));
    const std::string Original = ReadFile("World.kv");

    // Private isn't public, so another package can't refer to it. This save fails as a whole and
    // must leave neither a changed file nor a temporary one.
    User->Partner = Private;
    EXPECT_FALSE(Save(World));
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre("FailedSavePrivate"));
    EXPECT_EQ(ReadFile("World.kv"), Original);
    EXPECT_EQ(GFileManager->FindFiles(TEXT("*.tmp"), 1, 0).Num(), 0);

    RunInChildProcess(
        [&]
        {
            // User is deleted so that Load has to read the file, which is still the one from the
            // first save. Passing exists in memory all the while, so a null Partner shows that the
            // file has no reference to it.
            delete User;
            ASSERT_TRUE(Load(TEXT("World.User")));
            EXPECT_FALSE(Load(TEXT("World.User"))->Partner);
        });
}

TEST_F(FSavePackageTest, ObjectsAreLoadedWhereTheyAreMeantFor)
{
    UPackage* World = NewPackage(TEXT("World"));
    UProbe* ForServers = NewProbe(World, TEXT("ForServers"));
    ForServers->SetFlags(RF_SkipClient);
    NewProbe(World, TEXT("ForAll"), ForServers);
    ASSERT_TRUE(Save(World));
    for (UBOOL* Context : {&GIsClient, &GIsServer})
        RunInChildProcess(
            [&]
            {
                // The list is complete before the first deletion, so FindObject still finds
                // ForAll. Both objects must go, or Load would return them instead of reading the
                // file.
                for (UProbe* Saved : {ForServers, FindObject<UProbe>(World, TEXT("ForAll"))})
                    delete Saved;
                // All three flags are cleared first, so that exactly one role is active in each
                // child process.
                GIsEditor = GIsClient = GIsServer = 0;
                *Context = 1;
                const UProbe* ForAll = Load(TEXT("World.ForAll"));
                ASSERT_TRUE(ForAll);
                // ForAll is loaded in both roles, but on a client its reference to the skipped
                // object becomes null.
                EXPECT_EQ(ForAll->Partner != nullptr, Context == &GIsServer);
            });
}

TEST_F(FSavePackageTest, TheOldFileStaysUntilTheNewOneCanTakeItsPlace)
{
    UPackage* World = NewPackage(TEXT("World"));
    NewProbe(World, TEXT("A"));
    ASSERT_TRUE(Save(World));
    const std::string Original = ReadFile("World.kv");

    // A file that can only be read can't be replaced. The failure must leave its content as it was
    // and remove the temporary file.
    std::filesystem::permissions("World.kv", std::filesystem::perms::owner_read);
    EXPECT_FALSE(Save(World));
    EXPECT_THAT(Warn.Lines, ElementsAre("SaveWarning"));
    EXPECT_EQ(ReadFile("World.kv"), Original);
    EXPECT_EQ(GFileManager->FindFiles(TEXT("*.tmp"), 1, 0).Num(), 0);

    EXPECT_FALSE(Save(World, TEXT("Nowhere\\World.kv")));
    EXPECT_THAT(Log.Of(NAME_Warning), Contains("OpenFailed"));
}

TEST_F(FSavePackageTest, EqualContentMayHaveEqualGuids)
{
    UPackage* World = NewPackage(TEXT("World"));
    NewProbe(World, TEXT("A"));
    const auto SaveBuilt = [&]
    {
        // The last argument asks for a GUID that is derived from the content. So saving the same
        // objects twice gives identical files, GUID included.
        EXPECT_TRUE(UObject::SavePackage(World, nullptr, RF_KeepUnref, TEXT("World.kv"), GError, nullptr, 1));
        return ReadFile("World.kv");
    };
    const std::string First = SaveBuilt();
    EXPECT_EQ(First, SaveBuilt());
    // The GUID in the file equals the one computed from the finished file, so the GUID's own bytes
    // can't affect the computation.
    EXPECT_EQ(Open(TEXT("World"), TEXT("World.kv"))->Summary.Guid, appGetContentGuid(TEXT("World.kv")));
    NewProbe(World, TEXT("B"));
    // One more object changes the content, and with it the GUID.
    EXPECT_NE(First.substr(PACKAGE_GUID_OFFSET, 16), SaveBuilt().substr(PACKAGE_GUID_OFFSET, 16));
}

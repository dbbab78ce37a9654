// Loading packages whose references lead to a package that has changed since.

#include "KvProbe.h"

using testing::Contains;
using testing::HasSubstr;

class FImportTest : public FProbeTest
{
protected:
    // Saves a package with one object. Without RF_Public, other packages can't refer to it.
    static UProbe* SaveOne(const TCHAR* PackageName, const TCHAR* Name, DWORD Flags = RF_Public)
    {
        UProbe* Probe = new (NewPackage(PackageName), Name, RF_KeepUnref | Flags) UProbe;
        EXPECT_TRUE(Save(NewPackage(PackageName)));
        return Probe;
    }
    // Saves package World, whose objects User and Late refer to Stock.Good.
    static void SaveWorld()
    {
        RunInChildProcess(
            []
            {
                UProbe* Good = SaveOne(TEXT("Stock"), TEXT("Good"));
                for (const TCHAR* Name : {TEXT("User"), TEXT("Late")})
                    NewProbe(NewPackage(TEXT("World")), Name, Good);
                EXPECT_TRUE(Save(NewPackage(TEXT("World"))));
            });
    }
    UPackage* LoadWorld(DWORD Flags = 0)
    {
        Log.Lines.clear();
        return static_cast<UPackage*>(UObject::LoadPackage(nullptr, TEXT("World"), Flags));
    }
    static UProbe* GetUser() { return FindObject<UProbe>(nullptr, TEXT("World.User")); }
};

TEST_F(FImportTest, WhatIsMissingRefusesThePackageOrIsNone)
{
    // Package World refers to the object Good of package Stock. The loop tests two changes of Stock that
    // break this reference. First, Good becomes private: without RF_Public, other packages can't refer to it.
    // Then Good is missing.
    for (const DWORD Flags : {0, INT(RF_Public)})
    {
        SaveWorld();
        RunInChildProcess([&] { SaveOne(TEXT("Stock"), Flags ? TEXT("Other") : TEXT("Good"), Flags); });
        RunInChildProcess(
            [&]
            {
                EXPECT_FALSE(LoadWorld());
                EXPECT_THAT(Log.Of(NAME_Warning), Contains(HasSubstr("FailedLoad")));
                EXPECT_EQ(UObject::GObjLoaders.Num(), 2) << "of PackageTest and Stock";

                UPackage* World = LoadWorld(LOAD_Tolerant);
                ASSERT_TRUE(World);
                EXPECT_TRUE(World->PackageFlags & PKG_HasBrokenImports);
                EXPECT_THAT(Log.Of(NAME_Log),
                            Contains("Broken import: Probe Probe Stock.Good (file Stock.kv)"));
                EXPECT_FALSE(GetUser()->Partner);
            });
    }
}

TEST_F(FImportTest, AClosedPackageIsOpenedAgainWhenItIsNeeded)
{
    SaveWorld();
    UObject* Good = Load(TEXT("World.User"))->Partner;
    ASSERT_TRUE(Good);
    UObject::ResetLoaders(Good->GetOuter(), 0, 1);
    delete Good;
    const UProbe* Late = Load(TEXT("World.Late"));
    ASSERT_TRUE(Late->Partner);
    EXPECT_EQ(appToUtf8(Late->Partner->GetPathName()), "Stock.Good");
    EXPECT_TRUE(Late->Partner->GetLinker());
}

TEST_F(FImportTest, AReaderThatWasRefusedLateForgetsClosedOnes)
{
    RunInChildProcess(
        []
        {
            NewProbe(NewPackage(TEXT("World")), TEXT("User"), SaveOne(TEXT("Stock"), TEXT("Good")));
            NewProbe(NewPackage(TEXT("World")), TEXT("Late"), SaveOne(TEXT("Zoo"), TEXT("Gone")));
            EXPECT_TRUE(Save(NewPackage(TEXT("World"))));
        });
    std::filesystem::remove("Zoo.kv");
    UObject::BeginLoad();
    ULinkerLoad* World = UObject::GetPackageLinker(nullptr, TEXT("World"), LOAD_SkipVerify);
    EXPECT_THROW(UObject::VerifyLinker(World), const TCHAR*);
    const ULinkerLoad* Stock = UObject::GetPackageLinker(NewPackage(TEXT("Stock")), nullptr, 0);
    UObject::EndLoad();
    const auto Knows = [&](const FObjectImport& Import) { return Import.SourceLinker == Stock; };
    ASSERT_TRUE(std::ranges::any_of(World->ImportMap, Knows));
    UObject::ResetLoaders(Stock->LinkerRoot, 0, 1);
    EXPECT_TRUE(std::ranges::none_of(World->ImportMap, Knows));
}

TEST_F(FImportTest, ObjectsThatExistInMemoryAloneAreFoundInEveryBatch)
{
    SaveWorld();
    RunInChildProcess([&] { SaveOne(TEXT("Stock"), TEXT("Other")); });
    UProbe* Made = NewProbe(NewPackage(TEXT("Stock")), TEXT("Good"));
    EXPECT_EQ(Load(TEXT("World.User"))->Partner, Made);
    EXPECT_EQ(Load(TEXT("World.Late"))->Partner, Made);
}

TEST_F(FImportTest, OldNamesOfPackagesAndClassesAreUnderstood)
{
    RunInChildProcess(
        [&]
        {
            UClass* Mesh = DeclareClass(NewPackage(TEXT("Types")), TEXT("Mesh"), UProbe::StaticClass());
            UProbe* Moved = SaveOne(TEXT("KalvexI"), TEXT("Moved"));
            UObject* Cube = NewObject(Mesh, NewPackage(TEXT("Stock")), TEXT("Cube"));
            NewProbe(NewPackage(TEXT("World")), TEXT("User"), Moved);
            NewProbe(NewPackage(TEXT("World")), TEXT("Late"), Cube);
            EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
            EXPECT_TRUE(Save(NewPackage(TEXT("Stock"))));
            EXPECT_TRUE(Save(NewPackage(TEXT("World"))));
        });
    RunInChildProcess(
        [&]
        {
            SaveOne(TEXT("KalvexShare"), TEXT("Moved"));
            UClass* Mesh = DeclareClass(NewPackage(TEXT("Types")), TEXT("LodMesh"), UProbe::StaticClass());
            NewObject(Mesh, NewPackage(TEXT("Stock")), TEXT("Cube"));
            EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
            EXPECT_TRUE(Save(NewPackage(TEXT("Stock"))));
        });
    // Package World refers to two objects that have changed since it was saved. Object Moved was in package
    // KalvexI, and is now in package KalvexShare. The class of object Cube was renamed from Mesh to LodMesh.
    // Checks that loading World still finds both objects. This must work if the file of the old package
    // KalvexI is missing, and also if the package still exists but is empty.
    const auto ExpectBoth = [&]
    {
        ASSERT_TRUE(LoadWorld());
        EXPECT_EQ(appToUtf8(GetUser()->Partner->GetFullName()), "Probe KalvexShare.Moved");
        EXPECT_EQ(appToUtf8(FindObject<UProbe>(nullptr, TEXT("World.Late"))->Partner->GetFullName()),
                  "LodMesh Stock.Cube");
    };
    std::filesystem::remove("KalvexI.kv");
    RunInChildProcess(ExpectBoth);
    RunInChildProcess([&] { EXPECT_TRUE(Save(NewPackage(TEXT("KalvexI")))); });
    RunInChildProcess(ExpectBoth);
}

TEST_F(FImportTest, AnObjectIsFoundInItsOwnGroup)
{
    static constexpr struct
    {
        const TCHAR *User, *Place;
    } References[] = {
        {TEXT("A"), TEXT("Stock")}, {TEXT("B"), TEXT("Stock.Group")}, {TEXT("C"), TEXT("Stock.Stock")}};
    RunInChildProcess(
        [&]
        {
            for (const auto& [User, Place] : References)
                NewProbe(NewPackage(TEXT("World")), User, NewProbe(NewPackage(Place), TEXT("Good")));
            EXPECT_TRUE(Save(NewPackage(TEXT("Stock"))) && Save(NewPackage(TEXT("World"))));
        });
    ASSERT_TRUE(LoadWorld());
    for (const auto& [User, Place] : References)
        EXPECT_EQ(
            FString(FindObject<UProbe>(NewPackage(TEXT("World")), User)->Partner->GetOuter()->GetPathName()),
            FString(Place));
}

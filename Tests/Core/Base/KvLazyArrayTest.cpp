#include "KvCoreTest.h"

using testing::ElementsAre;

// Simulates a package file in memory. Lazy arrays don't read their elements from the file until they are
// first used. Like the engine's package loader (ULinkerLoad), this class keeps a list of the lazy arrays that
// belong to the file.
class FTestPackage : public FArchive
{
public:
    explicit FTestPackage(INT Ver = PACKAGE_FILE_VERSION)
    {
        ArVer = Ver;
        ArIsPersistent = 1;
        SetLoading(0);
    }
    void SetLoading(UBOOL Loading)
    {
        ArIsLoading = Loading;
        ArIsSaving = !Loading;
        Pos = 0;
    }

    void Serialize(void* V, INT Length) override
    {
        if (ArIsSaving)
        {
            FByteArrayWriter Writer(Bytes);
            Writer.Seek(Pos);
            Writer.Serialize(V, Length);
        }
        else
        {
            FBufferReader Reader(Bytes);
            Reader.Seek(Pos);
            Reader.Serialize(V, Length);
        }
        Pos += Length;
    }
    INT Tell() override { return Pos; }
    INT TotalSize() override { return Bytes.Num(); }
    void Seek(INT InPos) override { Pos = InPos; }
    void AttachLazyLoader(FLazyLoader* Loader) override
    {
        Loaders.AddItem(Loader);
        Loader->SavedAr = this;
        Loader->SavedPos = Pos;
    }
    void DetachLazyLoader(FLazyLoader* Loader) override
    {
        EXPECT_EQ(Loaders.RemoveItem(Loader), 1);
        Loader->SavedAr = nullptr;
        Loader->SavedPos = 0;
    }

    TArray<BYTE> Bytes;
    TArray<FLazyLoader*> Loaders;
    INT Pos = 0;
};

class FLazyArrayTest : public FCoreTest
{
protected:
    ~FLazyArrayTest() override { GLazyLoad = 0; }
    // Saves a lazy array of three numbers, with a byte before and after it.
    static void Save(FTestPackage& Package)
    {
        TLazyArray<INT> Array(3);
        for (INT i = 0; i < 3; i++)
            Array(i) = i + 1;
        BYTE Before = 0x66, Behind = 0x77;
        Package << Before << Array << Behind;
    }
    static BYTE Load(FTestPackage& Package, TLazyArray<INT>& Array)
    {
        BYTE Before = 0, Behind = 0;
        Package.SetLoading(1);
        Package << Before << Array << Behind;
        return Behind;
    }
};

TEST_F(FLazyArrayTest, WaitsForItsFirstUse)
{
    for (const INT Ver : {PACKAGE_FILE_VERSION, 61})
    {
        FTestPackage Package(Ver);
        Save(Package);
        // Since package version 62, a lazy array is preceded by the position of its end.
        EXPECT_EQ(Package.Bytes.Num(), Ver > 61 ? 19 : 15);
        EXPECT_EQ(Package.Bytes(1), Ver > 61 ? 18 : 3);

        GLazyLoad = 0;
        TLazyArray<INT> Eager;
        EXPECT_EQ(Load(Package, Eager), 0x77);
        EXPECT_THAT(ItemsOf(Eager), ElementsAre(1, 2, 3));

        GLazyLoad = 1;
        TLazyArray<INT> Lazy;
        EXPECT_EQ(Load(Package, Lazy), 0x77);
        EXPECT_EQ(Lazy.Num(), 0);
        const INT Pos = Package.Pos;
        for (INT i = 0; i < 2; i++)
        {
            Lazy.Load();
            Lazy.Load();
            EXPECT_THAT(ItemsOf(Lazy), ElementsAre(1, 2, 3));
            EXPECT_GT(Lazy.Unload(), 0);
            EXPECT_EQ(Lazy.Unload(), 0);
            EXPECT_EQ(Lazy.Num(), 0);
        }
        EXPECT_EQ(Package.Pos, Pos);
    }
}

TEST_F(FLazyArrayTest, KeepsItsDataWhereverItGoes)
{
    GLazyLoad = 1;
    FTestPackage Package;
    Save(Package);
    {
        TLazyArray<INT> Lazy;
        Load(Package, Lazy);
        TLazyArray<INT> Copy(Lazy), Assigned;
        Assigned = Lazy;
        Load(Package, Lazy); // loads a second time into the same lazy array
        EXPECT_EQ(Package.Loaders.Num(), 3);

        // An undo record restores elements to a lazy array that hasn't loaded yet: loading must not replace
        // them with those of the file.
        const TArray<BYTE> Bytes = ToBytes(Lazy);
        FBufferReader Reader(Bytes);
        TLazyArray<INT> Other(Lazy);
        Reader << Other;
        EXPECT_EQ(Other.Unload(), 0);
        EXPECT_THAT(ItemsOf(Other), ElementsAre(1, 2, 3));

        Copy.Load();
        EXPECT_THAT(ItemsOf(Copy), ElementsAre(1, 2, 3));
        Assigned.Load();
        EXPECT_THAT(ItemsOf(Assigned), ElementsAre(1, 2, 3));
    }
    EXPECT_EQ(Package.Loaders.Num(), 0);
}

struct FLevel
{
    INT Size;
    TLazyArray<INT> Data;
};

TEST_F(FLazyArrayTest, MovesWithTheArrayThatItIsIn)
{
    GLazyLoad = 1;
    FTestPackage Package;
    Save(Package);
    {
        TArray<FLevel> Levels(1);
        Load(Package, Levels(0).Data);
        const FLevel* Old = &Levels(0);
        Levels.Add(100);
        ASSERT_NE(Old, &Levels(0));
        Levels.Insert(0, 2);
        Levels.Remove(1);
        Levels.Shrink();
        ASSERT_EQ(Package.Loaders.Num(), 1);
        EXPECT_EQ(Package.Loaders(0), &Levels(1).Data);
        Levels(1).Data.Load();
        EXPECT_THAT(ItemsOf(Levels(1).Data), ElementsAre(1, 2, 3));
    }
    EXPECT_EQ(Package.Loaders.Num(), 0);
}

TEST_F(FLazyArrayTest, RefusesAnEndOutsideTheFile)
{
    for (const BYTE End : {0, 4, 20})
    {
        FTestPackage Package;
        Save(Package);
        Package.Bytes(1) = End;
        TLazyArray<INT> Array;
        Load(Package, Array);
        EXPECT_TRUE(Package.IsError()) << INT(End);
        EXPECT_EQ(Array.Num(), 0);
    }
}

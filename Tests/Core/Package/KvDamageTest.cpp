// Damaged package files: one wrong number, one wrong byte or a missing end. Each file must load, or be
// refused with a message.

#include <sys/mman.h>
#include <sys/time.h>

#include "KvGuestError.h"
#include "KvSamplePackages.h"

static std::string ToText(const TArray<BYTE>& Bytes)
{
    return {Bytes.begin(), Bytes.end()};
}

// Splits a package file into the numbers of its summary, import table and export table. Write returns the
// file with one of these numbers changed.
class FPackageImage
{
public:
    struct FNumber
    {
        INT Value;
        bool IsCompact;
    };

    explicit FPackageImage(const std::string& File)
    {
        for (const char Byte : File)
            Bytes.AddItem(BYTE(Byte));
        FBufferReader Reader(Bytes);
        Reader.Seek(SummaryPos);
        for (INT i = 0; i < SummaryCount; i++)
            Read(Reader, false);
        const INT ExportCount = Numbers[2].Value, ImportCount = Numbers[4].Value;
        TablesPos = Numbers[5].Value;

        Reader.Seek(TablesPos);
        for (INT i = 0; i < ImportCount; i++)
            for (const bool IsCompact : {true, true, false, true})
                Read(Reader, IsCompact);
        FirstExport = INT(Numbers.size());
        for (INT i = 0; i < ExportCount; i++)
            for (const bool IsCompact : {true, true, false, true, false, true, true})
                Read(Reader, IsCompact);
        EXPECT_TRUE(Reader.AtEnd());
    }

    std::string Write(INT Changed, INT Value) const
    {
        TArray<BYTE> Tables;
        FByteArrayWriter Writer(Tables);
        std::string Summary;
        std::vector<FNumber> New = Numbers;
        for (INT i = SummaryCount; i < INT(New.size()); i++)
        {
            if (i == FirstExport)
                New[3].Value = TablesPos + Tables.Num();
            if (i == Changed)
                New[i].Value = Value;
            if (New[i].IsCompact)
                Writer << AR_INDEX(New[i].Value);
            else
                Writer << New[i].Value;
        }
        if (Changed >= 0 && Changed < SummaryCount)
            New[Changed].Value = Value;

        std::string File = ToText(Bytes).substr(0, TablesPos) + ToText(Tables);
        for (INT i = 0; i < SummaryCount; i++)
            std::memcpy(&File[SummaryPos + i * sizeof(INT)], &New[i].Value, sizeof(INT));
        return File;
    }

    // the numbers that the tests damage: those of the package's summary, import table and export table
    std::vector<FNumber> Numbers;

private:
    static constexpr INT SummaryPos = 12, SummaryCount = 6;

    void Read(FArchive& Ar, bool IsCompact)
    {
        INT Value = 0;
        if (IsCompact)
            Ar << AR_INDEX(Value);
        else
            Ar << Value;
        Numbers.push_back({Value, IsCompact});
    }

    TArray<BYTE> Bytes;
    INT TablesPos;
    INT FirstExport;
};

// There are thousands of damaged files. Each instance of the test loads one share of them, so that they run
// in parallel.
class FDamageTest : public FSamplePackagesTest, public testing::WithParamInterface<INT>
{
public:
    static constexpr INT Shares = 16;

protected:
    FDamageTest()
    {
        RunInChildProcess([&] { MakePackages(); });
        Original = ReadFile("Types.kv");
    }

    // Loads the damaged files that MakeFile creates, and checks that none of them crashes the program or
    // stops it for long. The test has 16 instances, which run in parallel, and each of them loads every 16th
    // file. A child process loads one file after the other. If a file leaves objects in memory, this process
    // ends, and a new one continues with the next file.
    template<class T>
    void ExpectNoHarm(INT Count, T MakeFile)
    {
        INT* const Next = static_cast<INT*>(
            mmap(nullptr, sizeof(INT), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
        *Next = GetParam();
        const itimerval Limit{{}, {20, 0}}; // seconds of CPU time, which don't depend on the machine's load
        while (*Next < Count)
        {
            const INT Status = GetWaitStatus(
                [&]
                {
                    while (*Next < Count)
                    {
                        WriteFile("Types.kv", MakeFile(std::exchange(*Next, *Next + Shares)));
                        setitimer(ITIMER_PROF, &Limit, nullptr);
                        if (!IsRefused())
                            return;
                    }
                });
            ASSERT_EQ(Status, 0) << "with file " << *Next - Shares;
        }
        munmap(Next, sizeof(INT));
    }

    std::string Original;

private:
    // Loads the damaged package file. Returns whether it was refused without leaving any object behind.
    bool IsRefused()
    {
        Log.Lines.clear();
        try
        {
            if (!UObject::LoadPackage(nullptr, TEXT("Types")))
            {
                EXPECT_FALSE(Log.Of(NAME_Warning).empty());
                return true;
            }
            // If the damaged package file was accepted, its objects must be usable.
            if (UClass* Thing = FindObject<UClass>(nullptr, TEXT("Types.Thing")))
                NewObject(Thing, Package, TEXT("Made"));
            FArchive Ar;
            for (FObjectCursor It; It; ++It)
                It->Serialize(Ar);
            Save(NewPackage(TEXT("Types")), TEXT("Again.kv"));
        }
        catch (const FFatalError& Error)
        {
            EXPECT_FALSE(Error.Text.empty());
        }
        return false;
    }
};

TEST_P(FDamageTest, WrongNumbersInTheTables)
{
    const FPackageImage Image(Original);
    ASSERT_EQ(Image.Write(INDEX_NONE, 0), Original);
    const INT Count = INT(Image.Numbers.size());
    const auto MakeFile = [&](INT i)
    {
        const INT Value = Image.Numbers[i / 5].Value;
        const INT Wrong[] = {-1, MAXINT, MININT, Value + 1, -Value};
        return Image.Write(i / 5, Wrong[i % 5]);
    };
    ExpectNoHarm(Count * 5, MakeFile);
}

TEST_P(FDamageTest, MissingEnds)
{
    ExpectNoHarm(INT(Original.size()), [&](INT i) { return Original.substr(0, i); });
}

// Changes single bytes of a package file, and tests one in 17 of all such changes. Set the environment
// variable KV_TRY_ALL to test all of them, which takes long.
TEST_P(FDamageTest, WrongBytes)
{
    const INT Step = getenv("KV_TRY_ALL") ? 1 : 17;
    const auto MakeFile = [&](INT Index)
    {
        const INT i = Index * Step;
        std::string File = Original;
        const char Wrong[] = {char(0xFF), 0x7F, char(File[i / 3] + 1)};
        File[i / 3] = Wrong[i % 3];
        return File;
    };
    ExpectNoHarm(INT(Original.size()) * 3 / Step, MakeFile);
}

INSTANTIATE_TEST_SUITE_P(Share, FDamageTest, testing::Range(0, FDamageTest::Shares));

TEST_F(FPackageTest, AnObjectIsNotReadFromTheDataOfTheNext)
{
    RunInChildProcess(
        [&]
        {
            UPackage* Types = NewPackage(TEXT("Types"));
            UClass* Row = DeclareClass(Types, TEXT("Row"), UObject::StaticClass(), {TEXT("string Text")});
            UPackage* Table = NewPackage(TEXT("Table"));
            Field<FString>(NewObject(Row, Table, TEXT("First")), TEXT("Text")) = TEXT("own text");
            Field<FString>(NewObject(Row, Table, TEXT("Second")), TEXT("Text")) = TEXT("another");
            EXPECT_TRUE(Save(Types) && Save(Table));
        });
    // Makes the stored size of a string property one byte too large. The string then includes the next byte,
    // which marks the end of the object's properties.
    std::string File = ReadFile("Table.kv");
    char& Size = File[File.find("own text") - 2];
    ASSERT_EQ(Size, 10);
    Size++;
    WriteFile("Table.kv", File);
    EXPECT_EQ(Fatal([] { UObject::LoadPackage(nullptr, TEXT("Table")); }), "SerialSize");
    EXPECT_EQ(Field<FString>(FindObject<UObject>(nullptr, TEXT("Table.First")), TEXT("Text")),
              TEXT("own text"));
}

TEST_F(FPackageTest, AfterAServersDamagedObjectsAGuestCanLoadItsOwn)
{
    RunInChildProcess(
        [&]
        {
            UPackage* Rows = NewPackage(TEXT("Rows"));
            UClass* Row = DeclareClass(Rows, TEXT("Row"), UObject::StaticClass(), {TEXT("string Text")});
            UPackage *Trap = NewPackage(TEXT("Trap")), *Home = NewPackage(TEXT("Home"));
            for (const TCHAR* Name : {TEXT("First"), TEXT("Second"), TEXT("Third")})
                Field<FString>(NewObject(Row, Trap, Name), TEXT("Text")) = TEXT("damaged");
            Field<FString>(NewObject(Row, Home, TEXT("Own")), TEXT("Text")) = TEXT("own text");
            EXPECT_TRUE(Save(Rows) && Save(Trap) && Save(Home));
        });
    std::string File = ReadFile("Trap.kv");
    for (size_t Text = 0; (Text = File.find("damaged", Text)) != std::string::npos; Text++)
        File[Text - 2]++; // the stored size of the string
    WriteFile("Trap.kv", File);

    FGuestError Error;
    GError = &Error;
    FVisit::Begin();
    FVisit::RunLevel([] { UObject::LoadPackage(nullptr, TEXT("Trap")); });
    EXPECT_TRUE(*FVisit::GetError());
    FVisit::End();
    UObject::LoadPackage(nullptr, TEXT("Home"));
    EXPECT_EQ(Field<FString>(FindObject<UObject>(nullptr, TEXT("Home.Own")), TEXT("Text")), TEXT("own text"));
}

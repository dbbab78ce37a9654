// What old package versions store in other ways.

#include "KvProbe.h"

// A file of an old version, built in memory. Put appends values to Bytes, and Reader reads the
// same array under the given version number.
class FOldFile
{
public:
    explicit FOldFile(INT Version) : Writer(Bytes), Reader(Bytes, Version) {}

    // Each value is written in the size of its own type, so the caller's types decide the layout:
    // an INT takes four bytes, a BYTE or a char one.
    template<class... T>
    FOldFile& Put(T... Values)
    {
        ((Writer << Values), ...);
        return *this;
    }

    // Must stay declared before Writer and Reader, which are both constructed from it.
    TArray<BYTE> Bytes;

private:
    struct FOldReader : FBufferReader
    {
        FOldReader(const TArray<BYTE>& Bytes, INT Version) : FBufferReader(Bytes) { ArVer = Version; }
    };
    FByteArrayWriter Writer;

public:
    FOldReader Reader;
};

TEST_F(FObjectTest, AnOldSummaryEndsInAListOfGuids)
{
    for (const INT GuidCount : {0, 3})
    {
        FOldFile File(67);
        // Eleven INTs make 44 bytes, so the last value, 44, points at the GUIDs right behind the
        // summary.
        File.Put(INT(PACKAGE_FILE_TAG), 67, 0, 5, 64, 7, 64, 0, 64, GuidCount, 44);
        for (INT i = 1; i <= GuidCount; i++)
            File.Put(i, i, i, i);
        FKalvexfileSummary Summary;
        File.Reader << Summary;
        // The last GUID of the list counts: 3, 3, 3, 3 for three of them, and zeros for an empty
        // list.
        EXPECT_TRUE(Summary.Guid ==
                    (FGuid{DWORD(GuidCount), DWORD(GuidCount), DWORD(GuidCount), DWORD(GuidCount)}));
        ASSERT_EQ(Summary.Generations.Num(), 1);
        EXPECT_EQ(Summary.Generations(0).ExportCount, 7);
        EXPECT_EQ(Summary.Generations(0).NameCount, 5);
        // Reading the list must not move the position: it is 44 again even after three GUIDs.
        EXPECT_EQ(File.Reader.Tell(), 44);
    }
}

TEST_F(FObjectTest, NamesAreRefusedWhenTheyAreTooLong)
{
    const auto Read = [](INT Version, INT Length) -> std::string
    {
        FOldFile File(Version);
        // From version 64 on, the length comes first and includes the closing zero. Six bits go
        // into the first byte, where 0x40 announces another: 127 letters give 128, stored as 0x40,
        // 0x02.
        if (Version >= 64)
            File.Put(BYTE(0x40 | ((Length + 1) & 0x3F)), BYTE((Length + 1) >> 6));
        for (INT i = 0; i < Length; i++)
            File.Put('x');
        File.Put('\0', 0x70000);
        FNameEntry Entry;
        try
        {
            File.Reader << Entry;
        }
        catch (const TCHAR* Text)
        {
            return "refused";
        }
        EXPECT_EQ(Entry.Flags, 0x70000u);
        return Narrow(Entry.Name);
    };
    for (const INT Version : {63, 64})
    {
        // 127 letters and the closing zero make 128 characters, the most that is accepted in
        // either format.
        EXPECT_EQ(Read(Version, 127), std::string(127, 'x'));
        EXPECT_EQ(Read(Version, 128), "refused");
    }
}

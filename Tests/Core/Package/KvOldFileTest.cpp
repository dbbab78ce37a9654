// Loading files of old package versions, whose format differs from today's.

#include "KvPropertyFixture.h"
#include "KvProbe.h"

// Writes values in the layout of old packages by hand and loads them through today's serialization
// code, which must choose the old format by the version. Put appends to Bytes, and Reader, bound
// to the same Bytes, reports the given version as ArVer and reads what was put. Each value takes
// the size of its C++ type, so a test must choose INT, _WORD or BYTE to match the format.
class FOldFile
{
public:
    // Bytes must stay declared before Writer and Reader, since members are initialized in the
    // order of declaration.
    explicit FOldFile(INT Version) : Writer(Bytes), Reader(Bytes, Version) {}

    template<class... T>
    FOldFile& Put(T... Values)
    {
        ((Writer << Values), ...);
        return *this;
    }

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
        // The eleven INTs take 44 bytes, so the GUIDs start at offset 44, the last value here. The
        // last GUID counts, or zeros if there is none, and the reader has to return to 44 after
        // the list.
        File.Put(INT(PACKAGE_FILE_TAG), 67, 0, 5, 64, 7, 64, 0, 64, GuidCount, 44);
        for (INT i = 1; i <= GuidCount; i++)
            File.Put(i, i, i, i);
        FKalvexfileSummary Summary;
        File.Reader << Summary;
        EXPECT_TRUE(Summary.Guid ==
                    (FGuid{DWORD(GuidCount), DWORD(GuidCount), DWORD(GuidCount), DWORD(GuidCount)}));
        ASSERT_EQ(Summary.Generations.Num(), 1);
        EXPECT_EQ(Summary.Generations(0).ExportCount, 7);
        EXPECT_EQ(Summary.Generations(0).NameCount, 5);
        EXPECT_EQ(File.Reader.Tell(), 44);
    }
}

TEST_F(FObjectTest, NamesAreRefusedWhenTheyAreTooLong)
{
    const auto Read = [](INT Version, INT Length) -> std::string
    {
        FOldFile File(Version);
        // From version 64 on, a length that includes the terminating zero precedes the text, in
        // two bytes with the low six bits first. For 127 letters it is 128: 0x40, then 2.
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
        return appToUtf8(Entry.Name);
    };
    for (const INT Version : {63, 64})
    {
        EXPECT_EQ(Read(Version, 127), std::string(127, 'x'));
        EXPECT_EQ(Read(Version, 128), "refused");
    }
}

// Loads fields (properties, functions and classes) in the format of old package versions. The test creates
// the fields first, and then loads the old data into them. The data contains no references to other objects,
// so the fields keep the references with which they were created.
TEST_F(FPropertyTest, OldFieldsTellMoreOrLess)
{
    UClass* Class = new (Package, TEXT("Old")) UClass(UObject::StaticClass());
    UFunction* Function = new (Class, TEXT("Jump")) UFunction(nullptr);
    UProperty* Height = Add<UIntProperty>(Function, TEXT("Height"));
    const auto Read = [](UField* Field, FOldFile& File)
    {
        Field->Serialize(File.Reader);
        EXPECT_TRUE(File.Reader.AtEnd());
    };

    const DWORD Flags = PROP_Parm | PROP_Replicated;
    for (const INT Version : {61, 62})
    {
        FOldFile File(Version);
        Read(Height, File.Put(1, Flags | PROP_ClearedInOldPackages, _WORD(5)));
        EXPECT_EQ(Height->PropertyFlags, Version == 61 ? Flags : Flags | PROP_ClearedInOldPackages);
        EXPECT_EQ(Height->RepOffset, 5);
    }

    const auto PutStruct = [](FOldFile& File) { File.Put(1, 2, 2, BYTE(EX_Return), BYTE(EX_Nothing)); };
    for (const INT Version : {63, 64})
    {
        FOldFile File(Version);
        PutStruct(File);
        if (Version == 63)
            File.Put(_WORD(99), _WORD(0), BYTE(98), BYTE(7), _WORD(97), DWORD(FUNC_Net), _WORD(6));
        else
            File.Put(_WORD(0), BYTE(7), DWORD(FUNC_Net), _WORD(6));
        Read(Function, File);
        EXPECT_EQ(Function->Line, 1);
        EXPECT_EQ(Function->OperPrecedence, 7);
        EXPECT_EQ(Function->RepOffset, 6);
        // Computed from Height, the one int parameter, rather than taken from the decoys 97 to 99
        // in the file of version 63.
        EXPECT_EQ(Function->NumParms, 1);
        EXPECT_EQ(Function->ParmsSize, 4);
        EXPECT_EQ(Function->ReturnValueOffset, 0xFFFF);
    }

    // Version 62 comes first: loading 61 sets RF_Public, which would still be set afterwards and
    // spoil the check for 62.
    for (const INT Version : {62, 61})
    {
        Class->ClassWithin = UPackage::StaticClass();
        Class->ClassConfigName = NAME_User;
        FOldFile File(Version);
        File.Put(0, 0, 0, QWORD(1), ~QWORD(0), _WORD(0xFFFF), 0);
        // Only version 61 has this value. If it weren't skipped, flags and GUID would be read from
        // the wrong place.
        if (Version == 61)
            File.Put(12345);
        File.Put(DWORD(CLASS_Config), 1, 2, 3, 4, BYTE(0), BYTE(0));
        Read(Class, File);
        EXPECT_EQ(Class->ClassFlags, CLASS_Config);
        EXPECT_EQ(Class->ClassGuid.D, 4u);
        EXPECT_EQ(Class->ClassWithin, Version == 61 ? UObject::StaticClass() : UPackage::StaticClass());
        EXPECT_EQ(Class->ClassConfigName, Version == 61 ? NAME_System : NAME_User);
        EXPECT_EQ((Class->GetFlags() & RF_Public) != 0, Version == 61);
    }
}

// Native members that are declared to script.

#include "KvMemberTable.h"
#include "KvScriptFixture.h"

// Checks that the property table a native class declares for script matches its C++ memory layout,
// and that defaults and function names behave once declared. KvEveryKindMembers.h is included
// twice, as the body of UEveryKind and as the rows of its table, so one list feeds both sides and
// the position of KvMemberRows.h between them matters. ExportNativeClass then compares sizes and
// places, and stops with a fatal error when they differ.
class KV_EXPORT KV_RECORD UEveryKind : public UObject, public FExec
{
    KV_OBJECT_CLASS(UEveryKind, UObject, 0)
public:
#include "KvEveryKindMembers.h"
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override
    {
        return 0;
    }
};
KV_IMPLEMENT_CLASS(UEveryKind)

struct FTwoMembers
{
    // UObject takes 40 bytes here, so First lies at 40 and Second at 44, and the whole class has
    // 48; the fatal messages below depend on these numbers.
    INT First, Second;
};
class KV_EXPORT KV_RECORD UShortTable : public UObject, public FTwoMembers
{
    KV_OBJECT_CLASS(UShortTable, UObject, 0)
};
KV_IMPLEMENT_CLASS(UShortTable)
class KV_EXPORT KV_RECORD UMixedTable : public UObject, public FTwoMembers
{
    KV_OBJECT_CLASS(UMixedTable, UObject, 0)
};
KV_IMPLEMENT_CLASS(UMixedTable)

#include "KvMemberRows.h"

using FMemberTableTest = FScriptTest;

TEST_F(FMemberTableTest, ScriptFindsEveryMember)
{
    DeclareEnum(UObject::StaticClass(), TEXT("ESheerAxis"), GetNames(ESheerAxis()));
    UClass* Class = UEveryKind::StaticClass();
    TMemberTable<UEveryKind> Members;
#include "KvEveryKindMembers.h"
    ExportNativeClass(Class); // proves the places

    std::vector<std::string> Declarations;
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        FStringOutputDevice Out;
        It->ExportCpp(Out, 0, 0);
        Declarations.push_back(appToUtf8(*Out));
    }
    // Order counts as well as content. INT FExec stands for the second base class, whose memory
    // precedes the listed members.
    EXPECT_THAT(Declarations,
                testing::ElementsAre("INT FExec", "BYTE Small", "BITFIELD bFirst:1", "BITFIELD bSecond:1",
                                     "BYTE Axis", "BYTE Bytes[2]", "FLOAT Ratio", "FName Label",
                                     "FStringNoInit Text", "class UObject* Friend", "class UClass* Kind",
                                     "TArray<FString> Lines", "FVector Corners[2]", "BITFIELD bLast:1",
                                     "INT Count"));
    const UByteProperty* Axis = CastChecked<UByteProperty>(FindField(Class, TEXT("Axis")));
    ASSERT_TRUE(Axis->Enum);
    // Looks the name up by the C++ value, so the script enum must keep the C++ order.
    EXPECT_EQ(Axis->Enum->Names(SHEER_ZY), FName(TEXT("SHEER_ZY")));
    EXPECT_EQ(FindField(Class, TEXT("Small"))->Category, FName(TEXT("Looks")));
}

TEST_F(FMemberTableTest, DefaultsReachTheClassesBelow)
{
    UClass* Base = DeclareClass(Package, TEXT("Base"), UObject::StaticClass(), {TEXT("string Text")});
    UClass* Own = DeclareClass(Package, TEXT("Own"), Base);
    SetDefault(Own, TEXT("Text"), TEXT("own"));
    UClass* Heir = DeclareClass(Package, TEXT("Heir"), Base);
    // Base changes after both subclasses exist, so the new text has to be passed down to Heir,
    // while Own keeps the value it set itself.
    SetDefault(Base, TEXT("Text"), TEXT("new"));
    EXPECT_EQ(Field<FString>(New(Base), TEXT("Text")), TEXT("new"));
    EXPECT_EQ(Field<FString>(New(Heir), TEXT("Text")), TEXT("new"));
    EXPECT_EQ(Field<FString>(New(Own), TEXT("Text")), TEXT("own"));
}

TEST_F(FMemberTableTest, AWrongTableIsRefused)
{
    {
        TMemberTable<UShortTable> Members;
        KV_VAR(INT, First, "")
    }
    // Second has no row, so script counts 40 + 4 = 44 bytes.
    EXPECT_EQ(Fatal([] { ExportNativeClass(UShortTable::StaticClass()); }),
              "Class ScriptTest.ShortTable has 44 bytes in script, 48 in native code");
    {
        // Both members have rows but in the wrong order; the size is right at 48, so only the
        // comparison of places can notice it.
        TMemberTable<UMixedTable> Members;
        KV_VAR(INT, Second, "")
        KV_VAR(INT, First, "")
    }
    EXPECT_EQ(Fatal([] { ExportNativeClass(UMixedTable::StaticClass()); }),
              "IntProperty ScriptTest.MixedTable.Second is at 40 (0) in script, at 44 (0) in native code");
}

// A second field in the first one's memory would close the list of fields to a ring.
TEST_F(FMemberTableTest, NothingIsDeclaredTwice)
{
    UClass* Class = DeclareClass(Package, TEXT("Door"), UObject::StaticClass());
    const auto Declare = [&](const TCHAR* Function) { FFunctionBuilder(Class, Function).Finish(); };
    Declare(TEXT("void Open()"));
    Declare(TEXT("void Close()"));
    // Another return type and parameter list don't help: the name alone decides, as there is no
    // overloading.
    EXPECT_EQ(Fatal([&] { Declare(TEXT("int Open(int Width)")); }),
              "Function TestPackage.Door.Open is declared twice");
}

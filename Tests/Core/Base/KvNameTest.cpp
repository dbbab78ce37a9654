/*
 * Checks the table behind FName: how a text finds or makes an entry, which spelling the entry
 * keeps, how a freed number is given out again, and how the table stops and starts. The mode
 * passed to the constructor decides whether an unknown text gives None or a new entry. The last
 * test shuts the table down and must start it again before it makes another name.
 */
#include "KvCoreTest.h"

class FNameTest : public FCoreTest
{
};

TEST_F(FNameTest, IgnoresCaseOfAscii)
{
    // The empty text stands for None too, so even the adding modes return None for it.
    for (const TCHAR* Text : {TEXT("none"), TEXT("None"), TEXT("NONE"), TEXT("")})
        for (const EFindName Mode : {NAMEFIND_Find, NAMEFIND_Add, NAMEFIND_AddNative, NAMEFIND_AddLowest})
            EXPECT_EQ(FName(Text, Mode), NAME_None);
    EXPECT_EQ(FName(TEXT("DEVLOAD"), NAMEFIND_Find), NAME_DevLoad);
    EXPECT_EQ(FName(TEXT("Missing"), NAMEFIND_Find), NAME_None);

    const FName Foo(TEXT("Foo"));
    EXPECT_EQ(FName(TEXT("FOO"), NAMEFIND_Find), Foo);
    EXPECT_EQ(FString(*Foo), TEXT("Foo"));
    // The two texts differ only in the case of a letter outside ASCII, which isn't folded, so they
    // are two names.
    EXPECT_NE(FName(TEXT("na\u00EFve")), FName(TEXT("NA\u00CFVE")));
}

TEST_F(FNameTest, AddLowestKeepsTheSpellingThatSortsFirst)
{
    // LOW replaces Low because O sorts before o. The later low sorts behind LOW and changes
    // nothing. appStrcmp is needed here because comparing the names would ignore case.
    const std::pair<const TCHAR*, const TCHAR*> Steps[] = {
        {TEXT("Low"), TEXT("Low")}, {TEXT("LOW"), TEXT("LOW")}, {TEXT("low"), TEXT("LOW")}};
    for (const auto& [Given, Kept] : Steps)
        EXPECT_EQ(appStrcmp(*FName(Given, NAMEFIND_AddLowest), Kept), 0) << appToUtf8(Given);
}

TEST_F(FNameTest, NumbersAreUsedAgain)
{
    const INT Index = FName(TEXT("Short1")).GetIndex();
    FName::DeleteEntry(Index);
    EXPECT_EQ(FName::GetEntry(Index), nullptr);
    EXPECT_EQ(FName(TEXT("Short1"), NAMEFIND_Find), NAME_None);
    // Short2 must be a new name: only a new entry can take the freed number.
    EXPECT_EQ(FName(TEXT("Short2")).GetIndex(), Index);

    const FName Native(TEXT("Native1"), NAMEFIND_AddNative);
    for (const INT Permanent : {INT(NAME_Core), Native.GetIndex()})
        EXPECT_THAT(Fatal([&] { FName::DeleteEntry(Permanent); }),
                    testing::HasSubstr("Assertion failed: !(NameEntry->Flags & RF_Native) "));
    EXPECT_EQ(FString(*FName(NAME_Core)), TEXT("Core"));
}

TEST_F(FNameTest, CutsTextsThatNoPackageHolds)
{
    // The text is 299 blanks and an x, so the part that is kept is 127 blanks.
    const FString Long = FString(TEXT("x")).LeftPad(300);
    // The order matters. The first Find runs before the cut name exists, so both lookups give
    // None. After Add, the same Find must reach the entry through the long text and through the
    // cut one.
    for (const EFindName Mode : {NAMEFIND_Find, NAMEFIND_Add, NAMEFIND_Find, NAMEFIND_AddLowest})
    {
        const FName Name(*Long, Mode);
        EXPECT_EQ(Name == NAME_None, FName(*Long.Left(127), NAMEFIND_Find) == NAME_None);
        EXPECT_LE(appStrlen(*Name), 127);
    }
    EXPECT_EQ(FName(*Long, NAMEFIND_Find), FName(*Long.Left(127), NAMEFIND_Find));
    EXPECT_EQ(appStrlen(*FName(*Long)), 127);
}

TEST_F(FNameTest, StartsAndStops)
{
    FName::StaticExit();
    // Without the table, SafeString gives a fixed text, while making a name is fatal.
    EXPECT_EQ(FString(FName::SafeString(NAME_Log)), TEXT("Uninitialized"));
    EXPECT_EQ(Fatal([] { FName(TEXT("Early")); }), "FName constructed before FName::StaticInit");
    FName::StaticInit();
    EXPECT_EQ(FName::GetMaxNames(), 261);
    EXPECT_EQ(FName(TEXT("All")), NAME_All);
    EXPECT_THAT(Fatal([] { FName::StaticInit(); }), testing::HasSubstr("Initialized==0"));
    EXPECT_THAT(Log.Of(NAME_Init), testing::ElementsAre("Name subsystem initialized"));
    EXPECT_THAT(Log.Of(NAME_Exit), testing::ElementsAre("Name subsystem shut down"));
}

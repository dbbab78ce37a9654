/*
 * Makes sample packages, loads them and compares properties of many kinds with the values expected
 * after a trip through a file. Then it saves both packages again and compares the new files with
 * the old ones. The making runs inside InProcess, which must return 0 before anything is loaded.
 */
#include "KvSamplePackages.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(FSamplePackagesTest, EveryKindOfValueComesBackAndIsSavedTheSame)
{
    ASSERT_EQ(InProcess([&] { MakePackages(); }), 0);

    UPackage* World = Cast<UPackage>(UObject::LoadPackage(nullptr, TEXT("World")));
    ASSERT_TRUE(World);
    UObject* First = FindObject<UObject>(World, TEXT("First"));
    UObject* Second = FindObject<UObject>(World, TEXT("Group.Second"));
    ASSERT_TRUE(First && Second);
    EXPECT_EQ(Narrow(First->GetClass()->GetPathName()), "Types.Thing");
    EXPECT_EQ(At<BYTE>(First, TEXT("Color")), 2);
    EXPECT_EQ(At<INT>(First, TEXT("Numbers"), 0), -1);
    EXPECT_EQ(At<INT>(First, TEXT("Numbers"), 1), 0);
    EXPECT_EQ(At<INT>(First, TEXT("Numbers"), 299), 299);
    // The flag is a single bit of a DWORD: 2 means that the second bit is set and the first is
    // clear.
    EXPECT_EQ(At<DWORD>(First, TEXT("bFirst")), 2u);
    EXPECT_EQ(At<FLOAT>(First, TEXT("Ratio")), 0.1f);
    EXPECT_EQ(Narrow(At<UObject*>(First, TEXT("Friend"))->GetFullName()), "Thing Types.Far");
    EXPECT_EQ(At<UObject*>(First, TEXT("Kind")), First->GetClass());
    EXPECT_EQ(At<FName>(First, TEXT("Label")), FName(TEXT("Some label")));
    // The last letter, U+0416, doesn't fit in one byte, so the text must be stored with wider
    // characters.
    EXPECT_EQ(At<FString>(First, TEXT("Words")), FString(TEXT("W\u00F6rter \u0416")));
    EXPECT_EQ(At<FPair>(First, TEXT("Pairs"), 0).Number, 0);
    EXPECT_EQ(At<FPair>(First, TEXT("Pairs"), 1).Number, 7);
    EXPECT_EQ(At<FPair>(First, TEXT("Pairs"), 1).Text, FString(TEXT("seven")));
    EXPECT_THAT(ItemsOf(At<TArray<FString>>(First, TEXT("Lines"))),
                ElementsAre(FString(TEXT("one")), FString(), FString(TEXT("three"))));
    // A fixed array lies in the object itself, so its third element is found by counting on from
    // the first.
    EXPECT_EQ((&At<FLOAT>(First, TEXT("Fixed")))[2], 2.5f);
    EXPECT_EQ(At<UObject*>(Second, TEXT("Friend")), First);
    EXPECT_EQ(At<FString>(Second, TEXT("Words")), FString(TEXT("default")));
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre());

    // Types was read as far as World needs it.
    UPackage* Types = Cast<UPackage>(UObject::LoadPackage(nullptr, TEXT("Types")));
    for (UPackage* Loaded : {World, Types})
    {
        const std::string Name = Narrow(Loaded->GetName()) + ".kv";
        // The old bytes must be read before Save, which writes to the same file.
        const std::string Original = ReadPackage(Name);
        EXPECT_TRUE(Save(Loaded));
        EXPECT_EQ(ReadPackage(Name), Original) << Name;
    }
}

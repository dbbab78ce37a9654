// A class that is loaded again after its package has changed.

#include "KvPackageFixture.h"

class FClassReloadTest : public FPackageTest
{
protected:
    // Types.Base, and Kids.Derived below it
    static void SaveClasses(std::initializer_list<const TCHAR*> Members)
    {
        InProcess(
            [&]
            {
                UClass* Base =
                    DeclareClass(NewPackage(TEXT("Types")), TEXT("Base"), UObject::StaticClass(), Members);
                UClass* Derived = DeclareClass(NewPackage(TEXT("Kids")), TEXT("Derived"), Base,
                                               {TEXT("string Own"), TEXT("object Friend")});
                SetDefault(Derived, TEXT("Own"), TEXT("of Derived"));
                SetDefault(Derived, TEXT("A"), TEXT("5"));
                EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
                EXPECT_TRUE(Save(NewPackage(TEXT("Kids"))));
            });
    }
    static UObject* Reload(const TCHAR* Name)
    {
        UObject::ResetLoaders(NewPackage(Name), 0, 1);
        return UObject::LoadPackage(nullptr, Name);
    }
    static std::string OwnOf(UObject* Object) { return appToUtf8(*Field<FString>(Object, TEXT("Own"))); }
};

TEST_F(FClassReloadTest, ClassesBelowFollowNewMembers)
{
    SaveClasses({TEXT("int A")});
    UClass* Derived = LoadObject<UClass>(nullptr, TEXT("Kids.Derived"), nullptr, 0);
    ASSERT_TRUE(Derived);
    const INT OldSize = Derived->GetPropertiesSize();

    SaveClasses({TEXT("string New"), TEXT("int A"), TEXT("int Numbers[20]")});
    ASSERT_TRUE(Reload(TEXT("Types")));
    EXPECT_EQ(Derived->GetPropertiesSize(), OldSize + 12 + 80);
    UObject* Object = NewObject(Derived, Package, TEXT("Object"));
    EXPECT_EQ(OwnOf(Object), "of Derived");
    EXPECT_EQ(Field<INT>(Object, TEXT("A")), 5);
    EXPECT_EQ(Field<INT>(Object, TEXT("Numbers"), 19), 0);
}

TEST_F(FClassReloadTest, ObjectsStandInTheWayOfNewMembersOnly)
{
    SaveClasses({TEXT("int A"), TEXT("int B")});
    UClass* Derived = LoadObject<UClass>(nullptr, TEXT("Kids.Derived"), nullptr, 0);
    UObject* Object = NewObject(Derived, Package, TEXT("Object"));
    Field<FString>(Object, TEXT("Own")) = TEXT("of the object");
    EXPECT_TRUE(Reload(TEXT("Types")));

    const std::initializer_list<const TCHAR*> Changes[] = {
        {TEXT("int A"), TEXT("int B"), TEXT("string New")},
        {TEXT("int A")},
        {TEXT("int B"), TEXT("int A")},
        {TEXT("int A"), TEXT("int B[2]")},
        {TEXT("int A"), TEXT("float B")},
    };
    for (const auto& Members : Changes)
    {
        SaveClasses(Members);
        EXPECT_FALSE(Reload(TEXT("Types"))) << Members.size();
    }
    EXPECT_EQ(OwnOf(Object), "of the object");
    EXPECT_EQ(OwnOf(Derived->GetDefaultObject()), "of Derived");
}

// Loaded packages under the collector: classes from files go with their objects and their readers.

#include "../Package/KvSamplePackages.h"

using testing::Contains;
using testing::ContainsRegex;

TEST_F(FSamplePackagesTest, CollectingFreesLoadedClassesWithTheirObjectsAndReaders)
{
    ASSERT_EQ(InProcess([&] { MakePackages(); }), 0);
    GSys->AddToRoot(); // it knows where packages are
    const INT OldLoaders = UObject::GObjLoaders.Num();
    for (INT Times = 0; Times < 2; Times++)
    {
        ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("World")));
        FTestLog Answer;
        UObject::StaticExec(TEXT("OBJ LINKERS"), Answer);
        EXPECT_THAT(Answer.Of(NAME_Log),
                    Contains(ContainsRegex("^World.kv .Package World.: Names=[0-9]+ .0K/0K. Imports=[0-9]+ "
                                           ".0K. Exports=3 .0K. Gen=1 Lazy=0$")));
        UObject::CollectGarbage(RF_Native);
        EXPECT_EQ(UObject::StaticFindObject(nullptr, nullptr, TEXT("Types")), nullptr);
        EXPECT_EQ(UObject::GObjLoaders.Num(), OldLoaders);
    }
}

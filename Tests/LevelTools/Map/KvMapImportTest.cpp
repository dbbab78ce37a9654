// Maps written as text.

#include "KvEngineTest.h"
#include "KvMapText.h"
#include "KvMathTest.h"

using FMapImportTest = FEngineTest;

TEST_F(FMapImportTest, ATextBecomesALevel)
{
    GIsEditor = 1;
    UPackage* Map = UObject::CreatePackage(nullptr, TEXT("Map"));
    TArray<FMapMistake> Mistakes;
    ULevel* Level = ImportMap(Map,
                              TEXT("Class=LevelInfo Name=LevelInfo0 Title=\"In // out\" // with a door\n"
                                   "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,512,256,128)\n"
                                   "Class=Mover Name=Door Box=(240,0,0,272,256,128) KeyOffsets(1)=(Z=100)\n"
                                   "Class=PlayerStart Name=Start Location=(64,128,45)\n"
                                   "\n"
                                   "Class=Nothing Name=Nobody\n"
                                   "Class=PathNode Name=Far Location=(400,128,45) NoSuchMember=1\n"),
                              Mistakes);
    ASSERT_EQ(Mistakes.Num(), 2);
    EXPECT_EQ(Mistakes(0).Line, 6);
    EXPECT_EQ(Mistakes(1).Line, 7);

    EXPECT_EQ(Level->GetLevelInfo()->Title, TEXT("In // out"));
    const AMover* Door = FindObject<AMover>(Map, TEXT("Door"));
    ASSERT_TRUE(Door);
    EXPECT_THAT(Door->Location, IsNear(FVector(256, 128, 64)));
    EXPECT_THAT(Door->KeyBase, IsNear(FVector(256, 128, 64)));
    EXPECT_THAT(Door->KeyOffsets[1], IsNear(FVector(0, 0, 100)));
    EXPECT_GT(Door->Brush->Nodes.Num(), 0); // it is solid
    EXPECT_TRUE(Level->Model->FastLineCheck(FVector(64, 128, 45), FVector(400, 128, 45)));
    EXPECT_FALSE(Level->Model->FastLineCheck(FVector(64, 128, 45), FVector(64, 128, 200)));
}

// Without it the brush would have a hole, or no shape at all.
TEST_F(FMapImportTest, APolygonWithoutAnEndIsAMistakeOfItsActor)
{
    GIsEditor = 1;
    UPackage* Map = UObject::CreatePackage(nullptr, TEXT("Map"));
    TArray<FMapMistake> Mistakes;
    ImportMap(Map,
              TEXT("Class=LevelInfo Name=LevelInfo0\n"
                   "Class=Brush Name=Room Operation=Subtract\n"
                   "Begin Polygon\nVertex 0,0,0\nVertex 9,0,0\nVertex 0,9,0\n"
                   "Class=PathNode Name=Far Location=(400,128,45)\n"),
              Mistakes);
    ASSERT_EQ(Mistakes.Num(), 1);
    EXPECT_EQ(Mistakes(0).Line, 2);
    EXPECT_FALSE(FindObject<ABrush>(Map, TEXT("Room")));
    EXPECT_TRUE(FindObject<APathNode>(Map, TEXT("Far")));
}

// Tests how players travel between maps.

#include <gmock/gmock.h>

#include "KvGameFixture.h"

static INT CountObjects()
{
    INT Count = 0;
    for (FObjectCursor It(UObject::StaticClass()); It; ++It)
        Count++;
    return Count;
}

TEST_F(FGameTest, PlayersGoToAnotherMapAndBack)
{
    Play(u"Entry?Name=Ann",
         [&]
         {
             INT NumObjects = 0;
             for (INT i = 0; i < 6; i++)
             {
                 for (const TCHAR* Address : {TEXT("open Cellar"), TEXT("open Entry?entry")})
                 {
                     Viewport->Exec(Address);
                     Tick(2);
                     ASSERT_TRUE(Viewport->Actor);
                     EXPECT_EQ(Viewport->Actor->XLevel, Game->GLevel);
                     EXPECT_EQ(Viewport->Actor->PlayerReplicationInfo->PlayerName, TEXT("Ann"));
                     EXPECT_EQ(Game->GLevel == Game->GEntry, Address[5] == 'E');
                 }
                 if (i == 2)
                     NumObjects = CountObjects();
             }
             EXPECT_NEAR(CountObjects(), NumObjects, 20); // travelling leaks no objects
         });
}

TEST_F(FGameTest, ABadAddressLeavesThePlayerWhereHeIs)
{
    Play(u"Entry",
         [&]
         {
             const FString Maps = FString(appBaseDir()) + TEXT("..\\Maps\\");
             const std::filesystem::path Cellar = appToHostPath(*(Maps + TEXT("Cellar.kvnr")));
             std::ifstream File(Cellar, std::ios::binary);
             std::string Damaged(std::istreambuf_iterator<char>(File), {});
             ASSERT_GT(Damaged.size(), 1000u);
             WriteFile("Half.kvnr", Damaged.substr(0, Damaged.size() / 2));
             std::fill(Damaged.begin() + 64, Damaged.begin() + 400, char(0xee));
             WriteFile("Damaged.kvnr", Damaged);

             ULevel* Level = Game->GLevel;
             APlayerPawn* Pawn = Viewport->Actor;
             const FString DamagedMap = appFromHostPath((Scratch / "Damaged.kvnr").c_str());
             for (const FString& Address :
                  {FString(TEXT("Nowhere")), DamagedMap, FString(TEXT("Cellar?Game=VGame.NoSuchGame")),
                   FString(TEXT("127.0.0.1?Password=open sesame")), FString(TEXT("Nowhere.kalvex"))})
             {
                 Viewport->Exec(*(FString(TEXT("open ")) + Address));
                 Tick(2);
                 EXPECT_EQ(Game->GLevel, Level);
                 EXPECT_EQ(Viewport->Actor, Pawn);
                 EXPECT_NE(Pawn->ProgressLines[0], TEXT("")) << appToUtf8(*Address);
                 Pawn->ProgressLines[0].Empty();
             }
             Viewport->Exec(*(FString(TEXT("open ")) + appFromHostPath((Scratch / "Half.kvnr").c_str())));
             Tick(2);
             EXPECT_THAT(appToUtf8(*Pawn->ProgressLines[1]),
                         testing::EndsWith("Half.kvnr is no package file, or is damaged"));
         });
}

TEST_F(FGameTest, AServerTravelsWhenItsScriptHasRun)
{
    const auto Act = [&]
    {
        UPackage* Package = UObject::CreatePackage(nullptr, TEXT("TestClasses"));
        TArray<FClassSource> Sources;
        Sources.AddItem(
            {TEXT("Guide"), TEXT("class Guide expands Info;\n"
                                 "void Tick(float DeltaTime) { ConsoleCommand(\"open Cellar\"); }\n")});
        CompileClasses(Package, Sources, {&Package, 1});
        ASSERT_TRUE(Game->GLevel->SpawnActor(FindObject<UClass>(Package, TEXT("Guide"))));
        Tick();
        EXPECT_EQ(GetMap(), TEXT("Cellar"));
        // DISCONNECT takes a player back to the entry level, which his game has loaded at its start. A
        // dedicated server has no entry level, so it must stay on its current map.
        Game->Exec(TEXT("DISCONNECT"));
        EXPECT_EQ(GetMap(), TEXT("Cellar"));
    };
    Play(u"Entry -SERVER", Act, 1);
}

TEST_F(FGameTest, TheCellarHasAWayUpEvenForWhoBeginsThere)
{
    Play(u"Cellar",
         [&]
         {
             Find(TEXT("Up"))->eventTouch(Viewport->Actor);
             Tick(20);
             ASSERT_TRUE(Find(TEXT("Lift")));
             EXPECT_LT((Viewport->Actor->Location - Find(TEXT("StartAgain"))->Location).Size2D(), 2);
         });
}

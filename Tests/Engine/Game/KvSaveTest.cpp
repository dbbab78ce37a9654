// Saved games, and levels that keep their state while the player is elsewhere.

#include "KvGameFixture.h"
#include "Script/KvServerScript.h"
#include "World/KvBrushTracker.h"

class FSaveTest : public FGameTest
{
protected:
    INT CountItems()
    {
        INT Count = 0;
        for (const AInventory* Item = Viewport->Actor->Inventory; Item; Item = Item->Inventory)
            Count++;
        return Count;
    }
    INT CountMarks() // the decals on walls and floors
    {
        INT Count = 0;
        for (const FBspSurf& Surf : Game->GLevel->Model->Surfs)
            Count += Surf.Decals.Num();
        return Count;
    }
    INT CountDrops() // the particles of the map's fountain
    {
        AParticleFX* Jet = Find<AParticleFX>(TEXT("Jet"));
        return Jet && Jet->Update(0) ? Jet->ParticleList->Num() : 0;
    }
    void Travel(const TCHAR* URL)
    {
        Game->GLevel->GetLevelInfo()->eventServerTravel(URL, 1);
        for (INT i = 0; i < 20; i++)
            Game->Tick(0.01f);
    }
    UBOOL IsToldOfLoadingAtDeath()
    {
        APlayerPawn* Hero = Viewport->Actor;
        Hero->eventTakeDamage(1000, nullptr, Hero->Location, FVector(0, 0, 0), NAME_None);
        EXPECT_GE(Hero->ProgressLines[0].InStr(TEXT("you begin again")), 0);
        return Hero->ProgressLines[0].InStr(TEXT("F9")) >= 0;
    }
};

TEST_F(FSaveTest, AGameGoesOnWhereItWasSaved)
{
    Play(u"Wyldmoor",
         [&]
         {
             const FVector Point(200, 100, 60);
             APlayerPawn* Hero = Viewport->Actor;
             Hero->Health = 55;
             Game->GLevel->FarMoveActor(Hero, Point);
             Game->GLevel->DestroyActor(Find(TEXT("Prowler1")));
             const INT NumItems = CountItems(), NewestLine = Viewport->Console->NewestLine;
             Game->GLevel->SpawnActor(
                 UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("VGame.ScorchMark")),
                 NAME_None, nullptr, nullptr, FVector(200, 100, 10), FRotator(16384, 0, 0));
             ASSERT_GT(CountMarks(), 0);
             const INT NumDrops = CountDrops();
             ASSERT_GT(NumDrops, 20);
             Game->SaveGame(3);
             // Loads the saved game twice: first while the original game is running, then again in the loaded
             // game.
             for (INT i = 0; i < 2; i++)
             {
                 Viewport->Actor->Health = 7;
                 Game->GLevel->DestroyActor(Find(TEXT("Prowler2")));
                 Viewport->Exec(TEXT("LOADGAME 3"));
                 for (INT j = 0; j < 20; j++)
                     Game->Tick(0.01f);
                 Hero = Viewport->Actor;
                 ASSERT_TRUE(Hero);
                 EXPECT_EQ(Hero->Health, 55);
                 EXPECT_LT((Hero->Location - Point).Size2D(), 2);
                 EXPECT_FALSE(Find(TEXT("Prowler1")));
                 EXPECT_TRUE(Find(TEXT("Prowler2")));
                 EXPECT_EQ(CountItems(), NumItems);
                 EXPECT_GT(CountMarks(), 0);
                 EXPECT_NEAR(CountDrops(), NumDrops, 5);
                 EXPECT_EQ(Game->GLevel->GetLevelInfo()->ProgressAction, 0);
                 // loading doesn't show the greeting again
                 EXPECT_EQ(Viewport->Console->NewestLine, NewestLine);
             }

             // A level with downloaded script can't be saved: when the saved game is loaded, the script would
             // count as installed, and would no longer be restricted.
             UPackage* Map = CastChecked<UPackage>(Game->GLevel->GetOuter());
             Map->PackageFlags |= PKG_Downloaded;
             Game->SaveGame(4);
             EXPECT_EQ(GFileManager->FileSize(*(FString(appSaveSlotDir()) * TEXT("Save4.kvsa"))), -1);
             Map->PackageFlags &= ~PKG_Downloaded;

             // A missing or damaged save is refused with the reason, and the game goes on.
             const std::string File = appToHostPath(*(FString(appSaveSlotDir()) * TEXT("Save3.kvsa")));
             std::filesystem::resize_file(File, std::filesystem::file_size(File) - 100);
             ULevel* Level = Game->GLevel;
             for (const auto& [Command, Reason] : {std::pair(TEXT("LOADGAME 3"), TEXT("damaged")),
                                                   std::pair(TEXT("LOADGAME 4"), TEXT("no saved game"))})
             {
                 Viewport->Exec(Command);
                 for (INT j = 0; j < 20; j++)
                     Game->Tick(0.01f);
                 EXPECT_EQ(Game->GLevel, Level);
                 EXPECT_EQ(Viewport->Actor, Hero);
                 EXPECT_GE(Hero->ProgressLines[1].InStr(Reason), 0) << appToUtf8(*Hero->ProgressLines[1]);
             }

             // Saving the game replaces the damaged files. A copy of them must stay beside the save slot's
             // folder.
             const std::string Damaged = ReadFile(File);
             for (INT i = 0; i < 2; i++)
                 Game->SaveGame(3);
             const std::string Slot = appToHostPath(appSaveSlotDir());
             EXPECT_TRUE(ReadFile(Slot + ".kept/Save3.kvsa") == Damaged);
             EXPECT_FALSE(ReadFile(File) == Damaged);
             EXPECT_FALSE(std::filesystem::exists(Slot + ".kept2"));

             // A save that can be loaded in the end, for example with an installed package, needs no copy.
             const std::string Good = ReadFile(File);
             for (const std::string& Content : {Damaged, Good})
             {
                 WriteFile(File, Content);
                 Viewport->Exec(TEXT("LOADGAME 3"));
                 for (INT j = 0; j < 20; j++)
                     Game->Tick(0.01f);
             }
             Game->SaveGame(3);
             EXPECT_FALSE(std::filesystem::exists(Slot + ".kept2"));
         });
}

TEST_F(FSaveTest, ActorsOfADamagedGameFindTheirZones)
{
    Play(u"Wyldmoor",
         [&]
         {
             AActor* Lamp = Find(TEXT("Fire"));
             const FPointRegion Region = Lamp->Region;
             Lamp->Region = FPointRegion(nullptr, INDEX_NONE, 255);
             Game->SaveGame(3);
             Lamp->Region = Region;
             Viewport->Exec(TEXT("LOADGAME 3"));
             Tick(20);
             Lamp = Find(TEXT("Fire"));
             EXPECT_TRUE(Lamp->Region.Zone);
             EXPECT_EQ(Lamp->Region.ZoneNumber, Region.ZoneNumber);
         });
}

// The rules can name no first weapon.
TEST_F(FSaveTest, WhoCarriesNothingIsGreetedOnlyOnce)
{
    Play(u"Wyldmoor",
         [&]
         {
             AGameInfo* Rules = Game->GLevel->GetLevelInfo()->Game;
             for (UObject* Each : {static_cast<UObject*>(Rules), Rules->GetClass()->GetDefaultObject()})
                 Field<UObject*>(Each, TEXT("FirstWeapon")) = nullptr;
             while (Viewport->Actor->Inventory)
                 Game->GLevel->DestroyActor(Viewport->Actor->Inventory);
             const INT NewestLine = Viewport->Console->NewestLine;
             Game->SaveGame(3);
             Viewport->Exec(TEXT("LOADGAME 3"));
             Tick(20);
             EXPECT_EQ(CountItems(), 0);
             Travel(TEXT("Cellar"));
             EXPECT_EQ(GetMap(), TEXT("Cellar"));
             EXPECT_EQ(CountItems(), 0);
             EXPECT_EQ(Viewport->Console->NewestLine, NewestLine);
         });
}

// A player gets to the entry level when a demo or a connection ends. There, he can load a saved game or begin a
// new one.
TEST_F(FSaveTest, TheEntryLevelLoadsAGameOnlyWhenAsked)
{
    Play(u"Wyldmoor",
         [&]
         {
             const FString Demo = appFromHostPath((Scratch / "Walk").c_str());
             Viewport->Exec(*(FString(TEXT("DEMOREC ")) + Demo));
             Tick(5);
             Viewport->Exec(TEXT("STOPDEMO"));
             Game->GLevel->DestroyActor(Find(TEXT("Prowler1")));
             Game->Exec(TEXT("SAVEPACTORS"));
             Game->SaveGame(0);
             for (const TCHAR* Command : {TEXT("QuickLoad"), TEXT("open Wyldmoor"), TEXT("QuickLoad")})
             {
                 Viewport->Exec(TEXT("DISCONNECT"));
                 Tick(20);
                 ASSERT_EQ(Game->GLevel, Game->GEntry);
                 Game->LastBrowseURL =
                     FURL(nullptr, TEXT("127.0.0.1/Cellar"), TRAVEL_Absolute); // he was there
                 Viewport->Exec(Command);
                 Tick(20);
                 ASSERT_NE(Game->GLevel, Game->GEntry) << appToUtf8(Command);
                 EXPECT_EQ(Find(TEXT("Prowler1")) != nullptr, *Command == 'o');
             }

             // The same from a demo, or from a server
             for (const TCHAR* Command : {TEXT("LOADGAME 0"), TEXT("open Wyldmoor")})
             {
                 Viewport->Exec(*(FString(TEXT("DEMOPLAY ")) + Demo));
                 for (INT i = 0; i < 100 && !Game->GLevel->IsPlayingDemo(); i++)
                     Tick();
                 ASSERT_TRUE(Game->GLevel->IsPlayingDemo());
                 Viewport->Exec(Command);
                 Tick(20);
                 EXPECT_TRUE(Find(TEXT("Lift"))) << appToUtf8(Command);
                 EXPECT_EQ(Find(TEXT("Prowler1")) != nullptr, *Command == 'o');
             }
         });
}

TEST_F(FSaveTest, AHostWhoLeavesHisServerPlaysAlone)
{
    Play(u"Wyldmoor?Listen",
         [&]
         {
             Game->SaveGame(0);
             for (const TCHAR* Command : {TEXT("QuickLoad"), TEXT("open Cellar")})
             {
                 Viewport->Exec(TEXT("DISCONNECT"));
                 Tick(2);
                 Viewport->Exec(Command);
                 Tick(20);
                 ASSERT_NE(Game->GLevel, Game->GEntry);
                 EXPECT_EQ(Game->GLevel->GetLevelInfo()->NetMode, NET_Alone) << appToUtf8(Command);
                 Viewport->Exec(TEXT("open Cellar?Listen"));
                 Tick(2);
                 EXPECT_EQ(Game->GLevel->GetLevelInfo()->NetMode, NET_Listen);
             }
         });
}

// Whether other players can join depends on how the saved game is loaded, not on how it was saved. That also holds for
// the next levels.
TEST_F(FSaveTest, ASavedGameGoesOnAloneOrWithGuests)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto GetMode = [&] { return INT(Game->GLevel->GetLevelInfo()->NetMode); };
             const auto Arrive = [&]
             {
                 Game->GLevel->GetLevelInfo()->Title = TEXT("Old");
                 Tick();
                 Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0; // a host waits for his guests
                 Tick(5);
                 ASSERT_NE(Game->GLevel->GetLevelInfo()->Title, TEXT("Old"));
             };
             const auto GoOn = [&](INT Mode)
             {
                 Viewport->Exec(TEXT("LOADGAME 0"));
                 Arrive();
                 EXPECT_EQ(GetMode(), Mode);
                 Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Cellar"), 1);
                 Arrive();
                 EXPECT_EQ(GetMode(), Mode);
             };
             Game->SaveGame(0);
             Viewport->Exec(TEXT("open Wyldmoor?Listen"));
             Tick(2);
             ASSERT_EQ(GetMode(), NET_Listen);
             GoOn(NET_Listen);
             Game->SaveGame(0);
             Viewport->Exec(TEXT("DISCONNECT"));
             Tick(2);
             GoOn(NET_Alone);
         });
}

TEST_F(FSaveTest, AHostCanStartWithASavedGame)
{
    Play(u"Cellar?Listen -LOAD=0",
         [&]
         {
             EXPECT_EQ(GetMap(), TEXT("Cellar"));
             Game->SaveGame(0);
             Game->GLevel->GetLevelInfo()->Title = TEXT("Old");
             Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
             Tick(2);
             EXPECT_NE(Game->GLevel->GetLevelInfo()->Title, TEXT("Old"));
             EXPECT_EQ(Game->GLevel->GetLevelInfo()->NetMode, NET_Listen);
         });
}

TEST_F(FSaveTest, LevelsRememberWhatHappenedInThem)
{
    Play(u"Wyldmoor",
         [&]
         {
             const INT NumItems = CountItems();
             const struct
             {
                 const TCHAR *Victim, *There, *Back;
             } Ways[] = {{TEXT("Prowler1"), TEXT("Cellar?push"), TEXT("?pop")},
                         {TEXT("Prowler2"), TEXT("Cellar"), TEXT("Wyldmoor")}};
             for (const auto& [Victim, There, Back] : Ways)
             {
                 Game->GLevel->DestroyActor(Find(Victim));
                 Travel(There);
                 EXPECT_EQ(GetMap(), TEXT("Cellar"));
                 EXPECT_EQ(CountItems(), NumItems);
                 // Restarts the map Cellar. Afterwards, the player must still be able to return to the map
                 // from which he came.
                 Travel(TEXT("?RESTART"));
                 EXPECT_EQ(GetMap(), TEXT("Cellar"));
                 Travel(Back);
                 EXPECT_TRUE(Find(TEXT("Lift")));
                 EXPECT_FALSE(Find(Victim)) << appToUtf8(Back);
                 EXPECT_EQ(CountItems(), NumItems);
             }

             // The way back can also be typed. The stored level mustn't send the player on again.
             Travel(TEXT("Cellar?push"));
             Viewport->Exec(TEXT("open ?pop"));
             Tick(20);
             EXPECT_TRUE(Find(TEXT("Lift")));

             // Beginning a level again doesn't store it a second time.
             Travel(TEXT("Cellar?push"));
             Viewport->Exec(TEXT("reconnect"));
             Tick(2);
             EXPECT_EQ(Game->GLevel->GetLevelInfo()->HubStackDepth, 0);
             Viewport->Exec(TEXT("open Wyldmoor"));
             Tick(2);

             // A second game in the same save slot can't store its levels, and has monsters of its own.
             appReleaseSaveSlot();
             void* Lock = appLockFolder(appSaveSlotDir());
             Viewport->Exec(TEXT("open Cellar?push"));
             Tick(2);
             EXPECT_EQ(Viewport->Actor->ProgressLines[1], TEXT("Another game plays in this save slot"));
             Viewport->Exec(TEXT("open Wyldmoor"));
             Tick(2);
             EXPECT_TRUE(Find(TEXT("Prowler1")));
             appUnlockFolder(Lock);

             // If a level can't be stored, the player stays where he is and keeps his items.
             const std::filesystem::path Stored =
                 appToHostPath(*(FString(appSaveSlotDir()) * TEXT("Game0.kvsa")));
             std::filesystem::remove(Stored);
             std::filesystem::create_directories(Stored / "Occupied");
             const APlayerPawn* Hero = Viewport->Actor;
             Viewport->Exec(TEXT("open Cellar?push"));
             Tick(2);
             EXPECT_TRUE(Find(TEXT("Lift")));
             EXPECT_EQ(Viewport->Actor, Hero);
             EXPECT_EQ(CountItems(), NumItems);
         });
}

// The saved state of persistent actors fits only the map from which they come, whatever folder contains it.
TEST_F(FSaveTest, AChangedMapForgetsItsPersistentActors)
{
    Play(u"Wyldmoor",
         [&]
         {
             const std::filesystem::path Map = Scratch / "Attic.kvnr";
             std::filesystem::copy(TREE "/Maps/Cellar.kvnr", Map);
             GSys->Paths.AddItem(appFromHostPath(Scratch / "*.kvnr"));
             AActor* Lift = Find(TEXT("Lift"));
             Lift->bPersistent = 1;
             Lift->Event = TEXT("Saved");
             Game->GLevel->SavePersistentActors(TEXT("Attic"));
             for (const TCHAR* Expected : {TEXT("Saved"), TEXT("New")})
             {
                 Lift->Event = TEXT("New");
                 Game->GLevel->LoadPersistentActors(TEXT("Attic"));
                 EXPECT_STREQ(appToUtf8(*Lift->Event).c_str(), appToUtf8(Expected).c_str());
                 std::ofstream(Map, std::ios::app) << "changed";
             }
         });
}

// A level builder lets a boulder keep its place while the player is elsewhere. The level's clock begins anew when he
// returns, but the boulder still strikes.
TEST_F(FSaveTest, ABoulderStrikesAfterAReturn)
{
    Play(u"Cellar",
         [&]
         {
             AActor* Boulder = Find(TEXT("Boulder1"));
             Boulder->bPersistent = 1;
             const auto Strike = [&](INT Time)
             {
                 Game->GLevel->TimeSeconds = Time;
                 Tick();
                 Boulder->Velocity = FVector(400, 0, 0);
                 Boulder->eventBump(Viewport->Actor);
                 return Viewport->Actor->Health;
             };
             EXPECT_EQ(Strike(100), 70);
             Game->GLevel->SavePersistentActors(TEXT("Cellar"));
             Field<FLOAT>(Boulder, TEXT("NextBlow")) = 0; // the level was loaded again
             Game->GLevel->LoadPersistentActors(TEXT("Cellar"));
             EXPECT_EQ(Strike(10), 40);
         });
}

// Saving a game frees actors, to which running script may still refer. So if script requests a save, the
// game is saved only after the script has ended.
TEST_F(FSaveTest, ScriptSavesOnceItHasEnded)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto Has = [](const TCHAR* Name)
             { return GFileManager->FileSize(*(FString(appSaveSlotDir()) * Name)) > 0; };
             Game->Tick(0.01f);
             {
                 const FScriptEntry Entry;
                 Game->Exec(TEXT("SAVEGAME 4"));
                 EXPECT_FALSE(Has(TEXT("Save4.kvsa")));
             }
             Game->Tick(0.01f);
             EXPECT_TRUE(Has(TEXT("Save4.kvsa")));

             Viewport->SizeY = Viewport->SizeX * 9 / 16; // a wide window
             Viewport->Exec(TEXT("QuickSave"));
             Tick(2);
             EXPECT_TRUE(Has(TEXT("Save0.kvsa")));
             EXPECT_TRUE(Has(TEXT("Save0.bmp")));
         });
}

TEST_F(FSaveTest, MarksOnMoversOutliveSavingAndLoading)
{
    Play(u"Wyldmoor",
         [&]
         {
             AMover* Lift = Cast<AMover>(Find(TEXT("Lift")));
             ASSERT_TRUE(Lift);
             const FBox Box = Lift->Brush->GetRenderBoundingBox(Lift, 1);
             const FVector Above((Box.Min.X + Box.Max.X) / 2, (Box.Min.Y + Box.Max.Y) / 2, Box.Max.Z + 10);
             Game->GLevel->SpawnActor(
                 UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("VGame.ScorchMark")),
                 NAME_None, nullptr, nullptr, Above, FRotator(16384, 0, 0));
             const auto GetNodes = [&]
             {
                 std::vector<INT> Nodes;
                 for (const FBspSurf& Surf : Game->GLevel->Model->Surfs)
                     for (const FDecal& Decal : Surf.Decals)
                         if (Surf.Actor == Find(TEXT("Lift")))
                             Nodes.insert(Nodes.end(), Decal.Nodes.begin(), Decal.Nodes.end());
                 return Nodes.size();
             };
             EXPECT_GT(GetNodes(), 0u);
             Game->GLevel->PlaceActor(Lift, Lift->Location + FVector(0, 0, 100), Lift->Rotation);
             Game->GLevel->BrushTracker->Update(Lift);
             Game->SaveGame(0);
             EXPECT_GT(GetNodes(), 0u);
             Viewport->Actor->Health = 7;
             Viewport->Exec(TEXT("LOADGAME 0"));
             for (INT i = 0; i < 20; i++)
                 Game->Tick(0.01f);
             EXPECT_NE(Viewport->Actor->Health, 7);
             EXPECT_GT(GetNodes(), 0u);
             Travel(TEXT("Cellar?push"));
             Travel(TEXT("?pop"));
             EXPECT_GT(GetNodes(), 0u);
         });
}

// A player returns from the cellar with the ember, saves and loads the game, and dies. He then begins this
// level again, and still has the ember.
TEST_F(FSaveTest, ALevelRestartsAfterAReturnAndALoad)
{
    Play(u"Wyldmoor",
         [&]
         {
             Game->GLevel->DestroyActor(Find(TEXT("Prowler1")));
             Travel(TEXT("Cellar?push"));
             Game->GLevel->FarMoveActor(Viewport->Actor, Find(TEXT("TheEmber"))->Location);
             Tick(5);
             Travel(TEXT("?pop#FromCellar"));
             const INT NumItems = CountItems();
             const FVector Arrival = Viewport->Actor->Location;
             EXPECT_LT((Arrival - Find(TEXT("StartAgain"))->Location).Size2D(), 2);
             Game->SaveGame(0);
             for (INT i = 0; i < 2; i++)
             {
                 Viewport->Exec(TEXT("LOADGAME 0"));
                 Tick(20);
                 Viewport->Actor->Health = 0;
                 Travel(TEXT("?RESTART"));
                 EXPECT_GT(Viewport->Actor->Health, 0) << appToUtf8(*Viewport->Actor->ProgressLines[1]);
                 EXPECT_LT((Viewport->Actor->Location - Arrival).Size2D(), 2);
                 EXPECT_TRUE(Find(TEXT("Lift")));
                 EXPECT_FALSE(Find(TEXT("Prowler1")));
                 EXPECT_EQ(CountItems(), NumItems);
             }
             EXPECT_EQ(NumItems, 3); // the rod, its charge and the ember
             Travel(TEXT("Cellar?push"));
             EXPECT_FALSE(Find(TEXT("TheEmber"))); // a second one
             Travel(TEXT("?pop#FromCellar"));

             // Only the restart heals the player, not loading a game that was saved after it.
             Viewport->Actor->Health = 20;
             Game->SaveGame(0);
             Viewport->Exec(TEXT("LOADGAME 0"));
             Tick(20);
             EXPECT_EQ(Viewport->Actor->Health, 20);
         });
}

// The message at a player's death names the key that loads his saved game, but only if there is one.
TEST_F(FSaveTest, WhoHasSavedIsToldOfLoadingAtHisDeath)
{
    Play(u"Wyldmoor",
         [&]
         {
             Tick(5);
             EXPECT_FALSE(IsToldOfLoadingAtDeath());
             Travel(TEXT("?RESTART"));
             Viewport->Exec(TEXT("QuickSave"));
             Tick(5);
             EXPECT_TRUE(IsToldOfLoadingAtDeath());
             Travel(TEXT("?RESTART"));
             EXPECT_TRUE(IsToldOfLoadingAtDeath());
         });
}

TEST_F(FSaveTest, WhoHasLoadedAGameIsToldOfLoadingAtHisDeath)
{
    Play(u"Wyldmoor",
         [&]
         {
             Game->SaveGame(0);
             Viewport->Exec(TEXT("LOADGAME 0"));
             Tick(20);
             EXPECT_TRUE(IsToldOfLoadingAtDeath());
         });
}

// A player runs into the way down, and presses F6 just before the cellar appears, or just before he gets there.
TEST_F(FSaveTest, AGameSavedOnTheWayGoesOnInTheNextLevel)
{
    Play(u"Wyldmoor",
         [&]
         {
             for (const INT FramesOnWay : {0, 4})
             {
                 Viewport->Exec(TEXT("open Wyldmoor"));
                 Tick(5);
                 Game->GLevel->FarMoveActor(Viewport->Actor, Find(TEXT("Down"))->Location);
                 Tick(FramesOnWay);
                 Viewport->Exec(TEXT("QuickSave"));
                 Tick(20);
                 EXPECT_EQ(Viewport->Actor->ProgressLines[0], TEXT("The game is saved.")) << FramesOnWay;
                 Viewport->Exec(TEXT("open Wyldmoor"));
                 Tick(5);
                 Viewport->Exec(TEXT("QuickLoad"));
                 Tick(20);
                 EXPECT_EQ(Game->GLevel->GetLevelInfo()->Title, TEXT("The cellar")) << FramesOnWay;
             }

             // The next map doesn't exist, so the player stays where he is.
             Viewport->Exec(TEXT("open Wyldmoor"));
             Tick(5);
             const FString File = FString(appSaveSlotDir()) * TEXT("Save0.kvsa");
             GFileManager->Delete(*File);
             Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Nowhere"), 1);
             Viewport->Exec(TEXT("QuickSave"));
             Tick(20);
             EXPECT_GT(GFileManager->FileSize(*File), 0);

             // Loading isn't such a way: F9 right after F6 loads the game that F6 has saved.
             Viewport->Exec(TEXT("open Wyldmoor"));
             Tick(5);
             Viewport->Exec(TEXT("QuickSave"));
             Viewport->Exec(TEXT("QuickLoad"));
             Tick(20);
             EXPECT_EQ(Game->GLevel->GetLevelInfo()->Title, TEXT("Wyldmoor"));
         });
}

// The player changes to the view from behind, which his character in the next level and after a death must keep.
TEST_F(FSaveTest, TheViewFromBehindStaysInOtherLevels)
{
    Play(u"Wyldmoor",
         [&]
         {
             Tick(5);
             Game->SaveGame(0);
             Viewport->Exec(TEXT("Behind"));
             for (const TCHAR* URL : {TEXT("Cellar?push"), TEXT("?RESTART"), TEXT("?pop#FromCellar")})
             {
                 Travel(URL);
                 EXPECT_TRUE(Viewport->Actor->bBehindView) << appToUtf8(URL);
             }
             Viewport->Exec(TEXT("LOADGAME 0")); // which was saved before the change
             Tick(20);
             EXPECT_FALSE(Viewport->Actor->bBehindView);
             Travel(TEXT("Cellar"));
             EXPECT_FALSE(Viewport->Actor->bBehindView);
         });
}

TEST_F(FSaveTest, APlayerKeepsHisNewNameInAnOldGame)
{
    Play(u"Wyldmoor?Name=Ann",
         [&]
         {
             Game->SaveGame(0);
             Viewport->Exec(TEXT("open Cellar?Name=Bob"));
             Tick(2);
             Viewport->Exec(TEXT("LOADGAME 0"));
             Tick(20);
             Travel(TEXT("Cellar?push"));
             EXPECT_EQ(Viewport->Actor->PlayerReplicationInfo->PlayerName, TEXT("Bob"));
             FString Name;
             GConfig->GetString(TEXT("DefaultPlayer"), TEXT("Name"), Name, TEXT("User"));
             EXPECT_EQ(Name, TEXT("Bob"));
         });
}

// The menu pauses the game, and names the key that saves it. The Delete key freezes the level.
TEST_F(FSaveTest, AGameCanBeSavedWhileItStandsStill)
{
    Play(u"Wyldmoor",
         [&]
         {
             for (const EInputKey Key : {IK_Escape, IK_Delete})
             {
                 const auto PressKey = [&]
                 {
                     Game->InputEvent(Viewport, Key, IST_Press);
                     Tick(3);
                 };
                 const FString File = FString(appSaveSlotDir()) * TEXT("Save0.kvsa");
                 GFileManager->Delete(*File);
                 Tick(5);
                 Game->SetProgress(TEXT("The beacon burns"), TEXT(""), 30);
                 PressKey();
                 Viewport->Exec(TEXT("QuickSave"));
                 Tick(3);
                 EXPECT_GT(GFileManager->FileSize(*File), 0);
                 EXPECT_EQ(Viewport->Actor->ProgressLines[0], TEXT("The game is saved."));
                 PressKey();
                 Viewport->Exec(TEXT("QuickLoad"));
                 Tick(20);
                 EXPECT_EQ(Viewport->Actor->ProgressExpiry, 0);
             }
         });
}

// The menu and a new player's advice are on the screen when he saves.
TEST_F(FSaveTest, ThePictureOfASavedGameShowsNoTexts)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto CountWhite = [&]
             {
                 INT Count = 0;
                 for (const FColor& Color : Viewport->Thumbnail)
                     Count += Min(Color.R, Min(Color.G, Color.B)) > 120;
                 return Count;
             };
             Viewport->CloseWindow();
             Viewport->OpenWindow(0, 0, 320, 240, INDEX_NONE, INDEX_NONE);
             Tick(5);
             Viewport->Actor->ViewRotation.Pitch = -8192; // the moon is white, too
             Game->InputEvent(Viewport, IK_Escape, IST_Press);
             Tick(2);
             Game->Draw(Viewport);
             ASSERT_TRUE(Viewport->MakeThumbnail(160, 120, 2));
             EXPECT_GT(CountWhite(), 200);
             Viewport->Exec(TEXT("QuickSave"));
             for (INT i = 0; i < 3; i++)
             {
                 Tick();
                 Game->Draw(Viewport);
             }
             EXPECT_LT(CountWhite(), 50);
         });
}

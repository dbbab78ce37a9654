// Tests how players travel between maps.

#include <gmock/gmock.h>

#include "KvGameFixture.h"

// Walks over all objects in memory, whatever their class. A single count says little, so the
// caller compares two counts taken at the same point of its loop.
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
                     // The second address returns to the entry level, which stays loaded. The
                     // player must be in the game's current level after each step and keep the
                     // name from the first address, though neither command repeats it.
                     Viewport->Exec(Address);
                     Tick(2);
                     ASSERT_TRUE(Viewport->Actor);
                     EXPECT_EQ(Viewport->Actor->XLevel, Game->GLevel);
                     EXPECT_EQ(Viewport->Actor->PlayerReplicationInfo->PlayerName, TEXT("Ann"));
                     // "open " has five characters, so Address[5] is the first letter of the map:
                     // 'C' for Cellar, 'E' for Entry. Only the latter may be the entry level.
                     EXPECT_EQ(Game->GLevel == Game->GEntry, Address[5] == 'E');
                 }
                 // Takes the first count after three round trips, so that what the first visits
                 // load for good isn't mistaken for a leak. Three more trips follow. One lost
                 // object per trip would stay within the tolerance of 20, but a lost level would
                 // not.
                 if (i == 2)
                     NumObjects = CountObjects();
             }
             EXPECT_NEAR(CountObjects(), NumObjects, 20); // travelling leaks no objects
         });
}

TEST_F(FGameTest, ItemsKeepAllTheirValuesOnTheWay)
{
    Play(u"Cellar",
         [&]
         {
             UPackage* Package = UObject::CreatePackage(nullptr, TEXT("TestClasses"));
             // The package and, below, its class have no file from which they could be loaded
             // again. As roots they survive garbage collection while the maps change.
             Package->AddToRoot();
             Package->PackageFlags |= PKG_InMemory;
             TArray<FClassSource> Sources;
             // Each travel variable stands for another kind of value: a fixed array of names,
             // structs, dynamic arrays, and references to classes and actors. Bond holds an actor
             // inside a struct, Guards holds classes inside an array.
             Sources.AddItem({TEXT("Key"), TEXT("class Key expands Inventory;\n"
                                                "struct Label { string Text; name Room; }\n"
                                                "travel name Doors[3];\n"
                                                "travel Label Sticker;\n"
                                                "travel array<string> Notes;\n"
                                                "travel class<Actor> Guard;\n"
                                                "struct Bond { Actor Other; int Strength; };\n"
                                                "travel array<Actor> Friends;\n"
                                                "travel Bond Oath;\n"
                                                "travel array<class<Actor> > Guards;\n")});
             CompileClasses(Package, Sources, {&Package, 1});
             UClass* Class = FindObject<UClass>(Package, TEXT("Key"));
             ASSERT_TRUE(Class);
             Class->AddToRoot();
             AInventory* Key = Cast<AInventory>(Game->GLevel->SpawnActor(Class));
             ASSERT_TRUE(Key);
             Key->Rename(TEXT("Red key, 2")); // a map's text can contain such a name
             // Puts the key at the head of the player's inventory: exchange returns the former
             // first item, which becomes the key's next one. Without the link and the owner the
             // key wouldn't be among the items that travel.
             Key->Inventory = std::exchange(Viewport->Actor->Inventory, Key);
             Key->Owner = Viewport->Actor;
             // The names have letters outside ASCII, and one begins with an underscore and
             // contains a dot, so a conversion to plain bytes or a split at the dot would change
             // them.
             const TCHAR* const Doors[] = {TEXT("T\u00FCr"), TEXT("_Gate.2"),
                                           TEXT("\u0414\u0432\u0435\u0440\u044C")};
             for (INT i = 0; i < 3; i++)
                 Field<FName>(Key, TEXT("Doors"), i) = Doors[i];
             // Repeats the members of the script's struct Label in the same order, because Field
             // reads the object's memory as this type. Whoever changes one must change the other.
             // The same holds for FBond and Bond.
             struct FLabel
             {
                 FString Text;
                 FName Room;
             };
             // The quotes and the backslash at the end would cut the text short or swallow what
             // follows, if they weren't escaped on the way.
             Field<FLabel>(Key, TEXT("Sticker")) = {TEXT("The \"red\" one\\"), TEXT("B\u00FCro")};
             Field<TArray<FString>>(Key, TEXT("Notes")).AddItem(TEXT("say \"friend\""));
             Field<UObject*>(Key, TEXT("Guard")) =
                 UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("VGame.Boulder"));
             struct FBond
             {
                 AActor* Other;
                 INT Strength;
             };
             // Three different cases: the player, who comes along, the level's info, which stays
             // behind, and the key itself, which refers to its own array's owner.
             for (AActor* Friend :
                  std::initializer_list<AActor*>{Viewport->Actor, Game->GLevel->GetLevelInfo(), Key})
                 Field<TArray<AActor*>>(Key, TEXT("Friends")).AddItem(Friend);
             Field<FBond>(Key, TEXT("Oath")) = {Key, 7};
             Field<TArray<UObject*>>(Key, TEXT("Guards")).AddItem(Field<UObject*>(Key, TEXT("Guard")));

             Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Wyldmoor"), 1);
             // The level doesn't change within the call, so this waits for up to 20 frames of 0.05
             // seconds, which is one second of game time.
             for (INT i = 0; i < 20 && GetMap() != TEXT("Wyldmoor"); i++)
                 TickUnseen(0.05f);
             ASSERT_TRUE(GetMap() == TEXT("Wyldmoor"));
             // The old pointer belongs to the level that is gone. The key has to be looked up
             // again, and it needn't be the first item now.
             Key = Viewport->Actor->Inventory;
             while (Key && !Key->IsA(Class))
                 Key = Key->Inventory;
             ASSERT_TRUE(Key);
             for (INT i = 0; i < 3; i++)
                 EXPECT_EQ(appToUtf8(*Field<FName>(Key, TEXT("Doors"), i)), appToUtf8(Doors[i]));
             EXPECT_EQ(appToUtf8(*Field<FLabel>(Key, TEXT("Sticker")).Text), "The \"red\" one\\");
             EXPECT_EQ(appToUtf8(*Field<FLabel>(Key, TEXT("Sticker")).Room), "B\u00FCro");
             ASSERT_EQ(Field<TArray<FString>>(Key, TEXT("Notes")).Num(), 1);
             EXPECT_EQ(appToUtf8(*Field<TArray<FString>>(Key, TEXT("Notes"))(0)), "say \"friend\"");
             ASSERT_TRUE(Field<UObject*>(Key, TEXT("Guard")));
             EXPECT_EQ(appToUtf8(Field<UObject*>(Key, TEXT("Guard"))->GetPathName()), "VGame.Boulder");
             // the old level's info hasn't come along
             const TArray<AActor*>& Friends = Field<TArray<AActor*>>(Key, TEXT("Friends"));
             // The lost actor leaves a null in its place, so the others keep their index: the key
             // is still the third element.
             EXPECT_THAT(std::vector<AActor*>(Friends.begin(), Friends.end()),
                         testing::ElementsAre(Viewport->Actor, nullptr, Key));
             EXPECT_EQ(Field<FBond>(Key, TEXT("Oath")).Other, Key);
             EXPECT_EQ(Field<FBond>(Key, TEXT("Oath")).Strength, 7);
             ASSERT_EQ(Field<TArray<UObject*>>(Key, TEXT("Guards")).Num(), 1);
             EXPECT_EQ(Field<TArray<UObject*>>(Key, TEXT("Guards"))(0), Field<UObject*>(Key, TEXT("Guard")));
         });
}

TEST_F(FGameTest, TypedValuesLeaveTheGameWhole)
{
    Play(u"Cellar",
         [&]
         {
             // The commands run in one game and in this order, so the two changed values are
             // already set when the player disconnects and opens a map. After each command the
             // viewport must still have a player.
             for (const TCHAR* Command :
                  {TEXT("SET Actor Region (ZoneNumber=70)"), TEXT("SET LevelInfo Game none"),
                   TEXT("disconnect"), TEXT("open Cellar")})
             {
                 SCOPED_TRACE(appToUtf8(Command));
                 Viewport->Exec(Command);
                 Tick(2);
                 ASSERT_TRUE(Viewport->Actor);
             }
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
             // Makes sure that the bytes up to 400, which are overwritten below, exist and that
             // half of the file is still a sizeable piece.
             ASSERT_GT(Damaged.size(), 1000u);
             WriteFile("Half.kvnr", Damaged.substr(0, Damaged.size() / 2));
             // Leaves the first 64 bytes as they are, so the file still begins like a real map and
             // the damage shows only further on.
             std::fill(Damaged.begin() + 64, Damaged.begin() + 400, char(0xee));
             WriteFile("Damaged.kvnr", Damaged);

             // The checks compare these pointers, so loading the same map again or giving the
             // player a new pawn would count as a failure too.
             ULevel* Level = Game->GLevel;
             APlayerPawn* Pawn = Viewport->Actor;
             const FString DamagedMap = appFromHostPath((Scratch / "Damaged.kvnr").c_str()),
                           NoLink = appFromHostPath((Scratch / "Nowhere.kalvex").c_str());
             // Five ways to fail: a map that doesn't exist, a damaged one, a good map with an
             // unknown game class, a server address with a space in its password, and a link file
             // that was never written.
             for (const FString& Address :
                  {FString(TEXT("Nowhere")), DamagedMap, FString(TEXT("Cellar?Game=VGame.NoSuchGame")),
                   FString(TEXT("127.0.0.1?Password=open sesame")), NoLink})
             {
                 Viewport->Exec(*(FString(TEXT("open ")) + Address));
                 Tick(2);
                 EXPECT_EQ(Game->GLevel, Level);
                 EXPECT_EQ(Viewport->Actor, Pawn);
                 EXPECT_NE(Pawn->ProgressLines[0], TEXT("")) << appToUtf8(*Address);
                 // Clears the message, so that each address has to bring its own and can't pass
                 // with the one before.
                 Pawn->ProgressLines[0].Empty();
             }
             Viewport->Exec(*(FString(TEXT("open ")) + appFromHostPath((Scratch / "Half.kvnr").c_str())));
             Tick(2);
             // The cut file stands outside the loop because here the second line counts, which
             // tells the reason and names the file.
             EXPECT_THAT(appToUtf8(*Pawn->ProgressLines[1]),
                         testing::EndsWith("Half.kvnr is no package file, or is damaged"));
         });
}

TEST_F(FGameTest, ALinkFileLeadsToTheAddressThatItNames)
{
    Play(u"Entry",
         [&]
         {
             const FString Link = appFromHostPath((Scratch / "Friends.kalvex").c_str());
             // Both rounds write to the same file, so the second one succeeds only if the link is
             // read afresh each time.
             for (const char* Map : {"Cellar", "Wyldmoor"})
             {
                 WriteFile("Friends.kalvex", "[Link]\r\nServer=" + std::string(Map) + "\r\n");
                 Viewport->Exec(*(FString(TEXT("open ")) + Link));
                 Tick(2);
                 EXPECT_EQ(appToUtf8(*GetMap()), Map);
             }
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
        // The actor calls the command from its own Tick, while the level is still running its
        // script. The level can't be replaced before that script returns, yet the new map must be
        // there when this one frame is over.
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
             // Sets off the trigger directly, so the player needn't find his way to it.
             Find(TEXT("Up"))->eventTouch(Viewport->Actor);
             Tick(20);
             ASSERT_TRUE(Find(TEXT("Lift")));
             // Size2D ignores the height, so he only has to stand within 2 units of StartAgain as
             // seen from above.
             EXPECT_LT((Viewport->Actor->Location - Find(TEXT("StartAgain"))->Location).Size2D(), 2);
         });
}

// People also type the map behind switches and settings.
TEST_F(FGameTest, TheCommandLineNamesAMapAmongSwitches)
{
    // The quoted value contains a space, so splitting the line at spaces alone would take b.txt"
    // for the map.
    Play(u"-NOSOUND EXEC=\"a b.txt\" Cellar", [&] { EXPECT_EQ(GetMap(), TEXT("Cellar")); });
}

TEST_F(FGameTest, ASavedGameNeedsNoServer)
{
    Play(u"-LOAD=0 127.0.0.1",
         [&]
         {
             // The address after the switch must have no effect: the game begins on the default
             // map and no connection is pending.
             EXPECT_EQ(GetMap(), FURL::DefaultLocalMap);
             EXPECT_FALSE(Game->GPendingLevel);
         });
}

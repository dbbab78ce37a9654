// Script may build endless lists of actors or set huge values. Neither must hang the player's game.

#include "KvGameFixture.h"

TEST_F(FGameTest, RingsOfActorsAndEndlessFadesDontHangTheGame)
{
    Play(u"Entry?Name=Ann",
         [&]
         {
             UPackage* Package = UObject::CreatePackage(nullptr, TEXT("Rings"));
             Package->AddToRoot();
             TArray<FClassSource> Sources;
             Sources.AddItem({TEXT("Snake"), TEXT("class Snake expands Inventory;\n"
                                                  "void PostBeginPlay() { Inventory = self; }\n")});
             Sources.AddItem(
                 {TEXT("Echo"), TEXT("class Echo expands SpawnNotify;\n"
                                     "int Calls;\n"
                                     "void PostBeginPlay() { Next = self; Level.SpawnNotify = self; }\n"
                                     "Actor SpawnNotification(Actor A) { Calls++; return A; }\n"
                                     "default\n{\n    ActorClass=class'Snake'\n}\n")});
             for (const FCompilerMessage& Message : CompileClasses(Package, Sources, {&Package, 1}))
                 ADD_FAILURE() << appToUtf8(*Message.Text) << " " << Message.Line;
             const auto Spawn = [&](const TCHAR* Class)
             { return Game->GLevel->SpawnActor(FindObject<UClass>(Package, Class)); };

             AActor* Echo = Spawn(TEXT("Echo"));
             Viewport->Actor->Inventory = static_cast<AInventory*>(Spawn(TEXT("Snake")));
             ASSERT_TRUE(Echo && Viewport->Actor->Inventory);
             EXPECT_EQ(Field<INT>(Echo, TEXT("Calls")), 1);
             Viewport->Exec(TEXT("a command that nobody knows"));
             // Removes the endless list of inventory items, in which the game's script would loop for ever.
             Viewport->Actor->Inventory = nullptr;
             Tick(2);
             Viewport->Console->FadeTime = 0.1f;
             Viewport->Actor->ScreenFlashScale = 1e30f;
             // Opening a map first fades out the old picture. This must not take for ever, although the fade
             // starts at the huge brightness that was set above.
             Viewport->Exec(TEXT("open Cellar"));
             Tick(2);
             EXPECT_EQ(Viewport->Actor->PlayerReplicationInfo->PlayerName, TEXT("Ann"));
         });
}

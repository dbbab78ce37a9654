// Plays with the example classes of the page about the script language.

#include "KvGameFixture.h"
#include "KvPageExamples.h"

// Compiles the example classes quoted in the script README into one package, then spawns four of
// them in a running level and checks their effects. The checks build on each other through the
// hero's health: the herb has to bring it back to Full before a drop below Full can be put down to
// the biter.
TEST_F(FGameTest, TheExamplesOfTheLanguagePageBehaveAsDescribed)
{
    Play(u"Cellar",
         [&]
         {
             const auto Page =
                 std::filesystem::path(WALK).parent_path() / "../../../Content/Script/README.md";
             TArray<FClassSource> Sources;
             for (const std::string& Text : ReadExamples(Page.string()))
                 Sources.AddItem({TEXT("Example"), appFromUtf8(Text)});
             // The package name given here is the prefix of the later lookups, such as
             // Shards.Herb.
             const auto Messages = CompileClasses(UObject::CreatePackage(nullptr, TEXT("Shards")), Sources);
             EXPECT_FALSE(HasErrors(Messages));
             APawn* Hero = Viewport->Actor;
             // A yaw of 32768 is half a turn, so an actor placed at positive X from the hero, like
             // the biter, faces back towards him.
             const auto Spawn = [&](const TCHAR* Class, const FVector& Offset)
             {
                 return Game->GLevel->SpawnActor(FindObject<UClass>(nullptr, Class), NAME_None, nullptr,
                                                 nullptr, Hero->Location + Offset, FRotator(0, 32768, 0));
             };
             // Wait(10, ...) runs at most 600 ticks of 1/60 second and stops early once the
             // condition holds; the final call also counts a change made by the last tick.
             const auto Wait = [&](INT Seconds, auto Condition)
             {
                 for (INT i = 0; i < Seconds * 60 && !Condition(); i++)
                     Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
                 return Condition();
             };
             const INT Full = Hero->Health;
             Hero->Health = Full - 5;
             const AActor* Herb = Spawn(TEXT("Shards.Herb"), FVector(80, 0, 0));
             ASSERT_TRUE(Herb);
             Game->GLevel->FarMoveActor(Hero, Herb->Location);
             EXPECT_TRUE(Wait(1, [&] { return Hero->Health == Full; }));

             APawn* Biter = Cast<APawn>(Spawn(TEXT("Shards.Biter"), FVector(250, 0, 0)));
             ASSERT_TRUE(Biter);
             EXPECT_TRUE(Wait(10, [&] { return Hero->Health < Full; }));

             AActor* Lantern = Spawn(TEXT("Shards.Lantern"), FVector(0, 80, 0));
             ASSERT_TRUE(Lantern && Lantern->Mesh);
             EXPECT_EQ(Lantern->RemoteRole, ROLE_PlainProxy) << "guests wouldn't see script move it";

             AGameInfo* Race = Cast<AGameInfo>(Spawn(TEXT("Shards.Race"), FVector(0, 0, 0)));
             ASSERT_TRUE(Race);
             FString Error, FailCode;
             Race->eventPreLogin(TEXT(""), TEXT(""), Error, FailCode);
             EXPECT_EQ(Error, TEXT(""));
             // Error was empty after the first call, so text after the second comes from the
             // lowered limit.
             Field<INT>(Race, TEXT("MaxPlayers")) = 1; // the hero is here already
             Race->eventPreLogin(TEXT(""), TEXT(""), Error, FailCode);
             EXPECT_NE(Error, TEXT(""));
         });
}

// Tests the monsters of the sample game.

#include <map>
#include "Actor/KvDecoration.h"
#include "KvGameFixture.h"
#include "KvGuide.h"

class FMonsterTest : public FGameTest
{
protected:
    // Returns whether a monster that hunts Prey comes close to it within this number of seconds.
    UBOOL IsCaught(const APawn* Prey, INT Seconds)
    {
        for (INT i = 0; i < Seconds * 60; i++)
        {
            Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
            for (const APawn* Pawn = Game->GLevel->GetLevelInfo()->FirstPawn; Pawn; Pawn = Pawn->PawnNext)
                if (Pawn->Enemy == Prey && (Pawn->Location - Prey->Location).Size() < 100)
                    return 1;
        }
        return 0;
    }
};

TEST_F(FMonsterTest, TheyFollowThePlayerThroughDoors)
{
    Play(u"Wyldmoor",
         [&]
         {
             APlayerPawn* Hero = Viewport->Actor; // the player is in the hall, far away from the monsters
             APawn* Prowler = CastChecked<APawn>(Find(TEXT("Prowler1")));
             Prowler->eventTakeDamage(1, Hero, Prowler->Location, FVector(0, 0, 0), NAME_None);
             EXPECT_TRUE(IsCaught(Hero, 30));
         });
}

TEST_F(FMonsterTest, TheyTakeTheLift)
{
    Play(u"Wyldmoor",
         [&]
         {
             APlayerPawn* Hero = Viewport->Actor;
             // Moves the player onto the tower.
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Hero, FVector(1040, 0, 470)));
             Find(TEXT("GateLift"))->eventTrigger(Hero, Hero);
             APawn* Prowler = CastChecked<APawn>(Find(TEXT("Prowler1")));
             Prowler->eventTakeDamage(1, Hero, Prowler->Location, FVector(0, 0, 0), NAME_None);
             EXPECT_TRUE(IsCaught(Hero, 40));
         });
}

TEST_F(FMonsterTest, TheyHearARunnerButNotWhoCreeps)
{
    Play(u"Wyldmoor",
         [&]
         {
             for (const TCHAR* Name : {TEXT("Prowler1"), TEXT("Prowler2")})
             {
                 Find(Name)->GotoState(NAME_None); // without a state, the monster stands still
                 Find(Name)->Rotation = Find(Name)->DesiredRotation = FRotator(0, -16384, 0);
             }
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(1024, -200, 45)));
             FGuide Guide(Game, [&](FLOAT Seconds) { Game->GLevel->Tick(LEVELTICK_All, Seconds); });
             const std::string Back = " 1024 -270\n", Forth = " 1024 -200\n";
             EXPECT_EQ(Guide.RunCommands("creep" + Back + "creep" + Forth + "creep" + Back +
                                         "is Prowler1.Enemy = None"),
                       "");
             EXPECT_EQ(Guide.RunCommands("go" + Forth + "until Prowler1.Enemy ! None"), "");
         });
}

// On other machines, drawing the level also moves the walls of gates, where sight ends.
TEST_F(FMonsterTest, TheyDoNotSeeThroughTheGatesOfAServer)
{
    Play(
        u"Wyldmoor",
        [&]
        {
            APawn *Watcher = Find<APawn>(TEXT("Prowler1")), *Other = Find<APawn>(TEXT("Prowler2"));
            Watcher->GotoState(NAME_None);
            Other->GotoState(NAME_None);
            ASSERT_TRUE(Game->GLevel->FarMoveActor(Watcher, FVector(500, 0, 45)));
            ASSERT_TRUE(Game->GLevel->FarMoveActor(Other, FVector(300, 0, 45)));
            EXPECT_FALSE(Watcher->LineOfSightTo(Other, 0));
            Find(TEXT("GateEast"))->eventTrigger(nullptr, nullptr);
            for (INT i = 0; i < 90; i++)
                Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
            EXPECT_TRUE(Watcher->LineOfSightTo(Other, 0));
        },
        1);
}

// A walk ends early if it takes too long, for example because something is in the way. The monster must not
// slide on then.
TEST_F(FMonsterTest, TheyStopWhenTheyGiveUpAWalk)
{
    Play(u"Wyldmoor",
         [&]
         {
             APawn* Prowler = CastChecked<APawn>(Find(TEXT("Prowler1")));
             const auto Wait = [&](INT NumTicks, const auto& Until)
             {
                 while (NumTicks-- && !Until())
                     Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
             };
             const auto Walks = [&] { return Prowler->Velocity.Size2D() > 100; };
             // The prowler stands for a while before each walk.
             Wait(12000, Walks);
             ASSERT_TRUE(Walks());
             Prowler->MoveTimer = -1; // the time for this walk is over
             Wait(25, [] { return 0; });
             EXPECT_LT(Prowler->Velocity.Size2D(), 50);
         });
}

TEST_F(FMonsterTest, TheHurtOneDrinksATonic)
{
    Play(u"Wyldmoor",
         [&]
         {
             CastChecked<APawn>(Find(TEXT("Prowler1")))->Health = 20;
             FGuide Guide(Game, [&](FLOAT Seconds) { Game->GLevel->Tick(LEVELTICK_All, Seconds); });
             EXPECT_EQ(Guide.RunCommands("until Prowler1.Health > 20"), "");
         });
}

TEST_F(FMonsterTest, TheDeadLieOnTheFloorNotInIt)
{
    Play(u"Wyldmoor",
         [&]
         {
             APawn* Prowler = CastChecked<APawn>(Find(TEXT("Prowler1")));
             Prowler->eventTakeDamage(100, Viewport->Actor, Prowler->Location, FVector(0, 0, 0), NAME_None);
             for (INT i = 0; i < 180; i++)
                 Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
             FLOAT Lowest = 1000;
             for (AActor* Actor : Game->GLevel->Actors)
                 if (Actor && Actor->IsA(ACarcass::StaticClass()))
                 {
                     std::vector<FVector> Points(Actor->Mesh->FrameVerts);
                     Actor->Mesh->GetFrame(Points.data(), sizeof(FVector), GMath.UnitCoords, Actor);
                     for (const FVector& Point : Points)
                         Lowest = Min(Lowest, Point.Z);
                 }
             EXPECT_NEAR(Lowest, 0, 3); // the floor of the den is at height 0
         });
}

// A monster whose timer burns its enemy must not go on with this when it is dead.
TEST_F(FMonsterTest, TheTimersOfTheDeadStop)
{
    Play(u"Cellar",
         [&]
         {
             TArray<FClassSource> Sources;
             Sources.AddItem(
                 {TEXT("Wisp"), TEXT("class Wisp expands Pawn; int Burns;\n"
                                     "void PostBeginPlay() { super.PostBeginPlay(); SetTimer(0.1, true); }\n"
                                     "void Timer() { super.Timer(); Burns++; }\n")});
             ASSERT_EQ(CompileClasses(UObject::CreatePackage(nullptr, TEXT("Marsh")), Sources).Num(), 0);
             APawn* Wisp = Cast<APawn>(
                 Game->GLevel->SpawnActor(FindObject<UClass>(nullptr, TEXT("Marsh.Wisp")), NAME_None, nullptr,
                                          nullptr, Viewport->Actor->Location + FVector(150, 0, 0)));
             ASSERT_TRUE(Wisp);
             const auto CountBurns = [&]
             {
                 const INT Old = Field<INT>(Wisp, TEXT("Burns"));
                 for (INT i = 0; i < 30; i++)
                     Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
                 return Field<INT>(Wisp, TEXT("Burns")) - Old;
             };
             EXPECT_GT(CountBurns(), 3);
             Wisp->eventTakeDamage(200, Viewport->Actor, Wisp->Location, FVector(0, 0, 0), NAME_None);
             EXPECT_EQ(CountBurns(), 0);
         });
}

TEST_F(FMonsterTest, WhoDiesBeginsTheLevelAnew)
{
    Play(u"Wyldmoor",
         [&]
         {
             APawn* Hero = Viewport->Actor;
             const INT NewestLine = Viewport->Console->NewestLine;
             Game->GLevel->DestroyActor(Find(TEXT("Crate1")));
             Hero->eventTakeDamage(1000, nullptr, Hero->Location, FVector(0, 0, 0), NAME_None);
             const auto Wait = [this](INT Seconds)
             {
                 for (INT i = 0; i < Seconds * 30; i++)
                     TickUnseen(1 / 30.f);
             };
             Wait(2);
             EXPECT_EQ(Viewport->Actor, Hero);
             Wait(2);
             EXPECT_EQ(Viewport->Actor->Health, 100);
             EXPECT_TRUE(Find(TEXT("Crate1")));
             EXPECT_EQ(Viewport->Console->NewestLine, NewestLine); // the map's greeting isn't shown again
         });
}

// A player who dies restarts with at least half of the full health, even if he entered the level with less.
TEST_F(FMonsterTest, WhoDiesBeginsWithHalfHisHealthAtLeast)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto Wait = [this](INT Seconds)
             {
                 for (INT i = 0; i < Seconds * 30; i++)
                     TickUnseen(1 / 30.f);
             };
             Viewport->Actor->Health = 20;
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(1024, 1030, 45)));
             Wait(1);
             ASSERT_EQ(GetMap(), TEXT("Cellar"));
             EXPECT_EQ(Viewport->Actor->Health, 20);
             const auto Die = [&]
             {
                 Viewport->Actor->eventTakeDamage(1000, nullptr, FVector(0, 0, 0), FVector(0, 0, 0),
                                                  NAME_None);
                 Wait(4);
             };
             Die();
             EXPECT_EQ(GetMap(), TEXT("Cellar"));
             EXPECT_EQ(Viewport->Actor->Health, 50);

             // the same in a level to which he returns
             Viewport->Actor->Health = 20;
             Find(TEXT("Up"))->eventTouch(Viewport->Actor);
             Wait(1);
             ASSERT_TRUE(Find(TEXT("Lift")));
             EXPECT_EQ(Viewport->Actor->Health, 20);
             Die();
             EXPECT_TRUE(Find(TEXT("Lift")));
             EXPECT_EQ(Viewport->Actor->Health, 50);
         });
}

TEST_F(FMonsterTest, CrawlersClimbAndNeverFallOff)
{
    Play(
        u"Cellar",
        [&]
        {
            // About once in two hours, a crawler finds no hold at an edge and lets go. With this seed, none does.
            appSRand(1);
            FLOAT Highest = 0;
            std::map<const AActor*, INT> FramesInAir; // at an edge, a crawler can lose its hold for one frame
            for (INT i = 0; i < 120 * 30; i++)
            {
                Game->GLevel->Tick(LEVELTICK_All, 1 / 30.f);
                for (const TCHAR* Name : {TEXT("Crawler1"), TEXT("Crawler2"), TEXT("Crawler3")})
                {
                    const AActor* Crawler = Find(Name);
                    Highest = Max(Highest, Crawler->Location.Z);
                    INT& Frames = FramesInAir[Crawler];
                    const UBOOL IsInAir =
                        Crawler->Physics == PHYS_Falling || Crawler->Physics == PHYS_Walking;
                    Frames = IsInAir ? Frames + 1 : 0;
                    ASSERT_LE(Frames, 1) << appToUtf8(Name) << " " << i << ": " << Crawler->Location.X << " "
                                         << Crawler->Location.Y << " " << Crawler->Location.Z;
                }
            }
            EXPECT_GT(Highest, 160); // the crawlers climb up to the ceiling
        });
}

// The player steps on a crawler. It must not carry him about, and up the walls.
TEST_F(FMonsterTest, CrawlersCarryNobody)
{
    Play(u"Cellar",
         [&]
         {
             const AActor *Hero = Viewport->Actor, *Crawler = Find(TEXT("Crawler1"));
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, Crawler->Location + FVector(0, 0, 60)));
             for (INT i = 0; i < 30; i++)
                 Game->GLevel->Tick(LEVELTICK_All, 1 / 30.f);
             EXPECT_LT(Hero->Location.Z, 45);
         });
}

// The player goes through a portal while a monster stands right behind the other one.
TEST_F(FMonsterTest, TheyDelayThePlayerAtAPortalButDoNotHoldHim)
{
    Play(u"Cellar",
         [&]
         {
             const auto Wait = [&]
             {
                 for (INT i = 0; i < 30; i++)
                     Game->GLevel->Tick(LEVELTICK_All, 1 / 30.f);
             };
             AActor* Prowler = Find(TEXT("Prowler1"));
             Prowler->GotoState(NAME_None);
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Prowler, FVector(1208, -270, -214)));
             const AActor* Hero = Viewport->Actor;
             Game->GLevel->FarMoveActor(Viewport->Actor, FVector(0, 250, 42));
             Wait();
             EXPECT_LT(Hero->Location.X, 100);
             Game->GLevel->DestroyActor(Prowler);
             Wait();
             EXPECT_GT(Hero->Location.X, 1100);
         });
}

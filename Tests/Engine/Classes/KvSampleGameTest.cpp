// Tests the classes of the sample game in small levels. Level builders and modders use them, too.

#include "Actor/KvDecoration.h"
#include "KvActorValue.h"
#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "Path/KvPathBuilder.h"

class FSampleGameTest : public FEngineTest
{
protected:
    static UClass* FindClass(const TCHAR* Name)
    {
        return UObject::StaticLoadClass(AActor::StaticClass(), nullptr, Name);
    }
    static APlayerPawn* SpawnHero(FTestLevel& Level, char16_t Letter)
    {
        APlayerPawn* Hero = Level.Spawn<APlayerPawn>(Letter, FindClass(TEXT("VGame.Hero")));
        Hero->setPhysics(PHYS_Falling); // he walks when he has landed
        return Hero;
    }
    static APawn* SpawnProwler(FTestLevel& Level, char16_t Letter)
    {
        return Level.Spawn<APawn>(Letter, FindClass(TEXT("VGame.Prowler")));
    }
    // Adds a square lift that rises by 120 units. Size is half of its width.
    static AMover* AddLift(FTestLevel& Room, FLOAT Size)
    {
        return Room.AddMover(FVector(128, 128, 4), FVector(Size, Size, 4), FindClass(TEXT("VGame.Gate")));
    }
    static void Hurt(APawn* Pawn, APawn* Attacker, INT Damage = 1)
    {
        Pawn->eventTakeDamage(Damage, Attacker, Pawn->Location, FVector(0, 0, 0), NAME_None);
    }
    // Lets a player walk ahead, as if a key were held.
    static void Walk(FTestLevel& Level, APlayerPawn* Hero, FLOAT Seconds,
                     const std::function<void()>& OnTick = {}, FLOAT FrameTime = 1 / 60.f)
    {
        for (FLOAT Time = 0; Time < Seconds; Time += FrameTime)
        {
            Hero->aForward = 1;
            Hero->eventPlayerTick(FrameTime);
            Level.Run(FrameTime, FrameTime);
            if (OnTick)
                OnTick();
        }
    }
    static std::string GetState(AActor* Actor)
    {
        return appToUtf8(Actor->GetStateFrame()->StateNode->GetName());
    }
    // Runs the level until the condition is true. Returns whether that happened within this time.
    template<class T>
    static UBOOL RunUntil(FTestLevel& Level, FLOAT Seconds, T Condition)
    {
        for (FLOAT Time = 0; Time < Seconds; Time += 1 / 30.f)
        {
            if (Condition())
                return 1;
            Level.Run(1 / 30.f, 1 / 30.f);
        }
        return Condition();
    }
};

// ---- Monsters ----------------------------------------------------------------------------------------------

// The player runs round the prowler, then leaves the game.
TEST_F(FSampleGameTest, AProwlerStrikesWhoKeepsMoving)
{
    FTestLevel Level(
        Engine, {TEXT("########"), TEXT("#......#"), TEXT("#..AB..#"), TEXT("#......#"), TEXT("########")});
    APawn* Prowler = SpawnProwler(Level, 'A');
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    Hurt(Prowler, Hero);
    FLOAT Angle = 0;
    EXPECT_TRUE(RunUntil(Level, 8,
                         [&]
                         {
                             Angle += 0.1f;
                             Level->FarMoveActor(Hero, Prowler->Location + FVector(std::cos(Angle) * 60,
                                                                                   std::sin(Angle) * 60, 0));
                             return Hero->Health < 100;
                         }));
    Level->DestroyActor(Hero);
    EXPECT_TRUE(RunUntil(Level, 3, [&] { return GetState(Prowler) == "Roaming"; }));
}

// A thin wall or a closed gate is between the prowler and the player.
TEST_F(FSampleGameTest, AProwlerDoesNotStrikeThroughWallsAndGates)
{
    for (const UBOOL IsGate : {0, 1})
    {
        SCOPED_TRACE(IsGate);
        FTestLevel Level(Engine, {TEXT("####"), TEXT("#AB#"), TEXT("####")},
                         [&](FTestLevel& Room)
                         {
                             if (IsGate)
                                 Field<DWORD>(Room.AddMover(FVector(128, 96, 128), FVector(4, 32, 128),
                                                            FindClass(TEXT("VGame.Gate"))),
                                              TEXT("bOpensByTouch")) = 0;
                             else
                                 Room.Fill(FVector(124, 64, 0), FVector(132, 128, 256));
                         });
        APawn* Prowler = SpawnProwler(Level, 'A');
        APlayerPawn* Hero = SpawnHero(Level, 'B');
        Hurt(Prowler, Hero);
        Level.Run(5, 1 / 30.f);
        EXPECT_EQ(Hero->Health, 100);
    }
}

// The player jumps onto the prowler's head, or it drops onto his.
TEST_F(FSampleGameTest, NobodyIsSafeOnAProwlersHeadOrBelowIt)
{
    for (const UBOOL IsAbove : {0, 1})
    {
        FTestLevel Level(Engine,
                         {TEXT("######"), TEXT("#....#"), TEXT("#.A.B#"), TEXT("#....#"), TEXT("######")});
        APawn* Prowler = SpawnProwler(Level, 'A');
        APlayerPawn* Hero = SpawnHero(Level, 'B');
        APawn *Lower = IsAbove ? Hero : Prowler, *Upper = IsAbove ? Prowler : Hero;
        ASSERT_TRUE(Level->FarMoveActor(Upper, Lower->Location + FVector(5, 0, 90)));
        Hurt(Prowler, Hero);
        EXPECT_TRUE(RunUntil(Level, 6, [&] { return Hero->Health < 100; })) << IsAbove;
        EXPECT_TRUE(RunUntil(Level, 2, [&] { return Upper->Location.Z < 45; })) << IsAbove;
    }
}

// The player is behind the wall. The prowlers hear each other, but must not remind each other for ever.
TEST_F(FSampleGameTest, ProwlersGiveUpWhomTheyHaveLost)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A......B#"), TEXT("#........#"), TEXT("##########"),
                              TEXT("#C########"), TEXT("##########")});
    GIsEditor = 1;
    for (INT i = 0; i < 4; i++)
        Level.Spawn<APathNode>(FVector(96 + 130 * i, 128, 42));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    APawn *First = SpawnProwler(Level, 'A'), *Second = SpawnProwler(Level, 'B');
    APlayerPawn* Hero = SpawnHero(Level, 'C');
    Hurt(First, Hero);
    Level.Run(5, 1 / 30.f);
    Hurt(Second, Hero);
    Level.Run(30, 1 / 30.f);
    for (INT i = 0; i < 60; i++)
    {
        Level.Run(0.5f, 1 / 30.f);
        ASSERT_FALSE(First->Enemy || Second->Enemy) << i;
    }
}

// Each prowler wants to go home through the door where the other one comes from.
TEST_F(FSampleGameTest, ProwlersLetEachOtherPass)
{
    FTestLevel Level(Engine,
                     {TEXT("########"), TEXT("#......#"), TEXT("#..A...#"), TEXT("###.####"),
                      TEXT("#..B...#"), TEXT("#......#"), TEXT("########")},
                     [](FTestLevel& Room) { Room.Spawn<APlayerStart>(FVector(100, 100, 42)); });
    GIsEditor = 1;
    PlacePoints(Level.Get());
    GIsEditor = 0;
    Level->SetActorCollision(1);
    appSRand(1);
    for (INT i = 0; i < 10; i++)
    {
        APawn *First = SpawnProwler(Level, 'A'), *Second = SpawnProwler(Level, 'B');
        Field<FVector>(First, TEXT("Home")) = Second->Location;
        Field<FVector>(Second, TEXT("Home")) = First->Location;
        Field<FLOAT>(First, TEXT("HomeRange")) = Field<FLOAT>(Second, TEXT("HomeRange")) = 120;
        EXPECT_TRUE(RunUntil(Level, 100, [&] { return First->Location.Y > 256; })) << i;
        EXPECT_TRUE(RunUntil(Level, 100, [&] { return Second->Location.Y < 192; })) << i;
        Level->DestroyActor(First);
        Level->DestroyActor(Second);
    }
}

// The player stands below a pedestal, from which one can only jump down. On it is an item, or the place where
// he has started.
TEST_F(FSampleGameTest, AProwlerFindsAPlayerBelowAPedestal)
{
    for (const UBOOL IsItem : {0, 1})
    {
        FTestLevel Level(Engine,
                         {TEXT("############"), TEXT("#A...#.....#"), TEXT("#....#.....#"),
                          TEXT("#..........#"), TEXT("#....#.....#"), TEXT("############")},
                         [&](FTestLevel& Room)
                         {
                             Room.Fill(FVector(560, 64, 0), FVector(640, 140, 56));
                             const FVector Top(600, 100, 98);
                             Room.Spawn<APlayerStart>(IsItem ? FVector(200, 260, 42) : Top);
                             if (IsItem)
                                 Room.Spawn(Top - FVector(0, 0, 17), FindClass(TEXT("VGame.Tonic")));
                         });
        GIsEditor = 1;
        PlacePoints(Level.Get());
        GIsEditor = 0;
        Level->SetActorCollision(1);
        APawn* Prowler = SpawnProwler(Level, 'A');
        APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(600, 166, 42), FindClass(TEXT("VGame.Hero")));
        Hero->setPhysics(PHYS_Falling);
        Hurt(Prowler, Hero);
        EXPECT_TRUE(RunUntil(Level, 12, [&] { return Hero->Health < 100; })) << IsItem;
    }
}

// The prowler guards an item in a room from which one can only jump down. The player is in the hall below.
TEST_F(FSampleGameTest, AProwlerComesDownToThePlayer)
{
    FTestLevel Level(Engine,
                     {TEXT("############"), TEXT("#......7777#"), TEXT("#......###7#"), TEXT("#A.....#777#"),
                      TEXT("#......#777#"), TEXT("############")},
                     [](FTestLevel& Room)
                     {
                         Room.Spawn<APlayerStart>(FVector(200, 260, 42));
                         Room.Spawn<APathNode>(FVector(300, 96, 42));
                         Room.Spawn(FVector(672, 96, 81), FindClass(TEXT("VGame.Tonic")));
                     });
    GIsEditor = 1;
    PlacePoints(Level.Get());
    GIsEditor = 0;
    Level->SetActorCollision(1);
    APawn* Prowler = Level.Spawn<APawn>(FVector(672, 280, 98), FindClass(TEXT("VGame.Prowler")));
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 12, [&] { return Hero->Health < 100; }));
}

// The player hides behind a table in the corner. The prowler has to climb the table, and stands right above him then.
TEST_F(FSampleGameTest, AProwlerGetsOverATable)
{
    FTestLevel Level(
        Engine, {TEXT("########"), TEXT("#####5B#"), TEXT("#.....##"), TEXT("#A....##"), TEXT("########")},
        [](FTestLevel& Room) { Room.Spawn<APlayerStart>(FVector(100, 200, 42)); });
    GIsEditor = 1;
    PlacePoints(Level.Get());
    GIsEditor = 0;
    Level->SetActorCollision(1);
    APawn* Prowler = SpawnProwler(Level, 'A');
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 12, [&] { return Hero->Health < 100; }));
}

// The prowler's path leads along the side of a narrow door, so close that its shoulder gets stuck at the frame.
TEST_F(FSampleGameTest, AProwlerGetsThroughANarrowDoor)
{
    FTestLevel Level(Engine,
                     {TEXT("#######"), TEXT("#....A#"), TEXT("##.####"), TEXT("#.....#"), TEXT("#######")},
                     [](FTestLevel& Room) { Room.Fill(FVector(128, 128, 112), FVector(192, 192, 256)); });
    GIsEditor = 1;
    ANavigationPoint *First = Level.Spawn<APathNode>(FVector(142, 224, 50)),
                     *Second = Level.Spawn<APathNode>(FVector(142, 96, 50));
    GIsEditor = 0;
    for (const auto& [Start, End] : {std::pair(First, Second), std::pair(Second, First)})
        AddReachSpec(Level.Get(), {.Distance = 128,
                                   .Start = Start,
                                   .End = End,
                                   .CollisionRadius = 18,
                                   .CollisionHeight = 39,
                                   .ReachFlags = REACH_Walk,
                                   .bPruned = 0});
    ListNavigationPoints(Level.Get());
    APawn* Prowler = Level.Spawn<APawn>(FVector(142, 224, 42), FindClass(TEXT("VGame.Prowler")));
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 9, [&] { return Hero->Health < 100; }));
}

// The prowler runs past a narrow way before it turns into it. It must not miss the way again when it comes back.
TEST_F(FSampleGameTest, AProwlerTurnsIntoANarrowWay)
{
    for (const FVector& Corner : {FVector(350, 152, 50), FVector(356, 148, 50)})
    {
        FTestLevel Level(
            Engine, {TEXT("#######"), TEXT("#####.#"), TEXT("#B....#"), TEXT("#####A#"), TEXT("#######")});
        GIsEditor = 1;
        Level.Spawn<APathNode>(Corner);
        Level.Spawn<APathNode>(FVector(84, 165, 50));
        LinkPoints(Level.Get());
        GIsEditor = 0;
        APlayerPawn* Hero = SpawnHero(Level, 'B');
        Hurt(SpawnProwler(Level, 'A'), Hero);
        EXPECT_TRUE(RunUntil(Level, 8, [&] { return Hero->Health < 100; })) << Corner.X;
    }
}

// From the path point in the corner, the player can be reached directly. The prowler stands a little beside this point,
// where a step is in the way.
TEST_F(FSampleGameTest, AProwlerRunsOnFromTheLastPathPoint)
{
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#3..A#"), TEXT("#.####"), TEXT("#.2###"), TEXT("#..###"),
                              TEXT("#2.###"), TEXT("#.B###"), TEXT("######")});
    GIsEditor = 1;
    Level.Spawn<APathNode>(FVector(84, 100, 75));
    Level.Spawn<APathNode>(FVector(219, 107, 50));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    Hurt(SpawnProwler(Level, 'A'), Hero);
    EXPECT_TRUE(RunUntil(Level, 7, [&] { return Hero->Health < 100; }));
}

// The player is on the upper floor, and so is the lift. The prowler waits for it, at first in the lift's way.
TEST_F(FSampleGameTest, AProwlerFetchesALift)
{
    for (const FLOAT X : {100.f, 328.f})
    {
        AMover* Lift = nullptr;
        FTestLevel Level(
            Engine, {TEXT("##########"), TEXT("#........#"), TEXT("#........#"), TEXT("##########")},
            [&](FTestLevel& Room)
            {
                Room.Fill(FVector(384, 64, 0), FVector(576, 192, 120));
                Room.Fill(FVector(480, 64, 120), FVector(488, 140, 256));
                Room.Spawn<APathNode>(FVector(540, 166, 170));
                Lift = Room.AddMover(FVector(344, 128, 4), FVector(40, 40, 4), FindClass(TEXT("VGame.Gate")));
                Lift->KeyOffsets[1].Z = 112;
                auto* Center = Room.Spawn<ALiftCenter>(FVector(344, 128, 50));
                auto* Below = Room.Spawn<ALiftExit>(FVector(284, 128, 50));
                auto* Above = Room.Spawn<ALiftExit>(FVector(420, 166, 170));
                Lift->Tag = Center->BaseTag = Center->LiftTag = Below->LiftTag = Above->LiftTag =
                    FName(TEXT("Lift"));
            });
        LinkPoints(Level.Get());
        Lift->eventTrigger(nullptr, nullptr);
        Level.Run(2, 1 / 30.f);
        APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(540, 90, 162), FindClass(TEXT("VGame.Hero")));
        Hero->setPhysics(PHYS_Falling);
        Hurt(Level.Spawn<APawn>(FVector(X, 128, 42), FindClass(TEXT("VGame.Prowler"))), Hero);
        EXPECT_TRUE(RunUntil(Level, 20, [&] { return Hero->Health < 100; })) << X;
    }
}

// The prowler stands so close to the gate that it can't run against it.
TEST_F(FSampleGameTest, AProwlerOpensTheGateInFrontOfIt)
{
    FTestLevel Level(
        Engine, {TEXT("##########"), TEXT("#A......B#"), TEXT("##########")},
        [](FTestLevel& Room)
        { Room.AddMover(FVector(320, 96, 64), FVector(4, 32, 64), FindClass(TEXT("VGame.Gate"))); });
    GIsEditor = 1;
    Level.Spawn<APathNode>(FVector(297, 96, 50));
    Level.Spawn<APathNode>(FVector(440, 96, 50));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    APawn* Prowler = Level.Spawn<APawn>(FVector(297, 96, 42), FindClass(TEXT("VGame.Prowler")));
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 8, [&] { return Hero->Health < 100; }));
}

// The doors have one or two leaves, and turn towards the prowler or away from it. They would push it into the corners.
TEST_F(FSampleGameTest, AProwlerGetsThroughDoorsThatTurn)
{
    appSRand(1);
    for (const auto& [FirstHinge, LastHinge] : {std::pair(-1, -1), std::pair(1, 1), std::pair(-1, 1)})
        for (const INT Turn : {-16384, 16384})
        {
            FTestLevel Level(
                Engine,
                {TEXT("########"), TEXT("#......#"), TEXT("#......#"), TEXT("#......#"), TEXT("###..###"),
                 TEXT("#......#"), TEXT("#......#"), TEXT("#......#"), TEXT("########")},
                [&, First = FirstHinge, Last = LastHinge](FTestLevel& Room)
                {
                    Room.Spawn<APlayerStart>(FVector(100, 100, 42));
                    const FLOAT Half = First == Last ? 64 : 32;
                    for (INT Hinge = First; Hinge <= Last; Hinge += 2)
                    {
                        AMover* Door = Room.AddMover(FVector(256 + Hinge * (64 - Half), 288, 64),
                                                     FVector(Half, 4, 64), FindClass(TEXT("VGame.Gate")));
                        Door->PrePivot.X = Hinge * Half;
                        Door->Location.X = Door->KeyBase.X = 256 + Hinge * 64;
                        Door->KeyOffsets[1] = FVector(0, 0, 0);
                        Door->KeyTurns[1] = FRotator(0, Hinge * Turn, 0);
                    }
                });
            GIsEditor = 1;
            PlacePoints(Level.Get());
            GIsEditor = 0;
            Level->SetActorCollision(1);
            for (INT i = 0; i < 30; i++)
            {
                const FVector Start(appFrand(90, 420), appFrand(90, 230), 42),
                    Place(appFrand(90, 420), appFrand(345, 480), 42);
                APawn* Prowler = Level.Spawn<APawn>(Start, FindClass(TEXT("VGame.Prowler")));
                APlayerPawn* Hero = Level.Spawn<APlayerPawn>(Place, FindClass(TEXT("VGame.Hero")));
                Hero->setPhysics(PHYS_Falling);
                Hurt(Prowler, Hero);
                EXPECT_TRUE(RunUntil(Level, 15, [&] { return Hero->Health < 100; }))
                    << FirstHinge << LastHinge << " " << Turn << ": from " << Start.X << " " << Start.Y
                    << " to " << Place.X << " " << Place.Y;
                Level->DestroyActor(Prowler);
                Level->DestroyActor(Hero);
                Level.Run(6, 1 / 30.f); // the door closes
            }
        }
}

// Monsters run through the leaf of a door that turns. One of them is still in it when the door has closed: it could neither
// see nor walk out of there.
TEST_F(FSampleGameTest, ADoorThatHasClosedOnAMonsterOpensAgain)
{
    AMover* Door = nullptr;
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#A.#"), TEXT("#..#"), TEXT("#..#"), TEXT("####")},
                     [&](FTestLevel& Room)
                     {
                         Door = Room.AddMover(FVector(128, 160, 64), FVector(64, 4, 64),
                                              FindClass(TEXT("VGame.Gate")));
                         Door->PrePivot.X = -64; // the hinge
                         Door->Location.X = Door->KeyBase.X = 64;
                         Door->KeyOffsets[1] = FVector(0, 0, 0);
                         Door->KeyTurns[1] = FRotator(0, 16384, 0);
                     });
    APawn* Monster = SpawnProwler(Level, 'A');
    Monster->GotoState(NAME_None);
    const auto IsClosed = [&] { return Door->Rotation.Yaw == 0; };
    const auto IsOpen = [&] { return Door->Rotation.Yaw == 16384; };
    Door->eventTrigger(nullptr, nullptr);
    EXPECT_TRUE(RunUntil(Level, 2, IsOpen));
    Door->eventBump(Monster);
    ASSERT_TRUE(Level->FarMoveActor(Monster, FVector(150, 160, 42)));
    EXPECT_TRUE(RunUntil(Level, 6, IsClosed));
    EXPECT_TRUE(RunUntil(Level, 3, IsOpen));
    ASSERT_TRUE(Level->FarMoveActor(Monster, Level.GetPlace('A') + FVector(0, 0, 42)));
    EXPECT_TRUE(RunUntil(Level, 6, IsClosed));
    EXPECT_FALSE(RunUntil(Level, 3, IsOpen));
    EXPECT_TRUE(Door->bBlockActors);
}

// The player stands below the edge of a platform. The prowler's path leads back from there.
TEST_F(FSampleGameTest, AProwlerStrikesDownFromAnEdge)
{
    FTestLevel Level(Engine,
                     {TEXT("##########"), TEXT("#777.....#"), TEXT("#777.....#"), TEXT("##########")});
    GIsEditor = 1;
    Level.Spawn<APathNode>(FVector(180, 120, 106));
    Level.Spawn<APathNode>(FVector(420, 128, 50));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    APawn* Prowler = Level.Spawn<APawn>(FVector(130, 128, 98), FindClass(TEXT("VGame.Prowler")));
    APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(284, 120, 42), FindClass(TEXT("VGame.Hero")));
    Hero->setPhysics(PHYS_Falling);
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 10, [&] { return Hero->Health < 100; }));
}

// A rat has the eye height of larger pawns. It is under a low ceiling, and mustn't look out from inside of it.
TEST_F(FSampleGameTest, SmallMonstersSeeFromTheirBody)
{
    UClass* Rats = MakeClass(TEXT("class Rat expands Pawn;\n"
                                  "default\n{\n    CollisionRadius=8\n    CollisionHeight=8\n}\n"));
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#A..B#"), TEXT("######")},
                     [](FTestLevel& Room) { Room.Fill(FVector(64, 64, 24), FVector(100, 128, 256)); });
    APawn* Rat = Level.Spawn<APawn>('A', Rats);
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    EXPECT_TRUE(Rat->LineOfSightTo(Hero, 0));
}

TEST_F(FSampleGameTest, MonstersKeepTheirRotation)
{
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#####")});
    const AActor* Prowler = Level->SpawnActor(FindClass(TEXT("VGame.Prowler")), NAME_None, nullptr, nullptr,
                                              FVector(160, 96, 42), FRotator(0, 16384, 0));
    Level.Run(1, 1 / 30.f);
    EXPECT_EQ(Prowler->Rotation.Yaw, 16384);
}

TEST_F(FSampleGameTest, ACrawlerInMidAirDropsToTheFloor)
{
    FTestLevel Level(Engine,
                     {TEXT("#######"), TEXT("#.....#"), TEXT("#..A..#"), TEXT("#.....#"), TEXT("#######")});
    const FVector Place = Level.GetPlace('A') + FVector(0, 0, 200);
    const APawn* Crawler = Level.Spawn<APawn>(Place, FindClass(TEXT("VGame.Crawler")));
    Level.Run(1, 1 / 30.f);
    EXPECT_LT((Crawler->Location - Place).Size2D(), 60);
    EXPECT_LT(Crawler->Location.Z, 20);
    EXPECT_TRUE(RunUntil(Level, 8, [&] { return (Crawler->Location - Place).Size2D() > 60; }));
    EXPECT_EQ(Crawler->Health, 10);
}

// After each fall, the crawler returns to its last place on a surface. Here, it finds no hold there.
TEST_F(FSampleGameTest, ACrawlerWithoutHoldDropsToTheFloor)
{
    FTestLevel Level(Engine,
                     {TEXT("#######"), TEXT("#.....#"), TEXT("#..A..#"), TEXT("#.....#"), TEXT("#######")});
    const FVector Place = Level.GetPlace('A') + FVector(0, 0, 120);
    AActor* Crawler = Level.Spawn(Place, FindClass(TEXT("VGame.Crawler")));
    Field<FVector>(Crawler, TEXT("LastPlace")) = Place;
    EXPECT_TRUE(RunUntil(Level, 5, [&] { return Crawler->Location.Z < 20; })); // later, it can be on a wall
}

TEST_F(FSampleGameTest, CrawlersAreAsFastOnASlowMachine)
{
    for (const FLOAT FrameTime : {0.1f, 1 / 60.f})
    {
        appSRand(1); // on some ways, it turns round more often
        FTestLevel Level(
            Engine, {TEXT("#######"), TEXT("#.....#"), TEXT("#..A..#"), TEXT("#.....#"), TEXT("#######")});
        const AActor* Crawler = Level.Spawn('A', FindClass(TEXT("VGame.Crawler")));
        FLOAT Distance = 0;
        for (FLOAT Time = 0; Time < 20; Time += FrameTime)
        {
            const FVector Last = Crawler->Location;
            Level.Run(FrameTime, FrameTime);
            Distance += (Crawler->Location - Last).Size();
        }
        EXPECT_GT(Distance / 20, 40) << FrameTime;
    }
}

TEST_F(FSampleGameTest, ADeadCrawlerDropsFromTheWall)
{
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#A.#"), TEXT("#..#"), TEXT("####")});
    APawn* Crawler = Level.Spawn<APawn>('A', FindClass(TEXT("VGame.Crawler")));
    ASSERT_TRUE(RunUntil(Level, 120, [&] { return Crawler->Location.Z > 150; }));
    Hurt(Crawler, nullptr, 10);
    Level.Run(2, 1 / 30.f);
    EXPECT_LT(Crawler->Location.Z, 20);
}

TEST_F(FSampleGameTest, MonstersDoNotDrown)
{
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#~~~~#"), TEXT("#~~~~#"), TEXT("######")});
    const APawn* Prowler = Level.Spawn<APawn>(FVector(120, 128, -70), FindClass(TEXT("VGame.Prowler")));
    Level.Run(30, 1 / 30.f);
    EXPECT_EQ(Prowler->Health, 60);
}

TEST_F(FSampleGameTest, AProwlerInWaterSwims)
{
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#~~~~#"), TEXT("#~~~~#"), TEXT("######")});
    APawn* Prowler = Level.Spawn<APawn>(FVector(120, 128, -70), FindClass(TEXT("VGame.Prowler")));
    APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(280, 128, -70), FindClass(TEXT("VGame.Hero")));
    EXPECT_EQ(Prowler->Physics, PHYS_Swimming);
    Hurt(Prowler, Hero);
    EXPECT_TRUE(RunUntil(Level, 5, [&] { return Hero->Health < 100; }));
}

// ---- Players -----------------------------------------------------------------------------------------------

TEST_F(FSampleGameTest, PlayersAreSafeDuringACutScene)
{
    FTestLevel Level(Engine);
    APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(0, 0, 0), FindClass(TEXT("VGame.Hero")));
    Hero->ViewTarget = Level->GetLevelInfo();
    Hurt(Hero, nullptr, 1000);
    EXPECT_EQ(Hero->Health, 100);
    Hero->ViewTarget = nullptr;
    Hurt(Hero, nullptr, 10);
    EXPECT_EQ(Hero->Health, 90);
}

// The camera of a cut scene shows the player, who walked when it began.
TEST_F(FSampleGameTest, PlayersStandDuringACutScene)
{
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#A...#"), TEXT("######")});
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Walk(Level, Hero, 0.5f);
    EXPECT_EQ(Hero->AnimSequence, TEXT("Walk"));
    Hero->ViewTarget = Level->GetLevelInfo();
    Walk(Level, Hero, 0.5f);
    EXPECT_EQ(Hero->AnimSequence, TEXT("Stand"));
}

// A guest has fallen onto a lift. The server corrects the fall, as the lift is elsewhere there, and his machine repeats the
// moves since then.
TEST_F(FSampleGameTest, GuestsHearOneLanding)
{
    FindClass(TEXT("VGame.Hero"));
    UClass* Class = MakeClass(TEXT(R"(class Guest expands Hero;
        int Heard;
        void ServerMove(float Time, vector Accel, vector Place, int View, bool bJumps, bool bFires, bool bSlow) {}
        void ClientHearSound(Actor Maker, int Id, Sound S, vector Place, vector Parameters, bool bOwn, bool bExtra)
        {
            Heard++;
        }
        void Fall()
        {
            local vector Place, Speed;
            local float Time;
            local int i;
            for (i = 0; i < 16; i++)
            {
                SendMove(0.05, false, false, false);
                if (i > 2)
                    continue;
                Place = Location;
                Speed = Velocity;
                Time = LastMoveTime;
            }
            ClientPlace(Time, Place, Speed, PHYS_Falling);
        })"));
    FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")});
    APlayerPawn* Hero = Level.Spawn<APlayerPawn>(Level.GetPlace('A') + FVector(0, 0, 140), Class);
    Hero->setPhysics(PHYS_Falling);
    Hero->ProcessEvent(Hero->FindFunctionChecked(TEXT("Fall")), nullptr);
    EXPECT_EQ(Hero->Physics, PHYS_Walking);
    EXPECT_EQ(Field<INT>(Hero, TEXT("Heard")), 1);
    EXPECT_TRUE(Hero->LandSound);
}

// The level editor stores a downward pitch as a large positive number.
TEST_F(FSampleGameTest, APlayerStartCanLookDown)
{
    FTestLevel Level(Engine);
    APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(0, 0, 0), FindClass(TEXT("VGame.Hero")));
    Hero->ViewRotation.Pitch = 65536 - 2048;
    Hero->eventPlayerTick(0.01f);
    EXPECT_EQ(SWORD(Hero->ViewRotation.Pitch), -2048);
}

// A lamp is lit by a trigger around the place where the player starts. A teleporter there does nothing, also when he
// comes back to life on a server: it would send all players to another level.
TEST_F(FSampleGameTest, ATriggerAroundThePlayerStartFires)
{
    AActor *Lamp = nullptr, *Teleporter = nullptr;
    FTestLevel Level(
        Engine, {TEXT("#####"), TEXT("#A.B#"), TEXT("#####")},
        [&](FTestLevel& Room)
        {
            const FVector Place = Room.GetPlace('A') + FVector(0, 0, 40);
            Room.Spawn<APlayerStart>(Place);
            Lamp = Room.Spawn(Place, FindClass(TEXT("VGame.Lamp")));
            Lamp->Tag = Room.Spawn(Place, FindClass(TEXT("Engine.Trigger")))->Event = FName(TEXT("Light"));
            Teleporter = Room.Spawn(Place, FindClass(TEXT("Engine.Teleporter")));
            Field<FString>(Teleporter, TEXT("URL")) = TEXT("Away");
            Room.Spawn(Room.GetPlace('B') + FVector(0, 0, 40), FindClass(TEXT("Engine.Teleporter")))->Tag =
                FName(TEXT("Away"));
        });
    AGameInfo* Game = Level->GetLevelInfo()->Game = Level.Spawn<AGameInfo>(FVector(0, 0, 0));
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Game->eventPostLogin(Hero);
    EXPECT_GT(Lamp->LightBrightness, 0);
    Level.Run(1, 1 / 30.f);
    EXPECT_LT(Hero->Location.X, 128);

    Field<FString>(Teleporter, TEXT("URL")) = TEXT("Cellar");
    Level->GetLevelInfo()->NetMode = NET_Listen;
    Level->FarMoveActor(Hero, Level.GetPlace('B') + FVector(0, 0, 42));
    Hurt(Hero, nullptr, 1000);
    Level.Run(4, 1 / 30.f);
    EXPECT_EQ(Hero->Health, 100);
    EXPECT_EQ(Level->GetLevelInfo()->NextURL, TEXT(""));
}

// Two players come to a trigger, one after the other. If the trigger works only once, both see its message at once.
TEST_F(FSampleGameTest, AllPlayersSeeATriggersMessageOnce)
{
    UClass* Reader =
        MakeClass(TEXT("class Reader expands PlayerPawn;\n"
                       "int NumMessages;\n"
                       "void ClientMessage(string Text, optional name Type, optional bool bBeep)\n"
                       "{ NumMessages++; }\n"));
    for (const UBOOL IsSingleUse : {0, 1})
    {
        AActor* Trigger = nullptr;
        FTestLevel Level(Engine, {TEXT("########"), TEXT("#A.B..C#"), TEXT("########")},
                         [&](FTestLevel& Room)
                         {
                             Trigger = Room.Spawn('B', FindClass(TEXT("Engine.Trigger")));
                             static_cast<ATrigger*>(Trigger)->Message = TEXT("Who goes there?");
                             static_cast<ATrigger*>(Trigger)->bOnce = IsSingleUse;
                         });
        AActor *First = Level.Spawn('A', Reader), *Second = Level.Spawn('C', Reader);
        const auto Visit = [&](AActor* Player)
        {
            const FVector Start = Player->Location;
            Level->FarMoveActor(Player, Trigger->Location);
            Level->FarMoveActor(Player, Start);
            return std::pair(Field<INT>(First, TEXT("NumMessages")), Field<INT>(Second, TEXT("NumMessages")));
        };
        EXPECT_EQ(Visit(First), std::pair(1, IsSingleUse));
        EXPECT_EQ(Visit(Second), std::pair(1, 1));
    }
}

// The trigger needs a pickup, of which the ember is a special kind.
TEST_F(FSampleGameTest, ATriggerTakesItemsOfSubclasses)
{
    ATrigger* Trigger = nullptr;
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#A..B#"), TEXT("######")},
                     [&](FTestLevel& Room)
                     { Trigger = Room.Spawn<ATrigger>(Room.GetPlace('B') + FVector(0, 0, 40)); });
    Trigger->Needed = FindClass(TEXT("Engine.Pickup"));
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    AActor* Ember = Level.Spawn('A', FindClass(TEXT("VGame.Ember")));
    Ember->eventTouch(Hero);
    ASSERT_EQ(Hero->Inventory, Ember);
    Level->FarMoveActor(Hero, Level.GetPlace('B') + FVector(0, 0, 42));
    Level.Run(0.1f, 1 / 30.f);
    EXPECT_EQ(Hero->Inventory, nullptr);
}

// Three players arrive together, where a monster stands.
TEST_F(FSampleGameTest, ATeleporterTakesSeveralPlayers)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#ABC#....#"), TEXT("#...#..D.#"), TEXT("##########")},
                     [&](FTestLevel& Room)
                     {
                         AActor* Way = Room.Spawn(FVector(160, 96, 42), FindClass(TEXT("Engine.Teleporter")));
                         Field<FString>(Way, TEXT("URL")) = TEXT("There");
                         Way->CollisionRadius = 100;
                         AActor* Exit = Room.Spawn(Room.GetPlace('D') + FVector(0, 0, 42),
                                                   FindClass(TEXT("Engine.Teleporter")));
                         Exit->Tag = FName(TEXT("There"));
                         Field<FString>(Exit, TEXT("URL")) = TEXT("Nowhere");
                     });
    SpawnProwler(Level, 'D')->GotoState(NAME_None);
    for (const char16_t Place : {'A', 'B', 'C'})
    {
        APlayerPawn* Hero = SpawnHero(Level, Place);
        Level->FarMoveActor(Hero, Hero->Location + FVector(0, 20, 0));
        EXPECT_GT(Hero->Location.X, 320) << char(Place);
    }
}

TEST_F(FSampleGameTest, EyesFollowStairsSmoothly)
{
    FTestLevel Level(Engine, {TEXT("#########"), TEXT("#A.246.##"), TEXT("#########")});
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Level.Run(1, 1 / 30.f);
    const auto GetEye = [&] { return Hero->Location.Z + Hero->EyeHeight; };
    FLOAT Highest = 0, Jolt = 0, Last = GetEye();
    Walk(Level, Hero, 1.5f,
         [&]
         {
             Highest = Max(Highest, Hero->Location.Z);
             Jolt = Max(Jolt, std::abs(GetEye() - Last));
             Last = GetEye();
         });
    EXPECT_GT(Highest, 80);
    EXPECT_LT(Jolt, 8);
}

TEST_F(FSampleGameTest, WhoCreepsOnStairsStaysSlow)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.24688.#"), TEXT("##########")});
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Hero->bWalk = 1;
    FLOAT Fastest = 0, Last = Hero->Location.X;
    Walk(Level, Hero, 4,
         [&]
         {
             Fastest = Max(Fastest, (Hero->Location.X - Last) * 60);
             Last = Hero->Location.X;
         });
    EXPECT_GT(Hero->Location.Z, 100);
    EXPECT_LT(Fastest, 150);
}

// A steep slope leads down into the corner of the room. Nobody can stand there.
TEST_F(FSampleGameTest, APlayerCanJumpOutOfACleft)
{
    for (const FLOAT Rate : {10, 60})
    {
        FTestLevel Level(Engine,
                         {TEXT("######"), TEXT("#....#"), TEXT("#....#"), TEXT("#....#"), TEXT("######")},
                         [](FTestLevel& Room)
                         {
                             TArray<FVector> Outline; // a vertical triangle that points to the corner
                             Outline.AddItem(FVector(80, 80, 0));
                             Outline.AddItem(FVector(160, 160, 0));
                             Outline.AddItem(FVector(160, 160, 150));
                             for (FVector& Point : Outline)
                                 Point += FVector(200, -200, 0);
                             Room.AddBrush(MakePrism(Outline, FVector(-400, 400, 0)), BRUSH_Add);
                         });
        APlayerPawn* Hero = Level.Spawn<APlayerPawn>(FVector(90, 90, 150), FindClass(TEXT("VGame.Hero")));
        Hero->setPhysics(PHYS_Falling);
        Level.Run(2, 1 / Rate);
        EXPECT_LT(Hero->Location.X, 110);
        ASSERT_EQ(Hero->Physics, PHYS_Falling);
        Hero->ViewRotation.Yaw = 8192; // up the slope
        Walk(
            Level, Hero, 5, [&] { Hero->bJump = 1; }, 1 / Rate);
        EXPECT_GT(Hero->Location.X, 160) << Rate;
    }
}

// The player jumps down, onto level ground or into a ditch between two steep slopes. In the ditch, he slips and
// lands again all the time.
TEST_F(FSampleGameTest, WhoStandsInADitchIsSilent)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    UClass* Class = MakeClass(TEXT(R"(class Jumper expands Hero;
        int Landings;
        void PlayOwnedSound(Sound Sound, optional byte Slot, optional float Volume, optional bool bNoReplace,
                            optional float Radius, optional float Pitch, optional bool bOwnSound, optional bool bExtraFlag)
        {
            if (Sound == LandSound)
                Landings++;
        }
        default
        {
            LandSound=Sound'VSounds.Land'
        }
        )"));
    for (const FLOAT Height : {0, 100})
    {
        FTestLevel Level(Engine, {TEXT("######"), TEXT("#....#"), TEXT("#....#"), TEXT("######")},
                         [&](FTestLevel& Room)
                         {
                             for (const FLOAT Side : {-1, 1})
                                 if (Height)
                                 {
                                     TArray<FVector> Slope;
                                     Slope.AddItem(FVector(192, 64, 0));
                                     Slope.AddItem(FVector(192 + Side * 80, 64, 0));
                                     Slope.AddItem(FVector(192 + Side * 80, 64, Height));
                                     Room.AddBrush(MakePrism(Slope, FVector(0, 128, 0)), BRUSH_Add);
                                 }
                         });
        APawn* Hero = Level.Spawn<APawn>(FVector(200, 128, 170), Class);
        Hero->setPhysics(PHYS_Falling);
        Level.Run(3, 1 / 60.f);
        const INT Landings = Field<INT>(Hero, TEXT("Landings"));
        EXPECT_GE(Landings, 1);
        Level.Run(2, 1 / 60.f);
        EXPECT_EQ(Field<INT>(Hero, TEXT("Landings")), Landings) << Height;
    }
}

// Another part of the same water doesn't give a diver new air. Spectators fly through water, and never drown.
TEST_F(FSampleGameTest, DiversHaveAirOnce)
{
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#~~..~~#"), TEXT("#~~A.~~#"), TEXT("########")});
    const FVector First(128, 128, -80), Second(384, 128, -80);
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Level->FarMoveActor(Hero, First);
    Level.Run(5, 1 / 30.f);
    ASSERT_TRUE(Hero->PainCountdown > 5 && Hero->PainCountdown < 11) << Hero->PainCountdown;
    Level->FarMoveActor(Hero, Second);
    EXPECT_LT(Hero->PainCountdown, 11);

    APlayerPawn* Spectator = Level.Spawn<APlayerPawn>('A', FindClass(TEXT("Engine.Spectator")));
    Spectator->eventPossess();
    Level->FarMoveActor(Spectator, First);
    Level.Run(20, 1 / 30.f);
    EXPECT_EQ(Spectator->Physics, PHYS_Flying);
    EXPECT_EQ(Spectator->Health, 100);
}

// A diver falls into the water, then holds the key for up, and so bobs at the surface.
TEST_F(FSampleGameTest, OnlyWhoFallsIntoWaterSplashes)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    UClass* Class = MakeClass(TEXT(R"(class Diver expands Hero;
        int Splashes;
        void PlayOwnedSound(Sound Sound, optional byte Slot, optional float Volume, optional bool bNoReplace,
                            optional float Radius, optional float Pitch, optional bool bOwnSound, optional bool bExtraFlag)
        {
            if (Sound == SplashSound)
                Splashes++;
        }
        default
        {
            SplashSound=Sound'VSounds.Splash'
        }
        )"));
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#~~~~#"), TEXT("#~~~~#"), TEXT("######")});
    APlayerPawn* Diver = Level.Spawn<APlayerPawn>(FVector(192, 128, 120), Class);
    Diver->setPhysics(PHYS_Falling);
    Level.Run(2, 1 / 60.f);
    EXPECT_EQ(Field<INT>(Diver, TEXT("Splashes")), 1);
    Diver->aUp = 1;
    for (INT i = 0; i < 360; i++)
    {
        Diver->eventPlayerTick(1 / 60.f);
        Level.Run(1 / 60.f, 1 / 60.f);
    }
    EXPECT_GT(Diver->Location.Z, -60);
    EXPECT_EQ(Field<INT>(Diver, TEXT("Splashes")), 1);
}

// A spark bursts on the wall in front of the player: also if he stands right at it, and it is thin.
TEST_F(FSampleGameTest, SparksBurstOnAWallCloseToThePlayer)
{
    for (const FLOAT Thickness : {4.f, 64.f})
    {
        SCOPED_TRACE(Thickness);
        FTestLevel Level(Engine, {TEXT("#####"), TEXT("#A..#"), TEXT("#####")},
                         [&](FTestLevel& Room)
                         { Room.Fill(FVector(140, 64, 0), FVector(140 + Thickness, 128, 256)); });
        APlayerPawn* Hero = SpawnHero(Level, 'A');
        AActor* Game = Level.Spawn(FVector(96, 96, 100), FindClass(TEXT("VGame.Adventure")));
        static_cast<AGameInfo*>(Game)->eventAcceptInventory(Hero);
        Walk(Level, Hero, 1);
        Hero->bFire = 1;
        Walk(Level, Hero, 0.1f);
        const AActor* Mark = nullptr;
        for (const AActor* Actor : Level->Actors)
            if (Actor && Actor->IsA(FindClass(TEXT("VGame.ScorchMark"))))
                Mark = Actor;
        ASSERT_TRUE(Mark);
        EXPECT_LT(Mark->Location.X, 140);
    }
}

// ---- Movers and crates -------------------------------------------------------------------------------------

TEST_F(FSampleGameTest, ALiftWithoutStayTimeRests)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#A.#"), TEXT("#..#"), TEXT("####")},
                     [&](FTestLevel& Room)
                     {
                         Lift = AddLift(Room, 60);
                         Field<FLOAT>(Lift, TEXT("StayTime")) = 0;
                     });
    Level.Spawn<APlayerPawn>(FVector(128, 128, 50), FindClass(TEXT("VGame.Hero")));
    Level.Run(3, 1 / 30.f);
    for (INT i = 0; i < 10; i++)
    {
        EXPECT_EQ(Lift->Location.Z, 124) << i;
        Level.Run(1, 1 / 30.f);
    }
}

TEST_F(FSampleGameTest, AGateWithoutMoveDurationOpensAtOnce)
{
    for (const ENetMode NetMode : {NET_Alone, NET_Listen})
    {
        AMover* Gate = nullptr;
        FTestLevel Level(Engine, {TEXT("####"), TEXT("#..#"), TEXT("####")},
                         [&](FTestLevel& Room) {
                             Gate = Room.AddMover(FVector(128, 96, 64), FVector(4, 32, 64),
                                                  FindClass(TEXT("VGame.Gate")));
                         });
        Level->GetLevelInfo()->NetMode = NetMode;
        Gate->MoveDuration = 0;
        Gate->eventTrigger(nullptr, nullptr);
        Level.Run(1, 1 / 30.f);
        EXPECT_EQ(Gate->Location.Z, 184) << NetMode;
    }
}

// On a slow machine, somebody hops on a lift all the time, or swims right above it.
TEST_F(FSampleGameTest, ALiftDoesNotStopBelowWhoHopsOrSwims)
{
    for (const UBOOL IsWet : {0, 1})
    {
        AMover* Lift = nullptr;
        const TCHAR* Row = IsWet ? TEXT("#~~#") : TEXT("#..#");
        const FLOAT Floor = IsWet ? -128 : 0;
        FTestLevel Level(Engine, {TEXT("####"), Row, Row, TEXT("####")},
                         [&](FTestLevel& Room)
                         {
                             Lift = Room.AddMover(FVector(128, 128, Floor + 4), FVector(60, 60, 4),
                                                  FindClass(TEXT("VGame.Gate")));
                             Lift->MoveDuration = 2;
                         });
        APlayerPawn* Hero =
            Level.Spawn<APlayerPawn>(FVector(128, 128, Floor + 50), FindClass(TEXT("VGame.Hero")));
        Hero->setPhysics(IsWet ? PHYS_Swimming : PHYS_Falling);
        Level.Run(0.5f, 0.1f);
        Lift->eventTrigger(nullptr, nullptr);
        for (INT i = 0; i < 25; i++)
        {
            Hero->bJump = 1;
            Hero->eventPlayerTick(0.1f);
            Level.Run(0.1f, 0.1f);
        }
        EXPECT_EQ(Lift->Location.Z, Floor + 124) << IsWet;
    }
}

// A gate that only its trigger opens stays open while the player is in the trigger, and opens again if he
// comes while it closes. Other triggers are at the same place, and embers, which he takes: more than fit into his list of
// touches.
TEST_F(FSampleGameTest, AGateStaysOpenForWhoStandsInItsTrigger)
{
    AMover* Gate = nullptr;
    FTestLevel Level(
        Engine, {TEXT("#######"), TEXT("#A...B#"), TEXT("#######")},
        [&](FTestLevel& Room)
        {
            Gate = Room.AddMover(FVector(300, 96, 64), FVector(4, 32, 64), FindClass(TEXT("VGame.Gate")));
            Field<DWORD>(Gate, TEXT("bOpensByTouch")) = 0;
            for (const TCHAR* Event : {TEXT("Bell"), TEXT("Lamp"), TEXT("Way"), TEXT("Fire"), TEXT("Song")})
                Room.Spawn(Room.GetPlace('A') + FVector(0, 0, 40), FindClass(TEXT("Engine.Trigger")))->Event =
                    FName(Event);
            Gate->Tag = FName(TEXT("Way"));
        });
    APlayerPawn* Hero = SpawnHero(Level, 'B');
    const FVector Away = Hero->Location, There = Level.GetPlace('A') + FVector(0, 0, 42);
    for (INT i = 0; i < 4; i++)
        Level.Spawn('A', FindClass(TEXT("VGame.Ember")));
    const auto IsOpen = [&] { return Gate->Location.Z == 184; };
    const auto IsShut = [&] { return Gate->Location.Z == 64; };
    Level->FarMoveActor(Hero, There);
    EXPECT_TRUE(RunUntil(Level, 2, IsOpen));
    EXPECT_FALSE(RunUntil(Level, 10, [&] { return !IsOpen(); }));
    Level->FarMoveActor(Hero, Away);
    EXPECT_TRUE(RunUntil(Level, 6, [&] { return !IsOpen(); }));
    Level->FarMoveActor(Hero, There);
    EXPECT_TRUE(RunUntil(Level, 4, [&] { return IsOpen() || IsShut(); }));
    EXPECT_FALSE(IsShut());
    Level->FarMoveActor(Hero, Away);
    EXPECT_TRUE(RunUntil(Level, 6, IsShut));
}

// The player rides up and down, and comes through the lift's trigger on the way.
TEST_F(FSampleGameTest, ALiftBringsItsRiderDownThroughItsTrigger)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#..#"), TEXT("#..#"), TEXT("####")},
                     [&](FTestLevel& Room)
                     {
                         Lift = AddLift(Room, 60);
                         Field<DWORD>(Lift, TEXT("bOpensByTouch")) = 0;
                         AActor* Trigger =
                             Room.Spawn(FVector(128, 128, 110), FindClass(TEXT("Engine.Trigger")));
                         Trigger->SetCollisionSize(22, 5);
                         Trigger->Event = Lift->Tag = FName(TEXT("Lift"));
                     });
    APawn* Hero = Level.Spawn<APawn>(FVector(128, 128, 51), FindClass(TEXT("VGame.Hero")));
    Hero->setPhysics(PHYS_Falling);
    Level.Run(1, 1 / 30.f);
    Lift->eventTrigger(nullptr, nullptr);
    EXPECT_TRUE(RunUntil(Level, 2, [&] { return Lift->Location.Z == 124; }));
    EXPECT_TRUE(RunUntil(Level, 5, [&] { return Lift->Location.Z == 4; }));
    EXPECT_LT(Hero->Location.Z, 60);
}

// Only its trigger starts the lift. The player misses it the first time. Later he rides up, jumps down again into the
// trigger, and waits there.
TEST_F(FSampleGameTest, ALiftComesBackToWhoWaitsInItsTrigger)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#....#"), TEXT("#....#"), TEXT("######")},
                     [&](FTestLevel& Room)
                     {
                         Lift = AddLift(Room, 40);
                         Field<DWORD>(Lift, TEXT("bOpensByTouch")) = 0;
                         AActor* Trigger =
                             Room.Spawn(FVector(150, 128, 40), FindClass(TEXT("Engine.Trigger")));
                         Trigger->SetCollisionSize(60, 30);
                         Trigger->Event = Lift->Tag = FName(TEXT("Lift"));
                     });
    AActor* Hero = Level.Spawn<APawn>(FVector(300, 128, 42), FindClass(TEXT("VGame.Hero")));
    const auto Place = [&](const FVector& Point)
    {
        Level->FarMoveActor(Hero, Point);
        Hero->setPhysics(PHYS_Falling);
    };
    const auto Reaches = [&](FLOAT Height)
    { return RunUntil(Level, 5, [&] { return std::fabs(Lift->Location.Z - Height) < 0.1f; }); };
    Place(FVector(200, 128, 42));
    EXPECT_TRUE(Reaches(124));
    EXPECT_TRUE(Reaches(4));
    Place(FVector(300, 128, 42));
    Level.Run(1, 1 / 30.f);
    for (const FLOAT LiftHeight : {124.f, 60.f}) // when the player jumps down
    {
        Place(FVector(128, 128, 51));
        EXPECT_TRUE(Reaches(124));
        Level.Run(0.2f, 1 / 30.f);
        Place(FVector(300, 128, 42));
        EXPECT_TRUE(RunUntil(Level, 5, [&] { return Lift->Location.Z <= LiftHeight; }));
        Place(FVector(200, 128, 42));
        EXPECT_FALSE(RunUntil(Level, 1.5f, [&] { return Lift->Location.Z > LiftHeight; }));
        EXPECT_TRUE(Reaches(4)) << LiftHeight;
        Place(FVector(300, 128, 42));
        Level.Run(1, 1 / 30.f);
    }
}

// Somebody stands below the lift when it comes down. What is attached to it must not sink through the floor:
// here, it is the point that leads monsters onto the lift.
TEST_F(FSampleGameTest, ABlockedLiftKeepsWhatIsAttached)
{
    AMover* Lift = nullptr;
    AActor* Center = nullptr;
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#..#"), TEXT("#..#"), TEXT("####")},
                     [&](FTestLevel& Room)
                     {
                         Lift = AddLift(Room, 60);
                         Center = Room.Spawn(FVector(128, 128, 50), FindClass(TEXT("Engine.LiftCenter")));
                         Lift->Tag = Center->BaseTag = FName(TEXT("Lift"));
                         Center->bSkipBeginPlay = 1; // gets no events at the start, but is attached
                     });
    Lift->eventTrigger(nullptr, nullptr);
    Level.Run(2, 1 / 30.f);
    APawn* Below = Level.Spawn<APawn>(FVector(128, 128, 41), FindClass(TEXT("VGame.Crate")));
    Level.Run(10, 1 / 30.f);
    EXPECT_GT(Lift->Location.Z, 40);
    EXPECT_NEAR(Center->Location.Z - Lift->Location.Z, 46, 0.1f);
    Level->DestroyActor(Below);
    Level.Run(2, 1 / 30.f);
    EXPECT_NEAR(Center->Location.Z, 50, 0.1f);
}

// A boulder hangs beside the lift, attached by its BaseTag or by script. It touches the floor before the lift has arrived
// below. Network clients receive the base, but not the BaseTag.
TEST_F(FSampleGameTest, WhatIsAttachedToALiftStaysAttached)
{
    for (const auto& [Role, HasTag] :
         {std::pair(ROLE_Authority, 1), std::pair(ROLE_Authority, 0), std::pair(ROLE_Simulated, 0)})
    {
        AMover* Lift = nullptr;
        FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                         [&](FTestLevel& Room)
                         {
                             Lift = Room.AddMover(FVector(128, 128, 100), FVector(40, 40, 4),
                                                  FindClass(TEXT("VGame.Gate")));
                             Lift->KeyOffsets[1] = FVector(0, 0, -50);
                         });
        AActor* Boulder = Level.Spawn(FVector(205, 128, 70), FindClass(TEXT("VGame.Boulder")));
        Boulder->Role = Role;
        if (HasTag)
            Boulder->BaseTag = Lift->Tag;
        Boulder->SetBase(Lift, 0);
        Lift->eventTrigger(nullptr, nullptr);
        Level.Run(2, 1 / 30.f);
        EXPECT_LT(Boulder->Location.Z, 40);
        Level.Run(5, 1 / 30.f);
        EXPECT_GT(Boulder->Location.Z, 60) << Role << HasTag;
    }
}

// A crate keeps the lift from coming down. The lift still takes up a player who climbs onto it, and can be called.
TEST_F(FSampleGameTest, ALiftOnACrateGoesUpAgain)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("####"), TEXT("#..#"), TEXT("#..#"), TEXT("####")},
                     [&](FTestLevel& Room) { Lift = AddLift(Room, 60); });
    const auto IsUp = [&] { return Lift->Location.Z == 124; };
    Lift->eventTrigger(nullptr, nullptr);
    EXPECT_TRUE(RunUntil(Level, 2, IsUp));
    Level.Spawn(FVector(128, 128, 26), FindClass(TEXT("VGame.Crate")));
    Level.Run(6, 1 / 30.f);
    EXPECT_FALSE(RunUntil(Level, 6, IsUp));
    Lift->eventTrigger(nullptr, nullptr);
    EXPECT_TRUE(RunUntil(Level, 3, IsUp));
    Level.Run(6, 1 / 30.f);
    EXPECT_FALSE(IsUp());
    Level.Spawn<APawn>(Lift->Location + FVector(0, 0, 60), FindClass(TEXT("VGame.Hero")))
        ->setPhysics(PHYS_Falling);
    EXPECT_TRUE(RunUntil(Level, 3, IsUp));
}

// The gate comes down on the head of a player who is about to stop below it. Then he goes on through it.
TEST_F(FSampleGameTest, AGateNeitherThrowsNorHoldsWhoIsBelow)
{
    AMover* Gate = nullptr;
    FTestLevel Level(
        Engine, {TEXT("########"), TEXT("#A.....#"), TEXT("########")},
        [&](FTestLevel& Room)
        { Gate = Room.AddMover(FVector(256, 96, 64), FVector(8, 32, 64), FindClass(TEXT("VGame.Gate"))); });
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Gate->eventTrigger(nullptr, nullptr);
    Level.Run(2, 1 / 60.f);
    Level->FarMoveActor(Hero, FVector(268, 96, 41.5f));
    Hero->Velocity = FVector(0.1f, 0, 0);
    Level.Run(6, 1 / 60.f);
    EXPECT_GT(Gate->Location.Z, 140);
    EXPECT_NEAR(Hero->Location.X, 268, 4);
    Level->FarMoveActor(Hero, FVector(236, 96, 41.5f));
    Level.Run(1, 1 / 60.f);
    Walk(Level, Hero, 1);
    EXPECT_GT(Hero->Location.X, 350);
}

// A crate on a monster falls when the monster is gone. Then the player pushes it along the floor, into a pit.
TEST_F(FSampleGameTest, CratesFall)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.B.....#"), TEXT("##########")},
                     [](FTestLevel& Room) { Room.Cut(FVector(400, 64, -128), FVector(576, 128, 0)); });
    APawn* Prowler = SpawnProwler(Level, 'B');
    Prowler->GotoState(NAME_None);
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    AActor* Crate = Level.Spawn(Level.GetPlace('B') + FVector(0, 0, 110), FindClass(TEXT("VGame.Crate")));
    Level.Run(1, 1 / 30.f);
    EXPECT_EQ(Crate->Base, Prowler);
    Level->DestroyActor(Prowler);
    Level.Run(1, 1 / 30.f);
    EXPECT_LT(Crate->Location.Z, 30);

    FLOAT Highest = 0;
    Walk(Level, Hero, 6, [&] { Highest = Max(Highest, Crate->Location.Z); });
    EXPECT_LT(Highest, 30);
    EXPECT_LT(Crate->Location.Z, -60);
}

// A crate stands on the edge of a lift. When the lift comes down, a monster is below the crate.
TEST_F(FSampleGameTest, ACrateThatIsHeldBackDoesNotHangInTheAir)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                     [&](FTestLevel& Room) { Lift = AddLift(Room, 40); });
    Lift->eventTrigger(nullptr, nullptr);
    Level.Run(2, 1 / 30.f);
    const AActor* Crate = Level.Spawn(FVector(160, 128, 155), FindClass(TEXT("VGame.Crate")));
    APawn* Prowler = Level.Spawn<APawn>(FVector(195, 128, 42), FindClass(TEXT("VGame.Prowler")));
    Prowler->GotoState(NAME_None);
    Level.Run(4, 1 / 30.f);
    EXPECT_EQ(Lift->Location.Z, 4);
    EXPECT_GT(Crate->Location.Z, 90);
    Level->DestroyActor(Prowler);
    Level.Run(1, 1 / 30.f);
    EXPECT_LT(Crate->Location.Z, 40);
}

// A crate stands on a block, and juts out over a lift. The lift raises it, and comes down again.
TEST_F(FSampleGameTest, ACrateThatALiftHasRaisedComesDownWithIt)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                     [&](FTestLevel& Room)
                     {
                         Room.Fill(FVector(170, 64, 0), FVector(256, 192, 56));
                         Lift = AddLift(Room, 40);
                     });
    const AActor* Crate = Level.Spawn(FVector(185, 128, 84), FindClass(TEXT("VGame.Crate")));
    Level.Run(1, 1 / 30.f);
    Lift->eventTrigger(nullptr, nullptr);
    Level.Run(2, 1 / 30.f);
    EXPECT_GT(Crate->Location.Z, 150);
    Level.Run(6, 1 / 30.f);
    EXPECT_EQ(Lift->Location.Z, 4);
    EXPECT_LT(Crate->Location.Z, 85);
}

// A monster carries a crate on its head through a low door, and leaves it behind.
TEST_F(FSampleGameTest, ACrateThatAMonsterLeavesBehindFalls)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A......B#"), TEXT("##########")},
                     [](FTestLevel& Room) { Room.Fill(FVector(256, 64, 100), FVector(320, 128, 256)); });
    APawn* Prowler = SpawnProwler(Level, 'A');
    const AActor* Crate =
        Level.Spawn(Level.GetPlace('A') + FVector(0, 0, 110), FindClass(TEXT("VGame.Crate")));
    Level.Run(1, 1 / 30.f);
    ASSERT_EQ(Crate->Base, Prowler);
    Hurt(Prowler, SpawnHero(Level, 'B'));
    EXPECT_TRUE(RunUntil(Level, 6, [&] { return Prowler->Location.X > 400; }));
    Level.Run(1, 1 / 30.f);
    EXPECT_LT(Crate->Location.Z, 30);
}

// A modder's class can use the crate's timer.
TEST_F(FSampleGameTest, ACrateLeavesItsTimerToItsSubclasses)
{
    FindClass(TEXT("VGame.Crate"));
    UClass* Class = MakeClass(TEXT("class PowderKeg expands Crate; int Bangs; void Timer() { Bangs++; }"));
    FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")});
    AActor* Keg = Level.Spawn('A', Class);
    Level.Run(2, 1 / 30.f);
    EXPECT_EQ(Field<INT>(Keg, TEXT("Bangs")), 0);
}

// The player pushes a crate into a pool. It falls to the bottom, then rises and floats.
TEST_F(FSampleGameTest, CratesFloat)
{
    for (const FLOAT FrameTime : {0.1f, 0.05f, 1 / 60.f})
    {
        FTestLevel Level(Engine,
                         {TEXT("##########"), TEXT("#A.B.~~~~#"), TEXT("#....~~~~#"), TEXT("##########")});
        APlayerPawn* Hero = SpawnHero(Level, 'A');
        const AActor* Crate = Level.Spawn('B', FindClass(TEXT("VGame.Crate")));
        Walk(Level, Hero, 4, {}, FrameTime);
        Level.Run(12, FrameTime);
        EXPECT_GT(Crate->Location.X, 320) << FrameTime;
        EXPECT_TRUE(Crate->Location.Z > -40 && Crate->Location.Z < 0)
            << FrameTime << " " << Crate->Location.Z;
    }
}

// ---- Items and effects -------------------------------------------------------------------------------------

TEST_F(FSampleGameTest, ATonicIsTakenByWhoStandsOnIt)
{
    FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")});
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    AActor* Tonic = Level.Spawn('A', FindClass(TEXT("VGame.Tonic")));
    Field<FLOAT>(Tonic, TEXT("RestTime")) = 2;
    Level->FarMoveActor(Hero, Hero->Location + FVector(1, 0, 0));
    for (INT i = 0; i < 2; i++) // the second time, the tonic comes back
    {
        Hurt(Hero, nullptr, 20);
        EXPECT_TRUE(RunUntil(Level, 3, [&] { return Hero->Health == 100; })) << i;
    }
}

// A player can touch only four actors at a time. He is wounded in the middle of six tonics, and needs four of them.
TEST_F(FSampleGameTest, AWoundedPlayerTakesTheTonicsAroundHim)
{
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#A.B...#"), TEXT("########")});
    for (INT i = 0; i < 6; i++)
        Level.Spawn(Level.GetPlace('B') + FVector(4 * i, 0, 24), FindClass(TEXT("VGame.Tonic")));
    APlayerPawn* Hero = SpawnHero(Level, 'A');
    Walk(Level, Hero, 0.45f);
    Hero->Velocity = Hero->Acceleration = FVector(0, 0, 0);
    Hurt(Hero, nullptr, 95);
    for (INT i = 0; i < 10; i++)
    {
        Hero->moveSmooth(FVector(i % 2 ? 2 : -2, 0, 0));
        Level.Run(0.3f, 1 / 30.f);
    }
    EXPECT_EQ(Hero->Health, 100);
}

TEST_F(FSampleGameTest, ATorchOnALiftKeepsItsFlame)
{
    AMover* Lift = nullptr;
    AActor* Torch = nullptr;
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                     [&](FTestLevel& Room)
                     {
                         Lift = AddLift(Room, 40);
                         Torch = Room.Spawn(FVector(128, 128, 30), FindClass(TEXT("VGame.Torch")));
                         Torch->bStatic = 0;
                         Torch->bMayMove = 1;
                     });
    Torch->SetBase(Lift, 0);
    Lift->eventTrigger(nullptr, nullptr);
    Level.Run(2, 1 / 30.f);
    EXPECT_GT(Torch->Location.Z, 100);
    const AActor* Flame = FindActor(Level.Get(), "Flame");
    ASSERT_TRUE(Flame);
    EXPECT_EQ(Flame->Location, Torch->Location);
}

// The second pyre burns down after a number of particles. Its clock runs only while it burns.
TEST_F(FSampleGameTest, APyreKeepsBurning)
{
    for (const INT TotalParticles : {0, 700})
    {
        AParticleFX* Pyre = nullptr;
        FTestLevel Level(Engine, {},
                         [&](FTestLevel& Room)
                         {
                             Pyre = Room.Spawn<AParticleFX>(FVector(0, 0, 0), FindClass(TEXT("VGame.Pyre")));
                             Pyre->TotalParticles = TotalParticles;
                         });
        for (INT i = 0; i < 2; i++)
        {
            Pyre->eventTrigger(nullptr, nullptr);
            EXPECT_TRUE(Pyre->bEmitting);
        }
        Level.Run(1, 0.1f);
        EXPECT_GT(Pyre->TimeAlive, 0) << TotalParticles;
    }
}

// ---- All classes -------------------------------------------------------------------------------------------

// Level builders place objects without setting their properties. Whatever happens to them then, script must
// not refer to a missing object: that would fill the log.
TEST_F(FSampleGameTest, EveryClassCanBePlaced)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    UClass* Rules = FindClass(TEXT("VGame.BeaconQuest"));
    std::vector<UClass*> Classes;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        UClass* Class = static_cast<UClass*>(*It);
        const auto Is = [&](std::initializer_list<UClass*> Supers) {
            return std::any_of(Supers.begin(), Supers.end(),
                               [&](UClass* Super) { return Class->IsChildOf(Super); });
        };
        if (Is({AActor::StaticClass()}) && !(Class->ClassFlags & CLASS_Abstract) &&
            !Is({ALevelInfo::StaticClass(), ABrush::StaticClass(), AGameInfo::StaticClass(),
                 ACamera::StaticClass(), AScout::StaticClass()}))
            Classes.push_back(Class);
    }
    ASSERT_GT(Classes.size(), 60u);
    for (UClass* Class : Classes)
    {
        SCOPED_TRACE(appToUtf8(Class->GetName()));
        const FVector Place(96, 96, 42);
        AActor* Actor = nullptr;
        const AActor* Default = Class->GetDefaultActor();
        FTestLevel Level(Engine, {TEXT("######"), TEXT("#...A#"), TEXT("#....#"), TEXT("######")},
                         [&](FTestLevel& Room)
                         {
                             if (Default->bNoDelete || Default->bStatic)
                                 Actor = Room.Spawn(Place, Class);
                         });
        AGameInfo* Game = Level->GetLevelInfo()->Game =
            static_cast<AGameInfo*>(Level.Spawn(FVector(200, 160, 99), Rules));
        APlayerPawn* Hero = SpawnHero(Level, 'A');
        Game->eventAcceptInventory(Hero);
        if (!Actor)
            Actor = Level.Spawn(Place, Class);
        Log.Lines.clear();
        const std::function<void()> Events[] = {
            [&] { Level->FarMoveActor(Hero, Place); },
            [&] { Actor->eventBump(Hero); },
            [&] { Actor->eventTrigger(Hero, Hero); },
            [&] { Actor->eventTrigger(nullptr, nullptr); },
            [&] { Actor->eventTakeDamage(5, Hero, Place, FVector(1000, 0, 1000), NAME_None); },
            [&] { Actor->eventTakeDamage(5000, nullptr, Place, FVector(1000, 0, 1000), NAME_None); },
            [&] { Level->DestroyActor(Actor); },
        };
        for (const auto& Event : Events)
        {
            if (Level->Actors.IndexOf(Actor) != INDEX_NONE)
                Event();
            Level.Run(1, 1 / 30.f);
        }
        EXPECT_THAT(Log.Of(NAME_ScriptWarning), testing::IsEmpty());
    }
}

// ---- Bodies on a slope -------------------------------------------------------------------------------------

class FBodyTest : public FSampleGameTest
{
protected:
    FTestLevel Level{
        Engine,
        {TEXT("######"), TEXT("#....#"), TEXT("#....#"), TEXT("######")},
        [](FTestLevel& Room)
        {
            TArray<FVector> Outline;
            for (const FVector& Corner : {FVector(64, 0, 0), FVector(320, 0, 200), FVector(320, 0, 0)})
                Outline.AddItem(Corner);
            Room.AddBrush(MakePrism(Outline, FVector(0, 256, 0)), BRUSH_Add);
        }};
    const FVector Place{192, 128, 154};

    AActor* SpawnBody(INT Yaw = 0)
    {
        return Level->SpawnActor(FindClass(TEXT("VGame.Remains")), NAME_None, nullptr, nullptr, Place,
                                 FRotator(0, Yaw, 0), nullptr, 1, 1);
    }
};

// A player who comes later to a body on a slope must see it where it lies on the server.
TEST_F(FBodyTest, LiesStillOnAClient)
{
    Level->GetLevelInfo()->NetMode = NET_Client;
    const AActor* Body = SpawnBody();
    ASSERT_TRUE(Body);
    Level.Run(2, 1 / 30.f);
    EXPECT_EQ(Body->Location, Place);
}

// A level body would hover above the slope with its head or its legs.
TEST_F(FBodyTest, LiesAlongTheSlope)
{
    const FVector Normal = FVector(-200, 0, 256).SafeNormal();
    for (const INT Yaw : {0, 8192, 16384, 32768})
    {
        AActor* Body = SpawnBody(Yaw);
        ASSERT_TRUE(Body);
        Level.Run(1, 1 / 30.f);
        const FVector Up = (GMath.UnitCoords / Body->Rotation).ZAxis;
        EXPECT_GT(Up | Normal, 0.999f) << "Yaw " << Yaw;
        Level->DestroyActor(Body);
    }
}

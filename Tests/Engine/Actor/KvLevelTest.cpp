// Tests levels: how their time passes, how they are paused, saved and loaded.

#include "KvEngineTest.h"
#include "KvTestLevel.h"

using testing::ElementsAre;

// Ticks a level with chosen frame lengths, tick types and pause settings, and reads from the
// script log or from the actors' fields what has happened. The last test saves a level with broken
// links and looks at the loaded copy.
class FLevelTickTest : public FEngineTest
{
protected:
    std::vector<std::string> TakeScriptLog()
    {
        // Taking the words also empties the log, so each call returns just what the latest step
        // has added.
        std::vector<std::string> Words = Log.Of(NAME_ScriptLog);
        Log.Lines.clear();
        return Words;
    }
};

TEST_F(FLevelTickTest, LongFramesSlowTheGameDown)
{
    const struct
    {
        // Frame is the real length of a frame, and Passed the time that the level should count. A
        // frame counts as at least 0.005 and at most 0.1 seconds, and is then multiplied by
        // Dilation: 0.5 becomes 0.1 * 2 = 0.2, and 0.001 becomes 0.005 * 0.5 = 0.0025. A negative
        // dilation stops time instead of turning it back.
        FLOAT Frame, Dilation, Passed;
    } Frames[] = {{0.05f, 1, 0.05f}, {0.5f, 2, 0.2f}, {0.001f, 0.5f, 0.0025f}, {0.1f, 0, 0}, {0.1f, -1, 0}};
    for (const auto& [Frame, Dilation, Passed] : Frames)
    {
        // A new level for each case, so that LevelSeconds starts at 0.
        FTestLevel Level(Engine);
        Level->GetLevelInfo()->TimeDilation = Dilation;
        Level->Tick(LEVELTICK_All, Frame);
        EXPECT_FLOAT_EQ(Level->GetLevelInfo()->LevelSeconds, Passed) << Frame << " " << Dilation;
    }
}

TEST_F(FLevelTickTest, PausedAndFrozenLevelsTickOnlyWhoAsksForIt)
{
    // Each actor logs its tag, which shows who has ticked and in which order.
    UClass* Class =
        MakeClass(TEXT("class Clock expands Actor;\nvoid Tick(float DeltaTime) { Log(string(Tag)); }\n"));
    FTestLevel Level(Engine);
    for (const TCHAR* Tag : {TEXT("Plain"), TEXT("Paused"), TEXT("Frozen")})
    {
        AActor* Actor = Level.Spawn(FVector(0, 0, 0), Class);
        Actor->Tag = Tag;
        Actor->bTickWhenPaused = Actor->Tag == TEXT("Paused");
        Actor->bTickWhenFrozen = Actor->Tag == TEXT("Frozen");
    }
    const auto Tick = [&](ELevelTick Type = LEVELTICK_All)
    {
        Level->Tick(Type, 0.02f);
        return TakeScriptLog();
    };
    EXPECT_THAT(Tick(), ElementsAre("Plain", "Paused", "Frozen"));
    // Neither of these two types of tick reaches the actors.
    EXPECT_THAT(Tick(LEVELTICK_TimeOnly), ElementsAre());
    EXPECT_THAT(Tick(LEVELTICK_ViewportsOnly), ElementsAre());
    Level->bFreezeActors = 1;
    // Freezing also stops the actor that ticks when paused; the two flags are independent.
    EXPECT_THAT(Tick(), ElementsAre("Frozen"));
    Level->bFreezeActors = 0;
    // A level is paused while Pauser holds a name.
    Level->GetLevelInfo()->Pauser = TEXT("Somebody");
    EXPECT_THAT(Tick(), ElementsAre("Paused"));
}

TEST_F(FLevelTickTest, AnimationsEndOnceAndStateCodeWaitsForThem)
{
    UClass* Class = MakeClass(TEXT("class Waver expands Actor;\n"
                                   "void AnimEnd() { Log(\"AnimEnd\"); }\n"
                                   "auto state Waving { Begin: FinishAnim(); Log(\"Finished\"); }\n"));
    for (const UBOOL IsLooping : {0, 1})
        for (const FLOAT Rate : {10.f, 200.f})
        {
            FTestLevel Level(Engine);
            AActor* Actor = Level.Spawn(FVector(0, 0, 0), Class);
            Actor->AnimSequence = TEXT("Wave");
            Actor->AnimSpeed = 2; // plays the animation sequence in half a second
            Actor->AnimEndPosition = 0.9f;
            Actor->bAnimLooping = IsLooping;
            // The end position 0.9 is reached after 0.9 / 2 = 0.45 seconds, so nothing may be
            // logged yet. At 10 frames per second the position then jumps from 0.8 to 1.0, past
            // the end.
            Level.Run(0.4f, 1 / Rate);
            EXPECT_THAT(TakeScriptLog(), ElementsAre());
            Level.Run(1, 1 / Rate);
            // In 1.4 seconds the sequence could run more than twice, yet its end is told once,
            // even if it loops.
            EXPECT_THAT(TakeScriptLog(), ElementsAre("AnimEnd", "Finished")) << IsLooping << Rate;
        }
}

// A client keeps such an actor until the server destroys it.
TEST_F(FLevelTickTest, AnActorWhoseTimeIsOverStops)
{
    UClass* Class =
        MakeClass(TEXT("class Fuse expands Decoration;\nsimulated void Expired() { Log(\"Expired\"); }\n"));
    // In the second case, exactly 0 seconds are left after two frames. In the third one, script ends the actor's life.
    for (const auto& [TimeToLive, Frame] : {std::pair(0.5f, 0.05f), {0.2f, 0.1f}, {0.00005f, 0.05f}})
    {
        SCOPED_TRACE(TimeToLive);
        FTestLevel Level(Engine, {TEXT("######"), TEXT("#A...#"), TEXT("######")});
        AActor* Ball = Level.Spawn('A', Class);
        // This makes the ball a client's copy. Expired is declared simulated, so that it runs
        // there too.
        Ball->Role = ROLE_Simulated;
        Ball->bMayMove = 1;
        Ball->setPhysics(PHYS_Projectile);
        Ball->Velocity = FVector(100, 0, 0);
        Ball->TimeToLive = TimeToLive;
        Level.Run(1, Frame);
        EXPECT_FALSE(Ball->bDeleteMe);
        // Without an end, the ball would fly 100 units in this second and still not reach the
        // wall. It may overshoot by the way of one frame: after 0.2 seconds it is 20 units away,
        // give or take 11.
        EXPECT_NEAR(Ball->Location.X - Level.GetPlace('A').X, 100 * TimeToLive, 100 * Frame + 1);
        EXPECT_THAT(TakeScriptLog(), ElementsAre("Expired"));
    }
}

// A damaged file may hold cycles of owners or bases. Loading must break them, as loops along them would never
// end.
TEST_F(FLevelTickTest, ALevelComesBackFromItsFile)
{
    FTestLevel Level(Engine);
    AActor* Actors[5];
    for (AActor*& Actor : Actors)
        Actor = Level.Spawn<ADecoration>(FVector(100 * (&Actor - Actors), 0, 0));
    const INT First = Level->GetActorIndex(Actors[0]);
    // The gap moves the later actors down by one place, so actor i is found at First + i - 1 in
    // the copy.
    Level->DestroyActor(Actors[0]);
    // The fields are written directly, as SetOwner would refuse the cycle 1, 2, 3, 1.
    Actors[1]->Owner = Actors[2];
    Actors[2]->Owner = Actors[3];
    Actors[3]->Owner = Actors[1];
    Actors[2]->Base = Actors[3]->Base = Actors[4];
    // A wrong count and a missing level info, both of which loading must put right.
    Actors[4]->BasedCount = 77;
    Actors[1]->Level = nullptr;
    Level->TravelInfo.Set(TEXT("Somebody"), TEXT("His bag"));
    // Lets the time of the level pass, so that the zero in the copy shows a reset.
    Level.Run(1, 0.05f);

    const FString File = appFromHostPath((Scratch / "Copy.kvmap").string());
    GIsEditor = 1;
    ASSERT_TRUE(UObject::SavePackage(Level->GetOuter(), Level.Get(), 0, *File));
    ULevel* Copy = LoadObject<ULevel>(nullptr, TEXT("MyLevel"), *File);
    ASSERT_TRUE(Copy);
    ASSERT_EQ(Copy->Actors.Num(), Level->Actors.Num());
    EXPECT_EQ(Copy->TimeSeconds, FTime(0));
    // Names are found whatever their case.
    EXPECT_EQ(*Copy->TravelInfo.Find(TEXT("SOMEBODY")), TEXT("His bag"));
    for (INT i = 1; i < 5; i++)
    {
        const AActor* Actor = Copy->Actors(First + i - 1);
        EXPECT_EQ(Actor->Location.X, 100 * i);
        EXPECT_EQ(Actor->XLevel, Copy);
        EXPECT_EQ(Actor->Level, Copy->GetLevelInfo());
        // Actors 2 and 3 stand on actor 4. The 77 from the file is replaced by a new count.
        EXPECT_EQ(Actor->BasedCount, i == 4 ? 2 : 0);
        INT NumOwners = 0;
        // The limit of 10 ends the loop if the cycle is still there. Once it is broken, three
        // actors give a chain of two owners at most.
        for (const AActor* Owner = Actor->Owner; Owner && NumOwners < 10; Owner = Owner->Owner)
            NumOwners++;
        EXPECT_LT(NumOwners, 3);
    }
}

// Tests recording and playing demos, which are recorded games.

#include <random>

#include <gmock/gmock.h>

#include "KvGameFixture.h"
#include "KvInProcess.h"
#include "KvTestAudio.h"
#include "Net/KvDemo.h"

KV_IMPLEMENT_CLASS(UTestAudio)

class FDemoTest : public FGameTest
{
protected:
    std::string Exec(const TCHAR* Command, const TCHAR* Options = TEXT(""))
    {
        FString Line = Command;
        if (Line.Right(1) == TEXT(" ")) // if the command ends with a space, appends the path of the demo file
            Line += FString(appFromHostPath((Scratch / "Walk").c_str())) + Options;
        FStringOutputDevice Answer;
        EXPECT_TRUE(Viewport->Exec(*Line, Answer)) << appToUtf8(*Line);
        return appToUtf8(*Answer);
    }
    void TickLevel(INT Count = 1) // runs the level without drawing, to save time
    {
        while (Count-- > 0)
            Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
    }
    UDemoRecDriver* GetDemo() const { return Cast<UDemoRecDriver>(Game->GLevel->DemoRecDriver); }

    // Calls ClientTravel, as a server does to send its players to the next map. The demo that is being
    // recorded then contains this call, which must do nothing when the demo is played. The player must stay
    // on the current map during the recording, so this function also removes the travel request that the call
    // has made.
    void Travel(const FString& Address)
    {
        struct
        {
            FString URL;
            BYTE TravelType;
            UBOOL bItems;
        } Parms = {Address, TRAVEL_Relative, 0};
        APlayerPawn* Pawn = Viewport->Actor;
        Pawn->ProcessEvent(Pawn->FindFunctionChecked(TEXT("ClientTravel")), &Parms);
        EXPECT_EQ(std::exchange(Viewport->PendingTravelURL, FString()), Address);
    }
    UTestAudio* ReplaceAudio()
    {
        UTestAudio* Audio = new (UObject::GetTransientPackage()) UTestAudio;
        Game->Audio = Audio;
        return Audio;
    }
    // Returns how many sounds the player's own pawn has made, such as footsteps. Those of monsters can differ in a demo,
    // which only predicts their steps.
    static std::string CountOwnSounds(const UTestAudio* Audio)
    {
        return std::to_string(
            std::ranges::count_if(Audio->Calls, [](const std::string& Call)
                                  { return Call.starts_with("play") && Call.ends_with(" 10"); }));
    }
    // Records a walk, and writes the player's location in each frame to the file "places", and the number of his own
    // sounds to the file "sounds".
    void RecordWalk()
    {
        const UTestAudio* Audio = ReplaceAudio();
        std::vector<FVector> Locations;
        EXPECT_THAT(Exec(TEXT("DEMOREC ")), testing::HasSubstr("started"));
        for (INT i = 0; i < 300; i++)
        {
            if (i == 60 || i == 240)
                Game->InputEvent(Viewport, IK_Up, i == 60 ? IST_Press : IST_Release);
            if (i == 150)
            {
                Game->InputEvent(Viewport, IK_Right, IST_Press);
                Viewport->Exec(TEXT("Say Hello"));
                Find(TEXT("Fire"))->eventTrigger(nullptr, nullptr); // lights the beacon
                Travel(TEXT("Cellar"));
            }
            TickLevel();
            Locations.push_back(Viewport->Actor->Location);
        }
        EXPECT_THAT(Exec(TEXT("DEMOPLAY Other")), testing::HasSubstr("active"));
        EXPECT_THAT(Exec(TEXT("STOPDEMO")), testing::HasSubstr("(300 frames)"));
        EXPECT_FALSE(GetDemo());
        EXPECT_FALSE(Find(TEXT("DemoRecSpectator0"))); // nobody needs the spectator any more
        FLOAT Distance = 0;
        for (size_t i = 1; i < Locations.size(); i++)
            Distance += (Locations[i] - Locations[i - 1]).Size();
        EXPECT_GT(Distance, 100);
        EXPECT_GT(Audio->Calls.size(), 2u); // footsteps
        WriteFile("sounds", CountOwnSounds(Audio));
        WriteFile("places", std::string(reinterpret_cast<const char*>(Locations.data()),
                                        Locations.size() * sizeof(FVector)));
    }
    void StartWatching(const TCHAR* Options)
    {
        Exec(TEXT("DEMOPLAY "), Options);
        for (INT i = 0; i < 20 && !GetDemo(); i++)
            Tick();
        ASSERT_TRUE(GetDemo());
    }
    void WaitForNextRound()
    {
        for (INT i = 0; i < 20 && (!GetDemo() || GetDemo()->DemoEnded); i++)
            Tick();
        ASSERT_TRUE(GetDemo());
        ASSERT_FALSE(GetDemo()->DemoEnded);
    }
    void WatchWalk()
    {
        // the demo begins with frame 0 and time 0
        EXPECT_EQ(ReadFile("Walk.dem").substr(0, 12), std::string(12, '\0'));
        const std::string Bytes = ReadFile("places");
        const FVector* Locations = reinterpret_cast<const FVector*>(Bytes.data());
        StartWatching(TEXT("?noframecap"));
        const UTestAudio* Audio = ReplaceAudio();
        INT NumCompared = 0;
        for (INT i = 0; i < 400 && !GetDemo()->DemoEnded; i++)
        {
            TickLevel();
            if (GetDemo()->ServerConnection->State != USOCK_Open)
                continue;
            ASSERT_EQ(Viewport->Actor->XLevel, Game->GLevel);
            ASSERT_EQ(Viewport->PendingTravelURL, TEXT(""));
            ASSERT_FALSE(Game->HasFrameCap());
            const INT Frame = GetDemo()->FrameNum;
            ASSERT_LT((Viewport->Actor->Location - Locations[Frame - 1]).Size(), 1) << Frame;
            NumCompared++;
            MaxBrightness = Max<INT>(MaxBrightness, Find(TEXT("Fire"))->LightBrightness);
            IsFromBehind = Viewport->Actor->bBehindView;
            INT NumFountains = 0;
            for (const AActor* Actor : Game->GLevel->Actors)
                NumFountains += Actor && Actor->GetClass()->GetFName() == TEXT("Fountain");
            MaxFountains = Max(MaxFountains, NumFountains);
        }
        EXPECT_GT(NumCompared, 150);
        EXPECT_EQ(CountOwnSounds(Audio), ReadFile("sounds"));
        Tick();
        // The demo has ended, and the player is back in the entry level. The game loads this level at its
        // start, and returns to it when a demo or a connection ends.
        EXPECT_EQ(Game->GLevel, Game->GEntry);
        EXPECT_TRUE(Game->HasFrameCap());
    }

    INT MaxBrightness = 0; // of the beacon's light, while a demo was played
    INT MaxFountains = 0;
    UBOOL IsFromBehind = 0;
};

TEST_F(FDemoTest, AWalkPassesTheSamePlacesAtTheSameFrames)
{
    RunInChildProcess(
        [&]
        {
            Play(u"Wyldmoor",
                 [&]
                 {
                     TickLevel(30);
                     Viewport->Exec(TEXT("Behind"));
                     RecordWalk();
                 });
        });
    Play(u"Entry",
         [&]
         {
             WatchWalk();
             EXPECT_TRUE(IsFromBehind);
             INT NumGreetings = 0;
             for (const FString& Line : Viewport->Console->Lines)
                 NumGreetings += Line.InStr(TEXT("Hello")) >= 0;
             EXPECT_EQ(NumGreetings, 1);
             EXPECT_EQ(MaxBrightness, 250);
             EXPECT_EQ(MaxFountains, 1);
         });
}

TEST_F(FDemoTest, AClientRecordsWhatItsServerShows)
{
    const auto Serve = [&]
    {
        WriteFile("ready", "");
        while (!Exists("places"))
        {
            Tick();
            appSleep(1 / 60.f);
        }
    };
    const pid_t Server = StartProcess([&] { Play(u"Wyldmoor", Serve, 1); });
    ASSERT_TRUE(WaitFor(Server, [&] { return Exists("ready"); }));
    RunInChildProcess(
        [&]
        {
            Play(u"Entry",
                 [&]
                 {
                     Viewport->Exec(*FString::Printf(TEXT("open 127.0.0.1:%i"), Port));
                     for (INT i = 0; i < 3600 && Viewport->Actor->XLevel == Game->GEntry; i++)
                     {
                         Tick();
                         appSleep(1 / 60.f);
                     }
                     ASSERT_NE(Game->GLevel, Game->GEntry);
                     RecordWalk();
                 });
        });
    EXPECT_EQ(GetWaitStatus(Server), 0);
    Play(u"Entry", [&] { WatchWalk(); });
}

// The recording ends when the player leaves the level. The player's pawn is destroyed before the last record
// is written, so the demo also contains the end of this pawn. Playing the demo must nevertheless reach the
// last record, and then start again.
TEST_F(FDemoTest, ADemoEndsWithItsLevelAndBeginsAgain)
{
    RunInChildProcess(
        [&]
        {
            Play(u"Wyldmoor",
                 [&]
                 {
                     Exec(TEXT("DEMOREC "));
                     TickLevel(50);
                     Exec(TEXT("open Cellar"));
                     Tick(2);
                     EXPECT_FALSE(GetDemo());
                 });
        });
    Play(u"Entry",
         [&]
         {
             StartWatching(TEXT("?noframecap?loop"));
             for (INT i = 0; i < 60 && !GetDemo()->DemoEnded; i++)
                 TickLevel();
             EXPECT_TRUE(GetDemo()->DemoEnded);
             WaitForNextRound();
         });
}

// Playing a demo searches the maps, but not the save slots.
TEST_F(FDemoTest, AGameFromASaveSlotIsRecordedFromTheNextMapOn)
{
    Play(u"Wyldmoor SAVESLOT=1",
         [&]
         {
             Exec(TEXT("SAVEGAME 0"));
             Exec(TEXT("LOADGAME 0"));
             Tick(20);
             EXPECT_THAT(Exec(TEXT("DEMOREC ")), testing::HasSubstr("failed"));
             EXPECT_FALSE(Exists("Walk.dem"));
             Exec(TEXT("open Cellar"));
             Tick(2);
             EXPECT_THAT(Exec(TEXT("DEMOREC ")), testing::HasSubstr("started"));
         });
}

// A server's demo follows no player: its viewer is a spectator who moves freely.
TEST_F(FDemoTest, AServersDemoIsWatchedBySpectatorsAndBeginsAgain)
{
    Play(u"Wyldmoor?Listen?Name=Ann",
         [&]
         {
             TickLevel(30);
             RecordWalk();
             StartWatching(TEXT("?timebased?loop"));
             for (INT Round = 0; Round < 2; Round++)
             {
                 UDemoRecDriver* const Demo = GetDemo();
                 Game->GLevel->Tick(LEVELTICK_All, 10); // simulates a map that takes ten seconds to load
                 for (INT i = 0; i < 100 && Demo->ServerConnection->State == USOCK_Pending; i++)
                     TickLevel();
                 EXPECT_STREQ(appToUtf8(Viewport->Actor->GetClass()->GetName()).c_str(), "Spectator");
                 EXPECT_EQ(Viewport->Actor->XLevel, Game->GLevel);
                 Game->InputEvent(Viewport, IK_Up, IST_Press);
                 const FVector Point = Viewport->Actor->Location;
                 for (INT i = 0; i < 400 && !Demo->DemoEnded; i++)
                     TickLevel();
                 EXPECT_TRUE(Demo->DemoEnded);
                 EXPECT_GT((Viewport->Actor->Location - Point).Size(), 50);
                 WaitForNextRound();
             }
             Exec(TEXT("STOPDEMO"));
             Tick(2);
             EXPECT_EQ(Game->GLevel, Game->GEntry);
             EXPECT_EQ(Viewport->Actor->PlayerReplicationInfo->PlayerName, TEXT("Ann"));
         });
}

TEST_F(FDemoTest, AnEmptyServerIsRecordedAndWatchedElsewhere)
{
    const auto Serve = [&]
    {
        const auto Run = [&](const char* Command)
        {
            FStringOutputDevice Answer;
            Game->Exec(*appFromUtf8(Command + (" " + (Scratch / "Walk").string())), Answer);
            return appToUtf8(*Answer);
        };
        EXPECT_THAT(Run("DEMOREC"), testing::HasSubstr("started"));
        TickLevel(50);
        EXPECT_THAT(Run("STOPDEMO"), testing::HasSubstr("(50 frames)"));
        EXPECT_THAT(Run("DEMOPLAY"), testing::HasSubstr("failed"));
        Tick(2);
    };
    RunInChildProcess([&] { Play(u"Wyldmoor", Serve, 1); });
    Play(u"Entry",
         [&]
         {
             StartWatching(TEXT("?noframecap"));
             for (INT i = 0; i < 40 && GetDemo()->ServerConnection->State == USOCK_Pending; i++)
                 TickLevel();
             EXPECT_EQ(Viewport->Actor->XLevel, Game->GLevel);
         });
}

TEST_F(FDemoTest, BadFilesAndAFullDiskEndWithAMessage)
{
    Play(u"Entry",
         [&]
         {
             const std::string Header(12, '\0');
             for (const std::string& Content :
                  {std::string(), std::string("abc"), Header, Header + "\xff\xff\xff\xff",
                   Header + std::string("\0\4\0\0", 4), Header + std::string("\1\0\0\0\1", 5)})
             {
                 WriteFile("Walk.dem", Content);
                 Viewport->Actor->ProgressLines[0].Empty();
                 Exec(TEXT("DEMOPLAY "));
                 EXPECT_TRUE(Game->GPendingLevel);
                 Tick(3);
                 EXPECT_FALSE(Game->GPendingLevel);
                 EXPECT_NE(Viewport->Actor->ProgressLines[0], TEXT("")) << testing::PrintToString(Content);
             }
             EXPECT_THAT(Exec(TEXT("DEMOPLAY Nothing")), testing::HasSubstr("failed"));
             EXPECT_FALSE(Game->GPendingLevel);

             std::filesystem::remove(Scratch / "Walk.dem");
             std::filesystem::create_symlink("/dev/full", Scratch / "Walk.dem");
             Viewport->Actor->ProgressLines[0].Empty();
             Exec(TEXT("DEMOREC "));
             EXPECT_TRUE(GetDemo());
             Game->InputEvent(Viewport, IK_Right, IST_Press);
             TickLevel(300);
             EXPECT_FALSE(GetDemo());
             EXPECT_NE(Viewport->Actor->ProgressLines[0], TEXT(""));
         });
}

// Playing a damaged demo file must not crash or stop the game.
TEST_F(FDemoTest, WrongBytesNeverStopTheGame)
{
    RunInChildProcess([&] { Play(u"Wyldmoor", [&] { RecordWalk(); }); });
    const std::string Good = ReadFile("Walk.dem");
    constexpr INT Beginning = 1200; // the undamaged first bytes, which name the packages and the map
    Play(u"Entry",
         [&]
         {
             for (INT Round = 0; Round < 12; Round++)
             {
                 std::mt19937 Random(Round);
                 std::string Bad = Good;
                 for (INT i = 0; i <= Round; i++)
                     Bad[Beginning + Random() % (Bad.size() - Beginning)] = char(Random());
                 WriteFile("Walk.dem", Bad);
                 StartWatching(TEXT("?noframecap"));
                 for (INT i = 0; i < 150 && !GetDemo()->DemoEnded; i++)
                     TickLevel();
                 if (!GetDemo()->DemoEnded)
                     Exec(TEXT("STOPDEMO"));
                 Tick();
                 EXPECT_EQ(Game->GLevel, Game->GEntry) << Round;
             }
         });
}

// A server and its players, each in a process of its own. They are connected by UDP, with simulated packet
// loss and lag. After each frame, the processes wait for each other, and the test looks at what they see. So
// game time passes equally fast in all of them, and the test misses nothing, even on a busy machine.

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <sys/mman.h>

#include "KvGameFixture.h"
#include "KvInProcess.h"
#include "Net/KvNetDriver.h"

class FNetworkGameTest : public FGameTest
{
protected:
    enum EProcess
    {
        Ann,
        Bob,
        Server,
    };
    enum EStep
    {
        Meet,
        Walk,
        Stand,
        Talk,
        Restart,
        BobLeaves,
        GuestsLeave,
        OpenGate,
        BlockGate,
        FreeGate,
        LightBeacon,
        AnnLightsBeacon,
        PutOutFlame,
        StartBurst,
        Travel,
        HurtAnn,
        GoDown,
        GoUp,
        JumpDown,
        JumpUp,
        KillAnn,
        Shoot,
        ServerEnds,
        Return,
        End,
    };

    // Memory that the processes of the server and the two players share
    struct FPlayerLocation
    {
        std::atomic<UBOOL> IsKnown;
        std::atomic<FLOAT> X, Y, Z;
    };
    struct FView
    {
        std::atomic<INT> NumFrames; // the number of frames that the process has run
        FPlayerLocation Players[2]; // the locations of Ann and Bob
        std::atomic<INT> NumGreetings;
        std::atomic<UBOOL> KnowsTask; // the player in this view has read the task while seeing Bob
        std::atomic<UBOOL> KnowsEnd;  // the player has read that the adventure is over
        std::atomic<INT> NumPawns, NumEmbers;
        std::atomic<INT> NumConnections; // the number of clients that have reached the server
        std::atomic<UBOOL> IsConnecting; // the player reads that he is being connected to a server
        std::atomic<INT> AnnsHealth;
        std::atomic<INT> OwnHealth;    // of the player who sits at this machine
        std::atomic<UBOOL> IsAnnLying; // Ann's pawn has died, and lies on the floor
        std::atomic<INT> LampHue, ElapsedTime;
        std::atomic<FLOAT> Current;                 // the speed of the water
        std::atomic<FLOAT> FlameRate, FountainRate; // particles per second, in the hall
        std::atomic<UBOOL> HasSeenBurst;            // a spark has burst, or the map's burst of particles
        std::atomic<UBOOL> ShowsKeys;               // a message on the screen explains the keys
        std::atomic<UBOOL> KnowsTravel;   // the player has read that everybody goes on to another level
        std::atomic<UBOOL> HasReadAdvice; // the player has read that the server has ended, and how to go on
        std::atomic<FLOAT> CameraX, CameraY, CameraYaw; // the camera of the ending; 0 while it isn't used
        std::atomic<UBOOL> IsInHall;
        std::atomic<UBOOL> ShowsTime; // the clock in the hall is drawn by an actor of the current level
        std::atomic<FLOAT> GateHeight;
        std::atomic<UBOOL> IsBeaconLit;
        // Whether the address of the current map has the option Listen, which lets other players join. The
        // next map that this process opens inherits the option.
        std::atomic<UBOOL> HasListenOption;
    };
    struct FSharedState
    {
        std::atomic<INT> Step;
        std::atomic<INT> NumFrames; // the number of frames that every process has to run
        FView Views[3];             // what the server and each of the two players see
    };
    FSharedState& SharedState = *static_cast<FSharedState*>(
        mmap(nullptr, sizeof(FSharedState), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

    void TearDown() override
    {
        SharedState.Step = End;
        for (const auto& [Who, Process] : Processes)
            EXPECT_EQ(GetWaitStatus(Process), 0) << Who;
    }

    // ---- A process

    void Start(EProcess Who, const std::u16string& Address)
    {
        const auto Run = [&]
        {
            const std::filesystem::path Home = Scratch / std::to_string(Who);
            std::filesystem::create_directory(Home);
            setenv("HOME", Home.c_str(), 1);
            Play(
                Address, [&] { RunFrames(Who); }, Who == Server && Address.find(u"Listen") == Address.npos);
        };
        Processes[Who] = StartProcess(Run);
    }

    void RunFrames(EProcess Who)
    {
        INT Step = Meet;
        FView& View = SharedState.Views[Who];
        if (Who == Server)
            RemoveMonsters();
        if (AActor* Lamp = Who == Server ? Find(TEXT("Fire")) : nullptr)
            Lamp->LightHue = Lamp->GetClass()->GetDefaultActor()->LightHue; // the map has another colour
        if (AZoneInfo* Water = Who == Server ? Find<AZoneInfo>(TEXT("Water")) : nullptr)
            Water->ZoneVelocity = FVector(0, 0, 0); // in the map, the water flows
        while (SharedState.Step != End && getppid() == Parent && !(Who == Bob && Step == BobLeaves) &&
               !(Who != Server && Step == GuestsLeave) && !(Who == Server && Step == ServerEnds))
        {
            if (View.NumFrames == SharedState.NumFrames)
            {
                usleep(1000);
                continue;
            }
            if (Viewport)
                TickUnseen(FrameTime);
            else
                Game->Tick(FrameTime);
            // Drawing takes most of a frame's time, so only some frames are drawn. Each of them ages the
            // messages on the screen by the real time since LastUpdateTime, which this turns into game time.
            constexpr INT Period = 10;
            if (Viewport && Viewport->Actor && View.NumFrames % Period == 0)
            {
                Viewport->LastUpdateTime = appSeconds() - FTime(Period * FrameTime);
                Game->Draw(Viewport);
            }
            RecordView(View);
            if (Step != SharedState.Step)
                Who == Server ? Serve(EStep(Step = SharedState.Step))
                              : Act(Who, EStep(Step = SharedState.Step));
            View.NumFrames++;
        }
    }

    void RecordView(FView& View)
    {
        for (const EProcess Who : {Ann, Bob})
        {
            const APlayerPawn* Pawn = FindPlayer(Who == Ann ? TEXT("Ann") : TEXT("Bob"));
            FPlayerLocation& Location = View.Players[Who];
            Location.IsKnown = Pawn != nullptr;
            if (!Pawn)
                continue;
            if (Who == Ann)
            {
                View.AnnsHealth = Pawn->Health;
                View.IsAnnLying = Pawn->AnimSequence == TEXT("Die");
            }
            Location.X = Pawn->Location.X;
            Location.Y = Pawn->Location.Y;
            Location.Z = Pawn->Location.Z;
        }
        if (Viewport && Viewport->Actor)
            View.OwnHealth = Viewport->Actor->Health;
        INT NumPawns = 0, NumEmbers = 0;
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && !Actor->bDeleteMe)
            {
                NumPawns += Actor->IsA(APawn::StaticClass());
                NumEmbers += Actor->GetClass()->GetFName() == TEXT("Ember");
            }
        View.NumPawns = NumPawns;
        View.NumEmbers = NumEmbers;
        if (const UNetDriver* Driver = Game->GLevel->NetDriver)
            View.NumConnections = Driver->ClientConnections.Num();
        View.IsConnecting = Game->GPendingLevel != nullptr;
        UBOOL ShowsKeys = 0;
        for (INT i = 0; Viewport && i < 64; i++)
            ShowsKeys |=
                Viewport->Console->LineTime[i] > 0 && Viewport->Console->Lines[i].InStr(TEXT("W A S D")) == 0;
        View.ShowsKeys = ShowsKeys;
        INT NumGreetings = 0;
        for (INT i = 0; Viewport && i < 64; i++)
            NumGreetings += Viewport->Console->Lines[i].Left(4) == TEXT("Ann:") &&
                            Viewport->Console->Lines[i].Right(5) == TEXT("Hello");
        View.NumGreetings = NumGreetings;
        for (INT i = 0; Viewport && View.Players[Bob].IsKnown && i < 64; i++)
            if (Viewport->Console->LineTime[i] > 0 &&
                Viewport->Console->Lines[i].InStr(TEXT("The beacon of Wyldmoor is out")) == 0)
                View.KnowsTask = 1;
        for (INT i = 0; Viewport && i < 64; i++)
        {
            if (Viewport->Console->Lines[i].InStr(TEXT("adventure is over")) >= 0)
                View.KnowsEnd = 1;
            if (Viewport->Console->Lines[i] == LocalizeProgress(TEXT("Leaving"), TEXT("Engine")))
                View.KnowsTravel = 1;
        }
        for (INT i = 0; Viewport && i < 64; i++)
            if (Viewport->Console->LineTime[i] > 0 &&
                Viewport->Console->Lines[i].InStr(TEXT("loads your saved game")) >= 0 &&
                Viewport->Console->Lines[i].InStr(TEXT("reconnect")) >= 0 &&
                Viewport->Actor->ProgressLines[0] == TEXT("The server has ended"))
                View.HasReadAdvice = 1;
        const AActor* Camera = Viewport && Viewport->Actor ? Viewport->Actor->ViewTarget : nullptr;
        View.CameraX = Camera ? Camera->Location.X : 0;
        View.CameraY = Camera ? Camera->Location.Y : 0;
        View.CameraYaw = Camera ? Camera->Rotation.Yaw : 0;
        const AActor* Gate = Find(TEXT("GateEast"));
        View.IsInHall = Gate != nullptr;
        const auto* Clock = FindObject<UScriptedTexture>(nullptr, TEXT("VTextures.Clock"));
        View.ShowsTime = Clock && Clock->RenderActor && Clock->RenderActor->XLevel == Game->GLevel;
        if (Gate)
            View.GateHeight = Gate->Location.Z;
        const auto* Fire = Find<AParticleFX>(TEXT("FireFlame"));
        View.IsBeaconLit = Fire && Fire->bEmitting;
        if (const AActor* Lamp = Find(TEXT("Fire")))
            View.LampHue = Lamp->LightHue;
        if (const AZoneInfo* Water = Find<AZoneInfo>(TEXT("Water")))
            View.Current = Water->ZoneVelocity.Size();
        for (const AActor* Actor : Game->GLevel->Actors)
            if (const auto* Info = Cast<AGameReplicationInfo>(Actor))
                View.ElapsedTime = Info->ElapsedTime;
            else if (Actor && Actor->GetClass()->GetFName() == TEXT("SentBurst"))
                View.HasSeenBurst = 1;
        const auto *Flame = Find<AParticleFX>(TEXT("DownGlow")), *Fountain = Find<AParticleFX>(TEXT("Jet"));
        View.FlameRate = Flame && Flame->bEmitting ? Flame->EmitRate.Base : 0;
        View.FountainRate = Fountain ? Fountain->EmitRate.Base : 0;
        if (auto* Burst = Find<AParticleFX>(TEXT("Burst")); Burst && Burst->bEmitting)
        {
            Burst->Update(0); // as if the viewer turned to the burst when it begins
            View.HasSeenBurst |= Burst->ParticleList && Burst->ParticleList->Num() > 0;
        }
        View.HasListenOption = Game->LastBrowseURL.HasOption(TEXT("Listen"));
    }

    void Act(EProcess Who, EStep Step)
    {
        if (Step == Walk || Step == Stand)
            Game->InputEvent(Viewport, EInputKey(Who == Ann ? 'W' : 'A'),
                             Step == Walk ? IST_Press : IST_Release);
        else if (Step == Talk && Who == Ann)
        {
            FString Text = TEXT("Say ");
            while (Text.Len() < 700) // more than a packet can contain
                Text += TEXT("\u0434\u0440\u0443\u0433 ");
            Viewport->Exec(*(Text + TEXT("Hello")));
        }
        else if (Step == Return)
            Viewport->Exec(TEXT("reconnect"));
        else if (Step == Shoot) // at the floor
        {
            Viewport->Actor->ViewRotation.Pitch = -16000;
            Game->InputEvent(Viewport, IK_LeftMouse, IST_Press);
        }
    }
    void Serve(EStep Step)
    {
        if (Step == Restart)
            Game->Exec(TEXT("SERVERTRAVEL ?restart"));
        else if (Step == Walk && Viewport)
            Act(Bob, Step);
        else if (Step == OpenGate)
        {
            GatePoint = Find(TEXT("GateEast"))->Location;
            Find(TEXT("GateEast"))->eventTrigger(nullptr, nullptr);
        }
        else if (Step == BlockGate)
            Game->GLevel->FarMoveActor(Viewport->Actor, GatePoint);
        else if (Step == FreeGate)
            Game->GLevel->FarMoveActor(Viewport->Actor, GatePoint - FVector(200, 0, 0));
        else if (Step == LightBeacon)
            Find(TEXT("FireFlame"))->eventTrigger(nullptr, nullptr);
        else if (Step == AnnLightsBeacon)
            Find(TEXT("Brazier1"))->eventTouch(GiveEmber(FindPlayer(TEXT("Ann"))));
        else if (Step == PutOutFlame)
            Find(TEXT("DownGlow"))->eventTrigger(nullptr, nullptr);
        else if (Step == StartBurst)
            Find(TEXT("Burst"))->eventTrigger(nullptr, nullptr);
        else if (Step == Travel)
            Viewport->Exec(TEXT("open Cellar")); // the host's guests follow him
        else if (Step == HurtAnn)
            FindPlayer(TEXT("Ann"))->Health = 33;
        else if (Step == KillAnn)
            FindPlayer(TEXT("Ann"))->eventFellOutOfWorld();
        else if (Step == JumpDown || Step == JumpUp)
        {
            // Changes the level at once. Normally, guests have some seconds to finish their login.
            ALevelInfo* Info = Game->GLevel->GetLevelInfo();
            Info->eventServerTravel(Step == JumpDown ? TEXT("Cellar") : TEXT("Wyldmoor"), 1);
            Info->NextSwitchCountdown = 0;
        }
        else if (Step == GoDown || Step == GoUp) // as the teleporters do
        {
            if (Step == GoDown)
                GiveEmber(FindPlayer(TEXT("Ann")));
            Game->Exec(TEXT("SET Engine.GameInfo GamePassword Simsim"));
            FString& Name = FindPlayer(TEXT("Ann"))->PlayerReplicationInfo->PlayerName;
            Name = TEXT("Lady Ann"); // mods can give names that an address can't contain
            Game->GLevel->GetLevelInfo()->eventServerTravel(
                Step == GoDown ? TEXT("Cellar#FromHall?push") : TEXT("?pop#FromCellar"), 1);
            Name = TEXT("Ann");
        }
    }

    FVector GatePoint; // the place of the closed gate

    APlayerPawn* GiveEmber(APlayerPawn* Player)
    {
        UClass* Ember = LoadObject<UClass>(nullptr, TEXT("VGame.Ember"), nullptr, LOAD_Fatal, nullptr);
        Game->GLevel->SpawnActor(Ember)->eventTouch(Player);
        return Player;
    }

    // ---- The test

    // Lets all processes run frames for some seconds of game time. Game time never passes faster than real
    // time, in which the simulated lag is measured.
    void PassTime(FLOAT Seconds)
    {
        for (INT Frames = appRound(Seconds / FrameTime); Frames; Frames--)
        {
            const FTime Start = appSeconds();
            SharedState.NumFrames++;
            for (const auto& [Who, Process] : Processes)
                while (SharedState.Views[Who].NumFrames < SharedState.NumFrames && !HasEnded(Process))
                    usleep(1000);
            appSleep(Max(FrameTime - (appSeconds() - Start).GetFloat(), 0.f));
        }
    }
    // Returns whether Condition becomes true within half a minute of game time.
    template<class T>
    UBOOL Wait(T Condition)
    {
        for (FLOAT Seconds = 0; Seconds < 30 && !Condition(); Seconds += FrameTime)
            PassTime(FrameTime);
        return Condition();
    }
    const FPlayerLocation& GetLocation(EProcess Viewer, EProcess Player) const
    {
        return SharedState.Views[Viewer].Players[Player];
    }
    // Starts a server, and Ann as its only guest. Returns whether she has joined.
    UBOOL StartWithAnn(const std::u16string& Map, const std::u16string& Line = u"")
    {
        Start(Server, Map);
        Start(Ann, u"127.0.0.1?Name=Ann?Password=Simsim " + Line);
        return Wait([&] { return GetLocation(Server, Ann).IsKnown && GetLocation(Ann, Ann).IsKnown; });
    }
    UBOOL AllSeeAll() const
    {
        for (const EProcess Viewer : {Ann, Bob, Server})
            if (!GetLocation(Viewer, Ann).IsKnown || !GetLocation(Viewer, Bob).IsKnown)
                return 0;
        return 1;
    }
    // Returns whether both players see each other where the server does. The server corrects a player's own
    // location only if it is more than 3 away, and locations are sent as whole numbers.
    UBOOL AllAgree() const
    {
        for (const EProcess Player : {Ann, Bob})
            for (const EProcess Viewer : {Ann, Bob})
            {
                const FPlayerLocation &Here = GetLocation(Viewer, Player),
                                      &There = GetLocation(Server, Player);
                if (std::hypot(Here.X - There.X, Here.Y - There.Y, Here.Z - There.Z) > 4)
                    return 0;
            }
        return 1;
    }

    static constexpr FLOAT FrameTime = 0.1f;
    const pid_t Parent = getpid();
    std::map<EProcess, pid_t> Processes;
};

// The players download the map from the server, and use the downloaded file when the server restarts.
TEST_F(FNetworkGameTest, PlayersMeetOnABadLine)
{
    std::string Map = Scratch / "Secret.kvnr";
    std::filesystem::copy(TREE "/Maps/Cellar.kvnr", Map);
    std::ranges::replace(Map, '/', '\\');
    Start(Server, appToUtf16(Map));
    Start(Ann, u"127.0.0.1?Name=Ann PktLoss=10 PktLag=80");
    Start(Bob, u"127.0.0.1?Name=Bob PktLoss=10 PktOrder=1");
    ASSERT_TRUE(Wait([&] { return AllSeeAll(); }));
    EXPECT_TRUE(Exists(std::to_string(Ann) + "/Cache/cache.ini"));

    const FLOAT AnnsX = GetLocation(Server, Ann).X, BobsY = GetLocation(Server, Bob).Y;
    SharedState.Step = Walk;
    EXPECT_TRUE(Wait(
        [&] { return GetLocation(Server, Ann).X > AnnsX + 50 && GetLocation(Server, Bob).Y < BobsY - 50; }));
    SharedState.Step = Stand;
    PassTime(1);
    EXPECT_TRUE(Wait([&] { return AllAgree(); }));

    SharedState.Step = Talk;
    EXPECT_TRUE(
        Wait([&] { return SharedState.Views[Ann].NumGreetings && SharedState.Views[Bob].NumGreetings; }));
    PassTime(1);
    EXPECT_EQ(SharedState.Views[Ann].NumGreetings, 1);
    EXPECT_EQ(SharedState.Views[Bob].NumGreetings, 1);

    SharedState.Step = Restart;
    EXPECT_TRUE(Wait([&] { return !GetLocation(Server, Ann).IsKnown && !GetLocation(Server, Bob).IsKnown; }));
    EXPECT_TRUE(Wait([&] { return AllSeeAll(); }));

    SharedState.Step = BobLeaves;
    EXPECT_TRUE(Wait([&] { return !GetLocation(Server, Bob).IsKnown && !GetLocation(Ann, Bob).IsKnown; }));
    EXPECT_TRUE(GetLocation(Server, Ann).IsKnown);
}

TEST_F(FNetworkGameTest, WhoJoinsAPlayerSeesWhatGoesOn)
{
    Start(Server, u"Wyldmoor?Listen?Name=Bob");
    Start(Ann, u"127.0.0.1?Name=Ann");
    ASSERT_TRUE(Wait([&] { return GetLocation(Ann, Ann).IsKnown && GetLocation(Server, Ann).IsKnown; }));
    const FLOAT BobsY = GetLocation(Server, Bob).Y;
    SharedState.Step = Walk;
    EXPECT_TRUE(Wait([&] { return GetLocation(Ann, Bob).IsKnown && GetLocation(Ann, Bob).Y < BobsY - 50; }));
    EXPECT_TRUE(SharedState.Views[Ann].KnowsTask);

    const FLOAT Height = SharedState.Views[Ann].GateHeight;
    SharedState.Step = OpenGate;
    for (const EProcess Viewer : {Server, Ann})
        EXPECT_TRUE(Wait([&] { return SharedState.Views[Viewer].GateHeight > Height + 50; })) << Viewer;
    // The host stands below the gate when it closes.
    SharedState.Step = BlockGate;
    PassTime(6);
    for (const EProcess Viewer : {Server, Ann})
        EXPECT_GT(SharedState.Views[Viewer].GateHeight, Height + 20) << Viewer;
    SharedState.Step = FreeGate;
    for (const EProcess Viewer : {Server, Ann})
        EXPECT_TRUE(Wait([&] { return SharedState.Views[Viewer].GateHeight < Height + 2; })) << Viewer;
    EXPECT_FALSE(SharedState.Views[Ann].IsBeaconLit);
    SharedState.Step = LightBeacon;
    EXPECT_TRUE(Wait([&] { return SharedState.Views[Ann].IsBeaconLit != 0; }));

    SharedState.Step = Travel;
    EXPECT_TRUE(Wait([&] { return !GetLocation(Server, Ann).IsKnown; }));
    EXPECT_TRUE(Wait([&] { return GetLocation(Server, Ann).IsKnown && GetLocation(Ann, Bob).IsKnown; }));
    EXPECT_TRUE(SharedState.Views[Ann].KnowsTravel);
    EXPECT_TRUE(SharedState.Views[Server].HasListenOption);
    EXPECT_FALSE(SharedState.Views[Ann].HasListenOption);
}

// The server saves the hall when the players go down to the cellar. When they come back, their old pawns must
// not stand in the hall as statues, nor leave copies of the ember there.
TEST_F(FNetworkGameTest, PlayersWhoReturnDontMeetThemselves)
{
    ASSERT_TRUE(StartWithAnn(u"Wyldmoor"));
    SharedState.Step = GoDown;
    ASSERT_TRUE(
        Wait([&] { return !SharedState.Views[Server].IsInHall && GetLocation(Server, Ann).IsKnown; }));
    ASSERT_TRUE(Wait([&] { return !SharedState.Views[Ann].IsInHall && GetLocation(Ann, Ann).IsKnown; }));
    SharedState.Step = GoUp;
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Ann].IsInHall && GetLocation(Ann, Ann).IsKnown; }));
    PassTime(1);
    EXPECT_EQ(SharedState.Views[Server].NumPawns, 1);
    EXPECT_EQ(SharedState.Views[Ann].NumPawns, 1);
    EXPECT_EQ(SharedState.Views[Server].NumEmbers, 1);
    EXPECT_TRUE(SharedState.Views[Ann].ShowsTime);
    EXPECT_FALSE(SharedState.Views[Ann].ShowsKeys); // only a new player needs the explanation
    EXPECT_FALSE(SharedState.Views[Ann].HasReadAdvice);
}

// Players who haven't chosen a name are all called "Player". Here, both call themselves Ann. The first one has a slow
// line, so the second one gets to the next level before her. Later, both end their games, and come back in this order.
TEST_F(FNetworkGameTest, PlayersOfTheSameNameStayThemselves)
{
    ASSERT_TRUE(StartWithAnn(u"Wyldmoor", u"PktLag=400"));
    const FView &First = SharedState.Views[Ann], &Second = SharedState.Views[Bob];
    Start(Bob, u"127.0.0.1?Name=Ann?Password=Simsim");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].NumPawns == 2; }));
    SharedState.Step = HurtAnn;
    ASSERT_TRUE(Wait([&] { return First.OwnHealth == 33; }));
    SharedState.Step = GoDown;
    for (const FView* View : {&Second, &First})
        ASSERT_TRUE(Wait([&] { return !View->IsInHall && View->NumPawns > 0; }));
    PassTime(2);
    EXPECT_EQ(First.OwnHealth, 33);
    EXPECT_EQ(Second.OwnHealth, 100);

    const FView& Host = SharedState.Views[Server];
    const INT NumOthers = Host.NumPawns - 2;
    SharedState.Step = GuestsLeave;
    ASSERT_TRUE(Wait([&] { return Host.NumPawns == NumOthers; }));
    SharedState.Step = Meet;
    for (const EProcess Who : {Bob, Ann})
    {
        Start(Who, u"127.0.0.1?Name=Ann?Password=Simsim");
        ASSERT_TRUE(Wait([&] { return Host.NumPawns == NumOthers + (Who == Bob ? 1 : 2); }));
    }
    PassTime(2);
    EXPECT_EQ(First.OwnHealth, 33);
    EXPECT_EQ(Second.OwnHealth, 100);
}

// Ann dies, and Bob joins, shortly before the server changes the level. The server's password is new.
TEST_F(FNetworkGameTest, AllGuestsComeAlongToTheNextLevel)
{
    ASSERT_TRUE(StartWithAnn(u"Wyldmoor"));
    Start(Bob, u"127.0.0.1?Name=Bob?Password=Simsim");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].NumConnections == 2; }));
    ASSERT_FALSE(GetLocation(Server, Bob).IsKnown);
    SharedState.Step = GoDown;
    ASSERT_TRUE(Wait([&] { return GetLocation(Server, Bob).IsKnown != 0; }));
    PassTime(1);
    SharedState.Step = KillAnn;
    PassTime(0.5f);
    EXPECT_TRUE(SharedState.Views[Server].IsInHall);
    EXPECT_EQ(SharedState.Views[Server].AnnsHealth, 0);
    for (const EProcess Viewer : {Ann, Bob, Server})
        EXPECT_TRUE(SharedState.Views[Viewer].IsAnnLying) << Viewer;
    ASSERT_TRUE(Wait([&] { return !SharedState.Views[Server].IsInHall; }));
    EXPECT_TRUE(Wait([&] { return AllSeeAll(); }));
    EXPECT_GT(SharedState.Views[Server].AnnsHealth, 0);
    for (const EProcess Who : {Ann, Bob})
        EXPECT_FALSE(SharedState.Views[Who].IsInHall) << Who;
}

// The server changes its level before Ann has loaded the map, and again when Bob has just loaded it.
TEST_F(FNetworkGameTest, WhoIsStillLoadingJoinsInTheNextLevel)
{
    Start(Server, u"Wyldmoor");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].IsInHall != 0; }));
    Start(Ann, u"127.0.0.1?Name=Ann");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].NumConnections == 1; }));
    SharedState.Step = JumpDown;
    ASSERT_TRUE(Wait([&] { return !SharedState.Views[Server].IsInHall; }));
    EXPECT_TRUE(Wait([&] { return GetLocation(Server, Ann).IsKnown && GetLocation(Ann, Ann).IsKnown; }));

    Start(Bob, u"127.0.0.1?Name=Bob");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].NumConnections == 2; }));
    PassTime(FrameTime);
    ASSERT_FALSE(GetLocation(Server, Bob).IsKnown);
    SharedState.Step = JumpUp;
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].IsInHall != 0; }));
    EXPECT_TRUE(Wait([&] { return AllSeeAll(); }));
}

// When a server ends, it closes all connections, as before a change of the level. But no next level will answer.
TEST_F(FNetworkGameTest, WhoIsStillLoadingLearnsThatTheServerHasEnded)
{
    Start(Server, u"Wyldmoor");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].IsInHall != 0; }));
    Start(Ann, u"127.0.0.1?Name=Ann");
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Server].NumConnections == 1; }));
    ASSERT_TRUE(SharedState.Views[Ann].IsConnecting);
    SharedState.Step = ServerEnds;
    EXPECT_TRUE(Wait([&] { return !SharedState.Views[Ann].IsConnecting; }));
}

TEST_F(FNetworkGameTest, WhoHasLostHisServerReadsHowToReturn)
{
    ASSERT_TRUE(StartWithAnn(u"Wyldmoor"));
    SharedState.Step = ServerEnds;
    ASSERT_TRUE(Wait([&] { return SharedState.Views[Ann].HasReadAdvice != 0; }));
    SharedState.Step = Return;
    Start(Server, u"Cellar");
    EXPECT_TRUE(Wait([&] { return !GetLocation(Server, Ann).IsKnown; }));
    EXPECT_TRUE(Wait([&] { return GetLocation(Server, Ann).IsKnown != 0; }));
}

TEST_F(FNetworkGameTest, WhoJoinsLateSeesTheLevelAsItIs)
{
    Start(Server, u"Wyldmoor");
    PassTime(5);
    Start(Ann, u"127.0.0.1?Name=Ann");
    ASSERT_TRUE(Wait([&] { return GetLocation(Ann, Ann).IsKnown != 0; }));
    PassTime(2);
    const FView &Here = SharedState.Views[Ann], &There = SharedState.Views[Server];
    EXPECT_EQ(Here.LampHue, There.LampHue);
    EXPECT_EQ(Here.Current, 0);
    EXPECT_GE(Here.ElapsedTime, 6);
    EXPECT_NEAR(Here.ElapsedTime, There.ElapsedTime, 1);

    // The spark hits the floor before the server can send it.
    SharedState.Step = Shoot;
    EXPECT_TRUE(Wait([&] { return Here.HasSeenBurst != 0; }));
}

// The camera flies round the beacon on the client, too: from the north-east to the south-east.
TEST_F(FNetworkGameTest, AGuestWhoLightsTheBeaconSeesTheEnding)
{
    ASSERT_TRUE(StartWithAnn(u"Wyldmoor"));
    Start(Bob, u"127.0.0.1?Name=Bob");
    ASSERT_TRUE(Wait([&] { return AllSeeAll(); }));
    SharedState.Step = AnnLightsBeacon;
    const FView& View = SharedState.Views[Ann];
    ASSERT_TRUE(Wait([&] { return View.CameraX > 1000 && View.CameraY < 0; }));
    const FLOAT Yaw = View.CameraYaw;
    EXPECT_TRUE(Wait([&] { return View.CameraX > 1000 && View.CameraY > 0; }));
    EXPECT_GT(std::abs(View.CameraYaw - Yaw), 8000);
    EXPECT_TRUE(Wait([&] { return View.CameraX == 0; })); // the player sees through his own eyes again
    EXPECT_TRUE(Wait([&] { return SharedState.Views[Bob].KnowsEnd != 0; })); // Bob was elsewhere
}

// Server and client refer to a map's objects by their index in the file. So a client can join with an older
// version of the map if the newer version only has additional objects at its end.
TEST_F(FNetworkGameTest, AnOlderMapWillDo)
{
    std::filesystem::create_directory(Scratch / "New");
    std::string Map = Scratch / "New/Cellar.kvnr";
    std::ranges::replace(Map, '/', '\\');
    const auto AddToMap = [&]
    {
        UObject* Package = UObject::LoadPackage(nullptr, TEXT("Cellar"), 0);
        for (const TCHAR* Name : {TEXT("Addition"), TEXT("Another")})
            UObject::StaticConstructObject(UTextBuffer::StaticClass(), Package, Name,
                                           RF_Public | RF_KeepUnref);
        UObject* Level = FindObject<ULevel>(Package, TEXT("MyLevel"));
        EXPECT_TRUE(UObject::SavePackage(Package, Level, RF_KeepUnref, appToUtf16(Map).c_str(), GError,
                                         Level->GetLinker()));
    };
    ASSERT_EQ(GetWaitStatus([&] { Play(u"Entry", AddToMap, 1); }), 0);

    EXPECT_TRUE(StartWithAnn(appToUtf16(Map)));
}

// A level builder has added a flame and a fountain, and changed their rates. He has also added a burst of particles
// that waits for a trigger.
TEST_F(FNetworkGameTest, GuestsSeeTheFlamesAndFountainsOfAMap)
{
    std::string Map = Scratch / "Camp.kvnr";
    std::ranges::replace(Map, '/', '\\');
    const auto SaveMap = [&]
    {
        UObject* Package = UObject::LoadPackage(nullptr, TEXT("Wyldmoor"), 0);
        for (const TCHAR* Name : {TEXT("DownGlow"), TEXT("Jet")})
        {
            auto* Particles = FindObject<AParticleFX>(Package, Name);
            ASSERT_TRUE(Particles);
            Particles->bNoDelete = 0; // as the level editor adds actors
            Particles->EmitRate.Base = 50;
            Particles->Location = FVector(0, 0, 60);
        }
        auto* Level = FindObject<ULevel>(Package, TEXT("MyLevel"));
        auto* Fountain = FindObject<AParticleFX>(Package, TEXT("Jet"));
        auto* Burst = static_cast<AParticleFX*>(UObject::StaticConstructObject(
            Fountain->GetClass(), Package, TEXT("Burst"), Fountain->GetFlags(), Fountain));
        Burst->Location = FVector(-340, 250, 100); // beside Ann, who looks ahead
        Burst->LaunchSpeed = {};
        Burst->GravityScale = 0;
        Burst->TotalParticles = 20;
        Burst->bEmitting = 0;
        Level->Actors.AddItem(Burst);
        EXPECT_TRUE(UObject::SavePackage(Package, Level, 0, appToUtf16(Map).c_str(), GError));
    };
    ASSERT_EQ(GetWaitStatus([&] { Play(u"Entry", SaveMap, 1); }), 0);

    ASSERT_TRUE(StartWithAnn(appToUtf16(Map)));
    PassTime(1);
    for (const EProcess Viewer : {Server, Ann})
    {
        EXPECT_EQ(SharedState.Views[Viewer].FlameRate, 50) << Viewer;
        EXPECT_EQ(SharedState.Views[Viewer].FountainRate, 50) << Viewer;
    }
    SharedState.Step = PutOutFlame;
    EXPECT_TRUE(Wait([&] { return SharedState.Views[Ann].FlameRate == 0; }));
    PassTime(2);
    SharedState.Step = StartBurst;
    EXPECT_TRUE(Wait([&] { return SharedState.Views[Ann].HasSeenBurst != 0; }));
    PassTime(2);
    Start(Bob, u"127.0.0.1?Name=Bob?Password=Simsim"); // too late for the burst
    ASSERT_TRUE(Wait([&] { return AllSeeAll(); }));
    PassTime(2);
    EXPECT_FALSE(SharedState.Views[Bob].HasSeenBurst);
}

// After a change of the level, all players of a server arrive at the same time. The cellar has one
// PlayerStart.
TEST_F(FNetworkGameTest, ManyPlayersFindAPlaceToStart)
{
    const auto LogIn = [&]
    {
        FString Error;
        Game->GLevel->Exec(TEXT("DEMOREC Many"), *GLog);
        for (INT i = 0; i < 16; i++)
            EXPECT_TRUE(Game->GLevel->GetLevelInfo()->Game->eventLogin(
                TEXT(""), TEXT("?Name=Guest"), Error,
                LoadObject<UClass>(nullptr, TEXT("VGame.Hero"), nullptr, LOAD_Fatal, nullptr)))
                << i << ": " << appToUtf8(*Error);
        EXPECT_TRUE(Find(TEXT("DemoRecSpectator0"))); // the demo shows the game through its eyes
    };
    Play(u"Cellar", LogIn, 1);
}

// A server and its players, each in a process of its own. They are connected by UDP, with simulated packet
// loss and lag.

#include <algorithm>
#include <atomic>
#include <cmath>
#include <sys/mman.h>

#include "KvGameFixture.h"
#include "KvInProcess.h"

class FNetworkGameTest : public FGameTest
{
protected:
    enum EWho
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
        OpenGate,
        LightBeacon,
        Travel,
        End,
    };

    // Memory that the processes of the server and the two players share
    struct FPlace
    {
        std::atomic<UBOOL> IsTaken;
        std::atomic<FLOAT> X, Y, Z;
    };
    struct FView
    {
        FPlace Places[2]; // the locations of Ann and Bob
        std::atomic<INT> NumGreetings;
        std::atomic<FLOAT> GateHeight;
        std::atomic<UBOOL> IsBeaconLit;
        // Whether the address of the current map has the option Listen, which lets other players join. The
        // next map that this process opens inherits the option.
        std::atomic<UBOOL> WouldListen;
    };
    struct FBoard
    {
        std::atomic<INT> Step;
        FView Views[3]; // what the server and each of the two players see
    };
    FBoard& Board = *static_cast<FBoard*>(
        mmap(nullptr, sizeof(FBoard), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

    void TearDown() override
    {
        Board.Step = End;
        for (const pid_t Process : Processes)
            EXPECT_EQ(StatusOf(Process), 0);
    }

    // ---- A process

    void Start(EWho Who, const std::u16string& Address)
    {
        const auto Run = [&]
        {
            const std::filesystem::path Home = Scratch / std::to_string(Who);
            std::filesystem::create_directory(Home);
            setenv("HOME", Home.c_str(), 1);
            Play(
                Address, [&] { Live(Who); }, Who == Server && Address.find(u"Listen") == Address.npos);
        };
        Processes.push_back(StartProcess(Run));
    }

    void Live(EWho Who)
    {
        INT Step = Meet;
        if (Who == Server)
            RemoveMonsters();
        FTime Last = appSeconds();
        while (Board.Step != End && getppid() == Parent && !(Who == Bob && Step == BobLeaves))
        {
            const FTime Now = appSeconds();
            Game->Tick((Now - Last).GetFloat());
            Last = Now;
            Look(Board.Views[Who]);
            if (Step != Board.Step)
                Who == Server ? Serve(EStep(Step = Board.Step)) : Act(Who, EStep(Step = Board.Step));
            appSleep(Max(1 / 30.f - (appSeconds() - Now).GetFloat(), 0.f));
        }
    }

    void Look(FView& View)
    {
        for (const EWho Who : {Ann, Bob})
        {
            const APlayerPawn* Pawn = FindPlayer(Who == Ann ? TEXT("Ann") : TEXT("Bob"));
            FPlace& Place = View.Places[Who];
            Place.IsTaken = Pawn != nullptr;
            if (!Pawn)
                continue;
            Place.X = Pawn->Location.X;
            Place.Y = Pawn->Location.Y;
            Place.Z = Pawn->Location.Z;
        }
        INT NumGreetings = 0;
        for (INT i = 0; Viewport && i < 64; i++)
            NumGreetings += Viewport->Console->Lines[i] == TEXT("Ann: Hello");
        View.NumGreetings = NumGreetings;
        if (const AActor* Gate = Find(TEXT("GateEast")))
            View.GateHeight = Gate->Location.Z;
        const auto* Fire = Find<AParticleFX>(TEXT("FireFlame"));
        View.IsBeaconLit = Fire && Fire->bEmitting;
        View.WouldListen = Game->LastBrowseURL.HasOption(TEXT("Listen"));
    }

    void Act(EWho Who, EStep Step)
    {
        if (Step == Walk || Step == Stand)
            Game->InputEvent(Viewport, EInputKey(Who == Ann ? 'W' : 'A'),
                             Step == Walk ? IST_Press : IST_Release);
        else if (Step == Talk && Who == Ann)
            Viewport->Exec(TEXT("Say Hello"));
    }
    void Serve(EStep Step)
    {
        if (Step == Restart)
            Game->Exec(TEXT("SERVERTRAVEL ?restart"));
        else if (Step == Walk && Viewport)
            Act(Bob, Step);
        else if (Step == OpenGate)
            Find(TEXT("GateEast"))->eventTrigger(nullptr, nullptr);
        else if (Step == LightBeacon)
            Find(TEXT("FireFlame"))->eventTrigger(nullptr, nullptr);
        else if (Step == Travel)
            Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Cellar?Listen"), 0);
    }

    // ---- The test

    template<class T>
    UBOOL Wait(T Condition)
    {
        for (INT Tenths = 600; Tenths; Tenths--, usleep(100000))
            if (Condition())
                return 1;
        return 0;
    }
    const FPlace& Place(EWho Viewer, EWho Player) const { return Board.Views[Viewer].Places[Player]; }
    UBOOL AllSeeAll() const
    {
        for (const EWho Viewer : {Ann, Bob, Server})
            if (!Place(Viewer, Ann).IsTaken || !Place(Viewer, Bob).IsTaken)
                return 0;
        return 1;
    }
    // Returns whether both players see each other where the server does. Locations are sent as whole numbers,
    // so small differences don't count.
    UBOOL AllAgree() const
    {
        for (const EWho Player : {Ann, Bob})
            for (const EWho Viewer : {Ann, Bob})
            {
                const FPlace &Here = Place(Viewer, Player), &There = Place(Server, Player);
                if (std::hypot(Here.X - There.X, Here.Y - There.Y, Here.Z - There.Z) > 3)
                    return 0;
            }
        return 1;
    }

    const pid_t Parent = getpid();
    std::vector<pid_t> Processes;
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

    const FLOAT AnnsX = Place(Server, Ann).X, BobsY = Place(Server, Bob).Y;
    Board.Step = Walk;
    EXPECT_TRUE(Wait([&] { return Place(Server, Ann).X > AnnsX + 50 && Place(Server, Bob).Y < BobsY - 50; }));
    Board.Step = Stand;
    sleep(1);
    EXPECT_TRUE(Wait([&] { return AllAgree(); }));

    Board.Step = Talk;
    EXPECT_TRUE(Wait([&] { return Board.Views[Ann].NumGreetings && Board.Views[Bob].NumGreetings; }));
    sleep(1);
    EXPECT_EQ(Board.Views[Ann].NumGreetings, 1);
    EXPECT_EQ(Board.Views[Bob].NumGreetings, 1);

    Board.Step = Restart;
    EXPECT_TRUE(Wait([&] { return !Place(Server, Ann).IsTaken && !Place(Server, Bob).IsTaken; }));
    EXPECT_TRUE(Wait([&] { return AllSeeAll(); }));

    Board.Step = BobLeaves;
    EXPECT_TRUE(Wait([&] { return !Place(Server, Bob).IsTaken && !Place(Ann, Bob).IsTaken; }));
    EXPECT_TRUE(Place(Server, Ann).IsTaken);
}

TEST_F(FNetworkGameTest, WhoJoinsAPlayerSeesWhatGoesOn)
{
    Start(Server, u"Wyldmoor?Listen?Name=Bob");
    Start(Ann, u"127.0.0.1?Name=Ann");
    ASSERT_TRUE(Wait([&] { return Place(Ann, Ann).IsTaken && Place(Server, Ann).IsTaken; }));
    const FLOAT BobsY = Place(Server, Bob).Y;
    Board.Step = Walk;
    EXPECT_TRUE(Wait([&] { return Place(Ann, Bob).IsTaken && Place(Ann, Bob).Y < BobsY - 50; }));

    const FLOAT Height = Board.Views[Ann].GateHeight;
    Board.Step = OpenGate;
    for (const EWho Viewer : {Server, Ann})
        EXPECT_TRUE(Wait([&] { return Board.Views[Viewer].GateHeight > Height + 50; })) << Viewer;
    EXPECT_FALSE(Board.Views[Ann].IsBeaconLit);
    Board.Step = LightBeacon;
    EXPECT_TRUE(Wait([&] { return Board.Views[Ann].IsBeaconLit != 0; }));

    Board.Step = Travel;
    EXPECT_TRUE(Wait([&] { return !Place(Server, Ann).IsTaken; }));
    EXPECT_TRUE(Wait([&] { return Place(Server, Ann).IsTaken && Place(Ann, Bob).IsTaken; }));
    EXPECT_TRUE(Board.Views[Server].WouldListen);
    EXPECT_FALSE(Board.Views[Ann].WouldListen);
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
    ASSERT_EQ(StatusOf([&] { Play(u"Entry", AddToMap, 1); }), 0);

    Start(Server, appToUtf16(Map));
    Start(Ann, u"127.0.0.1?Name=Ann");
    EXPECT_TRUE(Wait([&] { return Place(Server, Ann).IsTaken && Place(Ann, Ann).IsTaken; }));
}

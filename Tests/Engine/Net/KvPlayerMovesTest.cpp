// A client predicts its player's moves, and the server corrects them.

#include <stdexcept>
#include "KvEngineTest.h"
#include "KvMemoryNet.h"
#include "KvTestLevel.h"
#include "KvTestViewport.h"

// A viewport whose player always walks at the speed in Forward
class UWalkingViewport : public UTestViewport
{
    KV_OBJECT_CLASS(UWalkingViewport, UTestViewport, CLASS_Transient)
public:
    FLOAT Forward;

    void ReadInput(FLOAT) override { Actor->aForward = Forward; }
};
KV_IMPLEMENT_CLASS(UWalkingViewport)

class FPlayerMovesTest : public FEngineTest
{
protected:
    static constexpr FLOAT FrameTime = 1 / 50.f;

    FPlayerMovesTest() : ServerLevel(Engine, GetPlan()), ClientLevel(Engine, GetPlan())
    {
        GIsRunning = 1;
        Engine->Client = new (UObject::GetTransientPackage()) UTestClient;
        Engine->Client->Engine = Engine;
        Viewport = new (Engine->Client) UWalkingViewport;
        Viewport->Input->Init(Viewport);

        UMemoryNetDriver* Server = UMemoryNetDriver::Listen(ServerLevel.Get());
        UMemoryNetDriver* Client = UMemoryNetDriver::Connect(ClientLevel.Get());
        ServerLevel->NetDriver = Server;
        ClientLevel->NetDriver = Client;
        ServerLevel->GetLevelInfo()->NetMode = NET_Dedicated;
        ClientLevel->GetLevelInfo()->NetMode = NET_Client;
        Client->ServerConnection->Logf(TEXT("USERFLAG 0"));
        Tick(2);
        Server->SharedMap->AddLinker(APlayerPawn::StaticClass()->GetLinker());
        Server->SharedMap->Compute();
        UNetConnection* Connection = Server->ClientConnections(0);
        for (UNetConnection* End : {Connection, Client->ServerConnection})
            End->PackageMap->Copy(Server->SharedMap);
        Connection->State = USOCK_Open;

        Pawn = ServerLevel.Spawn<APlayerPawn>('A');
        Pawn->SetPlayer(Connection);
        Pawn->RemoteRole = ROLE_Autonomous;
        Tick(20);
        if (!Viewport->Actor)
            throw std::runtime_error("no pawn has arrived");
    }
    static std::vector<std::u16string> GetPlan()
    {
        return {u"##############", u"#............#", u"#.A........B.#", u"#............#",
                u"##############"};
    }
    void Tick(INT Count)
    {
        for (; Count; Count--)
        {
            ClientLevel->Tick(LEVELTICK_All, FrameTime);
            ServerLevel->Tick(LEVELTICK_All, FrameTime);
        }
    }
    void Walk(INT NumTicks)
    {
        Viewport->Forward = 1;
        Tick(NumTicks);
        Viewport->Forward = 0;
    }
    FLOAT GetDifference() const { return (Viewport->Actor->Location - Pawn->Location).Size(); }

    FTestLevel ServerLevel, ClientLevel;
    UWalkingViewport* Viewport;
    APlayerPawn* Pawn; // the player's pawn on the server
};

TEST_F(FPlayerMovesTest, BothEndsAgreeOnAGoodLineAndABadOne)
{
    const FVector Start = Pawn->Location;
    // The time stamps of a player's moves count up to 512 seconds, then start again at 0. This walk begins at
    // 511.6 seconds, so that it includes the jump back to 0.
    Viewport->Actor->LastMoveTime = Pawn->LastMoveTime = 511.6f;
    Walk(40);
    EXPECT_GT(Pawn->Location.X - Start.X, 150);
    EXPECT_LT(GetDifference(), 10); // the client is ahead, as its last move is still on its way to the server
    Tick(20);
    EXPECT_LT(GetDifference(), 1);

    GMemoryLine.LossPercent = 30;
    GMemoryLine.CopyPercent = 10;
    GMemoryLine.MaxDelay = 5;
    Viewport->Actor->ViewRotation.Yaw = 32768;
    Walk(40);
    Tick(50);
    EXPECT_LT(Pawn->Location.X, Start.X + 100);
    EXPECT_LT(GetDifference(), 4); // the server ignores position errors that are this small
}

TEST_F(FPlayerMovesTest, AfterACorrectionTheClientWalksOnFromTheServersPlace)
{
    Walk(20);
    ASSERT_TRUE(ServerLevel->FarMoveActor(Pawn, Pawn->Location + FVector(0, 60, 0)));
    const FVector Point = Pawn->Location;
    Walk(20);
    Tick(20);
    EXPECT_GT(Pawn->Location.X, Point.X + 50);
    EXPECT_NEAR(Pawn->Location.Y, Point.Y, 3);
    EXPECT_LT(GetDifference(), 3);
}

TEST_F(FPlayerMovesTest, WhoComesBackToLifeLooksWhereThePlayerStartDoes)
{
    GIsEditor = 1; // allows spawning static actors
    ServerLevel.Spawn<APlayerStart>('B')->Rotation.Yaw = 16384;
    GIsEditor = 0;
    Pawn->Level->Game = CastChecked<AGameInfo>(ServerLevel->SpawnActor(AGameInfo::StaticClass()));
    Pawn->eventFellOutOfWorld();
    EXPECT_EQ(Pawn->Health, 0);
    Tick(200);
    EXPECT_GT(Pawn->Health, 0);
    EXPECT_LT(GetDifference(), 3);
    EXPECT_EQ(Viewport->Actor->ViewRotation.Yaw, 16384);
    EXPECT_EQ(Pawn->ViewRotation.Yaw, 16384);
}

TEST_F(FPlayerMovesTest, AFastClockMakesNoFastPlayer)
{
    const FVector Start = Pawn->Location;
    Viewport->Forward = 1;
    for (INT i = 0; i < 50; i++)
    {
        ClientLevel->Tick(LEVELTICK_All, FrameTime);
        ClientLevel->Tick(LEVELTICK_All, FrameTime);
        Tick(1);
    }
    // A client whose clock runs too fast gains half a second of movement at most.
    EXPECT_LT(Pawn->Location.X - Start.X, Pawn->GroundSpeed * 1.6f);
}

TEST_F(FPlayerMovesTest, PlayersStayFastOnAServerThatRunsForDays)
{
    ServerLevel->TimeSeconds = FTime(100 * 3600);
    Tick(20);
    Pawn->TimeLeft = 0; // the half second by which new players may be ahead is used up
    const FVector Start = Pawn->Location;
    Walk(50);
    Tick(5);
    EXPECT_GT(Pawn->Location.X - Start.X, Pawn->GroundSpeed * 0.9f);
}

TEST_F(FPlayerMovesTest, PlayersSeeHowGoodTheirLinesAre)
{
    GMemoryLine.LossPercent = 30;
    GMemoryLine.MaxDelay = 10;
    Tick(220);
    EXPECT_GT(Pawn->PlayerReplicationInfo->Ping, 20);
    EXPECT_LT(Pawn->PlayerReplicationInfo->Ping, 1000);
    EXPECT_GT(Viewport->Actor->PlayerReplicationInfo->Ping, 0);
    EXPECT_GT(Viewport->Actor->PlayerReplicationInfo->PacketLoss, 5);
}

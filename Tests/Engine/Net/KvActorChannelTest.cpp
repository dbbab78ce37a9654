// A server's actors are replicated to a client over a very bad connection.

#include <array>
#include <memory>
#include <set>

#include "KvEngineTest.h"
#include "KvMemoryNet.h"
#include "KvTestLevel.h"
#include "KvTestViewport.h"

using testing::AllOf;
using testing::Contains;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::IsEmpty;

// A level with a net driver, for a server or a client. A server lets every client in.
class FNetLevel : public FTestLevel, public FTestNotify
{
public:
    FNetLevel(UEngine* Engine, ENetMode Mode, const std::vector<std::u16string>& Plan,
              const std::function<void(FTestLevel&)>& Prepare)
        : FTestLevel(Engine, Plan, Prepare)
    {
        Get()->GetLevelInfo()->NetMode = Mode;
        Get()->NetDriver =
            Mode == NET_Client ? UMemoryNetDriver::Connect(this) : UMemoryNetDriver::Listen(this);
    }

    ULevel* NotifyGetLevel() override { return Get(); }
};

class FActorChannelTest : public FEngineTest
{
protected:
    // Compiles the classes in Texts, and starts the server and a client. The first class is that of the
    // player's pawn. The package with the classes must be saved and loaded, as classes are sent as indices
    // into its file.
    void Start(std::initializer_list<const TCHAR*> Texts)
    {
        const FString File = appFromHostPath((Scratch / "Wire.kv").string());
        MakeClasses(Texts);
        if (!UObject::SavePackage(Package, nullptr, RF_KeepUnref, *File))
            throw std::runtime_error("can't save the classes");
        LoadedPackage =
            UObject::LoadPackage(UObject::CreatePackage(nullptr, TEXT("Wire")), *File, LOAD_Fatal);
        LoadedPackage->AddToRoot();

        UTestClient* Client = new (UObject::GetTransientPackage()) UTestClient;
        Engine->Client = Client;
        UViewport* Viewport = new (Client) UTestViewport;
        Viewport->Input->Init(Viewport);
        Server = std::make_unique<FNetLevel>(Engine, NET_Dedicated, Plan, Prepare);
        ClientLevel = std::make_unique<FNetLevel>(Engine, NET_Client, Plan, Prepare);
        ToServer = ClientLevel->Get()->NetDriver->ServerConnection;
        ToServer->Log(TEXT("HELLO"));
        while (!Server->Get()->NetDriver->ClientConnections.Num())
            Run(1);
        ToClient = Server->Get()->NetDriver->ClientConnections(0);
        for (UNetConnection* End : {ToServer, ToClient})
        {
            End->PackageMap->AddLinker(GetClass(TEXT("Runner"))->GetLinker());
            End->PackageMap->Compute();
            End->CurrentNetSpeed = 100000;
        }
        UClass* PawnClass = GetClass(TEXT("Runner"));
        Pawn = Plan.empty() ? Server->Spawn<APlayerPawn>(FVector(0, 0, 0), PawnClass)
                            : Server->Spawn<APlayerPawn>('A', PawnClass);
        Pawn->RemoteRole = ROLE_Autonomous;
        Pawn->SetPlayer(ToClient);
        ToClient->State = USOCK_Open;
    }
    UClass* GetClass(const TCHAR* Name) { return FindObject<UClass>(LoadedPackage, Name); }

    void Run(INT NumTicks)
    {
        for (; NumTicks; NumTicks--)
        {
            Server->Run(0.05f, 0.05f);
            ClientLevel->Run(0.05f, 0.05f);
        }
    }
    // Runs the server's and the client's level until Condition returns true, for two minutes of game time at
    // most. Returns whether it did.
    template<class T>
    UBOOL RunUntil(T&& Condition)
    {
        for (INT i = 0; i < 2400 && !Condition(); i++)
            Run(1);
        return Condition();
    }
    // How many channels stay open: control, pawn, replication info.
    static constexpr INT NumPermanentChannels = 3;
    INT Count(FNetLevel& Level, UClass* Class)
    {
        INT Num = 0;
        for (const AActor* Actor : Level.Get()->Actors)
            Num += Actor && Actor->IsA(Class);
        return Num;
    }
    APlayerPawn* GetClientPawn() { return ToServer->Actor; }
    std::vector<std::string> TakeScriptLog()
    {
        std::vector<std::string> Words = Log.Of(NAME_ScriptLog);
        Log.Lines.clear();
        return Words;
    }

    std::vector<std::u16string> Plan; // floor plan of the server's and the client's level
    std::function<void(FTestLevel&)> Prepare;
    UObject* LoadedPackage;
    std::unique_ptr<FNetLevel> Server, ClientLevel;
    UNetConnection *ToClient, *ToServer;
    APlayerPawn* Pawn; // the player's pawn on the server
};

static const TCHAR* Runner = TEXT("class Runner expands PlayerPawn;\n"
                                  "void PlayerTick(float DeltaTime) {}\n"
                                  "void Possess() {}\n"
                                  "default\n"
                                  "{\n"
                                  "    Physics=PHYS_None\n"
                                  "    bCollideWorld=False\n"
                                  "    bCollideActors=False\n"
                                  "}\n");

// Returns the text of the class Runner with further members.
static FString GetRunnerWith(const TCHAR* Members)
{
    const FString Text = Runner;
    const INT Start = Text.InStr(TEXT("void PlayerTick"));
    return Text.Left(Start) + Members + Text.Mid(Start);
}

TEST_F(FActorChannelTest, ActorsAppearOnceAndGoAgainOverABadLine)
{
    Start({Runner, TEXT("class Thing expands Actor;\n"
                        "int Number;\n"
                        "simulated void PostNetBeginPlay() { Log(\"Thing\" @ Number); }\n"
                        "reliable if (Role == ROLE_Authority) Number;\n")});
    GMemoryLine.LossPercent = 30;
    GMemoryLine.CopyPercent = 10;
    GMemoryLine.MaxDelay = 3;
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    TakeScriptLog();

    UClass* Thing = GetClass(TEXT("Thing"));
    constexpr INT NumBatches = 4, NumInBatch = 500;
    std::set<std::string> Seen;
    for (INT Batch = 0; Batch < NumBatches; Batch++)
    {
        std::vector<AActor*> Things;
        for (INT i = 0; i < NumInBatch; i++)
        {
            Things.push_back(Server->Spawn(FVector(i, 0, 0), Thing));
            Field<INT>(Things.back(), TEXT("Number")) = 1 + Batch * NumInBatch + i;
        }
        EXPECT_TRUE(RunUntil([&] { return Count(*ClientLevel, Thing) == NumInBatch; }));
        for (const std::string& Word : TakeScriptLog())
            EXPECT_TRUE(Seen.insert(Word).second) << Word;
        for (AActor* Actor : Things)
            Server->Get()->DestroyActor(Actor);
        EXPECT_TRUE(RunUntil([&] { return Count(*ClientLevel, Thing) == 0; }));
    }
    EXPECT_EQ(Seen.size(), NumBatches * NumInBatch);
    EXPECT_FALSE(Seen.contains("Thing 0"));
    EXPECT_TRUE(RunUntil([&] { return ToClient->OpenChannels.Num() == NumPermanentChannels; }));
    EXPECT_EQ(ToServer->OpenChannels.Num(), NumPermanentChannels);
}

TEST_F(FActorChannelTest, ClientsRunOverridesOfSimulatedFunctions)
{
    Start({Runner,
           TEXT("class Thing expands Actor;\n"
                "simulated void PostNetBeginPlay() {}\n"),
           TEXT("class Ball expands Thing;\n"
                "void PostNetBeginPlay() { Log(\"here\"); }\n")});
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    TakeScriptLog();
    Server->Spawn(FVector(0, 0, 0), GetClass(TEXT("Ball")));
    EXPECT_TRUE(RunUntil([&] { return Count(*ClientLevel, GetClass(TEXT("Ball"))) == 1; }));
    EXPECT_THAT(TakeScriptLog(), ElementsAre("here"));
}

// The server sends an actor with bNetTemp in a single message, and never updates it afterwards. If this
// message gets lost, the server must send it again.
TEST_F(FActorChannelTest, ActorsThatAreSentOnceAllArrive)
{
    Start({Runner, TEXT("class Spark expands Actor;\n"
                        "int Number;\n"
                        "simulated void PostNetBeginPlay() { Log(\"Spark\" @ Number); }\n"
                        "reliable if (Role == ROLE_Authority) Number;\n"
                        "default\n"
                        "{\n"
                        "    bNetTemp=True\n"
                        "}\n")});
    GMemoryLine.LossPercent = 30;
    GMemoryLine.CopyPercent = 10;
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    TakeScriptLog();
    constexpr INT NumSparks = 500;
    for (INT i = 0; i < NumSparks; i++)
    {
        AActor* Spark = Server->Spawn(FVector(i, 0, 0), GetClass(TEXT("Spark")));
        Field<INT>(Spark, TEXT("Number")) = i;
        if (i % 20 == 0)
            Run(1);
    }
    std::set<std::string> Seen;
    const auto HaveAllCome = [&]
    {
        for (const std::string& Word : TakeScriptLog())
            Seen.insert(Word);
        return Seen.size() == NumSparks;
    };
    EXPECT_TRUE(RunUntil(HaveAllCome));
    EXPECT_TRUE(RunUntil([&] { return ToClient->OpenChannels.Num() == NumPermanentChannels; }));

    // The server remembers by their addresses which of these actors it has sent. Here the message with an
    // actor gets lost, and the actor is destroyed. The next actor is created at the same address. The server
    // must not mistake it for the old one, but send it.
    GMemoryLine = FMemoryLine();
    Run(20);
    TakeScriptLog();
    GMemoryLine.LossPercent = 100;
    AActor* Lost = Server->Spawn(FVector(0, 0, 0), GetClass(TEXT("Spark")));
    Run(1);
    Server->Get()->DestroyActor(Lost);
    Server->Get()->CleanupDestroyed(1);
    GMemoryLine.LossPercent = 0;
    [[maybe_unused]] const AActor* Next = Server->Spawn(FVector(0, 0, 0), GetClass(TEXT("Spark")));
// The test only makes sense if the new actor has the address of the old one, so this is checked here. The
// check is left out in builds with KV_SYSTEM_MALLOC. There, a memory checker can manage the memory, and it
// doesn't reuse freed memory at once.
#if !KV_SYSTEM_MALLOC
    ASSERT_EQ(Next, Lost);
#endif
    Run(20);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Spark 0"));
}

TEST_F(FActorChannelTest, ClientsCanRequestServerStatistics)
{
    Start({*GetRunnerWith(
        TEXT("void ClientMessage(string Text, optional name Type, optional bool bBeep) { Log(Text); }\n"))});
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    Server->Get()->GetLevelInfo()->Title = TEXT("Hall");
    Run(10);
    EXPECT_THAT(TakeScriptLog(), IsEmpty());
    ToClient->UserFlagWord = 3;
    Run(30);
    EXPECT_THAT(Log.Of(NAME_Title), Contains(ContainsRegex("^Hall \\(.*\\): 1 players$")));
    EXPECT_THAT(
        TakeScriptLog(),
        AllOf(Contains(ContainsRegex("^r=[0-9]+ cli=1 act=[0-9]+\\.[0-9] \\([0-9]+\\) net=[0-9]+\\.[0-9] "
                                     "pv/c=[1-9][0-9]* rep/c=[0-9]+ rpc/c=[0-9]+$")),
              Contains(ContainsRegex("^snd=[0-9]+\\.[0-9] recv=[0-9]+\\.[0-9]$"))));
}

TEST_F(FActorChannelTest, OnlyClientsWithAnOpenConnectionTickTheirActors)
{
    Start({Runner});
    AActor* Actor = ClientLevel->Spawn(FVector(0, 0, 0));
    for (const EConnectionState State : {USOCK_Pending, USOCK_Open, USOCK_Closed})
    {
        ToServer->State = State;
        Actor->TimeToLive = 10;
        ClientLevel->Run(0.1f, 0.05f);
        EXPECT_EQ(Actor->TimeToLive < 10, State == USOCK_Open) << State;
    }
}

TEST_F(FActorChannelTest, PlayersWhoMoveAsPredictedCanWait)
{
    Start({Runner});
    APlayerPawn* Other = Server->Spawn<APlayerPawn>(FVector(40, 0, 0), Pawn->GetClass());
    ASSERT_TRUE(RunUntil([&] { return Count(*ClientLevel, Pawn->GetClass()) == 2; }));
    UActorChannel* Channel = *ToClient->ActorChannelMap.Find(Other);
    const auto GetPriority = [&]
    { return Other->GetNetPriority(reinterpret_cast<AActor*>(Channel->SentImage.GetData()), 1, 0); };
    Other->Physics = PHYS_Walking;
    EXPECT_FLOAT_EQ(GetPriority(), 0.5f);
    Other->Location.X += Other->GroundSpeed;
    EXPECT_FLOAT_EQ(GetPriority(), 2.5f);
}

TEST_F(FActorChannelTest, EachSideHearsWhatIsMeantForIt)
{
    Start({*GetRunnerWith(
        TEXT("int Ours, Mine;\n"
             "void Act1() { Ask(7, Location, \"Well?\", self, true); Stay(); }\n"
             "void Answer(int N, string Text, Actor Who) { Log(\"Answer\" @ N @ Text @ Who.Role); }\n"
             "void Ask(int N, vector V, string Text, Actor Who, bool bTrue)\n"
             "{\n"
             "    Log(\"Ask\" @ N @ V.X @ Text @ Who.Role @ bTrue);\n"
             "    Answer(0, \"Yes\", self);\n"
             "}\n"
             "void Stay() { Log(\"Stay\" @ Role); }\n"
             "reliable if (Role < ROLE_Authority) Ask;\n"
             "reliable if (Role == ROLE_Authority) Answer, Ours;\n"
             "reliable if (Role == ROLE_Authority && bNetOwner) Mine;\n"))});
    APlayerPawn* Other = Server->Spawn<APlayerPawn>(FVector(40, 0, 0), Pawn->GetClass());
    for (APlayerPawn* Each : {Pawn, Other})
        Field<INT>(Each, TEXT("Ours")) = Field<INT>(Each, TEXT("Mine")) = 5;
    Other->Instigator = Other;
    Other->RemoteRole = ROLE_Autonomous;
    Pawn->ViewRotation.Yaw = 1024;
    GMemoryLine.LossPercent = 30;
    GMemoryLine.MaxDelay = 2;
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() && Count(*ClientLevel, Pawn->GetClass()) == 2; }));
    Run(20);
    TakeScriptLog();

    // Role says what this machine does with an actor, and RemoteRole what the other one does. The client
    // therefore receives the two values exchanged. It predicts the moves of its own player's pawn, whose Role
    // is ROLE_Autonomous there. The pawns of other players are only simulated.
    APlayerPawn* Mine = GetClientPawn();
    EXPECT_EQ(Mine->Role, ROLE_Autonomous);
    EXPECT_EQ(Mine->RemoteRole, ROLE_Authority);
    EXPECT_EQ(Field<INT>(Mine, TEXT("Mine")), 5);
    for (AActor* Actor : ClientLevel->Get()->Actors)
        if (Actor && Actor->IsA(Pawn->GetClass()) && Actor != Mine)
        {
            EXPECT_EQ(Actor->Role, ROLE_Simulated);
            EXPECT_EQ(Field<INT>(Actor, TEXT("Ours")), 5);
            EXPECT_EQ(Field<INT>(Actor, TEXT("Mine")), 0);
        }

    // Calling a replicated function runs it once, on the other end of the connection.
    Mine->ProcessEvent(Mine->FindFunction(TEXT("Act1")), nullptr);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Stay 3"));
    Run(60);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Ask 7 0.000000 Well? 4 True", "Answer 0 Yes 3"));

    // The client may change only variables whose replication condition allows it.
    Mine->Password = TEXT("Open");
    Mine->Health = 999;
    Run(60);
    EXPECT_EQ(Pawn->Password, TEXT("Open"));
    EXPECT_EQ(Pawn->Health, 100);
    EXPECT_EQ(ToServer->State, USOCK_Open);
    Server->Get()->DestroyActor(Other);
    EXPECT_TRUE(RunUntil([&] { return Count(*ClientLevel, Pawn->GetClass()) == 1; }));
}

// Tests three kinds of values that are hard to send. The first are config variables that are empty or 0 on
// the server. The client starts with the values from its own settings, so the server must send even an empty
// value. One of them, bLate, changes before its condition lets the server send it. The second are references to
// actors that the client receives only later. The third are texts that are longer than a packet: the server
// leaves them out, but must still send the actor's other variables.
TEST_F(FActorChannelTest, AwkwardValuesArriveOrLetOthersPass)
{
    Start({Runner, TEXT("class Thing expands Actor;\n"
                        "config string Motto;\n"
                        "config int Points;\n"
                        "config bool bLate;\n"
                        "bool bTells;\n"
                        "void Tell() { bLate = true; bTells = true; }\n"
                        "reliable if (Role == ROLE_Authority && bTells) bLate;\n"
                        "string Epic;\n"
                        "int Behind, Many[3];\n"
                        "Actor Friend;\n"
                        "reliable if (Role == ROLE_Authority) Motto, Points, Epic, Behind, Many, Friend;\n"
                        "default\n"
                        "{\n"
                        "    Motto=\"Hey\"\n"
                        "    Points=3\n"
                        "}\n")});
    GMemoryLine.LossPercent = 30;
    UClass* Class = GetClass(TEXT("Thing"));
    AActor* Thing = Server->Spawn(FVector(9, 0, 0), Class);
    Field<FString>(Thing, TEXT("Motto")) = TEXT("");
    Field<INT>(Thing, TEXT("Points")) = 0;
    Field<INT>(Thing, TEXT("Behind")) = 4;
    Field<INT>(Thing, TEXT("Many"), 2) = 5;
    for (INT i = 0; i < 600; i++)
        Field<FString>(Thing, TEXT("Epic")) += TEXT("x");
    ASSERT_TRUE(RunUntil([&] { return Count(*ClientLevel, Class) == 1; }));
    Field<AActor*>(Thing, TEXT("Friend")) = Server->Spawn(FVector(10, 0, 0), Class);
    Thing->ProcessEvent(Thing->FindFunction(TEXT("Tell")), nullptr);
    Run(60);

    AActor* Copy = nullptr;
    for (AActor* Actor : ClientLevel->Get()->Actors)
        if (Actor && Actor->IsA(Class) && Actor->Location.X == 9)
            Copy = Actor;
    ASSERT_TRUE(Copy);
    EXPECT_EQ(Field<FString>(Copy, TEXT("Motto")), TEXT(""));
    EXPECT_EQ(Field<INT>(Copy, TEXT("Points")), 0);
    EXPECT_TRUE(Field<DWORD>(Copy, TEXT("bLate")));
    EXPECT_EQ(Field<INT>(Copy, TEXT("Behind")), 4);
    EXPECT_EQ(Field<INT>(Copy, TEXT("Many"), 2), 5);
    EXPECT_EQ(Field<FString>(Copy, TEXT("Epic")), TEXT(""));
    const AActor* Friend = Field<AActor*>(Copy, TEXT("Friend"));
    ASSERT_TRUE(Friend);
    EXPECT_EQ(Friend->XLevel, ClientLevel->Get());
    EXPECT_EQ(Friend->Location.X, 10);
}

// Only the end that changes a value sends it, even if the value's condition is true at both ends: a value that came back
// would replace a newer one.
TEST_F(FActorChannelTest, ReceivedValuesArentSentBack)
{
    Start({*GetRunnerWith(TEXT("config int Steps;\n"
                               "reliable if (bNetOwner) Steps;\n"))});
    constexpr INT NumSteps = 20;
    for (INT i = 0; i < NumSteps; i++)
    {
        Field<INT>(Pawn, TEXT("Steps"))++;
        Run(1);
    }
    EXPECT_EQ(Field<INT>(Pawn, TEXT("Steps")), NumSteps);
}

// The server sends a reference to a new actor again and again until the client has acknowledged that actor. If the
// reference is cleared before, or changes to an actor that the client doesn't get, the client must receive None.
TEST_F(FActorChannelTest, ReferencesThatAreSoonClearedDontStay)
{
    Start({Runner, TEXT("class Thing expands Actor;\n"
                        "Actor Friend;\n"
                        "reliable if (Role == ROLE_Authority) Friend;\n")});
    UClass* Class = GetClass(TEXT("Thing"));
    AActor* Thing = Server->Spawn(FVector(9, 0, 0), Class);
    ASSERT_TRUE(RunUntil([&] { return Count(*ClientLevel, Class) == 1; }));
    Run(20);
    AActor* const* Copy = std::ranges::find_if(ClientLevel->Get()->Actors,
                                               [&](AActor* Actor) { return Actor && Actor->IsA(Class); });
    AActor* Hidden = Server->Spawn(FVector(10, 0, 0), Class);
    Hidden->bHidden = 1;
    for (AActor* Next : {static_cast<AActor*>(nullptr), Hidden})
    {
        Field<AActor*>(Thing, TEXT("Friend")) = Server->Spawn(FVector(10, 0, 0), Class);
        for (INT i = 0; i < 10; i++)
        {
            Run(1);
            GMemoryLine.Receive(
                static_cast<UMemoryNetDriver*>(Server->Get()->NetDriver)->Address); // loses the answers
        }
        EXPECT_TRUE(Field<AActor*>(*Copy, TEXT("Friend")));
        Field<AActor*>(Thing, TEXT("Friend")) = Next;
        Run(60);
        EXPECT_FALSE(Field<AActor*>(*Copy, TEXT("Friend")));
    }
}

TEST_F(FActorChannelTest, ReferencesReturnWithTheirActor)
{
    Start({Runner, TEXT("class Thing expands Actor;\n"
                        "Actor Friend;\n"
                        "reliable if (Role == ROLE_Authority) Friend;\n")});
    UClass* Class = GetClass(TEXT("Thing"));
    AActor *Thing = Server->Spawn(FVector(9, 0, 0), Class), *Friend = Server->Spawn(FVector(10, 0, 0));
    Field<AActor*>(Thing, TEXT("Friend")) = Friend;
    ASSERT_TRUE(RunUntil([&] { return Count(*ClientLevel, Class) == 1; }));
    Run(20);
    AActor* Copy = *std::ranges::find_if(ClientLevel->Get()->Actors,
                                         [&](AActor* Actor) { return Actor && Actor->IsA(Class); });
    EXPECT_TRUE(Field<AActor*>(Copy, TEXT("Friend")));
    Thing->RemoteRole = ROLE_None; // its next update follows after Friend has gone and come back
    Friend->bHidden = 1;
    ASSERT_TRUE(RunUntil([&] { return !ToClient->ActorChannelMap.Find(Friend); }));
    Friend->bHidden = 0;
    Run(60);
    EXPECT_FALSE(Field<AActor*>(Copy, TEXT("Friend")));
    Thing->RemoteRole = ROLE_PlainProxy;
    Run(20);
    EXPECT_TRUE(Field<AActor*>(Copy, TEXT("Friend")));
}

// Actors that go out of sight stay on the client for some seconds.
TEST_F(FActorChannelTest, ClientsReceiveOnlyRelevantActors)
{
    Plan = {u"##########", u"#A..B#..C#", u"##########"};
    Start({Runner,
           TEXT("class Thing expands Actor;\n"
                "default\n"
                "{\n"
                "    bMayMove=True\n"
                "}\n"),
           TEXT("class Notice expands Info;\n"
                "default\n"
                "{\n"
                "    bReplicateOnChangeOnly=True\n"
                "    NetUpdateRate=4\n"
                "}\n"),
           TEXT("class Secret expands Info;")});
    UClass *Thing = GetClass(TEXT("Thing")), *Notice = GetClass(TEXT("Notice")),
           *Secret = GetClass(TEXT("Secret"));
    for (UClass* Class : {Thing, Notice, Secret})
        Server->Spawn('C', Class);
    ASSERT_TRUE(RunUntil([&] { return Count(*ClientLevel, Notice) == 1; }));
    Run(20);
    EXPECT_EQ(Count(*ClientLevel, Thing) + Count(*ClientLevel, Secret), 0);

    AActor* Moving = Server->Spawn('B', Thing);
    Run(10);
    EXPECT_EQ(Count(*ClientLevel, Thing), 1);
    Server->Get()->FarMoveActor(Moving, Server->GetPlace('C') + FVector(0, 0, 40));
    const INT KeptTicks = appRound(Server->Get()->NetDriver->RelevantTimeout / 0.05f);
    Run(KeptTicks - 10);
    EXPECT_EQ(Count(*ClientLevel, Thing), 1);
    Run(30);
    EXPECT_EQ(Count(*ClientLevel, Thing), 0);
    Server->Get()->FarMoveActor(Moving, Server->GetPlace('B') + FVector(0, 0, 40));
    Run(10);
    EXPECT_EQ(Count(*ClientLevel, Thing), 1);

    // A player receives the actors that he owns wherever they are, but nothing while his connection is
    // saturated.
    Server->Get()->DestroyActor(Moving);
    ToClient->SendDebt = 1000000;
    Server->Spawn('C', Secret)->SetOwner(Pawn);
    Run(10);
    EXPECT_EQ(Count(*ClientLevel, Secret), 0);
    ToClient->SendDebt = 0;
    Run(10);
    EXPECT_EQ(Count(*ClientLevel, Secret), 1);
}

// The server skips such an item until it is hidden or shown again. But if the client has missed this change, it must be
// sent once more.
TEST_F(FActorChannelTest, ItemsThatAreSentOnChangeOnlyDisappearOnABadLine)
{
    Start({Runner, TEXT("class Coin expands Pickup;\n"
                        "default\n"
                        "{\n"
                        "    bReplicateOnChangeOnly=True\n"
                        "    NetUpdateRate=100\n"
                        "}\n")});
    UClass* Class = GetClass(TEXT("Coin"));
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    const auto RunAndLose = [&](INT NumTicks)
    {
        GMemoryLine.LossPercent = 100;
        Run(NumTicks);
        GMemoryLine.LossPercent = 0;
    };
    const auto CountVisible = [&]
    {
        Run(60);
        return std::ranges::count_if(ClientLevel->Get()->Actors, [&](AActor* Actor)
                                     { return Actor && Actor->IsA(Class) && !Actor->bHidden; });
    };
    AActor* Coins[] = {Server->Spawn(FVector(40, 0, 0), Class), Server->Spawn(FVector(80, 0, 0), Class)};
    RunAndLose(1); // the change arrives before the item
    Coins[0]->bHidden = 1;
    EXPECT_EQ(CountVisible(), 1);
    Coins[1]->bHidden = 1;
    RunAndLose(20); // the change is lost
    EXPECT_EQ(CountVisible(), 0);
}

// A low wall hides the middle of the other pawn, but not its head.
TEST_F(FActorChannelTest, PlayersSeeWhoStandsBehindALowWall)
{
    Plan = {u"##########", u"#A..7..B.#", u"##########"};
    Start({Runner, TEXT("class Rival expands Pawn;\ndefault\n{\nCollisionHeight=27\n}")});
    UClass* Rival = GetClass(TEXT("Rival"));
    AActor* Other = Server->Spawn('B', Rival);
    Run(20);
    EXPECT_EQ(Count(*ClientLevel, Rival), 1);
    EXPECT_FALSE(Server->Get()->Model->FastLineCheck(Pawn->Location, Other->Location));
}

TEST_F(FActorChannelTest, PlayersSeeWhoStandsBehindAWindow)
{
    Plan = {u"###########", u"#A...B..#C#", u"###########"};
    Prepare = [](FTestLevel& Level)
    {
        Level.AddBrush(MakeBox(FVector(200, 64, 0), FVector(208, 128, 256)), BRUSH_Add,
                       PF_Semisolid | PF_Translucent);
    };
    Start({Runner, TEXT("class Rival expands Pawn;")});
    UClass* Rival = GetClass(TEXT("Rival"));
    Server->Spawn('C', Rival);
    Run(20);
    EXPECT_EQ(Count(*ClientLevel, Rival), 0);
    Server->Spawn('B', Rival);
    Run(20);
    EXPECT_EQ(Count(*ClientLevel, Rival), 1);
}

// Between the rooms is solid rock. But two niches, each at the end of a room, are one opening.
TEST_F(FActorChannelTest, PlayersSeeWhoStandsBehindAWarpZone)
{
    Plan = {u"##########", u"#A.W#V..B#", u"##########"};
    Prepare = [](FTestLevel& Level)
    {
        for (const FLOAT X : {192.f, 384.f}) // the openings of the niches
        {
            TArray<FVector> Opening;
            for (const FVector& Corner :
                 {FVector(X, 64, 0), FVector(X, 128, 0), FVector(X, 128, 256), FVector(X, 64, 256)})
                Opening.AddItem(Corner);
            Level.AddBrush(MakePrism(Opening, FVector(0, 0, 0)), BRUSH_Add, PF_NotSolid | PF_Portal);
        }
        AWarpZoneInfo *Near = Level.Spawn<AWarpZoneInfo>('W'), *Far = Level.Spawn<AWarpZoneInfo>('V');
        Near->Tag = Far->OtherSide = FName(TEXT("Near"));
        Far->Tag = Near->OtherSide = FName(TEXT("Far"));
        Near->OtherZone = Far;
        Far->OtherZone = Near;
    };
    Start({Runner, TEXT("class Rival expands Pawn;")});
    Server->Spawn('B', GetClass(TEXT("Rival")));
    Run(20);
    EXPECT_EQ(Count(*ClientLevel, GetClass(TEXT("Rival"))), 1);
}

// A game replication info is an actor through which the server tells clients about the game. In this test,
// its texts are too long for a single packet. The server looks for changes of these texts only when it sends
// the actor for the first time. So it must remember the texts that didn't fit into the first packet, and send
// them later.
TEST_F(FActorChannelTest, WhatTakesMoreThanOnePacketArrivesWhole)
{
    Start({Runner});
    auto* Info = Server->Spawn<AGameReplicationInfo>(FVector(0, 0, 0));
    const auto GetTexts = [](AGameReplicationInfo* Of)
    {
        return std::array{&Of->GameName,  &Of->ServerName, &Of->AdminName, &Of->MOTDLine1,
                          &Of->MOTDLine2, &Of->MOTDLine3,  &Of->MOTDLine4};
    };
    for (FString* Text : GetTexts(Info))
        while (Text->Len() < 200)
            *Text += TEXT("Welcome. ");
    Info->RemainingTime = 7;
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() && Count(*ClientLevel, Info->GetClass()) == 1; }));
    Run(60);
    AActor* const* Found = std::ranges::find_if(ClientLevel->Get()->Actors, [&](AActor* Actor)
                                                { return Actor && Actor->IsA(Info->GetClass()); });
    auto* Copy = static_cast<AGameReplicationInfo*>(*Found);
    for (size_t i = 0; i < GetTexts(Info).size(); i++)
        EXPECT_EQ(*GetTexts(Copy)[i], *GetTexts(Info)[i]);
    EXPECT_EQ(Copy->RemainingTime, 7);
}

// Carried items are hidden: only their owner receives them. A weapon in a pawn's hand is sent to everybody.
TEST_F(FActorChannelTest, PlayersKnowWhatTheyCarry)
{
    Start({Runner, TEXT("class Rod expands Weapon;"), TEXT("class Charge expands Ammo;")});
    APawn* Other = Server->Spawn<APawn>(FVector(40, 0, 0), Pawn->GetClass());
    for (APawn* Each : {static_cast<APawn*>(Pawn), Other})
    {
        AWeapon* Rod = Server->Spawn<AWeapon>(FVector(0, 0, 0), GetClass(TEXT("Rod")));
        Rod->AmmoType = Server->Spawn<AAmmo>(FVector(0, 0, 0), GetClass(TEXT("Charge")));
        Rod->AmmoType->AmmoAmount = 5;
        for (AActor* Item : {static_cast<AActor*>(Rod->AmmoType), static_cast<AActor*>(Rod)})
            Item->ProcessEvent(Item->FindFunction(TEXT("GiveTo")), &Each);
        Each->Weapon = Rod;
    }
    GMemoryLine.LossPercent = 30;
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() && Count(*ClientLevel, Pawn->GetClass()) == 2; }));
    Run(60);

    const APlayerPawn* Mine = GetClientPawn();
    ASSERT_TRUE(Mine->Weapon && Mine->Weapon->AmmoType);
    EXPECT_EQ(Mine->Weapon->Owner, Mine);
    EXPECT_EQ(Mine->Inventory, Mine->Weapon);
    EXPECT_EQ(Mine->Weapon->Inventory, Mine->Weapon->AmmoType);
    EXPECT_EQ(Count(*ClientLevel, GetClass(TEXT("Rod"))), 2);
    EXPECT_EQ(Count(*ClientLevel, GetClass(TEXT("Charge"))), 1);
    Pawn->Weapon->AmmoType->AmmoAmount--;
    Run(60);
    EXPECT_EQ(Mine->Weapon->AmmoType->AmmoAmount, 4);
    // An item that is given again becomes the first.
    for (AInventory* First :
         {static_cast<AInventory*>(Pawn->Weapon->AmmoType), static_cast<AInventory*>(Pawn->Weapon)})
    {
        First->ProcessEvent(First->FindFunction(TEXT("GiveTo")), &Pawn);
        Run(60);
        EXPECT_TRUE(Mine->Inventory && Mine->Inventory->Inventory && !Mine->Inventory->Inventory->Inventory);
    }

    // A replication info may be sent before it has an owner. The client must receive the owner later.
    for (APlayerPawn* Owner : {static_cast<APlayerPawn*>(nullptr), Pawn})
    {
        Pawn->PlayerReplicationInfo->SetOwner(Owner);
        Run(60);
        EXPECT_EQ(Mine->PlayerReplicationInfo->Owner, Owner ? Mine : nullptr);
    }
}

// A modified client can send any data. Forged bunches must not change the server's actors.
TEST_F(FActorChannelTest, ForgedBunchesChangeNothing)
{
    Start({*GetRunnerWith(TEXT("void Ask(int N) { Log(\"Ask\" @ N); }\n"
                               "void Order(int N) { Log(\"Order\" @ N); }\n"
                               "reliable if (Role < ROLE_Authority) Ask;\n"
                               "reliable if (Role == ROLE_Authority) Order;\n"))});
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    Run(5);
    TakeScriptLog();

    UActorChannel* Channel = *ToServer->ActorChannelMap.Find(GetClientPawn());
    FClassNetCache* Cache = ToServer->PackageMap->GetClassNetCache(Pawn->GetClass());
    FOutBunch Bunch(Channel, 0);
    const auto Write = [&](const TCHAR* Name, INT Value)
    {
        UField* Member = Pawn->FindObjectField(Name);
        if (!Member)
            Member = FindField(Pawn->GetClass(), Name);
        Bunch.WriteInt(Cache->GetFromField(Member)->NetIndex, Cache->GetMaxIndex());
        if (Member->IsA(UFunction::StaticClass()))
            Bunch.WriteBit(1);
        Bunch << Value;
    };
    Write(TEXT("Health"), 999);
    Write(TEXT("Order"), 1);
    Write(TEXT("Ask"), 2);
    Bunch.bReliable = 1;
    Channel->SendBunch(&Bunch, 0);
    Run(5);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Ask 2"));
    EXPECT_EQ(Pawn->Health, 100);

    // Server and client send random bits to each other.
    std::mt19937 Random;
    const auto MakeNoise = [&](UActorChannel* Noisy)
    {
        FOutBunch Noise(Noisy, 0);
        for (INT Bits = Random() % 400; Bits; Bits--)
            Noise.WriteBit(Random() & 1);
        Noise.bReliable = 1;
        Noisy->SendBunch(&Noise, 0);
    };
    for (INT i = 0; i < 300; i++)
    {
        MakeNoise(Channel);
        if (UActorChannel* New = static_cast<UActorChannel*>(ToClient->CreateChannel(CHTYPE_Actor, 1)))
            MakeNoise(New);
        Run(1);
    }
    EXPECT_EQ(Pawn->Health, 100);
    EXPECT_EQ(ToClient->State, USOCK_Open);
}

// Hundreds of calls fit into a packet. If a server ran them all, a single client could hold up the game.
TEST_F(FActorChannelTest, AServerRunsOnlyAFewCallsOfAFlood)
{
    Start({*GetRunnerWith(TEXT("int Calls;\n"
                               "void Ask() { Calls++; }\n"
                               "reliable if (Role < ROLE_Authority) Ask;\n"))});
    ASSERT_TRUE(RunUntil([&] { return GetClientPawn() != nullptr; }));
    Run(5);
    UActorChannel* Channel = *ToServer->ActorChannelMap.Find(GetClientPawn());
    FClassNetCache* Cache = ToServer->PackageMap->GetClassNetCache(Pawn->GetClass());
    const INT Ask = Cache->GetFromField(Pawn->FindObjectField(TEXT("Ask")))->NetIndex;
    const auto Send = [&](INT NumCalls)
    {
        while (NumCalls > 0)
        {
            FOutBunch Bunch(Channel, 0);
            for (; NumCalls > 0 && Bunch.GetNumBits() < 2000; NumCalls--)
                Bunch.WriteInt(Ask, Cache->GetMaxIndex());
            Channel->SendBunch(&Bunch, 0);
        }
        Run(5);
        return std::exchange(Field<INT>(Pawn, TEXT("Calls")), 0);
    };
    EXPECT_EQ(Send(100), 100);
    EXPECT_LE(Send(10000), 2500); // at most 500 in each of the 5 ticks
    EXPECT_EQ(Send(1), 1);
}

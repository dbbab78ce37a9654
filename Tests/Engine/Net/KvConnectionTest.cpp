#include "KvEngineTest.h"
#include "KvMemoryNet.h"
#include "KvTestLevel.h"
#include "KvTestViewport.h"

// A channel for numbers, which answers each with its negative. After an answer to a number above LastOpen, the channel
// closes.
class KV_EXPORT KV_RECORD UNumberChannel : public UChannel
{
    KV_OBJECT_CLASS(UNumberChannel, UChannel, CLASS_Transient)
public:
    static constexpr EChannelType Type = EChannelType(5);
    static constexpr INT LastOpen = 1000;
    static inline std::vector<INT> Received, Answers;

    void StaticConstructor()
    {
        ChannelClasses[Type] = GetClass();
        ChType = Type;
    }
    void Send(INT Number, UBOOL IsReliable = 1, UBOOL ClosesChannel = 0)
    {
        FOutBunch Bunch(this, ClosesChannel);
        Bunch.bReliable = BYTE(IsReliable);
        Bunch << Number;
        if (!Bunch.IsError())
            SendBunch(&Bunch, 1);
    }
    void ReceivedBunch(FInBunch& Bunch) override
    {
        while (!Bunch.AtEnd())
        {
            INT Number;
            Bunch << Number;
            (Number < 0 ? Answers : Received).push_back(Number);
            if (Number > 0 && Bunch.bReliable)
                Send(-Number, 1, Number > LastOpen);
        }
    }
};
KV_IMPLEMENT_CLASS(UNumberChannel)

class FConnectionTest : public FEngineTest
{
protected:
    FConnectionTest()
    {
        Server = UMemoryNetDriver::Listen(&ServerNotify);
        Client = UMemoryNetDriver::Connect(&ClientNotify);
    }
    void Run(INT NumTicks)
    {
        constexpr FLOAT TickTime = 0.05f;
        for (; NumTicks; NumTicks--)
        {
            Server->TickDispatch(TickTime);
            Client->TickDispatch(TickTime);
            Server->TickFlush();
            Client->TickFlush();
        }
    }
    // Returns the server's connection, which the client's first packet creates.
    UNetConnection* ConnectClient()
    {
        Client->ServerConnection->Log(TEXT("HELLO"));
        Run(5);
        ServerNotify.Lines.clear();
        return Server->ClientConnections(0);
    }
    static UNumberChannel* Open(UNetConnection* Connection)
    {
        return static_cast<UNumberChannel*>(Connection->CreateChannel(UNumberChannel::Type, 1));
    }

    FTestNotify ServerNotify, ClientNotify;
    UMemoryNetDriver *Server, *Client;
};

// ---- Text messages -----------------------------------------------------------------------------------------

TEST_F(FConnectionTest, LinesOfATickTravelTogether)
{
    UNetConnection* ToServer = Client->ServerConnection;
    ToServer->Log(TEXT("HELLO"));
    ToServer->FlushNet();
    const auto Packets = GMemoryLine.Receive(Server->Address);
    ASSERT_EQ(Packets.size(), 1);
    EXPECT_EQ(Packets[0].Data, (std::vector<BYTE>{0x00, 0x80, 0x05, 0x20, 0x80, 0xE0, 0x80, 0x01, 0x52, 0x11,
                                                  0x13, 0xD3, 0x13, 0x40}));

    ToServer->Log(TEXT("Zwölf \x4e09"));
    ToServer->Log(TEXT(""));
    EXPECT_EQ(ToServer->OutBunchCount, 2);
    ToServer->Log(FString::Printf(TEXT("%600i"), 1)); // this text is too long for a packet
    EXPECT_EQ(Log.Of(NAME_DevNet), std::vector<std::string>{"Control channel bunch overflowed"});
    Run(30); // waits until the first packet has been sent
    EXPECT_EQ(ServerNotify.Lines, (std::vector<std::string>{"HELLO", "Zwölf 三", ""}));
}

TEST_F(FConnectionTest, ABadLineLosesNothing)
{
    GMemoryLine.LossPercent = 30;
    GMemoryLine.CopyPercent = 20;
    GMemoryLine.MaxDelay = 3;
    constexpr INT NumLines = 10000;
    std::vector<std::string> Expected;
    UNetConnection* ToServer = Client->ServerConnection;
    for (INT Tick = 0; Tick < 20000 && ServerNotify.Lines.size() < NumLines; Tick++)
    {
        for (INT i = 0; i < 60 && Expected.size() < NumLines && ToServer->Channels[0]->IsNetReady(1); i++)
        {
            const FString Line = FString::Printf(TEXT("Line %i"), INT(Expected.size()));
            Expected.push_back(appToUtf8(*Line));
            ToServer->Log(Line);
        }
        Run(1);
    }
    EXPECT_TRUE(ServerNotify.Lines == Expected) << ServerNotify.Lines.size();
    EXPECT_GT(ToServer->OutLossPercent, 10);
}

// Switches of the command line simulate lost, reordered, duplicate and late packets.
TEST_F(FConnectionTest, ABadLineCanBeSimulated)
{
    static constexpr struct
    {
        INT Loss, Order, Copies, Lag;
        FLOAT Arriving; // packets that arrive, as a share of those sent
    } Cases[] = {{30, 0, 0, 0, 0.7f}, {30, 1, 0, 0, 0.7f}, {0, 0, 100, 0, 2}, {0, 0, 0, 5, 1}};
    appSRand(1); // fixed seed: with so few packets, random losses would vary too much
    ConnectClient();
    auto* ToServer = static_cast<UMemoryNetConnection*>(Client->ServerConnection);
    for (const auto& [Loss, Order, Copies, Lag, Arriving] : Cases)
    {
        ToServer->PktLoss = Loss;
        ToServer->PktOrder = Order;
        ToServer->PktDup = Copies;
        ToServer->PktLag = Lag;
        ToServer->NumSent = 0;
        ServerNotify.Lines.clear();
        std::vector<std::string> Expected;
        const INT FirstPacket = ToServer->NextOutPacketId;
        for (INT i = 0; i < 300 || (i < 3000 && ServerNotify.Lines.size() < Expected.size()); i++)
        {
            if (i < 200)
            {
                Expected.push_back(std::to_string(i));
                ToServer->Logf(TEXT("%i"), i);
            }
            Run(1);
            usleep(Lag * 100);
        }
        EXPECT_EQ(ServerNotify.Lines, Expected);
        EXPECT_NEAR(FLOAT(ToServer->NumSent) / (ToServer->NextOutPacketId - FirstPacket), Arriving, 0.1f);
    }
}

// ---- Channels ----------------------------------------------------------------------------------------------

TEST_F(FConnectionTest, ChannelsMayFollowEachOtherOnABadLine)
{
    UNetConnection* ToClient = ConnectClient();
    GMemoryLine.LossPercent = 30;
    GMemoryLine.CopyPercent = 20;
    GMemoryLine.MaxDelay = 3;
    std::vector<INT> Sent;
    for (INT Number = 1; Number <= 500; Number++)
    {
        // The channel sends a number to the client, and closes at most 6 ticks later. By then, the packet
        // with the number or the client's reply can still be on its way, or be lost. The number must arrive
        // nevertheless.
        UNumberChannel* Channel = Open(ToClient);
        Channel->Send(Number);
        Sent.push_back(Number);
        Run(Number % 7);
        Channel->Close();
    }
    Run(500);
    EXPECT_THAT(UNumberChannel::Received, testing::UnorderedElementsAreArray(Sent));
    EXPECT_EQ(ToClient->OpenChannels.Num(), 1);
    EXPECT_EQ(Client->ServerConnection->OpenChannels.Num(), 1);

    UNumberChannel::Answers.clear();
    std::vector<INT> Answers;
    for (INT Number = 1; Number <= 40; Number++)
    {
        Open(ToClient)->Send(Number);
        Answers.push_back(-Number);
    }
    Run(500);
    EXPECT_THAT(UNumberChannel::Answers, testing::UnorderedElementsAreArray(Answers));

    // The client closes these channels, and the server opens the next one as soon as it hears of that. The client may
    // still be waiting for the acknowledgement then.
    UNumberChannel::Answers.clear();
    const INT NumOpen = ToClient->OpenChannels.Num();
    for (INT Number = 1; Number <= 100; Number++)
    {
        Open(ToClient)->Send(UNumberChannel::LastOpen + Number);
        for (INT Ticks = 0; Ticks < 500 && ToClient->OpenChannels.Num() > NumOpen; Ticks++)
            Run(1);
    }
    EXPECT_EQ(UNumberChannel::Answers.size(), 100);
}

TEST_F(FConnectionTest, OnlyReliableBunchesAreSentAgain)
{
    UNumberChannel* Channel = Open(ConnectClient());
    Channel->Send(1);
    Run(5);
    Channel->Send(2, 0);
    Channel->Send(3);
    Server->TickFlush();
    EXPECT_EQ(GMemoryLine.Receive(Client->Address).size(), 1);
    Run(20);
    EXPECT_EQ(UNumberChannel::Received, (std::vector<INT>{1, 3}));
}

TEST_F(FConnectionTest, ChannelsForOneUnreliableBunchEndWithIt)
{
    UNetConnection* ToClient = ConnectClient();
    GMemoryLine.LossPercent = 50;
    for (INT i = 0; i < 1200; i++)
    {
        UNumberChannel* Channel = Open(ToClient);
        ASSERT_TRUE(Channel);
        Channel->Send(i, 0, 1);
        if (i % 20 == 0)
            Run(1);
    }
    Run(50);
    EXPECT_EQ(ToClient->OpenChannels.Num(), 1);
    EXPECT_GT(UNumberChannel::Received.size(), 300);
}

TEST_F(FConnectionTest, AFullChannelCanOnlyBeClosed)
{
    UNumberChannel* Channel = Open(ConnectClient());
    for (INT i = 1; i <= 200; i++)
    {
        Channel->Send(i);
        Channel->Connection->ForbidMerge();
    }
    EXPECT_EQ(Channel->NumOutRec, RELIABLE_BUFFER - 1);
    EXPECT_FALSE(Channel->IsNetReady(1));
    Channel->Close();
    Run(20);
    EXPECT_EQ(UNumberChannel::Received.size(), RELIABLE_BUFFER - 1);
    EXPECT_EQ(Server->ClientConnections(0)->OpenChannels.Num(), 1);
}

// ---- Forged and damaged packets ----------------------------------------------------------------------------

// Writes packets as a hostile peer could send them.
struct FForgedPacket : FBitWriter
{
    explicit FForgedPacket(INT PacketId) : FBitWriter(512 * 8) { WriteInt(PacketId, MAX_PACKETID); }
    FForgedPacket& Ack(INT PacketId)
    {
        WriteBit(1);
        WriteInt(PacketId, MAX_PACKETID);
        return *this;
    }
    // Adds a bunch to this packet. It contains Number, or no data if Number is 0. Sequence is the
    // sequence number of a reliable bunch, counted from 1 for each channel index. For an unreliable bunch,
    // Sequence is 0.
    FForgedPacket& Bunch(INT ChIndex, INT Sequence, INT Type, UBOOL OpensChannel, UBOOL ClosesChannel,
                         INT Number = 0)
    {
        WriteBit(0);
        WriteBit(OpensChannel || ClosesChannel);
        if (OpensChannel || ClosesChannel)
        {
            WriteBit(BYTE(OpensChannel));
            WriteBit(BYTE(ClosesChannel));
        }
        WriteBit(Sequence != 0);
        WriteInt(ChIndex, MAX_CHANNELS);
        if (Sequence)
            WriteInt(Sequence, MAX_CHSEQUENCE);
        if (Sequence || OpensChannel)
            WriteInt(Type, MAX_CHANNEL_TYPES);
        WriteInt(Number ? 32 : 0, 512 * 8);
        if (Number)
            *this << Number;
        return *this;
    }
    void Arrive(UNetConnection* Connection)
    {
        WriteBit(1);
        Connection->ReceivedRawPacket(GetData(), GetNumBytes());
    }
};

TEST_F(FConnectionTest, PacketNumbersGoOnAfterTheirMaximum)
{
    UNetConnection* Connection = ConnectClient();
    Connection->LastInPacketId = 16380;
    Connection->InLossCount = Connection->InOrderCount = 0;
    FForgedPacket(16383).Arrive(Connection);
    FForgedPacket(0).Arrive(Connection);
    EXPECT_EQ(Connection->LastInPacketId, 16384);
    EXPECT_EQ(Connection->InLossCount, 2);
    FForgedPacket(16382).Arrive(Connection);
    FForgedPacket(0).Arrive(Connection);
    EXPECT_EQ(Connection->InOrderCount, 2);

    Connection->LastAckedPacketId = 7;
    Connection->NextOutPacketId = 12;
    Connection->OutLossCount = 0;
    FForgedPacket(1).Ack(10).Ack(10).Ack(9).Ack(12).Ack(16383).Arrive(Connection);
    EXPECT_EQ(Connection->OutLossCount, 2);
    EXPECT_EQ(Connection->LastAckedPacketId, 10);
}

TEST_F(FConnectionTest, ReliableBunchesWaitForEachOther)
{
    UNetConnection* Connection = ConnectClient();
    INT Id = Connection->LastInPacketId;
    constexpr INT Type = UNumberChannel::Type;
    FForgedPacket(++Id).Bunch(9, 1, Type, 1, 0, 1).Arrive(Connection);
    FForgedPacket(++Id).Bunch(9, 3, Type, 0, 0, 3).Arrive(Connection);
    FForgedPacket(++Id).Bunch(9, 3, Type, 0, 0, 3).Bunch(9, 4, Type, 0, 1).Arrive(Connection);
    EXPECT_EQ(UNumberChannel::Received, std::vector<INT>{1});
    EXPECT_EQ(Connection->Channels[9]->NumInRec, 2);
    FForgedPacket(++Id).Bunch(9, 2, Type, 0, 0, 2).Arrive(Connection);
    EXPECT_EQ(UNumberChannel::Received, (std::vector<INT>{1, 2, 3}));
    EXPECT_FALSE(Connection->Channels[9]);

    // A peer that sends more than RELIABLE_BUFFER bunches after a missing one is disconnected.
    for (INT i = 0; i <= RELIABLE_BUFFER; i++)
        FForgedPacket(++Id).Bunch(8, 3 + i, Type, 0, 0, 1).Arrive(Connection);
    EXPECT_EQ(Connection->State, USOCK_Closed);
}

// Flips some bits of a packet, or cuts off its end.
static void Damage(std::vector<BYTE>& Data, std::mt19937& Random)
{
    for (INT Changes = Random() % 4; Changes; Changes--)
        Data[Random() % Data.size()] ^= 1 << Random() % 8;
    if (Random() % 8 == 0)
        Data.resize(Random() % Data.size());
}

TEST_F(FConnectionTest, LateBunchesOfOtherChannelsAreSkipped)
{
    UNetConnection* Connection = ConnectClient();
    const INT Id = Connection->LastInPacketId;
    constexpr INT Type = UNumberChannel::Type;
    FForgedPacket(Id + 5).Bunch(9, 2, Type, 0, 0, 2).Arrive(Connection);
    // this bunch opens and closes its channel
    FForgedPacket(Id + 1).Bunch(9, 0, Type, 1, 1, 8).Arrive(Connection);
    FForgedPacket(Id + 6).Bunch(9, 0, Type, 0, 0, 7).Arrive(Connection);
    FForgedPacket(Id + 4).Bunch(9, 1, Type, 1, 0, 1).Arrive(Connection);
    EXPECT_EQ(UNumberChannel::Received, (std::vector<INT>{1, 2}));
    FForgedPacket(Id + 3).Bunch(9, 0, Type, 0, 0, 6).Arrive(Connection);
    FForgedPacket(Id + 7).Bunch(9, 0, Type, 0, 0, 3).Arrive(Connection);
    FForgedPacket(Id + 7).Bunch(9, 0, Type, 0, 0, 3).Arrive(Connection); // this duplicate packet is ignored
    FForgedPacket(Id + 8).Bunch(7, 0, Type, 1, 1, 4).Arrive(Connection);
    EXPECT_EQ(UNumberChannel::Received, (std::vector<INT>{1, 2, 3, 4}));
    EXPECT_FALSE(Connection->Channels[7]);

    // This bunch opens a new channel with the index 6. An older channel had the same index, and one of its
    // bunches hasn't arrived yet. So the new bunch must wait for that one.
    FForgedPacket(Id + 10).Bunch(6, 2, Type, 1, 0, 5).Arrive(Connection);
    FForgedPacket(Id + 11).Bunch(6, 0, Type, 0, 0, 9).Arrive(Connection);
    FForgedPacket(Id + 9).Bunch(6, 1, Type, 0, 0, 9).Arrive(Connection);
    // Opens a channel at this end. Then two packets arrive. They contain bunches for the index of this
    // channel.
    // - The packet Id + 2 is late. Its low number shows that it was sent before the channel was
    //   opened. So its two bunches belong to an older channel with the same index, and must be
    //   skipped.
    // - The packet Id + 12 was sent later, so its bunch belongs to the new channel.
    UNumberChannel* Channel = Open(Connection);
    Channel->Send(100);
    const INT Index = Channel->ChIndex;
    FForgedPacket(Id + 2).Bunch(Index, 1, Type, 0, 0, 9).Bunch(Index, 0, Type, 0, 0, 9).Arrive(Connection);
    FForgedPacket(Id + 12).Bunch(Index, 2, Type, 0, 0, 6).Arrive(Connection);
    EXPECT_EQ(UNumberChannel::Received, (std::vector<INT>{1, 2, 3, 4, 5, 6}));
}

// The server stores each bunch until the client acknowledges it. If a client never does, the server must
// close the connection at some point.
TEST_F(FConnectionTest, APeerThatNeverAcknowledgesIsDisconnected)
{
    UNetConnection* Connection = ConnectClient();
    const INT Id = Connection->LastInPacketId;
    INT Closed = 0;
    while (Connection->State != USOCK_Closed && Closed < 10000)
    {
        UNumberChannel* Channel = Open(Connection);
        Channel->Send(1);
        Closed++;
        FForgedPacket(Id + Closed).Bunch(Channel->ChIndex, Closed, Channel->ChType, 0, 1).Arrive(Connection);
    }
    EXPECT_LT(Closed, 10000);
}

TEST_F(FConnectionTest, DamagedPacketsHarmNobodyElse)
{
    const UNetConnection* Good = ConnectClient();
    std::mt19937 Random;
    for (INT i = 0; i < 30; i++)
    {
        UMemoryNetDriver* Stranger = UMemoryNetDriver::Connect(&ClientNotify);
        Stranger->ServerConnection->Log(TEXT("Let me in"));
        UNumberChannel* Channel = Open(Stranger->ServerConnection);
        for (INT Number = 1; Number < 100; Number++)
        {
            Channel->Send(Number);
            Stranger->ServerConnection->FlushNet();
            for (FMemoryLine::FPacket& Packet : GMemoryLine.Receive(Server->Address))
            {
                Damage(Packet.Data, Random);
                GMemoryLine.Send(Packet.From, Packet.To, Packet.Data.data(), INT(Packet.Data.size()));
            }
            Server->TickDispatch(0.01f);
            Server->TickFlush();
            GMemoryLine.Receive(Stranger->Address);
        }
        delete Stranger;
    }
    ServerNotify.Lines.clear();
    Client->ServerConnection->Log(TEXT("Still here"));
    Run(10);
    EXPECT_EQ(Good->State, USOCK_Pending);
    EXPECT_THAT(ServerNotify.Lines, testing::Contains("Still here"));
}

// ---- Closing connections -----------------------------------------------------------------------------------

TEST_F(FConnectionTest, ConnectionsEndWithTheirOtherEnd)
{
    UNetConnection* Gone = ConnectClient();
    UMemoryNetDriver* Silent = UMemoryNetDriver::Connect(&ClientNotify);
    Silent->ServerConnection->Log(TEXT("HELLO"));
    Silent->TickFlush();
    Run(2);
    ASSERT_EQ(Server->ClientConnections.Num(), 2);
    FTestLog Answer;
    EXPECT_TRUE(Server->Exec(TEXT("SOCKETS"), Answer));
    EXPECT_EQ(Answer.Of(NAME_Log),
              (std::vector<std::string>{"Connections:", "   Client 1", "      Channel 0: Text State=open",
                                        "   Client 2", "      Channel 0: Text State=open"}));

    delete Client->ServerConnection;
    for (INT i = 0; i < 3; i++)
    {
        Server->TickDispatch(0.05f);
        Server->TickFlush();
    }
    EXPECT_EQ(Server->ClientConnections.Num(), 1);
    EXPECT_EQ(Server->ClientConnections.IndexOf(Gone), INDEX_NONE);
    Server->TickDispatch(Server->InitialConnectTimeout);
    Server->TickFlush();
    Server->TickDispatch(0.05f);
    EXPECT_EQ(Server->ClientConnections.Num(), 0);
    EXPECT_EQ(Log.Of(NAME_DevNet).size(), 1) << "the time-out";
}

TEST_F(FConnectionTest, APawnGoesWithItsConnection)
{
    FTestLevel Level(Engine);
    APlayerPawn* Pawn = Level.Spawn<APlayerPawn>(FVector(0, 0, 0));
    GIsRunning = 1;
    Pawn->SetPlayer(ConnectClient());
    EXPECT_FALSE(Level->DestroyActor(Pawn));
    EXPECT_FALSE(Pawn->bDeleteMe);
    Run(10);
    EXPECT_TRUE(Pawn->bDeleteMe);
    EXPECT_EQ(Client->ServerConnection->State, USOCK_Closed) << "he is told";
}

TEST_F(FConnectionTest, AClosedConnectionTimesOutWithoutAcknowledgement)
{
    UNetConnection* Connection = ConnectClient();
    const INT Id = Connection->LastInPacketId;
    Connection->Channels[0]->Close();
    for (INT Seconds = 1; Seconds < 100 && Server->ClientConnections.Num(); Seconds++)
    {
        FForgedPacket(Id + Seconds).Arrive(Connection);
        Server->TickDispatch(1);
        Server->TickFlush();
    }
    EXPECT_EQ(Server->ClientConnections.Num(), 0);
}

// Neither a message that waits for an earlier one nor a new control channel keeps a connection that the server has
// closed.
TEST_F(FConnectionTest, AClosedConnectionStaysClosed)
{
    UNetConnection* Connection = ConnectClient();
    const INT Id = Connection->LastInPacketId, Sequence = Connection->InReliable[0] + 1;
    FForgedPacket(Id + 1).Bunch(0, Sequence + 1, CHTYPE_Control, 0, 0, 1).Arrive(Connection);
    Connection->Channels[0]->Close();
    Connection->FlushNet();
    FForgedPacket(Id + 2)
        .Ack(Connection->NextOutPacketId - 1)
        .Bunch(0, Sequence, CHTYPE_Control, 1, 0, 1)
        .Arrive(Connection);
    Server->TickFlush();
    Server->TickDispatch(0.05f);
    EXPECT_EQ(Server->ClientConnections.Num(), 0);
}

// Tests that the garbage collector can free a net driver with its connections and channels. It can reach a
// channel before the connection, although the connection still needs the channel to close properly.
TEST_F(FConnectionTest, ForgottenDriversAreCollected)
{
    Open(ConnectClient())->Send(1);
    Run(5);
    UObject::CollectGarbage(RF_Native);
    EXPECT_FALSE(FObjectCursor(UNetDriver::StaticClass()) || FObjectCursor(UNetConnection::StaticClass()) ||
                 FObjectCursor(UChannel::StaticClass()));
}

// ---- Network console commands ------------------------------------------------------------------------------

TEST_F(FConnectionTest, PlayersTellTheServerTheirSpeed)
{
    FTestLevel Level(Engine);
    ConnectClient();
    Level->NetDriver = Client;
    UTestViewport* Viewport = new (ConstructObject<UTestClient>(UTestClient::StaticClass())) UTestViewport;
    Level.Spawn<APlayerPawn>(FVector(0, 0, 0))->SetPlayer(Viewport);
    FTestLog Answer;
    for (const TCHAR* Command :
         {TEXT("NETSPEED 400"), TEXT("NETSPEED 30000"), TEXT("LANSPEED 5000"), TEXT("INJECT A B")})
        EXPECT_TRUE(Viewport->Exec(Command, Answer));
    EXPECT_EQ(Client->ServerConnection->CurrentNetSpeed, 25000);
    EXPECT_EQ(Viewport->CurrentNetSpeed, 25000);
    EXPECT_EQ(Answer.Of(NAME_Log), std::vector<std::string>{"Injecting: A B"});
    Run(3);
    EXPECT_EQ(ServerNotify.Lines, (std::vector<std::string>{"NETSPEED 30000", "A B"}));

    // Without a number, the setting stays: with 0, the player could join no server any more.
    Viewport->Exec(TEXT("NETSPEED"), Answer);
    const UPlayer* Defaults = static_cast<UPlayer*>(UPlayer::StaticClass()->GetDefaultObject());
    EXPECT_EQ(Defaults->ConfiguredInternetSpeed, 30000);
    Level->NetDriver = nullptr;
}

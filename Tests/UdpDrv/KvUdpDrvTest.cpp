/*
 * Tests the UDP network driver with real sockets on the loopback interface. The fixture opens a
 * listening server and keeps its address; Connect makes full clients for it, while
 * SendFromStranger sends handmade packets from bare sockets. Received datagrams are handled only
 * when a driver is ticked: RunUntil ticks both ends in turn, and SendFromStranger ticks the server
 * unless told not to. The notify objects record the lines that arrive and decide whether a
 * newcomer is accepted. No real login takes place, so tests that depend on its progress set
 * LoginStep by hand.
 */
#include <deque>

#include <arpa/inet.h>

#include "KvEngineTest.h"
#include "KvMemoryNet.h"
#include "KvUdpNetDriver.h"
#include "Net/KvChannel.h"
#include "Net/KvDemo.h"

class FServerNotify : public FTestNotify
{
public:
    // Tests change this between packets to see what the server does with the same packet under
    // another answer.
    EAcceptConnection Answer = ACCEPTC_Accept;
    EAcceptConnection NotifyAcceptingConnection() override { return Answer; }
};

class FUdpDrvTest : public FEngineTest
{
protected:
    FUdpDrvTest()
    {
        Server = new (UObject::GetTransientPackage()) UUdpNetDriver;
        FURL URL;
        URL.Port = 20000;
        FString Error;
        // Tries the ports from 20000 upwards. If none is free, the loop stops at 21000 and the
        // check below reports the last error.
        while (!Server->InitListen(&ServerNotify, URL, Error) && URL.Port < 21000)
            URL.Port++; // another program uses this port
        EXPECT_LT(URL.Port, 21000) << appToUtf8(*Error);
        Address = Server->Socket.GetLocalAddress();
        Address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    }
    // Host selects only the IP address; the port is the one the server listens on. All clients
    // share ClientNotify.
    UUdpNetDriver* Connect(const TCHAR* Host)
    {
        UUdpNetDriver* Client = new (UObject::GetTransientPackage()) UUdpNetDriver;
        FURL URL;
        URL.Host = Host;
        URL.Port = ntohs(Address.sin_port);
        FString Error;
        // This succeeds even for a host name that can't be resolved. Such a failure shows later,
        // when ticking closes the connection.
        EXPECT_TRUE(Client->InitConnect(&ClientNotify, URL, Error)) << appToUtf8(*Error);
        return Client;
    }
    // Ticks the server and the client until Condition returns true, for ten seconds at most.
    template<class T>
    UBOOL RunUntil(UUdpNetDriver* Client, T&& Condition)
    {
        // 1000 rounds with a pause of 0.01 seconds make the ten seconds. The drivers are told 0.02
        // seconds per round, so up to 20 seconds pass for them. Condition is called again after
        // the loop, so it must not change anything.
        for (INT i = 0; i < 1000 && !Condition(); i++)
        {
            for (UUdpNetDriver* Driver : {Server, Client})
            {
                Driver->TickDispatch(0.02f);
                Driver->TickFlush();
            }
            appSleep(0.01f);
        }
        return Condition();
    }
    // Makes a network packet with a single bunch, which contains no data. A bunch is a piece of what is sent
    // through a channel. If IsOpening is 1, the bunch opens its channel.
    static TArray<BYTE> MakePacket(UBOOL IsOpening, INT Channel = 0, INT Type = CHTYPE_Control)
    {
        FBitWriter Packet(UUdpNetConnection::MaxDatagram * 8);
        // The fields follow each other bit by bit without marks between them, so a missing or
        // extra write would shift everything after it.
        Packet.WriteInt(0, MAX_PACKETID);
        Packet.WriteBit(0);
        Packet.WriteBit(IsOpening);
        if (IsOpening)
        {
            // These two bits exist only if the bit before them is 1; other packets are two bits
            // shorter.
            Packet.WriteBit(1);
            Packet.WriteBit(0);
        }
        Packet.WriteBit(1);
        Packet.WriteInt(Channel, MAX_CHANNELS);
        Packet.WriteInt(1, MAX_CHSEQUENCE);
        Packet.WriteInt(Type, MAX_CHANNEL_TYPES);
        Packet.WriteInt(0, UUdpNetConnection::MaxDatagram * 8);
        Packet.WriteBit(1);
        TArray<BYTE> Result(Packet.GetNumBytes());
        appMemcpy(Result.GetData(), Packet.GetData(), Result.Num());
        return Result;
    }
    void SendFromStranger(const TArray<BYTE>& Packet, UBOOL TickServer = 1)
    {
        FString Error;
        // Port 0 lets the system choose a free port. Each call opens another socket, so the server
        // sees a new sender every time.
        ASSERT_TRUE(Strangers.emplace_back().Open(0, Error));
        Strangers.back().Send(Address, Packet.GetData(), Packet.Num());
        if (TickServer)
            Server->TickDispatch(0);
    }

    FServerNotify ServerNotify;
    FTestNotify ClientNotify;
    UUdpNetDriver* Server;
    sockaddr_in Address; // the server's address
    // The sockets stay open until the test ends, so no later stranger can get the port of an
    // earlier one.
    std::deque<FUdpSocket> Strangers;
};

TEST_F(FUdpDrvTest, LinesPassBothWays)
{
    // "localhost" needs a name lookup. 127.0.0.2 stands for the second address of a server with two networks.
    for (const TCHAR* Host : {TEXT("127.0.0.1"), TEXT("localhost"), TEXT("127.0.0.2")})
    {
        // From here on, Address holds the IP address that the client should see as the server's.
        // inet_pton doesn't look up names, so localhost is written as a number.
        inet_pton(AF_INET, *Host == 'l' ? "127.0.0.1" : appToUtf8(Host).c_str(), &Address.sin_addr);
        ServerNotify.Lines.clear();
        ClientNotify.Lines.clear();
        UUdpNetDriver* Client = Connect(Host);
        Client->ServerConnection->Logf(TEXT("HELLO"));
        ASSERT_TRUE(RunUntil(Client, [&] { return !ServerNotify.Lines.empty(); }));
        // The connection exists by now, because the server has received HELLO through it.
        Server->ClientConnections.Last()->Logf(TEXT("CHALLENGE"));
        ASSERT_TRUE(RunUntil(Client, [&] { return !ClientNotify.Lines.empty(); }));
        EXPECT_EQ(ServerNotify.Lines, std::vector<std::string>{"HELLO"});
        EXPECT_EQ(ClientNotify.Lines, std::vector<std::string>{"CHALLENGE"});
        EXPECT_EQ(Client->ServerConnection->LowLevelGetRemoteAddress(), ToText(Address));

        delete Client;
        // The client is gone, so the server takes its place as well and is ticked twice per round.
        EXPECT_TRUE(RunUntil(Server, [&] { return !Server->ClientConnections.Num(); })) << "it said goodbye";
    }
}

TEST_F(FUdpDrvTest, UnknownHostsAndBadPortsFail)
{
    UUdpNetDriver* Client = Connect(TEXT("no..host"));
    Client->ServerConnection->Logf(TEXT("HELLO"));
    EXPECT_TRUE(RunUntil(Client, [&] { return Client->ServerConnection->State == USOCK_Closed; }));

    FURL URL;
    FString Error;
    // Ports end at 65535.
    URL.Port = 70000;
    EXPECT_FALSE(Client->InitConnect(&ClientNotify, URL, Error));
    URL.Port = ntohs(Address.sin_port);
    EXPECT_FALSE(Client->InitListen(&ClientNotify, URL, Error)) << "the server has it";
    EXPECT_TRUE(Error.Len());
    URL.Port = 0;
    EXPECT_FALSE(Client->InitListen(&ClientNotify, URL, Error)) << "players wouldn't know the port";
}

TEST_F(FUdpDrvTest, OnlyTheOpeningOfAControlChannelMakesAConnection)
{
    // Each packet misses a different condition: no data, a single byte, a bunch that opens
    // nothing, the wrong channel, the wrong channel type. The answer is still to accept, so only
    // the packets can be the reason for a refusal.
    for (const TArray<BYTE>& Packet :
         {TArray<BYTE>(), TArray<BYTE>(1), MakePacket(0), MakePacket(1, 1), MakePacket(1, 0, CHTYPE_Actor)})
        SendFromStranger(Packet);
    ServerNotify.Answer = ACCEPTC_Ignore;
    SendFromStranger(MakePacket(1));
    EXPECT_EQ(Server->ClientConnections.Num(), 0);
    ServerNotify.Answer = ACCEPTC_Accept;
    // The packet that was just ignored now makes a connection, so it was the answer that kept it
    // out.
    SendFromStranger(MakePacket(1));
    EXPECT_EQ(Server->ClientConnections.Num(), 1);
}

// Sends more datagrams than one system call returns. One of them is longer than allowed, and must be the only
// one that is lost.
TEST_F(FUdpDrvTest, ATickReceivesAllDatagrams)
{
    TArray<BYTE> TooLong = MakePacket(1);
    TooLong.AddZeroed(UUdpNetConnection::MaxDatagram);
    // The long datagram comes in the middle: if receiving stopped there, only 20 connections would
    // exist instead of 49.
    for (INT i = 0; i < 50; i++)
        SendFromStranger(i == 20 ? TooLong : MakePacket(1), 0);
    Server->TickDispatch(0);
    EXPECT_EQ(Server->ClientConnections.Num(), 49);
}

TEST_F(FUdpDrvTest, StrangersMakeRoomForEachOther)
{
    for (INT i = 0; i < 105; i++)
    {
        SendFromStranger(MakePacket(1));
        if (i == 2)
            Server->ClientConnections(0)->LoginStep = LOGIN_Welcomed;
    }
    // The first stranger is welcomed and stays. Of the 104 others 100 remain, so strangers 1 to 4
    // are gone and connection 1 belongs to stranger 5.
    ASSERT_EQ(Server->ClientConnections.Num(), 101);
    // Returns a pointer into Text, which is valid only as long as Text is. The text must contain a
    // colon.
    const auto GetPort = [](const FString& Text) { return *Text + Text.InStr(TEXT(":")); };
    const auto IsOf = [&](INT Connection, const FUdpSocket& Stranger)
    {
        return FString(GetPort(Server->ClientConnections(Connection)->LowLevelGetRemoteAddress())) ==
               GetPort(ToText(Stranger.GetLocalAddress()));
    };
    EXPECT_TRUE(IsOf(0, Strangers[0])) << "he has logged in";
    EXPECT_TRUE(IsOf(1, Strangers[5])) << "the oldest ones have gone";
}

// The server limits the number of connections that haven't joined the game, as each one keeps a file open and
// costs time.
TEST_F(FUdpDrvTest, WhoNeverJoinsMakesRoom)
{
    SendFromStranger(MakePacket(1));
    Server->ClientConnections(0)->LoginStep = LOGIN_Joined;
    for (INT i = 0; i < 150; i++)
    {
        SendFromStranger(MakePacket(1));
        // Here every newcomer is welcomed, and that alone no longer keeps a place: the joined
        // player and 100 others remain.
        Server->ClientConnections.Last()->LoginStep = LOGIN_Welcomed;
    }
    EXPECT_EQ(Server->ClientConnections.Num(), 101);
    EXPECT_EQ(Server->ClientConnections(0)->LoginStep, LOGIN_Joined);
}

// The default settings must contain valid time limits and rates: without them the game would stop, or players
// wouldn't see each other.
TEST_F(FUdpDrvTest, DefaultSettingsAreValid)
{
    for (UClass* Class : {UUdpNetDriver::StaticClass(), UDemoRecDriver::StaticClass()})
    {
        const UNetDriver* Driver = static_cast<UNetDriver*>(Class->GetDefaultObject());
        for (const FLOAT Seconds :
             {Driver->ConnectionTimeout, Driver->InitialConnectTimeout, Driver->KeepAliveTime,
              Driver->RelevantTimeout, Driver->SpawnPrioritySeconds, Driver->ServerTravelPause})
            EXPECT_GT(Seconds, 0);
        EXPECT_LT(Driver->KeepAliveTime, 0.5f);
        EXPECT_GE(Driver->NetServerMaxTickRate, 20);
        EXPECT_GE(Driver->LanServerMaxTickRate, 20);
        EXPECT_EQ(Driver->DownloadManagers.Num(), 1);
    }
    const UPlayer* Player = static_cast<UPlayer*>(UPlayer::StaticClass()->GetDefaultObject());
    EXPECT_GT(Player->ConfiguredInternetSpeed, 100000);
    EXPECT_GT(Player->ConfiguredLanSpeed, 100000);
}

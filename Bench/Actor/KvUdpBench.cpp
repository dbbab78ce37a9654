// Measures how long a client takes to send reliable messages of 100 bytes to a server on the same machine. It
// sends either one message in each frame or twenty. The game's network driver is compared with an independent
// UDP library: CompareSenders divides the driver's time by the library's time. It also shows how much longer
// the driver takes for twice as many messages.

#include <chrono>

#include <benchmark/benchmark.h>
#include <enet/enet.h>
#include "KvMemoryNet.h"
#include "KvUdpNetDriver.h"

constexpr INT MessageSize = 100;
constexpr FLOAT FrameTime = 1 / 60.f;

// ---- Sender with the game's network driver -----------------------------------------------------------------

class FGameSender : private FTestNotify
{
public:
    FGameSender()
    {
        FString Error;
        FURL URL;
        URL.Port = 20000;
        while (!Server->InitListen(this, URL, Error) && URL.Port < 21000)
            URL.Port++; // another program uses this port
        URL.Host = TEXT("127.0.0.1");
        URL.Port = ntohs(Server->Socket.GetLocalAddress().sin_port);
        Client->InitConnect(this, URL, Error);
    }
    ~FGameSender()
    {
        delete Client;
        delete Server;
    }
    void Send(INT Count)
    {
        for (INT i = 0; i < Count; i++)
            Client->ServerConnection->Log(Line);
        NumSent += Count;
        Client->TickFlush();
        Server->TickDispatch(FrameTime);
        Server->TickFlush();
        Client->TickDispatch(FrameTime);
    }

    INT NumSent = 0, NumReceived = 0;

private:
    void NotifyReceivedText(UNetConnection*, const TCHAR*) override { NumReceived++; }

    UUdpNetDriver* Server = new (UObject::GetTransientPackage()) UUdpNetDriver;
    UUdpNetDriver* Client = new (UObject::GetTransientPackage()) UUdpNetDriver;
    // The text is two characters shorter than MessageSize, because the message also contains the text's
    // length and a terminating zero.
    const FString Line = FString().RightPad(MessageSize - 2);
};

// ---- Sender with the UDP library ---------------------------------------------------------------------------

class FEnetSender
{
public:
    explicit FEnetSender(INT MaxPacket = ENET_HOST_DEFAULT_MTU)
    {
        ENetAddress Address{};
        enet_address_set_host_ip(&Address, "127.0.0.1");
        Server = enet_host_create(&Address, 4, 1, 0, 0);
        enet_socket_get_address(Server->socket, &Address);
        Client = enet_host_create(nullptr, 1, 1, 0, 0);
        Peer = enet_host_connect(Client, &Address, 1, 0);
        while (Peer->state != ENET_PEER_STATE_CONNECTED)
        {
            CountMessages(Client);
            CountMessages(Server);
        }
        Peer->mtu = MaxPacket;
    }
    ~FEnetSender()
    {
        enet_host_destroy(Client);
        enet_host_destroy(Server);
    }
    void Send(INT Count)
    {
        const BYTE Message[MessageSize] = {};
        for (INT i = 0; i < Count; i++)
            enet_peer_send(Peer, 0, enet_packet_create(Message, MessageSize, ENET_PACKET_FLAG_RELIABLE));
        NumSent += Count;
        CountMessages(Client);
        NumReceived += CountMessages(Server);
    }

    INT NumSent = 0, NumReceived = 0;

private:
    static INT CountMessages(ENetHost* Host)
    {
        INT Count = 0;
        ENetEvent Event;
        while (enet_host_service(Host, &Event, 0) > 0)
            if (Event.type == ENET_EVENT_TYPE_RECEIVE)
            {
                enet_packet_destroy(Event.packet);
                Count++;
            }
        return Count;
    }

    ENetHost *Server, *Client;
    ENetPeer* Peer;
};

// ---- Benchmarks --------------------------------------------------------------------------------------------

template<class TSender>
static void CheckReceived(benchmark::State& State, const TSender& Sender)
{
    if (Sender.NumReceived != Sender.NumSent)
        State.SkipWithError("Messages are missing");
}

template<class TSender>
static void SendLines(benchmark::State& State)
{
    TSender Sender;
    for (auto _ : State)
        Sender.Send(INT(State.range(0)));
    CheckReceived(State, Sender);
    State.SetItemsProcessed(Sender.NumSent);
}
BENCHMARK(SendLines<FGameSender>)->Arg(1)->Arg(20)->Unit(benchmark::kMicrosecond);
BENCHMARK(SendLines<FEnetSender>)->Arg(1)->Arg(20)->Unit(benchmark::kMicrosecond);

// Compares the speed of the game's network driver with that of an independent UDP library. The senders take
// turns, so that other load on the machine affects them equally. Reports three ratios:
// - OfLibrary: the game's time for twenty messages, divided by the library's time
// - OfSmallPackets: the same, but the library sends packets as small as the game's
// - ForTwice: the game's time for forty messages, divided by its time for twenty
static void CompareSenders(benchmark::State& State)
{
    FGameSender Game;
    FEnetSender Library, SmallPackets(ENET_PROTOCOL_MINIMUM_MTU);
    double Twenty = 0, Forty = 0, LibraryTwenty = 0, SmallTwenty = 0;
    const auto Measure = [](double& Seconds, auto& Sender, INT Count)
    {
        const auto Start = std::chrono::steady_clock::now();
        Sender.Send(Count);
        Seconds += std::chrono::duration<double>(std::chrono::steady_clock::now() - Start).count();
    };
    for (auto _ : State)
    {
        Measure(Twenty, Game, 20);
        Measure(LibraryTwenty, Library, 20);
        Measure(SmallTwenty, SmallPackets, 20);
        Measure(Forty, Game, 40);
    }
    CheckReceived(State, Game);
    CheckReceived(State, Library);
    CheckReceived(State, SmallPackets);
    State.counters["OfLibrary"] = Twenty / LibraryTwenty;
    State.counters["OfSmallPackets"] = Twenty / SmallTwenty;
    State.counters["ForTwice"] = Forty / Twenty;
}
BENCHMARK(CompareSenders)->Unit(benchmark::kMicrosecond);

// Reliable messages of 100 bytes from a client to its server, over UDP on this machine: alone in their tick, and twenty at
// once. Beside it the same with a plain UDP library.

#include <benchmark/benchmark.h>
#include <enet/enet.h>
#include "KvMemoryNet.h"
#include "KvUdpNetDriver.h"

constexpr INT MessageSize = 100;
constexpr FLOAT FrameTime = 1 / 60.f;

// ---- The game's driver -------------------------------------------------------------------------------------

class FMessageCounter : public FLineKeeper
{
public:
    INT Count = 0;
    void NotifyReceivedText(UNetConnection*, const TCHAR*) override { Count++; }
};

static void SendLines(benchmark::State& State)
{
    const INT NumPerTick = INT(State.range(0));
    FMessageCounter Received;
    FString Error;
    FURL URL;
    URL.Port = 0;
    UUdpNetDriver* Server = new (UObject::GetTransientPackage()) UUdpNetDriver;
    Server->InitListen(&Received, URL, Error);
    URL.Host = TEXT("127.0.0.1");
    URL.Port = ntohs(Server->Socket.GetLocalAddress().sin_port);
    UUdpNetDriver* Client = new (UObject::GetTransientPackage()) UUdpNetDriver;
    Client->InitConnect(&Received, URL, Error);

    const FString Line = FString().RightPad(MessageSize - 2); // its length and end take the rest
    INT NumSent = 0;
    for (auto _ : State)
    {
        for (INT i = 0; i < NumPerTick; i++)
            Client->ServerConnection->Log(Line);
        NumSent += NumPerTick;
        Client->TickFlush();
        Server->TickDispatch(FrameTime);
        Server->TickFlush();
        Client->TickDispatch(FrameTime);
    }
    if (Received.Count != NumSent)
        State.SkipWithError("Messages are missing");
    State.SetItemsProcessed(NumSent);
    delete Client;
    delete Server;
}
BENCHMARK(SendLines)->Arg(1)->Arg(20)->Unit(benchmark::kMicrosecond);

// ---- The library -------------------------------------------------------------------------------------------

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

static void SendLinesEnet(benchmark::State& State)
{
    const INT NumPerTick = INT(State.range(0));
    ENetAddress Address{};
    enet_address_set_host_ip(&Address, "127.0.0.1");
    ENetHost* Server = enet_host_create(&Address, 4, 1, 0, 0);
    enet_socket_get_address(Server->socket, &Address);
    ENetHost* Client = enet_host_create(nullptr, 1, 1, 0, 0);
    ENetPeer* Peer = enet_host_connect(Client, &Address, 1, 0);
    while (Peer->state != ENET_PEER_STATE_CONNECTED)
    {
        CountMessages(Client);
        CountMessages(Server);
    }

    const BYTE Message[MessageSize] = {};
    INT NumSent = 0, NumReceived = 0;
    for (auto _ : State)
    {
        for (INT i = 0; i < NumPerTick; i++)
            enet_peer_send(Peer, 0, enet_packet_create(Message, MessageSize, ENET_PACKET_FLAG_RELIABLE));
        NumSent += NumPerTick;
        CountMessages(Client);
        NumReceived += CountMessages(Server);
    }
    if (NumReceived != NumSent)
        State.SkipWithError("Messages are missing");
    State.SetItemsProcessed(NumSent);
    enet_host_destroy(Client);
    enet_host_destroy(Server);
}
BENCHMARK(SendLinesEnet)->Arg(1)->Arg(20)->Unit(benchmark::kMicrosecond);

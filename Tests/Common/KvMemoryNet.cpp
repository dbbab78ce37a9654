/*
 * Carries packets between net drivers through GMemoryLine, the store that they share. LowLevelSend
 * files a copy of the data under the receiver's address, and the receiver's TickDispatch collects
 * what is due and passes it to the connection for the sender. A client has one connection, made in
 * InitConnect, while a server makes one when a packet from a new address arrives.
 */
#include "KvMemoryNet.h"

#include <dlfcn.h>

KV_IMPLEMENT_CLASS(UMemoryNetDriver)
KV_IMPLEMENT_CLASS(UMemoryNetConnection)

FMemoryLine GMemoryLine;

// ---- Simulated network line --------------------------------------------------------------------------------

void FMemoryLine::Send(INT From, INT To, const void* Data, INT Count)
{
    // Random has its default seed and draws a number even at 0 percent, so the same sends with the
    // same settings have the same losses in each run.
    if (Happens(LossPercent))
        return;
    const BYTE* Bytes = static_cast<const BYTE*>(Data);
    // Each copy draws its own delay, so the two can arrive in different ticks.
    for (INT Copies = 1 + Happens(CopyPercent); Copies; Copies--)
        Packets[To].push_back({From, To, INT(Random() % (MaxDelay + 1)), {Bytes, Bytes + Count}});
}

std::vector<FMemoryLine::FPacket> FMemoryLine::Receive(INT To)
{
    std::vector<FPacket> Due, Waiting;
    // Delay counts the receiver's calls: a packet with delay 0 is due in the next call, one with
    // delay 2 in the third.
    for (FPacket& Packet : Packets[To])
        (Packet.Delay-- == 0 ? Due : Waiting).push_back(std::move(Packet));
    Packets[To] = std::move(Waiting);
    return Due;
}

// ---- Network drivers ---------------------------------------------------------------------------------------

UMemoryNetDriver* UMemoryNetDriver::Listen(FNetworkNotify* Notify)
{
    UMemoryNetDriver* Driver = new (GetTransientPackage()) UMemoryNetDriver;
    FURL URL;
    FString Error;
    Driver->InitListen(Notify, URL, Error);
    return Driver;
}

UMemoryNetDriver* UMemoryNetDriver::Connect(FNetworkNotify* Notify)
{
    UMemoryNetDriver* Driver = new (GetTransientPackage()) UMemoryNetDriver;
    FURL URL;
    FString Error;
    Driver->InitConnect(Notify, URL, Error);
    return Driver;
}

// Makes this net driver the one that levels use. The engine loads the driver's class only if the class's
// package has a file or a code module. This package has no file, so the test program is set as its code
// module.
void UMemoryNetDriver::UseForLevels()
{
    CastChecked<UPackage>(StaticClass()->GetOuter())->DllHandle = dlopen(nullptr, RTLD_NOW);
    GConfig->SetString(TEXT("Engine.Engine"), TEXT("NetworkDevice"), StaticClass()->GetPathName());
}

void UMemoryNetDriver::StaticConstructor()
{
    ConnectionTimeout = 15;
    InitialConnectTimeout = 60;
    KeepAliveTime = 0.2f;
    RelevantTimeout = 5;
    SpawnPrioritySeconds = 1;
    AllowDownloads = 1;
}

UBOOL UMemoryNetDriver::InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error)
{
    static INT NumClients = 0;
    Super::InitConnect(InNotify, ConnectURL, Error);
    // Clients are numbered from 1 across the whole process, so each has its own address on the
    // line.
    Address = ++NumClients;
    ServerConnection = new (GetTransientPackage()) UMemoryNetConnection(this, ConnectURL, ConnectURL.Port);
    ServerConnection->CreateChannel(CHTYPE_Control, 1, 0);
    return 1;
}

UBOOL UMemoryNetDriver::InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error)
{
    Address = ListenURL.Port;
    return Super::InitListen(InNotify, ListenURL, Error);
}

UNetConnection* UMemoryNetDriver::FindConnection(INT From)
{
    // A client takes each packet as the server's, whatever its sender.
    if (ServerConnection)
        return ServerConnection;
    for (UNetConnection* Connection : ClientConnections)
        if (static_cast<UMemoryNetConnection*>(Connection)->PeerAddress == From)
            return Connection;
    // If the target doesn't accept, the packet is dropped and nothing is stored, so the sender's
    // next packet asks again.
    if (NotifyTarget->NotifyAcceptingConnection() != ACCEPTC_Accept)
        return nullptr;
    UNetConnection* Connection = new (GetTransientPackage()) UMemoryNetConnection(this, FURL(), From);
    ClientConnections.AddItem(Connection);
    NotifyTarget->NotifyAcceptedConnection(Connection);
    return Connection;
}

void UMemoryNetDriver::TickDispatch(FLOAT DeltaTime)
{
    Super::TickDispatch(DeltaTime);
    // Receive has already removed these packets from the line, so replies sent while they are
    // handled don't disturb this loop.
    for (FMemoryLine::FPacket& Packet : GMemoryLine.Receive(Address))
        if (UNetConnection* Connection = FindConnection(Packet.From))
            Connection->ReceivedRawPacket(Packet.Data.data(), INT(Packet.Data.size()));
}

// ---- Network connections -----------------------------------------------------------------------------------

UMemoryNetConnection::UMemoryNetConnection(UMemoryNetDriver* InDriver, const FURL& InURL, INT InPeerAddress)
    : UNetConnection(InDriver, InURL)
    , PeerAddress(InPeerAddress)
{
    MaxPacket = 512;
    LowLevelOverhead = 28;
    State = USOCK_Pending;
    InitOut();
}

void UMemoryNetConnection::LowLevelSend(void* Data, INT Count)
{
    NumSent++;
    GMemoryLine.Send(static_cast<UMemoryNetDriver*>(Driver)->Address, PeerAddress, Data, Count);
}

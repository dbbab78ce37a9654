#include "KvUdpNetDriver.h"

#include "Platform/KvCycles.h"

TCHAR GPackage[64] = TEXT("UdpDrv");

KV_IMPLEMENT_CLASS(UUdpNetDriver)

// ---- Connecting and listening ------------------------------------------------------------------------------

static UBOOL CheckPort(const FURL& URL, FString& Error)
{
    if (URL.Port >= 0 && URL.Port <= 0xFFFF)
        return 1;
    Error = FString::Printf(LocalizeError(TEXT("InvalidUrl"), TEXT("Engine")), *URL.String());
    return 0;
}

UBOOL UUdpNetDriver::InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error)
{
    guard(UUdpNetDriver::InitConnect);
    if (!UNetDriver::InitConnect(InNotify, ConnectURL, Error) || !CheckPort(ConnectURL, Error) ||
        !Socket.Open(0, Error))
        return 0;
    ServerConnection = new (GetTransientPackage()) UUdpNetConnection(this, ConnectURL);
    ServerConnection->CreateChannel(CHTYPE_Control, 1, 0);
    return 1;
    unguard;
}

UBOOL UUdpNetDriver::InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error)
{
    guard(UUdpNetDriver::InitListen);
    if (!UNetDriver::InitListen(InNotify, ListenURL, Error))
        return 0;
    // A setting without a number counts as port 0. The system would choose a port, which no player knows.
    if (ListenURL.Port < 1 || ListenURL.Port > 0xFFFF)
    {
        Error = LocalizeError(TEXT("ServerPort"), TEXT("Engine"));
        return 0;
    }
    if (!Socket.Open(ListenURL.Port, Error))
    {
        Error =
            FString::Printf(LocalizeError(TEXT("ServerPortFailed"), TEXT("Engine")), *Error, ListenURL.Port);
        return 0;
    }
    IsListening = 1;
    GLog->Logf(NAME_DevNet, TEXT("Listening at %s"), *LowLevelGetNetworkNumber());
    return 1;
    unguard;
}

// ---- New clients -------------------------------------------------------------------------------------------
// Only a datagram that opens a control channel creates a connection, so that late datagrams of a closed
// connection don't reopen it. The number of connections is limited, because sender addresses can be forged.
// If there are MaxWaiting clients that are still logging in, the oldest one is dropped. If there are
// MaxWelcomed clients that were accepted but may still be downloading files, the one that has been silent
// longest is dropped.

static constexpr INT MaxWaiting = 100, MaxWelcomed = 100;

// Returns whether the datagram opens a control channel. This depends on its first bunch, which follows the
// packet number and the acknowledgements.
static UBOOL OpensControlChannel(const FDatagram& Datagram)
{
    FBitReader Reader(Datagram.Data, Datagram.Size * 8);
    Reader.ReadInt(MAX_PACKETID);
    while (Reader.ReadBit())
        Reader.ReadInt(MAX_PACKETID);
    FInBunch Bunch(nullptr);
    Bunch.ReadHeader(Reader);
    return !Reader.IsError() && Bunch.bOpen && !Bunch.bClose && Bunch.bReliable && Bunch.ChIndex == 0 &&
           Bunch.ChType == CHTYPE_Control;
}

void UUdpNetDriver::MakeRoom()
{
    UNetConnection *Oldest = nullptr, *Quietest = nullptr;
    INT NumWaiting = 0, NumWelcomed = 0;
    for (UNetConnection* Connection : ClientConnections)
        if (Connection->LoginStep == LOGIN_Welcomed)
        {
            if (!NumWelcomed++ || Connection->RecvTime < Quietest->RecvTime)
                Quietest = Connection;
        }
        else if (Connection->LoginStep != LOGIN_Joined && !NumWaiting++)
            Oldest = Connection;
    if (NumWaiting >= MaxWaiting)
        delete Oldest;
    if (NumWelcomed >= MaxWelcomed)
        delete Quietest;
}

UUdpNetConnection* UUdpNetDriver::Accept(const FDatagram& Datagram)
{
    if (!OpensControlChannel(Datagram) || NotifyTarget->NotifyAcceptingConnection() != ACCEPTC_Accept)
        return nullptr;
    MakeRoom();
    UUdpNetConnection* Connection = new (GetTransientPackage()) UUdpNetConnection(this, Datagram);
    ClientConnections.AddItem(Connection);
    NotifyTarget->NotifyAcceptedConnection(Connection);
    return Connection;
}

// ---- Receiving datagrams -----------------------------------------------------------------------------------

static constexpr INT MaxDatagramsPerTick = 10000; // keeps a flood of datagrams from stopping the game

UUdpNetConnection* UUdpNetDriver::FindClient(const sockaddr_in& Sender) const
{
    for (UNetConnection* Connection : ClientConnections)
        if (static_cast<UUdpNetConnection*>(Connection)->IsFrom(Sender))
            return static_cast<UUdpNetConnection*>(Connection);
    return nullptr;
}

void UUdpNetDriver::Deliver(FDatagram& Datagram)
{
    if (Datagram.Size > FDatagram::MaxSize)
        return;
    UUdpNetConnection* Connection = nullptr;
    if (IsListening)
    {
        Connection = FindClient(Datagram.Sender);
        if (!Connection)
            Connection = Accept(Datagram);
    }
    else if (ServerConnection && static_cast<UUdpNetConnection*>(ServerConnection)->IsFrom(Datagram.Sender))
        Connection = static_cast<UUdpNetConnection*>(ServerConnection);
    if (Connection)
        Connection->ReceivedRawPacket(Datagram.Data, Datagram.Size);
}

void UUdpNetDriver::TickDispatch(FLOAT DeltaTime)
{
    guard(UUdpNetDriver::TickDispatch);
    UNetDriver::TickDispatch(DeltaTime);
    if (ServerConnection)
        static_cast<UUdpNetConnection*>(ServerConnection)->UpdateLookUp();

    const FCycleCounter Counter(RecvCycles);
    FDatagram Datagrams[FUdpSocket::MaxReceived];
    INT Count = FUdpSocket::MaxReceived;
    for (INT Total = 0; Count == FUdpSocket::MaxReceived && Total < MaxDatagramsPerTick; Total += Count)
    {
        Count = Socket.Receive(Datagrams);
        for (INT i = 0; i < Count; i++)
            Deliver(Datagrams[i]);
    }
    unguard;
}

#pragma once
// The network driver for UDP.

#include "KvUdpNetConnection.h"
#include "Net/KvNetDriver.h"

// Sends and receives the datagrams of all connections. A server uses one socket for all its clients.
class KV_EXPORT KV_RECORD UUdpNetDriver : public UNetDriver
{
    KV_OBJECT_CLASS(UUdpNetDriver, UNetDriver, CLASS_Config | CLASS_Transient)
public:
    void LowLevelDestroy() override { Socket.Close(); }
    FString LowLevelGetNetworkNumber() override { return ToText(Socket.GetLocalAddress()); }
    UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error) override;
    UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error) override;
    void TickDispatch(FLOAT DeltaTime) override;

    FUdpSocket Socket;

private:
    UUdpNetConnection* FindClient(const sockaddr_in& Sender) const;
    UUdpNetConnection* Accept(const FDatagram& Datagram);
    void Deliver(FDatagram& Datagram);
    void MakeRoom();

    UBOOL IsListening = 0;
};

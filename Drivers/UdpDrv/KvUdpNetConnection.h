#pragma once
// Network connections between a server and its clients over UDP.

#include <memory>

#include "KvHostLookUp.h"
#include "KvUdpSocket.h"
#include "Net/KvNetConnection.h"

class UUdpNetDriver;

class KV_EXPORT KV_RECORD UUdpNetConnection : public UNetConnection
{
    KV_ABSTRACT_CLASS(UUdpNetConnection, UNetConnection, CLASS_Config | CLASS_Transient)
public:
    // Maximum size of a datagram in bytes. Both ends must use the same value, because it determines the size
    // of a field in each packet.
    static constexpr INT MaxDatagram = FDatagram::MaxSize;

    // On a server: a connection to a client. The server creates it when the client's first datagram arrives,
    // and answers to its sender.
    UUdpNetConnection(UUdpNetDriver* InDriver, const FDatagram& First);
    // On a client: a connection to a server. Until the server's host name is resolved, packets are dropped.
    // No text message gets lost, because text messages are repeated until they arrive.
    UUdpNetConnection(UUdpNetDriver* InDriver, const FURL& InURL);

    FString LowLevelGetRemoteAddress() override { return ToText(Address); }
    FString LowLevelDescribe() override;
    void LowLevelSend(void* Data, INT Count) override;

    UBOOL IsFrom(const sockaddr_in& Sender) const { return !LookUp && Address == Sender; }
    void UpdateLookUp();

private:
    void Start();

    sockaddr_in Address{};
    // The server's address that the client uses: it ignores answers from others. Null on a client.
    in_addr OwnAddress{};
    std::unique_ptr<FHostLookUp> LookUp; // looks up the server's host name; null when that is finished
};

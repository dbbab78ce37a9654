#pragma once
// Datagrams over IPv4.

#include <span>

#include <netinet/in.h>

#include "Core.h"

inline UBOOL operator==(const sockaddr_in& A, const sockaddr_in& B)
{
    return A.sin_addr.s_addr == B.sin_addr.s_addr && A.sin_port == B.sin_port;
}
KV_EXPORT FString ToText(const sockaddr_in& Address); // "1.2.3.4:7777"

// Sends and receives without ever waiting.
class KV_EXPORT FUdpSocket
{
public:
    FUdpSocket() = default;
    FUdpSocket(const FUdpSocket&) = delete;
    FUdpSocket& operator=(const FUdpSocket&) = delete;
    ~FUdpSocket() { Close(); }

    UBOOL Open(INT Port, FString& Error); // port 0: any free one
    void Close();

    // A datagram that can't be sent is lost, as it may be on the line.
    void Send(const sockaddr_in& To, const void* Data, INT Count);
    // Returns the size of a datagram, which may be larger than the buffer; -1 when none waits.
    INT Receive(sockaddr_in& From, std::span<BYTE> Buffer);
    sockaddr_in GetLocalAddress() const; // under which others reach this machine

private:
    INT Handle = -1;
};

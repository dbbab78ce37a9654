#pragma once
// Sends and receives datagrams over IPv4.

#include <netinet/in.h>

#include "Core.h"

inline UBOOL operator==(const sockaddr_in& A, const sockaddr_in& B)
{
    return A.sin_addr.s_addr == B.sin_addr.s_addr && A.sin_port == B.sin_port;
}
KV_EXPORT FString ToText(const sockaddr_in& Address); // address and port as text, such as "1.2.3.4:7777"

// A received datagram
struct FDatagram
{
    static constexpr INT MaxSize = 512;

    sockaddr_in Sender;
    in_addr Receiver; // the address of this machine to which the datagram was sent
    INT Size;         // size in bytes; if it exceeds MaxSize, the datagram was cut off
    BYTE Data[MaxSize];
};

// A non-blocking UDP socket.
class KV_EXPORT FUdpSocket
{
public:
    FUdpSocket() = default;
    FUdpSocket(const FUdpSocket&) = delete;
    FUdpSocket& operator=(const FUdpSocket&) = delete;
    ~FUdpSocket() { Close(); }

    UBOOL Open(INT Port, FString& Error); // port 0 chooses any free port
    void Close();

    // Sends a datagram. From is an address of this machine; if it is 0, the system chooses one. Ignores errors,
    // because datagrams can get lost in any case.
    void Send(const sockaddr_in& To, const void* Data, INT Count, in_addr From = {});
    // Receives the datagrams that have arrived, MaxReceived at most. Returns their number.
    static constexpr INT MaxReceived = 16;
    INT Receive(FDatagram (&Datagrams)[MaxReceived]);
    sockaddr_in GetLocalAddress() const; // the address under which other machines can reach this one

private:
    INT Handle = -1;
};

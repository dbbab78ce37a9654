#include "KvUdpSocket.h"

#include <cerrno>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

// Size of the receive buffer: enough for the datagrams of a download in one tick
static constexpr INT ReceiveBufferSize = 1 << 20;

static sockaddr_in MakeAddress(in_addr_t Host, INT Port)
{
    sockaddr_in Address{};
    Address.sin_family = AF_INET;
    Address.sin_port = htons(_WORD(Port));
    Address.sin_addr.s_addr = htonl(Host);
    return Address;
}

static const sockaddr* ToSockaddr(const sockaddr_in& Address)
{
    return reinterpret_cast<const sockaddr*>(&Address);
}

FString ToText(const sockaddr_in& Address)
{
    ANSICHAR Text[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &Address.sin_addr, Text, sizeof(Text));
    return FString::Printf(TEXT("%s:%i"), *appFromUtf8(Text), INT(ntohs(Address.sin_port)));
}

UBOOL FUdpSocket::Open(INT Port, FString& Error)
{
    Close();
    Handle = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (Handle >= 0)
    {
        setsockopt(Handle, SOL_SOCKET, SO_RCVBUF, &ReceiveBufferSize, sizeof(ReceiveBufferSize));
        const sockaddr_in Address = MakeAddress(INADDR_ANY, Port);
        if (bind(Handle, ToSockaddr(Address), sizeof(Address)) == 0)
            return 1;
    }
    Error = appGetSystemErrorMessage(errno);
    Close();
    return 0;
}

void FUdpSocket::Close()
{
    if (Handle >= 0)
        close(std::exchange(Handle, -1));
}

void FUdpSocket::Send(const sockaddr_in& To, const void* Data, INT Count)
{
    sendto(Handle, Data, Count, 0, ToSockaddr(To), sizeof(To));
}

INT FUdpSocket::Receive(FDatagram (&Datagrams)[MaxReceived])
{
    mmsghdr Messages[MaxReceived] = {};
    iovec Buffers[MaxReceived];
    for (INT i = 0; i < MaxReceived; i++)
    {
        Buffers[i] = {Datagrams[i].Data, FDatagram::MaxSize};
        Messages[i].msg_hdr.msg_name = &Datagrams[i].Sender;
        Messages[i].msg_hdr.msg_namelen = sizeof(sockaddr_in);
        Messages[i].msg_hdr.msg_iov = &Buffers[i];
        Messages[i].msg_hdr.msg_iovlen = 1;
    }
    INT Count;
    do
        Count = recvmmsg(Handle, Messages, MaxReceived, MSG_TRUNC, nullptr);
    while (Count < 0 && errno == EINTR);
    for (INT i = 0; i < Count; i++)
        Datagrams[i].Size = INT(Messages[i].msg_len);
    return Max(Count, 0);
}

// Returns the address of this machine. To learn which one the system would use, connects a temporary socket,
// which sends no datagram.
sockaddr_in FUdpSocket::GetLocalAddress() const
{
    sockaddr_in Bound = MakeAddress(INADDR_LOOPBACK, 0), Outward = Bound;
    socklen_t Size = sizeof(Bound);
    getsockname(Handle, reinterpret_cast<sockaddr*>(&Bound), &Size);

    const INT Probe = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    // Connecting this socket sends nothing, but makes the system choose the local address for datagrams to
    // the given destination. The destination can be any address outside of this machine. 192.0.2.1 is
    // reserved for documentation, so it belongs to nobody.
    const sockaddr_in Anywhere = MakeAddress(0xC0000201, 9);
    if (connect(Probe, ToSockaddr(Anywhere), sizeof(Anywhere)) == 0)
        getsockname(Probe, reinterpret_cast<sockaddr*>(&Outward), &(Size = sizeof(Outward)));
    if (Probe >= 0)
        close(Probe);
    Bound.sin_addr = Outward.sin_addr;
    return Bound;
}

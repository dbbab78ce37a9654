#include "KvUdpSocket.h"

#include <cerrno>
#include <cstring>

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
        const INT IsOn = 1;
        setsockopt(Handle, IPPROTO_IP, IP_PKTINFO, &IsOn, sizeof(IsOn)); // for GetReceiver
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

// A buffer for the control message that contains the address of this machine
union FAddressMessage
{
    cmsghdr Header;
    BYTE Data[CMSG_SPACE(sizeof(in_pktinfo))];
};

static void SetAddressMessage(msghdr& Message, FAddressMessage& Buffer)
{
    Message.msg_control = &Buffer;
    Message.msg_controllen = sizeof(Buffer);
}

void FUdpSocket::Send(const sockaddr_in& To, const void* Data, INT Count, in_addr From)
{
    iovec Buffer = {const_cast<void*>(Data), size_t(Count)};
    msghdr Message = {};
    Message.msg_name = const_cast<sockaddr_in*>(&To);
    Message.msg_namelen = sizeof(To);
    Message.msg_iov = &Buffer;
    Message.msg_iovlen = 1;
    FAddressMessage Address = {};
    if (From.s_addr)
    {
        SetAddressMessage(Message, Address);
        Address.Header = {CMSG_LEN(sizeof(in_pktinfo)), IPPROTO_IP, IP_PKTINFO};
        in_pktinfo Info = {};
        Info.ipi_spec_dst = From;
        std::memcpy(CMSG_DATA(&Address.Header), &Info, sizeof(Info));
    }
    sendmsg(Handle, &Message, 0);
}

static in_addr GetReceiver(msghdr& Message)
{
    in_pktinfo Info = {};
    for (cmsghdr* Header = CMSG_FIRSTHDR(&Message); Header; Header = CMSG_NXTHDR(&Message, Header))
        if (Header->cmsg_level == IPPROTO_IP && Header->cmsg_type == IP_PKTINFO)
            std::memcpy(&Info, CMSG_DATA(Header), sizeof(Info));
    return Info.ipi_spec_dst;
}

INT FUdpSocket::Receive(FDatagram (&Datagrams)[MaxReceived])
{
    mmsghdr Messages[MaxReceived] = {};
    iovec Buffers[MaxReceived];
    FAddressMessage Addresses[MaxReceived];
    for (INT i = 0; i < MaxReceived; i++)
    {
        Buffers[i] = {Datagrams[i].Data, FDatagram::MaxSize};
        Messages[i].msg_hdr.msg_name = &Datagrams[i].Sender;
        Messages[i].msg_hdr.msg_namelen = sizeof(sockaddr_in);
        Messages[i].msg_hdr.msg_iov = &Buffers[i];
        Messages[i].msg_hdr.msg_iovlen = 1;
        SetAddressMessage(Messages[i].msg_hdr, Addresses[i]);
    }
    INT Count;
    do
        Count = recvmmsg(Handle, Messages, MaxReceived, MSG_TRUNC, nullptr);
    while (Count < 0 && errno == EINTR);
    for (INT i = 0; i < Count; i++)
    {
        Datagrams[i].Size = INT(Messages[i].msg_len);
        Datagrams[i].Receiver = GetReceiver(Messages[i].msg_hdr);
    }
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

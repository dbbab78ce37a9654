/*
 * Ties a connection to one remote address and sends its packets through the driver's socket.
 * Sending, and recognising the other end's datagrams, both wait while LookUp is set; the driver
 * calls UpdateLookUp on each tick to finish it.
 */
#include "KvUdpNetConnection.h"

#include <arpa/inet.h>

#include "KvUdpNetDriver.h"
#include "Platform/KvCycles.h"

KV_IMPLEMENT_CLASS(UUdpNetConnection)

static constexpr INT HeaderSize = 28; // size of the IP and UDP headers

UUdpNetConnection::UUdpNetConnection(UUdpNetDriver* InDriver, const FDatagram& First)
    : UNetConnection(InDriver, FURL())
    , Address(First.Sender)
    , OwnAddress(First.Receiver)
{
    Start();
}

UUdpNetConnection::UUdpNetConnection(UUdpNetDriver* InDriver, const FURL& InURL)
    : UNetConnection(InDriver, InURL)
{
    Address.sin_family = AF_INET;
    Address.sin_port = htons(_WORD(InURL.Port));
    if (inet_pton(AF_INET, appToUtf8(*InURL.Host).c_str(), &Address.sin_addr) != 1)
        LookUp = std::make_unique<FHostLookUp>(InURL.Host);
    Start();
}

void UUdpNetConnection::Start()
{
    MaxPacket = MaxDatagram;
    LowLevelOverhead = HeaderSize;
    State = USOCK_Pending;
    InitOut();
}

void UUdpNetConnection::UpdateLookUp()
{
    if (!LookUp || !LookUp->IsOver())
        return;
    if (!LookUp->GetAddress(Address.sin_addr))
    {
        GLog->Logf(NAME_DevNet, TEXT("There is no host %s"), *URL.Host);
        State = USOCK_Closed;
    }
    LookUp.reset();
}

void UUdpNetConnection::LowLevelSend(void* Data, INT Count)
{
    const FCycleCounter Counter(Driver->SendCycles);
    // On a client, OwnAddress is 0, so the system chooses the sender address.
    if (!LookUp)
        static_cast<UUdpNetDriver*>(Driver)->Socket.Send(Address, Data, Count, OwnAddress);
}

FString UUdpNetConnection::LowLevelDescribe()
{
    // State is the index, so the texts must stay in the order of its values.
    const TCHAR* States[] = {TEXT("new"), TEXT("closed"), TEXT("pending"), TEXT("open")};
    return FString::Printf(TEXT("%s %s"), *LowLevelGetRemoteAddress(), States[State]);
}

// Network channels, which deliver reliable bunches in order, even if packets are lost.

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

UClass* UChannel::ChannelClasses[MAX_CHANNEL_TYPES];

UBOOL UChannel::IsKnownChannelType(INT Type)
{
    return Type >= 0 && Type < MAX_CHANNEL_TYPES && ChannelClasses[Type];
}

// ---- Initialisation, closing and destruction ---------------------------------------------------------------

void UChannel::Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally)
{
    Connection = InConnection;
    ChIndex = InChIndex;
    OpenedLocally = InOpenedLocally;
    OpenedInPacket = INDEX_NONE;
    OpenedAfterPacket = Connection->LastInPacketId;
    PeerNetVersion = Connection->PeerNetVersion;
}

void UChannel::SetClosingFlag()
{
    Closing = 1;
}

void UChannel::Close()
{
    guard(UChannel::Close);
    checktext(Connection->Channels[ChIndex] == this, "Connection->Channels[ChIndex]==this");
    if (Closing || (Connection->State != USOCK_Open && Connection->State != USOCK_Pending))
        return;
    FOutBunch CloseBunch(this, 1);
    checktext(!CloseBunch.IsError(), "!CloseBunch.IsError()");
    CloseBunch.bReliable = 1;
    SendBunch(&CloseBunch, 0);
    unguard;
}

// If the garbage collector destroys both a channel and its connection, destroys the connection first, because
// the connection uses the channel to tell the other end that it closes.
UBOOL UChannel::RouteDestroy()
{
    checkthat(Connection);
    if (!(Connection->GetFlags() & RF_Unreached))
        return 0;
    ClearFlags(RF_DestroyCalled);
    if (Connection->ConditionalDestroy())
        return 1;
    SetFlags(RF_DestroyCalled);
    return 0;
}

void UChannel::Destroy()
{
    guard(UChannel::Destroy);
    checkthat(Connection);
    checktext(Connection->Channels[ChIndex] == this, "Connection->Channels[ChIndex]==this");
    Connection->ForbidMerge();
    while (FOutBunch* Bunch = OutRec)
    {
        OutRec = Bunch->Next;
        Connection->KeepPlaceholder(Bunch);
    }
    checktext(Connection->OpenChannels.RemoveItem(this) == 1, "Connection->OpenChannels.RemoveItem(this)==1");
    Connection->Channels[ChIndex] = nullptr;
    // If the other end has opened this channel, the early bunches can belong to the next one that it opens.
    while (InQueue)
    {
        const std::unique_ptr<FInBunch> Bunch(std::exchange(InQueue, InQueue->Next));
        if (OpenedLocally || Connection->State == USOCK_Closed)
            Connection->SkipSequence(ChIndex, Bunch->ChSequence);
        else
            Connection->DispatchBunch(*Bunch);
    }
    Connection = nullptr;
    Super::Destroy();
    unguard;
}

FString UChannel::Describe()
{
    return FString(TEXT("State=")) + (Closing ? TEXT("closing") : TEXT("open"));
}

// ---- Sending -----------------------------------------------------------------------------------------------

// Returns the last bunch of the packet that is being filled, if more data can be added to it, else null.
// Reliable data needs a reliable bunch, which is sent again if it is lost. Unreliable data, such as changed
// property values, must not be in such a bunch: when it is sent again, its old values would overwrite newer
// ones.
FOutBunch* UChannel::FindLastBunch(UBOOL IsReliable) const
{
    checktext(!Closing, "!Closing");
    FOutBunch* const Last =
        Connection->LastReliableCopy ? Connection->LastReliableCopy : &Connection->LastOut;
    const INT End = Connection->MergeEnd.GetNumBits();
    const UBOOL IsOpen = Connection->MergeAllowed && End && End == Connection->Out.GetNumBits() &&
                         Last->ChIndex == ChIndex && Last->bReliable == IsReliable;
    return IsOpen ? Last : nullptr;
}

UBOOL UChannel::HasRoomInPacket(INT BitCount) const
{
    constexpr INT RoomForHeader = 9;
    return Connection->Out.GetNumBytes() + ((BitCount + 7) >> 3) + RoomForHeader <= Connection->MaxPacket;
}

INT UChannel::SendBunch(FOutBunch* Bunch, UBOOL Merge)
{
    guard(UChannel::SendBunch);
    checktext(!Closing, "!Closing");
    checktext(Connection->Channels[ChIndex] == this, "Connection->Channels[ChIndex]==this");
    checktext(!Bunch->IsError(), "!Bunch->IsError()");

    const UBOOL IsOpening = OpenedLocally && OpenedInPacket == INDEX_NONE;
    if (IsOpening)
    {
        Bunch->bOpen = 1;
        UnreliableOpen = !Bunch->bReliable;
    }
    checkthat(!UnreliableOpen || !Bunch->bReliable);

    INT PacketId;
    const UBOOL CanMerge = Merge && !Bunch->bOpen && !Bunch->bClose;
    FOutBunch* const Last = CanMerge ? FindLastBunch(Bunch->bReliable) : nullptr;
    if (Last && HasRoomInPacket(Bunch->GetNumBits()))
    {
        Last->SerializeBits(Bunch->GetData(), Bunch->GetNumBits());
        PacketId = Connection->SendAddition(*Last, Bunch->GetData(), Bunch->GetNumBits());
        Bunch = Last;
    }
    else
    {
        if (Bunch->bReliable)
            Bunch = Queue(std::move(*Bunch));
        PacketId = Connection->SendRawBunch(*Bunch, 1);
    }
    Connection->LastReliableCopy = Bunch->bReliable ? Bunch : nullptr;
    if (!Bunch->bReliable && Bunch != &Connection->LastOut)
        Connection->LastOut = std::move(*Bunch);

    if (IsOpening)
        OpenedInPacket = PacketId;
    if (Bunch->bClose)
        SetClosingFlag();
    return PacketId;
    unguard;
}

// Stores a reliable bunch until the other end has acknowledged it, so that it can be sent again.
FOutBunch* UChannel::Queue(FOutBunch&& Bunch)
{
    checktext(NumOutRec < RELIABLE_BUFFER - 1 + Bunch.bClose, "NumOutRec<RELIABLE_BUFFER-1+Bunch->bClose");
    FOutBunch* Queued = new FOutBunch(std::move(Bunch));
    Queued->Next = nullptr;
    Queued->ChSequence = ++Connection->OutSequence[ChIndex];
    (OutRec ? LastOutRec->Next : OutRec) = Queued;
    LastOutRec = Queued;
    NumOutRec++;
    return Queued;
}

INT UChannel::MaxSendBytes()
{
    const INT Used = Connection->Out.GetNumBits();
    const INT Free = Connection->MaxPacket * 8 - (Used ? 0 : MAX_PACKET_HEADER_BITS) - Used -
                     MAX_BUNCH_HEADER_BITS - MAX_PACKET_TRAILER_BITS;
    return Max(Free / 8, 0);
}

UBOOL UChannel::IsNetReady(UBOOL Saturate)
{
    return NumOutRec < RELIABLE_BUFFER - 1 && Connection->IsNetReady(Saturate);
}

// ---- Acknowledgements and resending ------------------------------------------------------------------------

void UChannel::ReceivedAck(INT AckPacketId)
{
    guard(UChannel::ReceivedAck);
    OpenAcknowledged |= OpenedInPacket == AckPacketId;
    for (FOutBunch* Bunch = OutRec; Bunch; Bunch = Bunch->Next)
        if (Bunch->PacketId == AckPacketId)
        {
            Bunch->ReceivedAck = 1;
            OpenAcknowledged |= Bunch->bOpen;
        }
    ReceivedAcks();
    unguard;
}

// Frees the sent bunches at the start of the list OutRec, up to the first one that the other end hasn't
// acknowledged yet. Destroys the channel if the other end has acknowledged its closing.
void UChannel::ReceivedAcks()
{
    guard(UChannel::ReceivedAcks);
    UBOOL IsClosed = UnreliableOpen && OpenAcknowledged;
    while (OutRec && OutRec->ReceivedAck)
    {
        FOutBunch* Bunch = std::exchange(OutRec, OutRec->Next);
        checktext(!OutRec || OutRec->ChSequence > Bunch->ChSequence, "Out->Next->ChSequence>Out->ChSequence");
        IsClosed |= Bunch->bClose;
        if (Connection->LastReliableCopy == Bunch)
            Connection->ForbidMerge();
        delete Bunch;
        NumOutRec--;
    }
    if (!IsClosed)
        return;
    checktext(!OutRec, "!OutRec");
    delete this;
    unguard;
}

void UChannel::ReceivedNak(INT NakPacketId)
{
    guard(UChannel::ReceivedNak);
    for (FOutBunch* Bunch = OutRec; Bunch; Bunch = Bunch->Next)
    {
        if (Bunch->PacketId != NakPacketId || Bunch->ReceivedAck)
            continue;
        GNull->Logf(NAME_DevNetTraffic, TEXT("      Channel %i nak; resending %i..."), ChIndex,
                    Bunch->ChSequence);
        Connection->SendRawBunch(*Bunch, 0);
    }
    unguard;
}

// Repeats the first data of a connection every second until the other end has acknowledged it. Later, this
// isn't necessary: when the other end acknowledges a packet, all earlier packets without an acknowledgement
// count as lost, and their data is sent again. But if the very first packets are lost, the other end doesn't
// know the connection yet, and acknowledges nothing.
void UChannel::Tick()
{
    guard(UChannel::Tick);
    constexpr DOUBLE ResendSeconds = 1;
    if (ChIndex != 0 || OpenAcknowledged)
        return;
    for (FOutBunch* Bunch = OutRec; Bunch; Bunch = Bunch->Next)
    {
        if (Bunch->ReceivedAck || Connection->Driver->NetTime.GetDouble() - Bunch->SentTime <= ResendSeconds)
            continue;
        GNull->Logf(NAME_DevNetTraffic, TEXT("Channel %i ack timeout; resending %i..."), ChIndex,
                    Bunch->ChSequence);
        Connection->SendRawBunch(*Bunch, 0);
    }
    unguard;
}

// ---- Receiving ---------------------------------------------------------------------------------------------

UBOOL UChannel::IsTargetOf(const FInBunch& Bunch) const
{
    if (OpenedLocally)
        return Bunch.PacketId > OpenedAfterPacket;
    return !AwaitsOpen && (Bunch.bReliable || Bunch.PacketId >= OpenedInPacket);
}

void UChannel::ReceivedRawBunch(FInBunch& Bunch)
{
    guard(UChannel::ReceivedRawBunch);
    const INT& Delivered = Connection->InReliable[ChIndex];
    if (Bunch.bReliable && Bunch.ChSequence != Delivered + 1)
    {
        QueueBunch(Bunch);
        return;
    }
    if (ReceivedSequencedBunch(Bunch))
        return;
    while (InQueue && InQueue->ChSequence <= Delivered + 1)
    {
        const std::unique_ptr<FInBunch> Next(std::exchange(InQueue, InQueue->Next));
        NumInRec--;
        if (Next->ChSequence <= Delivered)
            continue;
        GNull->Logf(NAME_DevNetTraffic, TEXT("      Unleashing queued bunch"));
        if (ReceivedSequencedBunch(*Next))
            return;
        AssertInSequenced();
    }
    if (AwaitsOpen && !InQueue) // none of the queued bunches has opened the channel
        delete this;
    unguard;
}

void UChannel::QueueBunch(const FInBunch& Bunch)
{
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Queuing bunch with unreceived dependency"));
    FInBunch** Link = &InQueue;
    while (*Link && (*Link)->ChSequence < Bunch.ChSequence)
        Link = &(*Link)->Next;
    if (*Link && (*Link)->ChSequence == Bunch.ChSequence)
        return;
    // Closes the connection, as a correct peer never has this many unacknowledged bunches.
    if (NumInRec >= RELIABLE_BUFFER)
    {
        Connection->State = USOCK_Closed;
        return;
    }
    FInBunch* Copy = new FInBunch(Bunch);
    Copy->Next = std::exchange(*Link, Copy);
    NumInRec++;
    AssertInSequenced();
}

// Destroys this channel, because the other end has closed it. That end may already have opened a new channel with the
// same index, so bunches that are sent again must not close it.
void UChannel::EndWithPeer()
{
    for (FOutBunch* Sent = OutRec; Sent; Sent = Sent->Next)
        Sent->bClose = 0;
    delete this;
}

UBOOL UChannel::ReceivedSequencedBunch(FInBunch& Bunch)
{
    guard(UChannel::ReceivedSequencedBunch);
    // The other end opens its next channel with this index. So it has received the closing of this one, although its
    // acknowledgement hasn't arrived.
    if (Closing && Bunch.bOpen && !AwaitsOpen)
    {
        UNetConnection* const Receiver = Connection;
        EndWithPeer();
        Receiver->DispatchBunch(Bunch);
        return 1;
    }
    if (Bunch.bReliable)
        Connection->NoteDelivery(ChIndex, Bunch.ChSequence);
    AwaitsOpen &= !Bunch.bOpen;
    if (!IsTargetOf(Bunch))
        return 0;
    // An empty bunch has no data to deliver: it closes the channel, or only fills a gap in the sequence.
    if (!Closing && Bunch.GetNumBits())
        ReceivedBunch(Bunch);
    if (!Bunch.bClose)
        return 0;
    if (InQueue)
        GNull->Logf(TEXT("Close Anomaly %i / %i"), Bunch.ChSequence, InQueue->ChSequence);
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Channel %i got close-notify"), ChIndex);
    EndWithPeer();
    return 1;
    unguard;
}

void UChannel::AssertInSequenced()
{
    for (const FInBunch* In = InQueue; In && In->Next; In = In->Next)
        checktext(In->Next->ChSequence > In->ChSequence, "In->Next->ChSequence>In->ChSequence");
}

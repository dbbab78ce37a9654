// Receives packets. They are untrusted: unreadable parts are ignored and change nothing.

#include <bit>

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// Restores a full sequence number from its low bits: the candidate closest to Reference.
static INT RestoreSequence(DWORD Value, INT Reference, INT Modulus)
{
    return Reference - Modulus / 2 + ((INT(Value) - Reference + Modulus / 2) & (Modulus - 1));
}

void UNetConnection::ReceivedRawPacket(void* Data, INT Count)
{
    guard(UNetConnection::ReceivedRawPacket);
    const BYTE* Bytes = static_cast<const BYTE*>(Data);
    if (!GNull->IsDiscarding())
        GNull->Logf(NAME_DevNetTraffic, TEXT("%03i: Received %i"),
                    INT(SQWORD(appSeconds().GetDouble() * 1000) % 1000), Count);
    InPacketCount++;
    InByteCount += Count + LowLevelOverhead;
    if (Count < 1)
        GNull->Logf(TEXT("Received zero-size packet"));
    else if (!Bytes[Count - 1])
        GNull->Logf(TEXT("Packet missing trailing 1"));
    else
    {
        FBitReader Reader(Bytes, Count * 8 - 8 + std::bit_width(Bytes[Count - 1]) - 1);
        ReceivedPacket(Reader);
    }
    unguard;
}

// Returns whether the packet has not been received before. Late packets are accepted, duplicates aren't.
static UBOOL RegisterPacket(UNetConnection& Connection, INT PacketId)
{
    const auto GetWord = [&](INT Id) -> DWORD&
    { return Connection.ReceivedPackets[(Id & (MAX_PACKETID - 1)) / 32]; };
    const auto GetBit = [](INT Id) { return DWORD(1) << (Id & 31); };
    if (PacketId > Connection.LastInPacketId)
    {
        Connection.InLossCount += PacketId - Connection.LastInPacketId - 1;
        while (Connection.LastInPacketId < PacketId)
        {
            Connection.LastInPacketId++;
            GetWord(Connection.LastInPacketId) &= ~GetBit(Connection.LastInPacketId);
        }
    }
    else
        Connection.InOrderCount++;
    const UBOOL IsNew = !(GetWord(PacketId) & GetBit(PacketId));
    GetWord(PacketId) |= GetBit(PacketId);
    return IsNew;
}

void UNetConnection::ReceivedPacket(FBitReader& Reader)
{
    guard(UNetConnection::ReceivedPacket);
    AssertValid();
    const INT PacketId = RestoreSequence(Reader.ReadInt(MAX_PACKETID), LastInPacketId, MAX_PACKETID);
    if (Reader.IsError())
    {
        GNull->Logf(TEXT("Packet too small"));
        return;
    }
    // while the connection is closing, messages don't reset the time-out
    if (!Channels[0] || !Channels[0]->Closing)
        RecvTime = Driver->NetTime.GetDouble();
    const UBOOL IsNew = RegisterPacket(*this, PacketId);
    SendAck(PacketId, 1);
    while (IsNew && !Reader.AtEnd() && State != USOCK_Closed)
        if (!(Reader.ReadBit() ? ReceivedAck(Reader) : ReceivedBunch(Reader, PacketId)))
            return;
    unguard;
}

// ---- Acknowledgements --------------------------------------------------------------------------------------

// Reads an acknowledgement. All earlier packets that weren't acknowledged count as lost.
UBOOL UNetConnection::ReceivedAck(FBitReader& Reader)
{
    const INT Start = Reader.GetPosBits() - 1;
    const INT AckPacketId = RestoreSequence(Reader.ReadInt(MAX_PACKETID), LastAckedPacketId, MAX_PACKETID);
    if (Reader.IsError())
    {
        GNull->Logf(TEXT("Bunch missing ack"));
        return 0;
    }
    if (AckPacketId < 0 || AckPacketId >= NextOutPacketId)
        return 1;
    const FLOAT Size = (Reader.GetPosBits() - Start) / 8.f;
    while (LastAckedPacketId < AckPacketId - 1)
    {
        const INT NakPacketId = ++LastAckedPacketId;
        GNull->Logf(NAME_DevNetTraffic, TEXT("   Received virtual nak %i (%.1f)"), NakPacketId, Size);
        ReceivedNak(NakPacketId);
        OutLossCount++;
    }
    LastAckedPacketId = Max(LastAckedPacketId, AckPacketId);

    if (SendTimeIds[AckPacketId % NumSendTimes] == AckPacketId)
    {
        LagSum += Driver->NetTime.GetDouble() - SendTimes[AckPacketId % NumSendTimes] - FrameDelta / 2;
        LagSampleCount++;
    }
    GNull->Logf(NAME_DevNetTraffic, TEXT("   Received ack %i (%.1f)"), AckPacketId, Size);
    ForEachChannel([&](UChannel* Channel) { Channel->ReceivedAck(AckPacketId); });
    for (FOutBunch** Link = &Placeholders; *Link;)
        if ((*Link)->PacketId == AckPacketId)
        {
            delete std::exchange(*Link, (*Link)->Next);
            NumPlaceholders--;
        }
        else
            Link = &(*Link)->Next;
    return 1;
}

void UNetConnection::ReceivedNak(INT NakPacketId)
{
    guard(UNetConnection::ReceivedNak);
    ForEachChannel(
        [&](UChannel* Channel)
        {
            Channel->ReceivedNak(NakPacketId);
            if (Channel->OpenedInPacket != NakPacketId)
                return;
            // An actor that is sent only once has a channel with a single, unreliable bunch of data.
            // Normally, the channel closes when this bunch is acknowledged. If the bunch is lost, no
            // acknowledgement will arrive, so the channel is closed here. The server then sends the actor
            // again on a new channel.
            if (Channel->UnreliableOpen && !Channel->OpenAcknowledged)
                delete Channel;
            else
                Channel->ReceivedAcks();
        });
    for (FOutBunch* Bunch = Placeholders; Bunch; Bunch = Bunch->Next)
        if (Bunch->PacketId == NakPacketId)
            SendRawBunch(*Bunch, 0);
    unguard;
}

// ---- Bunches of channel data -------------------------------------------------------------------------------

// Reads a bunch and delivers it to its channel. Returns 0 if the rest of the packet is unreadable.
UBOOL UNetConnection::ReceivedBunch(FBitReader& Reader, INT PacketId)
{
    const INT Start = Reader.GetPosBits() - 1;
    FInBunch Bunch(this);
    Bunch.PacketId = PacketId;
    Bunch.ReadHeader(Reader);
    if (Bunch.bReliable)
        Bunch.ChSequence = RestoreSequence(Bunch.ChSequence, InReliable[Bunch.ChIndex], MAX_CHSEQUENCE);
    const INT SizeBits = Reader.ReadInt(MaxPacket * 8);
    const INT HeaderEnd = Reader.GetPosBits();
    if (Reader.IsError())
    {
        GNull->Logf(TEXT("Bunch header overflowed"));
        return 0;
    }
    Bunch.SetData(Reader, SizeBits);
    if (Reader.IsError())
    {
        GNull->Logf(TEXT("Bunch data overflowed (%i %i+%i/%i)"), Start, HeaderEnd, SizeBits,
                    Reader.GetNumBits());
        return 0;
    }
    const FLOAT HeaderSize = (HeaderEnd - Start) / 8.f, Size = SizeBits / 8.f;
    if (Bunch.bReliable)
        GNull->Logf(NAME_DevNetTraffic, TEXT("   Reliable Bunch, Channel %i Sequence %i: Size %.1f+%.1f"),
                    Bunch.ChIndex, Bunch.ChSequence, HeaderSize, Size);
    else
        GNull->Logf(NAME_DevNetTraffic, TEXT("   Unreliable Bunch, Channel %i: Size %.1f+%.1f"),
                    Bunch.ChIndex, HeaderSize, Size);
    return DispatchBunch(Bunch);
}

// Returns whether an unreliable bunch can be delivered. If its channel exists, the channel must be open, and
// the bunch must not be a late one from an earlier channel with the same index. If there is no such channel,
// the bunch must both open and close a new one: it is then the only bunch of that channel.
static UBOOL IsWanted(const FInBunch& Bunch, const UChannel* Channel)
{
    if (!Channel)
        return Bunch.bOpen && Bunch.bClose;
    return Channel->OpenedInPacket != INDEX_NONE && Channel->IsTargetOf(Bunch);
}

UBOOL UNetConnection::DispatchBunch(FInBunch& Bunch)
{
    const INT ChIndex = Bunch.ChIndex;
    UChannel* Channel = Channels[ChIndex];
    if (!Channel && !Channels[0] && (ChIndex != 0 || Bunch.ChType != CHTYPE_Control || HasEnded()))
    {
        GNull->Logf(TEXT("Received bunch before connected"));
        return 0;
    }
    if (Bunch.bReliable && Bunch.ChSequence <= InReliable[ChIndex])
    {
        GNull->Logf(NAME_DevNetTraffic, TEXT("      Received outdated bunch (Current Sequence %i)"),
                    InReliable[ChIndex]);
        return 1;
    }
    if (!Bunch.bReliable && !IsWanted(Bunch, Channel))
    {
        GNull->Logf(NAME_DevNetTraffic,
                    TEXT("      Received unreliable bunch before open (Current Sequence %i)"),
                    InReliable[ChIndex]);
        return 1;
    }
    if (!Channel)
    {
        // No channel with this index is open, so the next bunch should open a new channel. If it doesn't, it
        // is a late bunch of the last channel with this index, which is closed already.
        const UBOOL IsLate = Bunch.ChSequence == InReliable[ChIndex] + 1 && !Bunch.bOpen;
        if (Bunch.bReliable && (IsLate || Bunch.ChType == CHTYPE_None))
        {
            SkipSequence(ChIndex, Bunch.ChSequence);
            return 1;
        }
        if (!UChannel::IsKnownChannelType(Bunch.ChType))
        {
            GNull->Logf(TEXT("Connection unknown channel type (%i)"), Bunch.ChType);
            return 0;
        }
        Channel = AcceptChannel(Bunch);
        if (!Channel)
            return 1;
        Channel->AwaitsOpen = 1;
    }
    if (Bunch.bOpen)
    {
        Channel->OpenAcknowledged = 1;
        Channel->OpenedInPacket = Bunch.PacketId;
    }
    Channel->ReceivedRawBunch(Bunch);
    InBunchCount++;
    return 1;
}

// Opens this end of a channel that the other end has opened, if the level accepts it.
UChannel* UNetConnection::AcceptChannel(const FInBunch& Bunch)
{
    const INT ChIndex = Bunch.ChIndex;
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Bunch Create %i: ChType %i"), ChIndex, Bunch.ChType);
    UChannel* Channel = CreateChannel(EChannelType(Bunch.ChType), 0, ChIndex);
    if (Driver->NotifyTarget->NotifyAcceptingChannel(Channel))
        return Channel;
    Channel->Close();
    FlushNet();
    delete Channel;
    if (Bunch.bReliable)
        SkipSequence(ChIndex, Bunch.ChSequence);
    if (ChIndex == 0)
    {
        GNull->Logf(TEXT("Channel 0 create failed"));
        State = USOCK_Closed;
    }
    return nullptr;
}

// ---- Sequence numbers of closed channels -------------------------------------------------------------------

// Maximum length of the lists SkippedAhead and Placeholders. Both contain what is left of closed channels.
//
// A channel's data is sent in pieces, called bunches. Reliable bunches have sequence numbers, and the
// receiver handles them in this order. When a channel is closed, the next channel with the same index
// continues its numbers. So the receiver still needs all numbers of the closed channel, but no longer the
// data:
// - SkippedAhead contains numbers that this end has received, while an earlier number is still
//   missing.
// - Placeholders contains bunches that this end has sent, until the other end has acknowledged
//   them. Their data was removed, and only their numbers are left.
// With a correct peer, both lists stay short. If one of them gets longer than this, the connection is closed.
constexpr INT MAX_HELD_SEQUENCES = 4096;

void UNetConnection::NoteDelivery(INT ChIndex, INT ChSequence)
{
    InReliable[ChIndex] = ChSequence;
    while (SkippedAhead.Num() && SkippedAhead.RemoveItem({ChIndex, InReliable[ChIndex] + 1}))
        InReliable[ChIndex]++;
}

void UNetConnection::SkipSequence(INT ChIndex, INT ChSequence)
{
    if (ChSequence == InReliable[ChIndex] + 1)
        NoteDelivery(ChIndex, ChSequence);
    else if (ChSequence > InReliable[ChIndex])
        SkippedAhead.AddUnique({ChIndex, ChSequence});
    if (SkippedAhead.Num() > MAX_HELD_SEQUENCES)
        State = USOCK_Closed;
}

// Called for each sent bunch of a channel that is being destroyed. If the other end hasn't acknowledged the
// bunch yet, this function removes its data, and keeps the rest as a placeholder with the same sequence
// number. If the bunch was lost, the placeholder is sent instead, because the other end waits for each
// sequence number.
void UNetConnection::KeepPlaceholder(FOutBunch* Bunch)
{
    if (Bunch->ReceivedAck || AckInternally || State == USOCK_Closed)
    {
        delete Bunch;
        return;
    }
    FBitWriterMark().Pop(*Bunch);
    Bunch->Channel = nullptr;
    Bunch->ChType = CHTYPE_None;
    Bunch->bOpen = 0;
    Bunch->Next = std::exchange(Placeholders, Bunch);
    if (++NumPlaceholders > MAX_HELD_SEQUENCES)
        State = USOCK_Closed;
}

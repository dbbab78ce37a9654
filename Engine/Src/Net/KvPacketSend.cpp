// Sends packets. A packet consists of its number, then acknowledgements and bunches (the data units of
// channels), and finally a 1 bit that marks the end.

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

void UNetConnection::InitOut()
{
    Out = FBitWriter(MaxPacket * 8);
}

// Makes room for SizeBits more bits in the current packet. If they don't fit, sends this packet and starts a
// new one. Call this before you write an acknowledgement or a bunch, which is the data unit of a channel.
void UNetConnection::PreSend(INT SizeBits)
{
    guard(UNetConnection::PreSend);
    const auto Fits = [&] { return Out.GetNumBits() + SizeBits + MAX_PACKET_TRAILER_BITS <= MaxPacket * 8; };
    if (!Fits())
        FlushNet();
    if (!Out.GetNumBits())
    {
        Out.WriteInt(NextOutPacketId, MAX_PACKETID);
        checktext(Out.GetNumBits() <= MAX_PACKET_HEADER_BITS, "Out.GetNumBits()<=MAX_PACKET_HEADER_BITS");
    }
    if (!Fits())
        GError->Logf(TEXT("PreSend overflowed: %i+%i>%i"), Out.GetNumBits(), SizeBits, MaxPacket * 8);
    unguard;
}

void UNetConnection::PostSend()
{
    checktext(Out.GetNumBits() <= MaxPacket * 8, "Out.GetNumBits()<=MaxPacket*8");
    if (Out.GetNumBits() + MAX_PACKET_TRAILER_BITS >= MaxPacket * 8)
        FlushNet();
}

// ---- Acknowledgements --------------------------------------------------------------------------------------

// Acknowledges a received packet. Each acknowledgement is sent twice, in different packets.
void UNetConnection::SendAck(INT AckPacketId, UBOOL FirstTime)
{
    guard(UNetConnection::SendAck);
    if (AckInternally)
        return;
    if (FirstTime)
    {
        PurgeAcks();
        PendingAcks.AddItem(AckPacketId);
    }
    PreSend(1 + appCeilLogTwo(MAX_PACKETID));
    Out.WriteBit(1);
    Out.WriteInt(AckPacketId, MAX_PACKETID);
    MergeAllowed = 0;
    PostSend();
    unguard;
}

void UNetConnection::PurgeAcks()
{
    // RepeatAcks lists the acknowledgements that were sent once and must be sent a second time. The loop
    // works on a copy of the list, and RepeatAcks itself is emptied. This is necessary because SendAck can
    // finish the current packet. The acknowledgements in that packet are then added to RepeatAcks, and must
    // stay there until the next call.
    const TArray<INT> Acks = std::exchange(RepeatAcks, {});
    for (const INT PacketId : Acks)
        SendAck(PacketId, 0);
}

// ---- Bunches of channel data -------------------------------------------------------------------------------

// Writes the header of a bunch, which is the data unit of a channel. The last field of the header contains
// the length of the bunch's data. Returns the position of this field, so that SendAddition can replace the
// length when it adds data to the bunch.
static FBitWriterMark WriteHeader(FBitWriter& Header, const FOutBunch& Bunch, INT MaxPacket)
{
    FBitWriterMark().Pop(Header);
    Header.WriteBit(0);
    Header.WriteBit(Bunch.bOpen || Bunch.bClose);
    if (Bunch.bOpen || Bunch.bClose)
    {
        Header.WriteBit(Bunch.bOpen);
        Header.WriteBit(Bunch.bClose);
    }
    Header.WriteBit(Bunch.bReliable);
    Header.WriteInt(Bunch.ChIndex, MAX_CHANNELS);
    if (Bunch.bReliable)
        Header.WriteInt(Bunch.ChSequence, MAX_CHSEQUENCE);
    if (Bunch.bReliable || Bunch.bOpen)
        Header.WriteInt(Bunch.ChType, MAX_CHANNEL_TYPES);
    const FBitWriterMark Length(Header);
    Header.WriteInt(Bunch.GetNumBits(), MaxPacket * 8);
    checktext(!Header.IsError(), "!Header.IsError()");
    return Length;
}

INT UNetConnection::SendRawBunch(FOutBunch& Bunch, UBOOL Merge)
{
    guard(UNetConnection::SendRawBunch);
    checktext(!Bunch.ReceivedAck, "!Bunch.ReceivedAck");
    checktext(!Bunch.IsError(), "!Bunch.IsError()");
    OutBunchCount++;
    HeaderLength = WriteHeader(Header, Bunch, MaxPacket);
    PreSend(Header.GetNumBits() + Bunch.GetNumBits());
    BunchWritten = 1;
    MergeAllowed = Merge;
    Bunch.PacketId = NextOutPacketId;
    Bunch.SentTime = Driver->NetTime.GetDouble();
    MergeStart = FBitWriterMark(Out);
    Out.SerializeBits(Header.GetData(), Header.GetNumBits());
    Out.SerializeBits(Bunch.GetData(), Bunch.GetNumBits());
    PostSend();
    MergeEnd = FBitWriterMark(Out);
    return Bunch.PacketId;
    unguard;
}

// Adds data to the packet's last bunch. Header still contains that bunch's header, in which only the length
// changes. The data that is already in the packet is moved only if the new header is longer.
INT UNetConnection::SendAddition(FOutBunch& Last, BYTE* Addition, INT BitCount)
{
    const INT Start = MergeStart.GetNumBits();
    HeaderLength.Pop(Header);
    Header.WriteInt(Last.GetNumBits(), MaxPacket * 8);
    if (Start + Header.GetNumBits() + Last.GetNumBits() != Out.GetNumBits() + BitCount)
    {
        MergeStart.Pop(Out);
        OutBunchCount--;
        return SendRawBunch(Last, 1);
    }
    appCopyBits(Out.GetData(), Start, Header.GetData(), 0, Header.GetNumBits());
    Out.SerializeBits(Addition, BitCount);
    PostSend();
    MergeEnd = FBitWriterMark(Out);
    return Last.PacketId;
}

void UNetConnection::ForbidMerge()
{
    MergeAllowed = 0;
    LastReliableCopy = nullptr;
}

// ---- Packet sending and network simulation -----------------------------------------------------------------

static UBOOL Happens(INT Percent)
{
    return Percent && Percent > appFrand() * 100;
}

static void Delay(UNetConnection& Connection, FBitWriter& Packet, DOUBLE DueTime)
{
    UNetConnection::DelayedPacket& Delayed = Connection.DelayedPackets(Connection.DelayedPackets.Add());
    Delayed.Data.Add(Packet.GetNumBytes());
    appMemcpy(Delayed.Data.GetData(), Packet.GetData(), Packet.GetNumBytes());
    Delayed.DueTime = DueTime;
}

static void SendDelayed(UNetConnection& Connection, INT Index)
{
    TArray<BYTE> Data = std::move(Connection.DelayedPackets(Index).Data);
    Connection.DelayedPackets.Remove(Index);
    Connection.LowLevelSend(Data.GetData(), Data.Num());
}

// Simulates a bad network connection as the command line requests. Only the first of these settings that is
// set has an effect: PktOrder, PktLag, PktDup. Each of them can be combined with PktLoss.
static void SendWithSimulation(UNetConnection& Connection, FBitWriter& Packet)
{
    const INT Loss = Connection.PktLoss;
    if (Connection.PktOrder)
    {
        Delay(Connection, Packet, 0);
        for (INT i = Connection.DelayedPackets.Num() - 1; i >= 0; i--)
            if (appFrand() > 0.5f)
            {
                if (Happens(Loss))
                    Connection.DelayedPackets.Remove(i);
                else
                    SendDelayed(Connection, i);
            }
    }
    else if (Connection.PktLag)
    {
        if (!Happens(Loss))
            Delay(Connection, Packet, appSeconds().GetDouble() + Connection.PktLag / 1000.0);
    }
    else
    {
        if (!Happens(Loss))
            Connection.LowLevelSend(Packet.GetData(), Packet.GetNumBytes());
        if (Happens(Connection.PktDup))
            Connection.LowLevelSend(Packet.GetData(), Packet.GetNumBytes());
    }
}

void UNetConnection::SendDuePackets()
{
    const DOUBLE Now = appSeconds().GetDouble();
    for (INT i = 0; PktLag && i < DelayedPackets.Num();)
        if (DelayedPackets(i).DueTime <= Now)
            SendDelayed(*this, i);
        else
            i++;
}

void UNetConnection::FlushNet()
{
    guard(UNetConnection::FlushNet);
    checktext(!Out.IsError(), "!Out.IsError()");
    MergeEnd = FBitWriterMark();
    BunchWritten = 0;
    const DOUBLE Now = Driver->NetTime.GetDouble();
    if (Out.GetNumBits() || Now - SendTime > Driver->KeepAliveTime)
    {
        if (!Out.GetNumBits())
            PreSend(0);
        Out.WriteBit(1);
        SendWithSimulation(*this, Out);
        SendTimeIds[NextOutPacketId % NumSendTimes] = NextOutPacketId;
        SendTimes[NextOutPacketId % NumSendTimes] = Now;
        NextOutPacketId++;
        OutPacketCount++;
        SendTime = Now;
        const INT Bytes = Out.GetNumBytes() + LowLevelOverhead;
        SendDebt += Bytes;
        OutByteCount += Bytes;
        FBitWriterMark().Pop(Out);
    }
    RepeatAcks += PendingAcks;
    PendingAcks.Empty();
    unguard;
}

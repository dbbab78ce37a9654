// Bunches: the pieces of data that network channels send and receive. Names and objects in them are
// serialised by the connection's package map.

#include "Net/KvBunch.h"

#include "Net/KvChannel.h"

FOutBunch::FOutBunch(UChannel* InChannel, UBOOL bInClose)
    : FBitWriter(InChannel->Connection->MaxPacket * 8 - MAX_PACKET_HEADER_BITS - MAX_BUNCH_HEADER_BITS -
                 MAX_PACKET_TRAILER_BITS)
    , Channel(InChannel)
    , ChIndex(InChannel->ChIndex)
    , ChType(InChannel->ChType)
    , bClose(BYTE(bInClose))
{
    checktext(!Channel->Closing, "!Channel->Closing");
    checktext(Channel->Connection->Channels[Channel->ChIndex] == Channel,
              "Channel->Connection->Channels[Channel->ChIndex]==Channel");
    // The last place in the buffer of unacknowledged bunches is reserved for the bunch that closes the
    // channel.
    if (Channel->NumOutRec >= RELIABLE_BUFFER - 1 + bClose)
        SetOverflowed();
}

FArchive& FOutBunch::operator<<(FName& Name)
{
    Channel->Connection->PackageMap->SerializeName(*this, Name);
    return *this;
}

FArchive& FOutBunch::operator<<(UObject*& Object)
{
    Channel->Connection->PackageMap->SerializeObject(*this, UObject::StaticClass(), Object);
    return *this;
}

void FInBunch::ReadHeader(FBitReader& Packet)
{
    if (Packet.ReadBit())
    {
        bOpen = Packet.ReadBit();
        bClose = Packet.ReadBit();
    }
    bReliable = Packet.ReadBit();
    ChIndex = Packet.ReadInt(MAX_CHANNELS);
    if (bReliable)
        ChSequence = Packet.ReadInt(MAX_CHSEQUENCE);
    if (bReliable || bOpen)
        ChType = Packet.ReadInt(MAX_CHANNEL_TYPES);
}

FArchive& FInBunch::operator<<(FName& Name)
{
    Connection->PackageMap->SerializeName(*this, Name);
    return *this;
}

FArchive& FInBunch::operator<<(UObject*& Object)
{
    Connection->PackageMap->SerializeObject(*this, UObject::StaticClass(), Object);
    return *this;
}

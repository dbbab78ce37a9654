#pragma once
// Bunches: the units of channel data that packets carry.

#include "KvBitStream.h"
#include "KvEngineTypes.h"

class UChannel;

// Constants of the packet format. Both ends must agree on them.
constexpr INT MAX_CHANNELS = 1023;
constexpr INT MAX_CHSEQUENCE = 1024; // sequence numbers of reliable bunches are sent modulo this,
constexpr INT MAX_PACKETID = 16384;  // and packet numbers modulo this
constexpr INT MAX_CHANNEL_TYPES = 8;
constexpr INT RELIABLE_BUFFER = 128; // maximum number of unacknowledged bunches of a channel
constexpr INT MAX_PACKET_HEADER_BITS = 16, MAX_BUNCH_HEADER_BITS = 64, MAX_PACKET_TRAILER_BITS = 1;

// A piece of a channel's data to send. A reliable bunch is kept until it is acknowledged.
class ENGINE_API FOutBunch : public FBitWriter
{
public:
    FOutBunch* Next = nullptr;
    UChannel* Channel = nullptr;
    DOUBLE SentTime = 0;
    UBOOL ReceivedAck = 0;
    INT ChIndex = 0;
    INT ChType = 0;
    INT ChSequence = 0;
    INT PacketId = 0; // the packet in which it was last sent
    BYTE bOpen = 0, bClose = 0, bReliable = 0;

    FOutBunch() : FBitWriter(0) {}
    FOutBunch(UChannel* InChannel, UBOOL bInClose);

    // Names and objects are sent as their indices in the connection's package map.
    using FBitWriter::operator<<;
    FArchive& operator<<(FName& Name) override;
    FArchive& operator<<(UObject*& Object) override;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("FOutBunch")); }
};

// A received bunch.
class ENGINE_API FInBunch : public FBitReader
{
public:
    INT PacketId = 0;
    FInBunch* Next = nullptr;
    UNetConnection* Connection;
    INT ChIndex = 0;
    INT ChType = 0;
    INT ChSequence = 0;
    BYTE bOpen = 0, bClose = 0, bReliable = 0;

    explicit FInBunch(UNetConnection* InConnection) : Connection(InConnection) {}

    // Reads the header up to the data's length. ChSequence is still the low part of the sequence number, as
    // sent.
    void ReadHeader(FBitReader& Packet);

    using FBitReader::operator<<;
    FArchive& operator<<(FName& Name) override;
    FArchive& operator<<(UObject*& Object) override;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("FInBunch")); }
};

#pragma once
// Bunches: pieces of a channel's data. A packet carries one or more of them.

#include "Base/KvBitStream.h"
#include "KvEngineTypes.h"

class UChannel;

// Constants of the network's packet format. Client and server must use the same values.
constexpr INT MAX_CHANNELS = 1023;
constexpr INT MAX_CHSEQUENCE = 1024; // packets store the sequence numbers of reliable bunches modulo this
constexpr INT MAX_PACKETID = 16384;  // packets store packet numbers modulo this
constexpr INT MAX_CHANNEL_TYPES = 8;
constexpr INT RELIABLE_BUFFER = 128; // maximum number of unacknowledged bunches of a channel
constexpr INT MAX_PACKET_HEADER_BITS = 16, MAX_BUNCH_HEADER_BITS = 64, MAX_PACKET_TRAILER_BITS = 1;

// A bunch to send. Its channel keeps a reliable bunch until the other end has acknowledged it.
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
    INT PacketId = 0; // number of the packet that last contained the bunch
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

    // Reads the bunch's header from a packet, up to the length of the data. ChSequence gets only the low bits
    // of the sequence number, because packets contain no more.
    void ReadHeader(FBitReader& Packet);

    using FBitReader::operator<<;
    FArchive& operator<<(FName& Name) override;
    FArchive& operator<<(UObject*& Object) override;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("FInBunch")); }
};

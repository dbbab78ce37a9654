#pragma once
// Bunches: the pieces that travel in packets.

#include "KvBitStream.h"
#include "KvEngineTypes.h"

class UChannel;

// Sizes that the format of packets rests on
constexpr INT MAX_CHANNELS = 1023;
constexpr INT MAX_CHSEQUENCE = 1024; // numbers of reliable bunches travel modulo this,
constexpr INT MAX_PACKETID = 16384;  // those of packets modulo this
constexpr INT MAX_CHANNEL_TYPES = 8;
constexpr INT RELIABLE_BUFFER = 128; // bunches that a channel may hold until they are acknowledged
constexpr INT MAX_PACKET_HEADER_BITS = 16, MAX_BUNCH_HEADER_BITS = 64, MAX_PACKET_TRAILER_BITS = 1;

// A piece of a channel's data that is being sent. A reliable one is kept until the other end has it.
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
    INT PacketId = 0; // of the packet that it left in last
    BYTE bOpen = 0, bClose = 0, bReliable = 0;

    FOutBunch() : FBitWriter(0) {}
    FOutBunch(UChannel* InChannel, UBOOL bInClose);

    // Names and objects go as the connection's package map numbers them.
    using FBitWriter::operator<<;
    FArchive& operator<<(FName& Name) override;
    FArchive& operator<<(UObject*& Object) override;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("FOutBunch")); }
};

// One that has come.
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

    // Reads what stands in a packet before the data's length. ChSequence is still what travels: a remainder.
    void ReadHeader(FBitReader& Packet);

    using FBitReader::operator<<;
    FArchive& operator<<(FName& Name) override;
    FArchive& operator<<(UObject*& Object) override;

    static void* operator new(size_t Size) { return appMalloc(DWORD(Size), TEXT("FInBunch")); }
};

#pragma once
// Streams of single bits, in the order of network packets: bit n is the bit 1 << (n & 7) of byte n >> 3, and
// numbers begin with their lowest bit.
//
// An operation that doesn't fit sets the stream's error flag and transfers nothing. Later operations that fit
// still work, so test the flag once at the end.

#include "Base/KvTemplate.h"

// Copies bits between any two positions. Bits around those written keep their values, and bytes that hold
// none of the bits are not touched.
CORE_API void appCopyBits(BYTE* Dest, INT DestBit, const BYTE* Src, INT SrcBit, INT BitCount);

// Appends bits to a packet of bounded size.
class CORE_API FBitWriter : public FArchive
{
public:
    explicit FBitWriter(INT MaxBits);

    // Append data to the packet
    void Serialize(void* Src, INT LengthBytes) override;
    void SerializeBits(void* Src, INT LengthBits) override;
    void SerializeInt(DWORD& Value, DWORD ValueMax) override { WriteInt(Value, ValueMax); }
    void WriteInt(DWORD Value, DWORD ValueMax); // writes as many bits as values below ValueMax need
    void WriteBit(BYTE Bit);

    // The bits written so far
    BYTE* GetData() { return Buffer.GetData(); }
    INT GetNumBits() const { return Num; }
    INT GetNumBytes() const { return (Num + 7) >> 3; }
    void SetOverflowed() { ArIsError = 1; }

private:
    friend class FBitWriterMark;
    UBOOL Fits(SQWORD LengthBits);
    void AppendBit(UBOOL Bit);

    TArray<BYTE> Buffer; // the packet's bytes; all bits from Num on are zero
    INT Num = 0;
    INT Max;
};

// Remembers a writer's position, so that everything written after it can be removed.
class CORE_API FBitWriterMark
{
public:
    FBitWriterMark() = default;
    explicit FBitWriterMark(const FBitWriter& Writer) : Overflowed(Writer.IsError()), Num(Writer.Num) {}

    INT GetNumBits() const { return Num; }
    void Pop(FBitWriter& Writer) const;

private:
    UBOOL Overflowed = 0;
    INT Num = 0;
};

// Reads bits from a copy of a packet.
class CORE_API FBitReader : public FArchive
{
public:
    explicit FBitReader(const BYTE* Src = nullptr, INT CountBits = 0);

    // Fills this reader with the next CountBits bits of Src, and moves Src behind them. If Src has fewer than
    // CountBits bits left, sets the error flag of Src and leaves this reader empty.
    void SetData(FBitReader& Src, INT CountBits);

    // Read the next data of the packet
    void Serialize(void* Dest, INT LengthBytes) override;
    void SerializeBits(void* Dest, INT LengthBits) override;
    void SerializeInt(DWORD& Value, DWORD ValueMax) override;
    DWORD ReadInt(DWORD ValueMax);
    BYTE ReadBit();

    // The packet's data, and the reader's position in it
    UBOOL AtEnd() override { return ArIsError || Pos == Num; }
    BYTE* GetData() { return Buffer.GetData(); }
    INT GetNumBits() const { return Num; }
    INT GetNumBytes() const { return (Num + 7) >> 3; }
    INT GetPosBits() const { return Pos; }
    void SetOverflowed() { ArIsError = 1; }

private:
    TArray<BYTE> Buffer;
    INT Num;
    INT Pos = 0;
};

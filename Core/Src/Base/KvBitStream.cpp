#include <bit>

#include "Core.h"

// Returns 1 to 32 bits from any bit position. Reads only the bytes that contain them.
static DWORD GatherBits(const BYTE* Src, INT SrcBit, INT BitCount)
{
    Src += SrcBit >> 3;
    DWORD Bits = *Src >> (SrcBit & 7);
    for (INT Num = 8 - (SrcBit & 7); Num < BitCount; Num += 8)
        Bits |= DWORD(*++Src) << Num;
    return Bits & (0xFFFFFFFF >> (32 - BitCount));
}

// Replaces BitCount bits of the byte Dest, from bit DestBit on.
static void MergeBits(BYTE& Dest, INT DestBit, DWORD Bits, INT BitCount)
{
    const INT Mask = ((1 << BitCount) - 1) << DestBit;
    Dest = BYTE((Dest & ~Mask) | Bits << DestBit);
}

// Copies bytes from a source that begins in the middle of a byte, at its bit Shift (1 to 7).
static void CopyShifted(BYTE* Dest, const BYTE* Src, INT Shift, INT Bytes)
{
    INT i = 0;
    for (; i + 16 <= Bytes; i += 16) // the compiler turns the loop over four words into vector instructions
    {
        // Copies 16 bytes at a time, as four 32-bit words. Each word is shifted to the right, which leaves a
        // gap of Shift bits at its upper end. The missing bits are the lowest bits of the next source byte.
        // To get them, Following contains the four words that begin one byte later in the source. Each of
        // them has the next source byte at its upper end. Shifting it to the left by 8 - Shift bits moves the
        // missing bits into the gap.
        //
        // After shifting, both words contain the same source bits at the same positions, or zeros. So OR can
        // combine them.
        DWORD Words[4], Following[4];
        std::memcpy(Words, Src + i, sizeof(Words));
        std::memcpy(Following, Src + i + 1, sizeof(Following));
        for (INT Word = 0; Word < 4; Word++)
            Words[Word] = Words[Word] >> Shift | Following[Word] << (8 - Shift);
        std::memcpy(Dest + i, Words, sizeof(Words));
    }
    for (; i < Bytes; i++)
        Dest[i] = BYTE(Src[i] >> Shift | Src[i + 1] << (8 - Shift));
}

void appCopyBits(BYTE* Dest, INT DestBit, const BYTE* Src, INT SrcBit, INT BitCount)
{
    if (BitCount <= 0)
        return;
    Dest += DestBit >> 3;
    DestBit &= 7;
    if (DestBit || BitCount <= 8) // copies the bits before the first whole byte, or all if they are few
    {
        const INT First = Min(BitCount, 8 - DestBit);
        MergeBits(*Dest++, DestBit, GatherBits(Src, SrcBit, First), First);
        SrcBit += First;
        BitCount -= First;
        if (!BitCount)
            return;
    }

    const INT Bytes = BitCount >> 3;
    const INT Shift = SrcBit & 7;
    Src += SrcBit >> 3;
    if (Shift == 0)
        appMemcpy(Dest, Src, Bytes);
    else
        CopyShifted(Dest, Src, Shift, Bytes);

    const INT Last = BitCount & 7;
    if (Last)
        MergeBits(Dest[Bytes], 0, GatherBits(Src + Bytes, Shift, Last), Last);
}

// Returns how many bits of a number are always stored, if the number is known to be below ValueMax. These are
// its lowest bits. The highest bit follows only if it can be 1.
//
// For example, the numbers below 6 have up to three bits, and the lowest two are always stored. If they are
// 00 or 01, the third bit follows, because the number can also be 4 or 5. If they are 10 or 11, the third bit
// must be 0 and is left out, because 6 and 7 aren't allowed.
static INT CountFixedBits(DWORD ValueMax)
{
    return ValueMax > 1 ? std::bit_width(ValueMax - 1) - 1 : 0;
}

// Converts a length from bytes to bits. For a negative or too large length, returns MAXINT, which no stream
// can hold.
static INT ToBits(INT LengthBytes)
{
    return DWORD(LengthBytes) <= MAXINT / 8 ? LengthBytes * 8 : MAXINT;
}

// Functions of the bit writer (FBitWriter)

FBitWriter::FBitWriter(INT MaxBits) : Max(MaxBits)
{
    const INT Size = (MaxBits + 7) >> 3;
    Buffer.Empty(Size);
    Buffer.AddZeroed(Size);
    ArNetVer |= ARCHIVE_NET_FLAG;
    ArIsSaving = ArIsPersistent = 1;
}

UBOOL FBitWriter::Fits(SQWORD LengthBits)
{
    if (LengthBits >= 0 && LengthBits <= Max - Num)
        return 1;
    ArIsError = 1;
    return 0;
}

void FBitWriter::AppendBit(UBOOL Bit)
{
    Buffer(Num >> 3) |= BYTE((Bit != 0) << (Num & 7));
    Num++;
}

void FBitWriter::SerializeBits(void* Src, INT LengthBits)
{
    if (!Fits(LengthBits))
        return;
    appCopyBits(Buffer.GetData(), Num, static_cast<const BYTE*>(Src), 0, LengthBits);
    Num += LengthBits;
}

void FBitWriter::Serialize(void* Src, INT LengthBytes)
{
    SerializeBits(Src, ToBits(LengthBytes));
}

void FBitWriter::WriteInt(DWORD Value, DWORD ValueMax)
{
    INT BitCount = CountFixedBits(ValueMax);
    if (!Fits(BitCount + (ValueMax > 1)))
        return;
    const DWORD HighBit = DWORD(1) << BitCount;
    DWORD Bits = Value & (HighBit - 1);
    if (Bits + HighBit < ValueMax)
    {
        Bits |= Value & HighBit;
        BitCount++;
    }
    BYTE* Dest = Buffer.GetData() + (Num >> 3);
    for (INT Free = 8 - (Num & 7); Bits; Bits >>= Free, Free = 8)
        *Dest++ |= BYTE(Bits << (8 - Free));
    Num += BitCount;
}

void FBitWriter::WriteBit(BYTE Bit)
{
    if (Fits(1))
        AppendBit(Bit);
}

void FBitWriterMark::Pop(FBitWriter& Writer) const
{
    BYTE* Bytes = Writer.GetData();
    if (Num & 7)
        Bytes[Num >> 3] &= (1 << (Num & 7)) - 1;
    const INT FirstWhole = (Num + 7) >> 3;
    appMemzero(Bytes + FirstWhole, Writer.GetNumBytes() - FirstWhole);
    Writer.ArIsError = Overflowed;
    Writer.Num = Num;
}

// Functions of the bit reader (FBitReader)

FBitReader::FBitReader(const BYTE* Src, INT CountBits) : Num(CountBits)
{
    const INT Size = (CountBits + 7) >> 3;
    Buffer.Empty(Size);
    Buffer.Add(Size);
    if (Src)
        appMemcpy(Buffer.GetData(), Src, Size);
    ArNetVer |= ARCHIVE_NET_FLAG;
    ArIsLoading = ArIsPersistent = 1;
}

void FBitReader::SetData(FBitReader& Src, INT CountBits)
{
    guard(FBitReader::SetData);
    if (CountBits < 0 || CountBits > Src.Num - Src.Pos)
    {
        Src.SetOverflowed();
        CountBits = 0;
    }
    Num = CountBits;
    Pos = 0;
    ArIsError = 0;
    const INT Size = (CountBits + 7) >> 3;
    Buffer.Empty(Size);
    Buffer.Add(Size);
    // SerializeBits copies the bits, and clears the unused bits of the last byte.
    Src.SerializeBits(Buffer.GetData(), CountBits);
    unguard;
}

void FBitReader::SerializeBits(void* Dest, INT LengthBits)
{
    if (LengthBits < 0 || LengthBits > Num - Pos)
    {
        ArIsError = 1;
        return;
    }
    BYTE* Bytes = static_cast<BYTE*>(Dest);
    if (LengthBits & 7)
        Bytes[LengthBits >> 3] = 0; // clears the unused bits of the last byte
    appCopyBits(Bytes, 0, Buffer.GetData(), Pos, LengthBits);
    Pos += LengthBits;
}

void FBitReader::Serialize(void* Dest, INT LengthBytes)
{
    SerializeBits(Dest, ToBits(LengthBytes));
}

void FBitReader::SerializeInt(DWORD& Value, DWORD ValueMax)
{
    const INT NumFixed = CountFixedBits(ValueMax), NumRead = Clamp(Num - Pos, 0, NumFixed);
    const DWORD HighBit = DWORD(1) << NumFixed;
    Value = NumRead ? GatherBits(Buffer.GetData(), Pos, NumRead) : 0;
    Pos += NumRead;
    if (NumRead < NumFixed)
        ArIsError = 1;
    else if (Value + HighBit < ValueMax && ReadBit())
        Value |= HighBit;
}

DWORD FBitReader::ReadInt(DWORD ValueMax)
{
    DWORD Value = 0;
    SerializeInt(Value, ValueMax);
    return Value;
}

BYTE FBitReader::ReadBit()
{
    const INT Old = Pos++;
    if (Pos > Num)
    {
        ArIsError = 1;
        return 0;
    }
    return Buffer(Old >> 3) >> (Old & 7) & 1;
}

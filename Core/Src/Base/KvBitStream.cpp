#include "Core.h"

// Returns up to eight bits from any bit position. Reads the second byte only if it holds some of these bits,
// because it may lie behind the buffer.
static DWORD GatherBits(const BYTE* Src, INT SrcBit, INT BitCount)
{
    Src += SrcBit >> 3;
    const INT Shift = SrcBit & 7;
    DWORD Bits = Src[0] >> Shift;
    if (Shift + BitCount > 8)
        Bits |= Src[1] << (8 - Shift);
    return Bits & ((1 << BitCount) - 1);
}

// Replaces BitCount bits of the byte Dest, from bit DestBit on.
static void MergeBits(BYTE& Dest, INT DestBit, DWORD Bits, INT BitCount)
{
    const INT Mask = ((1 << BitCount) - 1) << DestBit;
    Dest = BYTE((Dest & ~Mask) | Bits << DestBit);
}

void appCopyBits(BYTE* Dest, INT DestBit, const BYTE* Src, INT SrcBit, INT BitCount)
{
    if (BitCount <= 0)
        return;
    Dest += DestBit >> 3;
    DestBit &= 7;
    if (DestBit)
    {
        const INT First = Min(BitCount, 8 - DestBit);
        MergeBits(*Dest++, DestBit, GatherBits(Src, SrcBit, First), First);
        SrcBit += First;
        BitCount -= First;
    }

    const INT Bytes = BitCount >> 3;
    const INT Shift = SrcBit & 7;
    Src += SrcBit >> 3;
    if (Shift == 0)
        appMemcpy(Dest, Src, Bytes);
    else
    {
        INT i = 0;
        for (DWORD Bits; i + 4 <= Bytes; i += 4) // copies four bytes at once; the loop below copies the rest
        {
            std::memcpy(&Bits, Src + i, sizeof(Bits));
            Bits = Bits >> Shift | DWORD(Src[i + 4]) << (32 - Shift);
            std::memcpy(Dest + i, &Bits, sizeof(Bits));
        }
        for (; i < Bytes; i++)
            Dest[i] = BYTE(Src[i] >> Shift | Src[i + 1] << (8 - Shift));
    }

    const INT Last = BitCount & 7;
    if (Last)
        MergeBits(Dest[Bytes], 0, GatherBits(Src + Bytes, Shift, Last), Last);
}

// The bit writer

FBitWriter::FBitWriter(INT MaxBits) : Max(MaxBits)
{
    Buffer.AddZeroed((MaxBits + 7) >> 3);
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
    const BYTE* Bytes = static_cast<const BYTE*>(Src);
    if (LengthBits == 1)
    {
        AppendBit(*Bytes & 1);
        return;
    }
    appCopyBits(Buffer.GetData(), Num, Bytes, 0, LengthBits);
    Num += LengthBits;
}

void FBitWriter::Serialize(void* Src, INT LengthBytes)
{
    if (!Fits(SQWORD(LengthBytes) * 8))
        return;
    appCopyBits(Buffer.GetData(), Num, static_cast<const BYTE*>(Src), 0, LengthBytes * 8);
    Num += LengthBytes * 8;
}

void FBitWriter::WriteInt(DWORD Value, DWORD ValueMax)
{
    if (!Fits(appCeilLogTwo(ValueMax)))
        return;
    // A bit that would lift the value to ValueMax or beyond is always 0, so it isn't sent.
    DWORD Sent = 0;
    INT Count = 0;
    for (DWORD Mask = 1; Mask && Sent + Mask < ValueMax; Mask *= 2, Count++)
        Sent |= Value & Mask;
    appCopyBits(Buffer.GetData(), Num, reinterpret_cast<const BYTE*>(&Sent), 0, Count);
    Num += Count;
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

// The bit reader

FBitReader::FBitReader(const BYTE* Src, INT CountBits) : Num(CountBits)
{
    Buffer.AddZeroed((CountBits + 7) >> 3);
    if (Src)
        appMemcpy(Buffer.GetData(), Src, Buffer.Num());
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
    Buffer.Empty();
    Buffer.Add((CountBits + 7) >> 3);
    // SerializeBits also clears the unused bits of the last byte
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
    if (LengthBits == 1)
        *Bytes = Buffer(Pos >> 3) >> (Pos & 7) & 1;
    else
    {
        appMemzero(Bytes, (LengthBits + 7) >> 3);
        appCopyBits(Bytes, 0, Buffer.GetData(), Pos, LengthBits);
    }
    Pos += LengthBits;
}

void FBitReader::Serialize(void* Dest, INT LengthBytes)
{
    SerializeBits(Dest, INT(Clamp<SQWORD>(SQWORD(LengthBytes) * 8, MININT, MAXINT)));
}

void FBitReader::SerializeInt(DWORD& Value, DWORD ValueMax)
{
    Value = 0;
    for (DWORD Mask = 1; Mask && Value + Mask < ValueMax; Mask *= 2)
    {
        if (Pos >= Num)
        {
            ArIsError = 1;
            return;
        }
        if (Buffer(Pos >> 3) >> (Pos & 7) & 1)
            Value |= Mask;
        Pos++;
    }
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

/*
 * Gives archives their default byte format for bit fields, integers and compact indices, and
 * checks positions and counts before data is read.
 */
#include "Core.h"

void FArchive::SerializeBits(void* V, INT LengthBits)
{
    // 11 bits take 2 bytes. After loading, only the lowest 3 bits of the second byte are kept.
    Serialize(V, (LengthBits + 7) / 8);
    if (ArIsLoading && (LengthBits & 7))
        static_cast<BYTE*>(V)[LengthBits / 8] &= (1 << (LengthBits & 7)) - 1;
}

void FArchive::SerializeInt(DWORD& Value, DWORD Max)
{
    // Ignores Max and stores all four bytes, unlike FBitReader::SerializeInt.
    ByteOrderSerialize(&Value, sizeof(Value));
}

UBOOL FArchive::AtEnd()
{
    const INT Pos = Tell();
    return Pos != INDEX_NONE && Pos >= TotalSize();
}

UBOOL FArchive::CheckCount(SQWORD Count, INT ElementSize)
{
    const INT Size = TotalSize();
    // If the size is unknown, up to MAXINT bytes are accepted, but after an error even a count of
    // 0 fails. With 10 bytes left, 2 elements of 4 bytes pass and 3 fail.
    const SQWORD Left = Size != INDEX_NONE ? SQWORD(Size) - Tell() : ArIsError ? -1 : MAXINT;
    if (Count >= 0 && Count * ElementSize <= Left)
        return 1;
    ArIsError = 1;
    return 0;
}

// Writes a compact index: an integer in 1 to 5 bytes. The first byte holds the sign, a continuation bit and 6
// bits of the value; the next three a continuation bit and 7 bits each; the fifth the rest.
static void WriteCompactIndex(FArchive& Ar, INT Value)
{
    // The negation as DWORD also works for the lowest INT. 100 is stored as the bytes 64 01, and
    // -100 as E4 01.
    DWORD Rest = Value < 0 ? 0 - DWORD(Value) : DWORD(Value);
    BYTE Bytes[5];
    INT Count = 1;
    Bytes[0] = BYTE((Value < 0 ? 0x80 : 0) | (Rest & 0x3F) | (Rest >= 0x40 ? 0x40 : 0));
    for (Rest >>= 6; Rest; Rest >>= 7)
    {
        const UBOOL Last = Count == 4;
        Bytes[Count++] = BYTE(Last ? Rest : (Rest & 0x7F) | (Rest >= 0x80 ? 0x80 : 0));
        if (Last)
            break;
    }
    Ar.Serialize(Bytes, Count);
}

static INT ReadCompactIndex(FArchive& Ar)
{
    BYTE Byte = 0;
    Ar << Byte;
    const UBOOL Negative = Byte & 0x80;
    DWORD Magnitude = Byte & 0x3F;
    UBOOL More = Byte & 0x40;
    for (INT Shift = 6; More; Shift += 7)
    {
        // If the read fails and leaves Byte unchanged, the zero ends the number.
        Byte = 0;
        Ar << Byte;
        const UBOOL Last = Shift == 27;
        Magnitude |= DWORD(Last ? Byte : Byte & 0x7F) << Shift;
        More = !Last && (Byte & 0x80);
    }
    return INT(Negative ? 0 - Magnitude : Magnitude);
}

FArchive& operator<<(FArchive& Ar, FCompactIndex& Index)
{
    if (Ar.IsLoading())
        Index.Value = ReadCompactIndex(Ar);
    else if (Ar.IsSaving())
        WriteCompactIndex(Ar, Index.Value);
    else
        Ar << Index.Value;
    return Ar;
}

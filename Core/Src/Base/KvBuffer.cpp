/*
 * Lets archives read from and write to byte arrays, with Pos as the place of the next access.
 */
#include "Core.h"

FBufferReader::FBufferReader(const TArray<BYTE>& Bytes) : Bytes(Bytes)
{
    ArIsLoading = ArIsTrans = 1;
}

void FBufferReader::Serialize(void* V, INT Num)
{
    checkarray(Pos >= 0, "Pos>=0");
    checkarray(Num >= 0 && Num <= Bytes.Num() - Pos, "Pos+Num<=Bytes.Num()");
    appMemcpy(V, Bytes.GetData() + Pos, Num);
    Pos += Num;
}

void FBufferReader::Seek(INT InPos)
{
    checkarray(InPos >= 0, "InPos>=0");
    checkarray(InPos <= Bytes.Num(), "InPos<=Bytes.Num()");
    Pos = InPos;
}

void FDamagedReader::Serialize(void* V, INT Num)
{
    // If too few bytes are left, CheckCount sets ArIsError, and the caller gets zeros while Pos
    // stays.
    if (CheckCount(Num))
        FBufferReader::Serialize(V, Num);
    else
        appMemzero(V, Max(Num, 0));
}

FByteArrayWriter::FByteArrayWriter(TArray<BYTE>& Bytes) : Bytes(Bytes)
{
    ArIsSaving = ArIsTrans = 1;
}

void FByteArrayWriter::Serialize(void* V, INT Num)
{
    if (Pos > Bytes.Num())
        Bytes.AddZeroed(Pos - Bytes.Num());
    // Grows only by what is missing: 5 bytes at position 8 of 10 add 3.
    if (Num > Bytes.Num() - Pos)
        Bytes.Add(Num - (Bytes.Num() - Pos));
    appMemcpy(Bytes.GetData() + Pos, V, Num);
    Pos += Num;
}

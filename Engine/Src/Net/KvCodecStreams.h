#pragma once
// Helpers of codecs for reading and writing streams and reporting progress.

#include <array>

#include "Net/KvCodec.h"

inline UBOOL ReadRest(FArchive& In, TArray<BYTE>& Bytes)
{
    const INT Size = In.TotalSize() - In.Tell();
    if (Size < 0 || In.IsError())
        return 0;
    Bytes.Empty(Size);
    Bytes.Add(Size);
    if (Size)
        In.Serialize(Bytes.GetData(), Size);
    return !In.IsError();
}

// Writes single bytes to a stream, through a buffer. Put and Flush return 0 once the stream has failed.
class FByteSink
{
public:
    explicit FByteSink(FArchive& InOut) : Out(InOut) {}

    UBOOL Put(BYTE Byte)
    {
        Buffer[Num++] = Byte;
        return Num < INT(Buffer.size()) || Flush();
    }
    UBOOL Flush()
    {
        Out.Serialize(Buffer.data(), std::exchange(Num, 0));
        return !Out.IsError();
    }

private:
    FArchive& Out;
    INT Num = 0;
    std::array<BYTE, 4096> Buffer;
};

inline UBOOL Report(FCodecProgress* Progress, INT Done, INT All)
{
    return !Progress || Progress->Progress(FLOAT(Done) / FLOAT(All));
}

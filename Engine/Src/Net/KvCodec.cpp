// Lossless compression. FCodecFull applies several codecs one after the other. Two of these codecs are in
// this file, too: run-length encoding and move-to-front.

#include <algorithm>

#include "Engine.h"
#include "KvCodecStreams.h"

// ---- Codec chain -------------------------------------------------------------------------------------------

// An archive that accepts a limited number of bytes.
class FLimitedWriter : public FArchive
{
public:
    FLimitedWriter(FArchive& InOut, INT InLeft) : Out(InOut), Left(InLeft) { ArIsSaving = 1; }
    void Serialize(void* V, INT Length) override
    {
        // A write that doesn't fit is refused as a whole. The error stays set, so a later, shorter
        // write can't slip through and leave a hole in the output.
        if (Length > Left)
            ArIsError = 1;
        if (ArIsError)
            return;
        Left -= Length;
        Out.Serialize(V, Length);
        ArIsError = Out.IsError();
    }

private:
    FArchive& Out;
    INT Left;
};

// The chain owns its codecs, so each must be created with new and belong to one chain only.
FCodecFull::~FCodecFull()
{
    for (const FCodec* Codec : Codecs)
        delete Codec;
}

UBOOL FCodecFull::AddDownloadCodecs(INT Kind)
{
    if (Kind != DOWNLOAD_Sorted && Kind != DOWNLOAD_SortedTwice)
        return 0;
    // The order here is the order of encoding, and Decode runs it backwards. Data encoded with one
    // order can't be decoded with another.
    AddCodec(new FCodecRLE);
    AddCodec(new FCodecBWT);
    AddCodec(new FCodecMTF);
    // Sorting brings equal bytes together, and move-to-front turns their repetitions into zeros.
    // This second pass shortens those runs of zeros.
    if (Kind == DOWNLOAD_SortedTwice)
        AddCodec(new FCodecRLE);
    AddCodec(new FCodecHuffman);
    return 1;
}

// The first stage reads In, the last one writes to Out, and the stages between them pass their
// data on in memory. MaxSize limits the output of each stage separately, including the
// intermediate ones. An empty chain succeeds without writing anything.
UBOOL FCodecFull::RunChain(const TArray<FCodec*>& Order, FOperation Operation, INT MaxSize, FArchive& In,
                           FArchive& Out, FCodecProgress* Progress)
{
    Caller = Progress;
    FLOAT TotalSeconds = 0;
    TArray<BYTE> Last;
    // Stage is a member because Progress reads it while a codec is running.
    for (Stage = 0; Stage < Order.Num(); Stage++)
    {
        TArray<BYTE> Next;
        FBufferReader LastReader(Last);
        FByteArrayWriter NextWriter(Next);
        FLimitedWriter Writer(Stage == Order.Num() - 1 ? Out : NextWriter, MaxSize);
        const FTime Start = appSeconds();
        if (!(Order(Stage)->*Operation)(Stage ? LastReader : In, Writer, Caller ? this : nullptr))
            return 0;
        const FLOAT Seconds = (appSeconds() - Start).GetFloat();
        GWarn->Logf(TEXT("stage %d: %f secs"), Stage, Seconds);
        TotalSeconds += Seconds;
        // LastReader reads from Last, so Last may be replaced only when the stage has finished.
        Last = std::move(Next);
    }
    GWarn->Logf(TEXT("Total: %f secs"), TotalSeconds);
    return 1;
}

UBOOL FCodecFull::Encode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecFull::Encode);
    return RunChain(Codecs, &FCodec::Encode, MAXINT, In, Out, Progress);
    unguard;
}

UBOOL FCodecFull::Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecFull::Decode);
    // Reverses a copy, because Codecs must keep the encoding order.
    TArray<FCodec*> Order = Codecs;
    std::ranges::reverse(Order);
    return RunChain(Order, &FCodec::Decode, MaxDecodedSize, In, Out, Progress);
    unguard;
}

UBOOL FCodecFull::Progress(FLOAT Fraction)
{
    // Scales the progress of one stage to the whole chain. With four codecs, the second stage
    // (Stage 1) at one half gives (1 + 0.5) / 4 = 0.375.
    return !Caller || Caller->Progress((FLOAT(Stage) + Fraction) / FLOAT(Codecs.Num()));
}

// ---- Run-length encoding -----------------------------------------------------------------------------------
// Of a run of equal bytes, at most the first five are stored. If the run has five or more bytes, one byte
// with the run's length follows.

static constexpr INT MinCountedRun = 5, MaxRun = 255;

// A run of 3 is stored as three bytes, and a run of 7 as five bytes and the count 7. Length 0
// writes nothing, which covers the start of the input and empty input.
static UBOOL PutRun(FByteSink& Sink, BYTE Byte, INT Length)
{
    for (INT i = 0; i < Min(Length, MinCountedRun); i++)
        if (!Sink.Put(Byte))
            return 0;
    return Length < MinCountedRun || Sink.Put(BYTE(Length));
}

UBOOL FCodecRLE::Encode(FArchive& In, FArchive& Out, FCodecProgress*)
{
    guard(FCodecRLE::Encode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    FByteSink Sink(Out);
    BYTE Last = 0;
    INT Length = 0;
    for (const BYTE Byte : Input)
    {
        // The count must fit in one byte, so longer runs are split: 300 equal bytes become runs of
        // 255 and 45.
        if (Byte != Last || Length == MaxRun)
        {
            if (!PutRun(Sink, Last, Length))
                return 0;
            Length = 0;
        }
        Last = Byte;
        Length++;
    }
    return PutRun(Sink, Last, Length) && Sink.Flush();
    unguard;
}

UBOOL FCodecRLE::Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecRLE::Decode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    FByteSink Sink(Out);
    BYTE Last = 0;
    INT Length = 0;
    for (INT i = 0; i < Input.Num(); i++)
    {
        const BYTE Byte = Input(i);
        Length = Byte == Last ? Length + 1 : 1;
        Last = Byte;
        if (!Sink.Put(Byte))
            return 0;
        if (Length == MinCountedRun)
        {
            // After five equal bytes a count must follow, so input that ends here is damaged.
            // Counts of 2 to 4 are accepted, but add no bytes.
            if (++i == Input.Num() || Input(i) < 2)
                return 0;
            // Five bytes of the run are already written, so a count of 7 adds two more.
            for (INT j = MinCountedRun; j < Input(i); j++)
                if (!Sink.Put(Byte))
                    return 0;
            // The next byte starts a new run even if it has the same value, as happens when the
            // encoder has split a long run.
            Length = 0;
        }
        if (!Report(Progress, i + 1, Input.Num()))
            return 0;
    }
    return Sink.Flush();
    unguard;
}

// ---- Move-to-front encoding --------------------------------------------------------------------------------

class FRecentBytes
{
public:
    FRecentBytes()
    {
        for (INT i = 0; i < 256; i++)
            Bytes[i] = BYTE(i);
    }
    // The table always holds each byte value exactly once, so the search can't fail.
    BYTE GetIndex(BYTE Byte) const { return BYTE(std::ranges::find(Bytes, Byte) - Bytes); }
    BYTE MoveToFront(BYTE Index)
    {
        const BYTE Byte = Bytes[Index];
        // Moves the bytes in front of Index back by one place, which overwrites Bytes[Index]. That
        // is why its value is read first.
        appMemmove(Bytes + 1, Bytes, Index);
        return Bytes[0] = Byte;
    }

private:
    BYTE Bytes[256];
};

UBOOL FCodecMTF::Encode(FArchive& In, FArchive& Out, FCodecProgress*)
{
    guard(FCodecMTF::Encode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    FByteSink Sink(Out);
    FRecentBytes Recent;
    for (const BYTE Byte : Input)
    {
        // The index is taken before the table changes, since the decoder looks it up in the same
        // state. For example, "aab" becomes 97, 0, 98.
        const BYTE Index = Recent.GetIndex(Byte);
        Recent.MoveToFront(Index);
        if (!Sink.Put(Index))
            return 0;
    }
    return Sink.Flush();
    unguard;
}

UBOOL FCodecMTF::Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecMTF::Decode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    FByteSink Sink(Out);
    FRecentBytes Recent;
    // Each input byte is an index into a table that goes through the same changes as the
    // encoder's. Any byte value is a valid index, so no range check is needed.
    for (INT i = 0; i < Input.Num(); i++)
        if (!Sink.Put(Recent.MoveToFront(Input(i))) || !Report(Progress, i + 1, Input.Num()))
            return 0;
    return Sink.Flush();
    unguard;
}

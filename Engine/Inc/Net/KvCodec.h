#pragma once
// How downloads are compressed: simple codecs, one behind the other.
//
//     FCodecFull Codec;
//     Codec.AddDownloadCodecs(DOWNLOAD_Sorted);
//     if (!Codec.Encode(File, Compressed)) ...

#include "KvEngineTypes.h"

// Told by decoders how far they have come, from 0 to 1; returns whether to go on.
class ENGINE_API FCodecProgress
{
public:
    virtual UBOOL Progress(FLOAT Fraction) = 0;

protected:
    ~FCodecProgress() = default;
};

// Turns all that is left of one stream into another. Returns 0 when the progress said stop, when a stream failed, or when
// what is to be decoded is damaged.
class ENGINE_API FCodec
{
public:
    virtual UBOOL Encode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) = 0;
    virtual UBOOL Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) = 0;
    virtual ~FCodec() = default;

    KV_OPERATOR_NEW
};

#define KV_CODEC(Name)                                                                                       \
    class ENGINE_API Name : public FCodec                                                                    \
    {                                                                                                        \
    public:                                                                                                  \
        UBOOL Encode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;              \
        UBOOL Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;              \
    };
KV_CODEC(FCodecRLE)     // repeated bytes become their number
KV_CODEC(FCodecBWT)     // bytes are sorted by what follows them, so that equal ones come together
KV_CODEC(FCodecMTF)     // each byte becomes the number of different ones since it was last there
KV_CODEC(FCodecHuffman) // frequent bytes take few bits
#undef KV_CODEC

// The first number of a compressed download tells its codecs.
enum EDownloadCodecs : INT
{
    DOWNLOAD_Sorted = 1234,
    DOWNLOAD_SortedTwice = 5678, // repeated bytes are counted once more after sorting
};

// A chain of codecs, which it owns: encodes with the first one first, and decodes with the last one first.
class ENGINE_API FCodecFull : public FCodec, private FCodecProgress
{
public:
    FCodecFull() = default;
    FCodecFull(const FCodecFull&) = delete;
    FCodecFull& operator=(const FCodecFull&) = delete;
    ~FCodecFull() override;

    void AddCodec(FCodec* Codec) { Codecs.AddItem(Codec); }
    UBOOL AddDownloadCodecs(INT Kind); // an EDownloadCodecs; 0: there is no such kind

    UBOOL Encode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;
    UBOOL Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;

    // The most bytes that a codec may yield while decoding: a few damaged ones can stand for as much as fits into memory.
    INT MaxDecodedSize = MAX_ARRAY_SIZE;

private:
    using FOperation = UBOOL (FCodec::*)(FArchive&, FArchive&, FCodecProgress*);
    UBOOL Code(const TArray<FCodec*>& Order, FOperation Operation, INT MaxSize, FArchive& In, FArchive& Out,
               FCodecProgress* Progress);
    UBOOL Progress(FLOAT Fraction) override;

    TArray<FCodec*> Codecs;
    INT Stage = 0; // that is running
    FCodecProgress* Caller = nullptr;
};

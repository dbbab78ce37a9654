#pragma once
// Compression of downloads: a chain of simple codecs.
//
//     FCodecFull Codec;
//     Codec.AddDownloadCodecs(DOWNLOAD_Sorted);
//     if (!Codec.Encode(File, Compressed)) ...

#include "KvEngineTypes.h"

// Gets called with the progress of a decoder, from 0 to 1. Returns 0 to cancel the decoder.
class ENGINE_API FCodecProgress
{
public:
    virtual UBOOL Progress(FLOAT Fraction) = 0;

protected:
    ~FCodecProgress() = default;
};

// Encodes or decodes the rest of the stream In and writes the result to Out. Returns 0 if the operation was
// cancelled, a stream failed, or the data to decode is damaged.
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
KV_CODEC(FCodecRLE)     // run-length encoding
KV_CODEC(FCodecBWT)     // Burrows-Wheeler transform: groups equal bytes
KV_CODEC(FCodecMTF)     // move-to-front coding
KV_CODEC(FCodecHuffman) // Huffman coding
#undef KV_CODEC

// Tells with which codecs a download was compressed. Each value stands for a fixed sequence of codecs. The
// compressed data begins with this value, so that the receiver knows how to decode the rest.
enum EDownloadCodecs : INT
{
    DOWNLOAD_Sorted = 1234,
    DOWNLOAD_SortedTwice = 5678, // Burrows-Wheeler transform with run-length encoding before and after it
};

// Owns a chain of codecs. Encode applies the codecs in order, and Decode in reverse order.
class ENGINE_API FCodecFull : public FCodec, private FCodecProgress
{
public:
    FCodecFull() = default;
    FCodecFull(const FCodecFull&) = delete;
    FCodecFull& operator=(const FCodecFull&) = delete;
    ~FCodecFull() override;

    void AddCodec(FCodec* Codec) { Codecs.AddItem(Codec); }
    UBOOL AddDownloadCodecs(INT Kind); // Kind is an EDownloadCodecs; returns 0 if it is unknown

    UBOOL Encode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;
    UBOOL Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress = nullptr) override;

    // Maximum size of each codec's output in Decode. Without a limit, a few damaged bytes could expand until
    // all memory is used.
    INT MaxDecodedSize = MAX_ARRAY_SIZE;

private:
    using FOperation = UBOOL (FCodec::*)(FArchive&, FArchive&, FCodecProgress*);
    UBOOL RunChain(const TArray<FCodec*>& Order, FOperation Operation, INT MaxSize, FArchive& In,
                   FArchive& Out, FCodecProgress* Progress);
    UBOOL Progress(FLOAT Fraction) override;

    TArray<FCodec*> Codecs;
    INT Stage = 0; // number of codecs in the chain that have finished
    FCodecProgress* Caller = nullptr;
};

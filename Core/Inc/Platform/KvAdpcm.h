#pragma once

#include "Base/KvTypes.h"

// Decodes 4-bit ADPCM data: blocks of 15 bytes, each a header and 28 samples. One pass decodes a given number
// of samples, which may end inside a block; the predictor's state is kept for the next pass.
struct CORE_API FAdpcmDecoder
{
    static constexpr INT BlockBytes = 15;
    static constexpr INT BlockSamples = 28;

    INT LeftoverCount; // decoded samples that the caller has not fetched yet
    INT Remaining;     // samples that this decoding pass still has to return
    INT SourceBytes;
    const SWORD* LeftoverNext;
    SWORD Leftover[BlockSamples];
    INT BlockCount; // samples that DecodeAdpcmBlocks still has to decode: a multiple of BlockSamples
    SWORD History1; // the last decoded sample; History2 is the one before it
    SWORD History2;
    const BYTE* Source;
    SWORD* Out;

    // Starts a decoding pass. Returns -1 if the previous pass has not ended or Source is null.
    INT Init(const BYTE* Source, INT SourceBytes, INT SampleCount);
    INT Decode(SWORD* Out, INT Count); // returns how many samples it delivered
};

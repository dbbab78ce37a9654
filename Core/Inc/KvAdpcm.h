#pragma once

#include "KvTypes.h"

// Decodes 4-bit ADPCM data: blocks of 15 bytes, a header and 28 samples each. A pass delivers a number of
// samples that need not fill its last block; the prediction carries on into the next pass.
struct CORE_API FAdpcmDecoder
{
    static constexpr INT BlockBytes = 15;
    static constexpr INT BlockSamples = 28;

    INT LeftoverCount; // decoded samples that nobody asked for yet
    INT Remaining;     // samples left in this pass
    INT SourceBytes;
    const SWORD* LeftoverNext;
    SWORD Leftover[BlockSamples];
    INT BlockCount; // samples that DecodeAdpcmBlocks still has to make; it may overshoot
    SWORD History1; // the last sample, and the one before
    SWORD History2;
    const BYTE* Source;
    SWORD* Out;

    INT Init(const BYTE* Source, INT SourceBytes, INT SampleCount); // starts a pass; -1 while one runs
    INT Decode(SWORD* Out, INT Count);                              // returns how many samples it delivered
};

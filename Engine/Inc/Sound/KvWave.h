#pragma once
// WAVE images in memory.

#include "KvEngineTypes.h"

enum eSampleWindowType : INT
{
    SAMPLEWINDOW_After,  // the window begins at the time,
    SAMPLEWINDOW_Before, // ends there,
    SAMPLEWINDOW_Around  // or has it in its middle
};

// Reads the header of a WAVE image, measures its sound and reduces it in place. The pointers lead into the caller's
// array and are good until that changes its size.
class ENGINE_API FWaveModInfo
{
public:
    using FField = DWORD __attribute__((aligned(2))); // chunks begin at even places

    // Fields of the image's format chunk
    FField* RatePtr; // samples per second
    FField* ByteRatePtr;
    _WORD* BlockAlignPtr;
    _WORD* BitsPtr; // per sample
    _WORD* ChannelsPtr;

    DWORD SourceBits; // per sample, before any reduction
    FField* DataChunkSizePtr;
    FField* RiffSizePtr;
    BYTE* SampleStart;
    BYTE* SampleEnd;
    DWORD SampleBytes;
    BYTE* FileEnd;
    DWORD LoopCount = 0;
    BYTE* LoopsPtr; // LoopCount records of 24 bytes
    DWORD NewSampleBytes;
    UBOOL NoiseGateWanted = 0; // set by the reductions to 8 bits

    UBOOL ReadWaveInfo(TArray<BYTE>& WavData);

    // Reductions of the samples. UpdateWaveData then writes the headers and shortens the image.
    void HalveReduce16to8();
    void Reduce16to8();
    void HalveData();
    void NoiseGateFilter();
    UBOOL UpdateWaveData(TArray<BYTE>& WavData);

    // Measuring
    static DWORD Pad16Bit(DWORD n) { return (n + 1) & ~1u; }
    INT SampleSize() const { return *ChannelsPtr * ((*BitsPtr + 7) / 8); } // of all channels, in bytes
    BYTE* OffsetFromTime(FLOAT Time);
    BYTE SampleAmplitude(const BYTE* Sample);
    DWORD GetSampleWindowAmplitude(FLOAT Time, FLOAT Window, eSampleWindowType Kind); // the largest

private:
    struct FChunk
    {
        BYTE* Body = nullptr;
        DWORD Size = 0; // cut to the image
    };
    FChunk FindChunk(BYTE* Start, const ANSICHAR* Id) const;
};

// Writes the first 44 bytes of an image whose rest are 16-bit samples.
ENGINE_API void MakeWaveHeader(TArray<BYTE>& Image, INT Channels, INT Rate);
constexpr INT WAVE_HEADER_BYTES = 44;

#pragma once
// WAVE files in memory.

#include "KvEngineTypes.h"

enum eSampleWindowType : INT
{
    SAMPLEWINDOW_After,  // the window begins at Time,
    SAMPLEWINDOW_Before, // ends at Time,
    SAMPLEWINDOW_Around  // or is centred on Time
};

// Parses a WAVE file in memory, measures its samples, and can reduce them in place. Its pointers refer to the
// caller's array and become invalid when that is resized.
class ENGINE_API FWaveModInfo
{
public:
    using FField = DWORD __attribute__((aligned(2))); // chunks are aligned to 2 bytes only

    // Fields of the format chunk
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
    // bytes for one sample of all channels
    INT SampleSize() const { return *ChannelsPtr * ((*BitsPtr + 7) / 8); }
    BYTE* OffsetFromTime(FLOAT Time);
    BYTE SampleAmplitude(const BYTE* Sample);
    // the largest amplitude in the window
    DWORD GetSampleWindowAmplitude(FLOAT Time, FLOAT Window, eSampleWindowType Kind);

private:
    struct FChunk
    {
        BYTE* Body = nullptr;
        DWORD Size = 0; // size of the chunk, limited to the file's end
    };
    FChunk FindChunk(BYTE* Start, const ANSICHAR* Id) const;
};

// Writes the 44-byte header of a WAVE file. The rest of Image must be 16-bit samples.
ENGINE_API void MakeWaveHeader(TArray<BYTE>& Image, INT Channels, INT Rate);
constexpr INT WAVE_HEADER_BYTES = 44;

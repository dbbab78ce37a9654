#pragma once
// Reading and converting WAVE files in memory.

#include "KvEngineTypes.h"

enum eSampleWindowType : INT
{
    SAMPLEWINDOW_After,  // GetSampleWindowAmplitude measures from Time to Time + Window
    SAMPLEWINDOW_Before, // GetSampleWindowAmplitude measures from Time - Window to Time
    SAMPLEWINDOW_Around  // GetSampleWindowAmplitude measures from Time - Window / 2 to Time + Window / 2
};

// Parses a WAVE file in memory. Can measure the amplitude of the samples, and reduce their size in place. All
// members that are pointers refer to the caller's array, and become invalid when that array is resized.
class ENGINE_API FWaveModInfo
{
public:
    // a 32-bit field of the WAVE file; it can lie at any even address, because chunks are aligned to 2 bytes
    using FField = DWORD __attribute__((aligned(2)));

    // Pointers to the fields of the WAVE file's format chunk
    FField* RatePtr; // samples per second
    FField* ByteRatePtr;
    _WORD* BlockAlignPtr;
    _WORD* BitsPtr; // bits per sample
    _WORD* ChannelsPtr;

    DWORD SourceBits; // bits per sample in the original file, before a reduction to 8 bits
    FField* DataChunkSizePtr;
    FField* RiffSizePtr;
    BYTE* SampleStart;
    BYTE* SampleEnd;
    DWORD SampleBytes;
    BYTE* FileEnd;
    DWORD LoopCount = 0;
    BYTE* LoopsPtr; // the WAVE file's loop records: LoopCount of them, with 24 bytes each
    DWORD NewSampleBytes;
    UBOOL NoiseGateWanted = 0; // whether NoiseGateFilter should run; set when samples are reduced to 8 bits

    UBOOL ReadWaveInfo(TArray<BYTE>& WavData);

    // Reduce the samples to 8 bits or half the rate. Call UpdateWaveData afterwards, which updates the
    // headers and shortens the array.
    void HalveReduce16to8();
    void Reduce16to8();
    void HalveData();
    void NoiseGateFilter();
    UBOOL UpdateWaveData(TArray<BYTE>& WavData);

    // Functions that measure the samples' size and amplitude
    static DWORD Pad16Bit(DWORD n) { return (n + 1) & ~1u; }
    // Returns the number of bytes for one sample of all channels.
    INT SampleSize() const { return *ChannelsPtr * ((*BitsPtr + 7) / 8); }
    BYTE* OffsetFromTime(FLOAT Time);
    BYTE SampleAmplitude(const BYTE* Sample);
    // Returns the largest amplitude of the samples in a period of Window seconds. Kind tells whether the
    // period lies before, after or around Time.
    DWORD GetSampleWindowAmplitude(FLOAT Time, FLOAT Window, eSampleWindowType Kind);

private:
    struct FChunk
    {
        BYTE* Body = nullptr;
        // Number of bytes in this chunk. A WAVE file consists of several chunks, for example one with the
        // format and one with the samples. If a damaged file ends before the chunk does, only the bytes up to
        // the file's end count.
        DWORD Size = 0;
    };
    FChunk FindChunk(BYTE* Start, const ANSICHAR* Id) const;
};

// Writes the 44-byte header of a WAVE file. The rest of WavData must be 16-bit samples.
ENGINE_API void MakeWaveHeader(TArray<BYTE>& WavData, INT Channels, INT Rate);
constexpr INT WAVE_HEADER_BYTES = 44;

// Returns whether a file in the Ogg format ends inside of a page, because its rest is missing.
ENGINE_API UBOOL IsOggCutOff(const BYTE* Start, const BYTE* End);

#pragma once
// Reading and converting WAVE files in memory.

#include "KvEngineTypes.h"

enum eSampleWindowType : INT
{
    SAMPLEWINDOW_After,  // the window begins at Time
    SAMPLEWINDOW_Before, // the window ends at Time
    SAMPLEWINDOW_Around  // the window is centred on Time
};

// Parses a WAVE file in memory. Can measure the amplitude of the samples, and reduce their size in place. All
// members that are pointers refer to the caller's array, and become invalid when that array is resized.
class ENGINE_API FWaveModInfo
{
public:
    // a 32-bit field of the file; such a field can lie at any even address, because chunks are aligned to 2
    // bytes
    using FField = DWORD __attribute__((aligned(2)));

    // Pointers to the fields of the format chunk
    FField* RatePtr; // samples per second
    FField* ByteRatePtr;
    _WORD* BlockAlignPtr;
    _WORD* BitsPtr; // bits per sample
    _WORD* ChannelsPtr;

    DWORD SourceBits; // bits per sample before any reduction
    FField* DataChunkSizePtr;
    FField* RiffSizePtr;
    BYTE* SampleStart;
    BYTE* SampleEnd;
    DWORD SampleBytes;
    BYTE* FileEnd;
    DWORD LoopCount = 0;
    BYTE* LoopsPtr; // loop records from the file: LoopCount of them, with 24 bytes each
    DWORD NewSampleBytes;
    UBOOL NoiseGateWanted = 0; // whether NoiseGateFilter should run; the reductions to 8 bits set it

    UBOOL ReadWaveInfo(TArray<BYTE>& WavData);

    // Reduce the samples to 8 bits or half the rate. Call UpdateWaveData afterwards, which updates the
    // headers and shortens the array.
    void HalveReduce16to8();
    void Reduce16to8();
    void HalveData();
    void NoiseGateFilter();
    UBOOL UpdateWaveData(TArray<BYTE>& WavData);

    // Measuring samples and their amplitude
    static DWORD Pad16Bit(DWORD n) { return (n + 1) & ~1u; }
    // Returns the number of bytes for one sample of all channels.
    INT SampleSize() const { return *ChannelsPtr * ((*BitsPtr + 7) / 8); }
    BYTE* OffsetFromTime(FLOAT Time);
    BYTE SampleAmplitude(const BYTE* Sample);
    // Returns the largest amplitude in a window of Window seconds. Kind tells where Time is in the window.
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

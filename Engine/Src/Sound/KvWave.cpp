// WAVE files. They start with 12 bytes: "RIFF", a size, and "WAVE". Chunks follow, each with an id of four
// letters, a size, and that many bytes, padded to an even number. Wrong sizes are limited to the file's end.

#include "Sound/KvWave.h"

#include <cstdlib>

static constexpr INT FirstChunk = 12;
static constexpr INT ChunkHeader = 8;

// ---- Reading -----------------------------------------------------------------------------------------------

FWaveModInfo::FChunk FWaveModInfo::FindChunk(BYTE* Start, const ANSICHAR* Id) const
{
    for (SQWORD Pos = FirstChunk, Total = FileEnd - Start; Pos + ChunkHeader <= Total;)
    {
        BYTE* Header = Start + Pos;
        const DWORD Size = *reinterpret_cast<FField*>(Header + 4);
        Pos += ChunkHeader;
        if (std::memcmp(Header, Id, 4) == 0)
            return {Start + Pos, DWORD(Min<SQWORD>(Size, Total - Pos))};
        Pos += SQWORD(Size) + (Size & 1);
    }
    return {};
}

UBOOL FWaveModInfo::ReadWaveInfo(TArray<BYTE>& WavData)
{
    guard(FWaveModInfo::ReadWaveInfo);
    static constexpr DWORD FormatBytes = 16, SamplerBytes = 36, LoopBytes = 24;
    BYTE* Start = WavData.GetData();
    if (WavData.Num() < FirstChunk || std::memcmp(Start + 8, "WAVE", 4) != 0)
        return 0;
    FileEnd = Start + WavData.Num();
    RiffSizePtr = reinterpret_cast<FField*>(Start + 4);

    const FChunk Format = FindChunk(Start, "fmt ");
    const FChunk Data = FindChunk(Start, "data");
    if (Format.Size < FormatBytes || !Data.Body)
        return 0;
    ChannelsPtr = reinterpret_cast<_WORD*>(Format.Body + 2);
    RatePtr = reinterpret_cast<FField*>(Format.Body + 4);
    ByteRatePtr = reinterpret_cast<FField*>(Format.Body + 8);
    BlockAlignPtr = reinterpret_cast<_WORD*>(Format.Body + 12);
    BitsPtr = reinterpret_cast<_WORD*>(Format.Body + 14);
    SourceBits = *BitsPtr;

    SampleStart = Data.Body;
    SampleEnd = Data.Body + Data.Size;
    DataChunkSizePtr = reinterpret_cast<FField*>(Data.Body - 4);
    SampleBytes = NewSampleBytes = Data.Size;

    const FChunk Sampler = FindChunk(Start, "smpl");
    LoopCount = 0;
    if (Sampler.Size >= SamplerBytes)
    {
        LoopsPtr = Sampler.Body + SamplerBytes;
        LoopCount =
            Min(*reinterpret_cast<FField*>(Sampler.Body + 28), (Sampler.Size - SamplerBytes) / LoopBytes);
    }
    return 1;
    unguard;
}

// ---- Sample reduction and noise gate -----------------------------------------------------------------------

// Halves the sample rate. Each new sample is a weighted mean of three old ones: the two that it replaces, and
// the one before them. This mean is rounded to one of Levels different values, for example 256 for samples of
// 8 bits. The rounding error is carried over to the next sample, so that errors don't add up.
//
// The calculation needs unsigned samples. Bias is added to signed ones to make them unsigned, and OutBias is
// subtracted from the results to make these signed.
template<class TIn, class TOut>
static void HalveSamples(BYTE* Samples, INT Count, INT Bias, INT Levels, INT OutBias)
{
    const TIn* In = reinterpret_cast<TIn*>(Samples);
    TOut* Out = reinterpret_cast<TOut*>(Samples);
    const INT Step = (4 << (8 * sizeof(TIn))) / Levels;
    INT Error = 0;
    for (INT i = 0, Previous = Count ? In[0] : 0; i < Count; i++)
    {
        const INT Last = In[2 * i + 1];
        Error += Previous + 2 * In[2 * i] + Last + 4 * Bias;
        const INT Level = Min((Error + Step / 2) / Step, Levels - 1);
        Out[i] = TOut(Level - OutBias);
        Error -= Level * Step;
        Previous = Last;
    }
}

void FWaveModInfo::HalveReduce16to8()
{
    guard(FWaveModInfo::HalveReduce16to8);
    NewSampleBytes = SampleBytes / 4;
    HalveSamples<SWORD, BYTE>(SampleStart, NewSampleBytes, 0x8000, 0x100, 0);
    *BitsPtr = 8;
    *RatePtr /= 2;
    NoiseGateWanted = 1;
    unguard;
}

void FWaveModInfo::Reduce16to8()
{
    guard(FWaveModInfo::Reduce16to8);
    const SWORD* In = reinterpret_cast<SWORD*>(SampleStart);
    NewSampleBytes = SampleBytes / 2;
    INT Error = 0;
    for (DWORD i = 0; i < NewSampleBytes; i++)
    {
        Error += In[i] + 0x8000;
        const INT Level = Min((Error + 127) >> 8, 255);
        SampleStart[i] = BYTE(Level);
        Error -= Level << 8;
    }
    *BitsPtr = 8;
    NoiseGateWanted = 1;
    unguard;
}

void FWaveModInfo::HalveData()
{
    guard(FWaveModInfo::HalveData);
    if (*BitsPtr == 16)
    {
        HalveSamples<SWORD, SWORD>(SampleStart, SampleBytes / 4, 0x8000, 0x10000, 0x8000);
        NewSampleBytes = SampleBytes / 4 * 2;
    }
    else if (*BitsPtr == 8)
    {
        HalveSamples<BYTE, BYTE>(SampleStart, SampleBytes / 2, 0, 0x100, 0);
        NewSampleBytes = SampleBytes / 2;
    }
    else
        return;
    *RatePtr /= 2;
    unguard;
}

// Silences quiet passages that last at least about 0.08 seconds. A passage begins with the first quiet sample
// after a loud one. Loud samples in its first three milliseconds count as clicks, and are silenced with it.
// The next loud sample ends the passage.
void FWaveModInfo::NoiseGateFilter()
{
    guard(FWaveModInfo::NoiseGateFilter);
    static constexpr INT Silence = 128, Quiet = 18;
    const INT Rate = INT(*RatePtr / 11025);
    const INT ClickSamples = 32 * Rate, ShortestStretch = 860 * Rate;
    const INT Count = INT(Min<DWORD>(*DataChunkSizePtr, SampleEnd - SampleStart));
    INT Start = INDEX_NONE;
    UBOOL WasLoud = 0;
    for (INT i = 0; i < Count; i++)
    {
        const UBOOL IsLoud = std::abs(SampleStart[i] - Silence) >= Quiet;
        if (Start == INDEX_NONE)
        {
            if (!IsLoud && WasLoud)
                Start = i;
        }
        else if ((IsLoud && i - Start >= ClickSamples) || i == Count - 1)
        {
            if (i - Start >= ShortestStretch)
                appMemset(SampleStart + Start, Silence, i - Start);
            Start = INDEX_NONE;
        }
        WasLoud = IsLoud;
    }
    unguard;
}

UBOOL FWaveModInfo::UpdateWaveData(TArray<BYTE>& WavData)
{
    guard(FWaveModInfo::UpdateWaveData);
    if (NewSampleBytes >= SampleBytes)
        return 1;
    *DataChunkSizePtr = NewSampleBytes;
    *RiffSizePtr -= Pad16Bit(SampleBytes) - Pad16Bit(NewSampleBytes);
    *BlockAlignPtr = _WORD(*ChannelsPtr * (*BitsPtr / 8));
    *ByteRatePtr = *BlockAlignPtr * *RatePtr;

    // The loop points of a WAVE file are numbers of samples. So they change when the sample rate is halved,
    // but not when samples of 16 bits are reduced to 8 bits.
    const QWORD Scale = NewSampleBytes ? QWORD(SampleBytes) * *BitsPtr / NewSampleBytes : 0;
    for (DWORD Loop = 0; Scale && Loop < LoopCount; Loop++)
    {
        FField* Fields = reinterpret_cast<FField*>(LoopsPtr + Loop * 24);
        for (const INT Field : {2, 3})
            Fields[Field] = DWORD(QWORD(Fields[Field]) * SourceBits / Scale);
    }

    // The samples now take fewer bytes. Moves the chunks that follow them in the file towards its start, so
    // that no gap remains.
    BYTE* OldEnd = Min(SampleStart + Pad16Bit(SampleBytes), FileEnd);
    BYTE* NewEnd = SampleStart + Pad16Bit(NewSampleBytes);
    appMemmove(NewEnd, OldEnd, INT(FileEnd - OldEnd));
    const INT Surplus = INT(OldEnd - NewEnd);
    WavData.Remove(WavData.Num() - Surplus, Surplus);
    return 1;
    unguard;
}

// ---- Amplitude measurement ---------------------------------------------------------------------------------

BYTE* FWaveModInfo::OffsetFromTime(FLOAT Time)
{
    const INT BytesPerSample = (*BitsPtr + 7) / 8;
    const DOUBLE Offset = DOUBLE(Time) * *RatePtr * *ChannelsPtr * BytesPerSample;
    const INT Bytes = INT(Clamp<DOUBLE>(Offset, 0, SampleEnd - SampleStart));
    return SampleStart + (BytesPerSample > 1 ? Bytes & ~1 : Bytes);
}

BYTE FWaveModInfo::SampleAmplitude(const BYTE* Sample)
{
    const UBOOL IsStereo = *ChannelsPtr > 1;
    if (*BitsPtr > 16)
        return 0;
    if (*BitsPtr <= 8)
        return BYTE(std::abs((IsStereo ? (Sample[0] + Sample[1]) / 2 : Sample[0]) - 128));
    const SWORD* Wide = reinterpret_cast<const SWORD*>(Sample);
    const INT Amplitude = IsStereo ? (std::abs(Wide[0]) + std::abs(Wide[1])) / 256 : std::abs(Wide[0]) / 128;
    return BYTE(Min(Amplitude, 255));
}

DWORD FWaveModInfo::GetSampleWindowAmplitude(FLOAT Time, FLOAT Window, eSampleWindowType Kind)
{
    guard(FWaveModInfo::GetSampleWindowAmplitude);
    const FLOAT Before = Kind == SAMPLEWINDOW_After ? 0.f : Kind == SAMPLEWINDOW_Before ? Window : Window / 2;
    const BYTE* Sample = OffsetFromTime(Time - Before);
    const BYTE* End = OffsetFromTime(Time + (Window - Before));
    const INT Step = SampleSize();
    DWORD Largest = 0;
    for (; Step > 0 && Sample < End && SampleEnd - Sample >= Step; Sample += Step)
        Largest = Max<DWORD>(Largest, SampleAmplitude(Sample));
    return Largest;
    unguard;
}

// ---- Writing the file header -------------------------------------------------------------------------------

void MakeWaveHeader(TArray<BYTE>& WavData, INT Channels, INT Rate)
{
    FByteArrayWriter Ar(WavData);
    DWORD RiffSize = WavData.Num() - 8, FormatSize = 16, ByteRate = Rate * Channels * 2,
          DataSize = WavData.Num() - WAVE_HEADER_BYTES;
    _WORD FormatTag = 1, ChannelCount = _WORD(Channels), BlockAlign = _WORD(Channels * 2), Bits = 16;
    const auto Put = [&](const ANSICHAR* Id) { Ar.Serialize(const_cast<ANSICHAR*>(Id), 4); };
    Put("RIFF");
    Ar << RiffSize;
    Put("WAVE");
    Put("fmt ");
    Ar << FormatSize << FormatTag << ChannelCount << Rate << ByteRate << BlockAlign << Bits;
    Put("data");
    Ar << DataSize;
}

#pragma once

#include <cmath>

#include "KvResourceFixture.h"

// Makes a WAVE file from samples. Before and After are additional chunks, before and after the samples.
inline FFileBytes MakeWave(const std::vector<INT>& Samples, INT Rate = 22050, INT Bits = 16, INT Channels = 1,
                           const std::string& Before = "", const std::string& After = "")
{
    FFileBytes Data;
    for (const INT Sample : Samples)
        Data.AddNumber(Sample, Bits / 8);
    const std::string Padding(Data.size() % 2, '\0');
    FFileBytes File("RIFF");
    File.AddNumber(36 + Before.size() + Data.size() + Padding.size() + After.size(), 4) +=
        "WAVE" + Before + "fmt ";
    File.AddNumber(16, 4).AddNumber(1, 2).AddNumber(Channels, 2).AddNumber(Rate, 4);
    File.AddNumber(Rate * Channels * Bits / 8, 4).AddNumber(Channels * Bits / 8, 2).AddNumber(Bits, 2) +=
        "data";
    File.AddNumber(Data.size(), 4) += Data + Padding + After;
    return File;
}

// Makes samples that resemble a voice: pulses that ring, louder towards the middle.
inline std::vector<INT> MakeVoice(INT Count)
{
    std::vector<INT> Samples(Count);
    for (INT i = 0; i < Count; i++)
    {
        const DOUBLE Since = i % 180;
        const DOUBLE Ring =
            std::exp(-Since / 40) * std::sin(Since * 0.2) + std::exp(-Since / 25) * std::sin(Since * 0.35);
        Samples[i] = INT(14000 * Ring * std::sin(3.14159 * i / Count));
    }
    return Samples;
}

inline TArray<BYTE> ToArray(const std::string& File)
{
    TArray<BYTE> Bytes(INT(File.size()));
    appMemcpy(Bytes.GetData(), File.data(), Bytes.Num());
    return Bytes;
}

#include "Sound/KvWave.h"

#include "KvWaveFile.h"

using testing::ElementsAre;

class FWaveTest : public FCoreTest
{
protected:
    void Read(const std::string& File)
    {
        Image = ToArray(File);
        ASSERT_TRUE(Info.ReadWaveInfo(Image));
    }
    // Writes the changed sound back to Image, which contains the bytes of a WAVE file. Then reads this file
    // again, and returns its samples.
    std::vector<INT> Update()
    {
        EXPECT_TRUE(Info.UpdateWaveData(Image));
        FWaveModInfo Again;
        EXPECT_TRUE(Again.ReadWaveInfo(Image));
        EXPECT_EQ(*Again.RiffSizePtr, DWORD(Image.Num() - 8));
        EXPECT_EQ(*Again.ByteRatePtr, *Again.RatePtr * *Again.BlockAlignPtr);
        Rate = *Again.RatePtr;
        std::vector<INT> Samples;
        for (DWORD i = 0; i < Again.SampleBytes; i += *Again.BitsPtr / 8)
            Samples.push_back(*Again.BitsPtr == 8 ? Again.SampleStart[i]
                                                  : *reinterpret_cast<SWORD*>(Again.SampleStart + i));
        return Samples;
    }

    TArray<BYTE> Image;
    FWaveModInfo Info;
    DWORD Rate = 0;
};

TEST_F(FWaveTest, ChunksAreFoundWhereverTheyStand)
{
    const std::string List = FFileBytes("LIST").AddNumber(3, 4) + "abc" + '\0';
    std::string File = MakeWave({1, 2, 3}, 11025, 16, 1, List);
    File.replace(0, 4, "????");
    Read(File);
    EXPECT_EQ(*Info.RatePtr, 11025u);
    EXPECT_EQ(Info.SampleBytes, 6u);
    EXPECT_EQ(Info.LoopCount, 0u);

    for (const char* Tag : {"WAVE", "fmt ", "data"})
    {
        std::string Broken = File;
        Broken.replace(Broken.find(Tag), 4, "none");
        Image = ToArray(Broken);
        EXPECT_FALSE(Info.ReadWaveInfo(Image)) << Tag;
    }
}

TEST_F(FWaveTest, SamplesAreReducedInPlace)
{
    Read(MakeWave({0, 0, -32768, 32767}));
    Info.Reduce16to8();
    EXPECT_TRUE(Info.NoiseGateWanted);
    EXPECT_THAT(Update(), ElementsAre(128, 128, 0, 255));

    Read(MakeWave({1000, 3000, 5000, 7000, 9000}));
    Info.HalveData();
    EXPECT_THAT(Update(),
                // Halving the sample rate keeps the samples 1000 and 5000, and mixes them with their
                // neighbours. The kept sample counts twice, and each neighbour once: (3000 + 2 * 5000 + 7000)
                // / 4 = 5000. The first sample has no left neighbour, and is used in its place: (1000 + 2 *
                // 1000 + 3000) / 4 = 1500.
                ElementsAre(1500, 5000));
    EXPECT_EQ(Rate, 11025u);

    // Halving the sample rate drops the last sample if their number is odd.
    Read(MakeWave({10, 30, 50, 70, 90}, 22050, 8));
    Info.HalveData();
    EXPECT_THAT(Update(), ElementsAre(15, 50));

    Read(MakeWave({0, 0, 32767, 32767}));
    Info.HalveReduce16to8();
    EXPECT_THAT(Update(), ElementsAre(128, 224));

    Read(MakeWave({7, 8}));
    // The samples stay as they are, because neither the sample rate nor the number of bits per sample was
    // reduced.
    EXPECT_THAT(Update(), ElementsAre(7, 8));
}

TEST_F(FWaveTest, LoopsFollowTheSamples)
{
    FFileBytes Sampler("smpl");
    Sampler.AddNumber(36 + 24, 4).AddNumber(0, 28).AddNumber(1, 4).AddNumber(0, 4);
    Sampler.AddNumber(0, 8).AddNumber(2, 4).AddNumber(6, 4).AddNumber(0, 8);
    const std::vector<INT> Samples = {1, 2, 3, 4, 5, 6, 7, 8};
    const auto GetLoop = [&]
    {
        Update();
        FWaveModInfo Again;
        EXPECT_TRUE(Again.ReadWaveInfo(Image));
        EXPECT_EQ(Again.LoopCount, 1u);
        const auto* Fields = reinterpret_cast<FWaveModInfo::FField*>(Again.LoopsPtr);
        return std::pair(INT(Fields[2]), INT(Fields[3]));
    };
    Read(MakeWave(Samples, 22050, 16, 1, "", Sampler));
    Info.HalveData();
    EXPECT_EQ(GetLoop(), std::pair(1, 3));
    Read(MakeWave(Samples, 22050, 16, 1, "", Sampler));
    Info.Reduce16to8();
    EXPECT_EQ(GetLoop(), std::pair(2, 6));
}

TEST_F(FWaveTest, LongQuietStretchesAreSilenced)
{
    // NoiseGateFilter silences a quiet passage only if it follows a loud sample. No loud sample precedes the
    // quiet start of this sound, so the start must stay as it is.
    std::vector<INT> Samples(3000, 130);
    std::fill(Samples.begin() + 1000, Samples.begin() + 1010, 200);
    // NoiseGateFilter silences long quiet passages. This single loud sample is a click near the beginning of
    // such a passage. It doesn't end the passage, and is silenced with it.
    Samples[1020] = 200;
    std::fill(Samples.begin() + 2000, Samples.begin() + 2010, 200);
    // These loud samples end a quiet passage of 490 samples. NoiseGateFilter leaves this passage as it is,
    // because it silences only passages of at least 860 samples.
    std::fill(Samples.begin() + 2500, Samples.end(), 200);
    Read(MakeWave(Samples, 11025, 8));
    Info.NoiseGateFilter();
    const BYTE* Result = Info.SampleStart;
    EXPECT_THAT((std::vector<INT>{Result[0], Result[999], Result[1009], Result[1010], Result[1020],
                                  Result[1999], Result[2000], Result[2400]}),
                ElementsAre(130, 130, 200, 128, 128, 128, 200, 130));
}

TEST_F(FWaveTest, WindowsGiveTheLoudestSample)
{
    std::vector<INT> Samples(1000);
    Samples[100] = -12800;
    Samples[500] = -32768; // the largest amplitude that a sample can have
    Read(MakeWave(Samples, 1000));
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0.1f, 0.005f, SAMPLEWINDOW_After), 100u);
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0.101f, 0.005f, SAMPLEWINDOW_After), 0u);
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0.1f, 0.005f, SAMPLEWINDOW_Before), 0u);
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0.1f, 0.01f, SAMPLEWINDOW_Around), 100u);
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0.5f, 0.005f, SAMPLEWINDOW_After), 255u);
    // The time window to measure is longer than the sound.
    EXPECT_EQ(Info.GetSampleWindowAmplitude(-9, 1e9f, SAMPLEWINDOW_After), 255u);

    Read(MakeWave({228, 28, 0, 128}, 1000, 8, 2)); // stereo: the mean of both channels is 0, then 64
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0, 0.001f, SAMPLEWINDOW_After), 0u);
    EXPECT_EQ(Info.GetSampleWindowAmplitude(0, 0.002f, SAMPLEWINDOW_After), 64u);
}

// A damaged sound may claim any size, but no function may read or write beyond its data.
TEST_F(FWaveTest, DamagedImagesAreHandledInTheirBounds)
{
    FFileBytes Sampler("smpl");
    Sampler.AddNumber(60, 4).AddNumber(0, 28).AddNumber(1, 4).AddNumber(0, 28);
    const std::string File = MakeWave(MakeVoice(400), 22050, 16, 1, "", Sampler);
    const size_t LoopCount = File.size() - 32;
    const std::string Bytes = MakeWave(std::vector<INT>(300, 150), 8000, 8, 2);
    const auto Try = [&](const std::string& Damaged)
    {
        for (const auto Reduce : {&FWaveModInfo::HalveReduce16to8, &FWaveModInfo::Reduce16to8,
                                  &FWaveModInfo::HalveData, &FWaveModInfo::NoiseGateFilter})
        {
            Image = ToArray(Damaged);
            if (!Info.ReadWaveInfo(Image))
                return;
            Info.GetSampleWindowAmplitude(0, 1, SAMPLEWINDOW_After);
            (Info.*Reduce)();
            Info.UpdateWaveData(Image);
        }
    };
    ForEachDamage(
        File,
        {{4, 4}, {16, 4}, {22, 2}, {24, 4}, {32, 2}, {34, 2}, {40, 4}, {48 + 800 - 4, 4}, {LoopCount, 4}},
        Try);
    ForEachDamage(Bytes, {{22, 2}, {24, 4}, {34, 2}, {40, 4}}, Try);
    EXPECT_FALSE(Info.ReadWaveInfo(Image = TArray<BYTE>()));
}

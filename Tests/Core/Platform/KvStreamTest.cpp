/*
 * Tests the streaming of raw files, Vorbis files and ADPCM arrays by comparing the chunks that
 * arrive with the expected data. The fixture starts the service and its thread for two streams
 * before each test and destroys the service afterwards. A test creates a stream, then ReadSamples
 * asks for one chunk at a time through ReadChunk, which waits until it has arrived. CreateStream
 * takes the chunk size in bytes, but ReadSamples takes it in samples of two bytes.
 */
#include <sys/resource.h>
#include <vorbis/vorbisfile.h>
#include <cmath>
#include "KvCoreTest.h"
#include "KvScratchFolder.h"
#include "KvVorbisFile.h"
#include "Platform/KvStream.h"

namespace
{
using FSamples = std::vector<SWORD>;

class FStreamTest : public FCoreTest, protected FScratchFolder
{
protected:
    FStreamTest()
    {
        Service = FFileStream::Init(2);
        FFileStream::StartThread();
    }
    ~FStreamTest() override { FFileStream::Destroy(); }

    // Waits for the next chunk of a sound stream.
    template<class T>
    void ReadChunk(INT Stream, T* Dest)
    {
        Service->RequestChunks(Stream, 1, Dest);
        while (!Service->ChunksRemaining(Stream))
            appSleep(0.f);
        // Takes the finished chunk off the count. Otherwise the next call would find a count above
        // zero and return before its own chunk has arrived.
        Service->DecrementChunkCount(Stream, 1);
    }
    FSamples ReadSamples(INT Stream, INT ChunkSamples, INT ChunkCount)
    {
        // The filler 12345 reveals samples that a stream leaves unwritten, since silence must
        // arrive as zeros.
        FSamples Result(ChunkSamples * ChunkCount, 12345);
        for (INT i = 0; i < ChunkCount; i++)
            ReadChunk(Stream, &Result[i * ChunkSamples]);
        return Result;
    }

    INT OpenFile(const char* Name, EFileStreamType Type, INT ChunkSize = 4096)
    {
        const FString Path = appFromHostPath((Scratch / Name).string());
        OggVorbis_File* Decoder = nullptr;
        if (Type != FILESTREAM_Raw)
            Decoder = static_cast<OggVorbis_File*>(appMalloc(sizeof(OggVorbis_File), TEXT("new")));
        const INT Stream = Service->CreateStream(*Path, ChunkSize, 0, nullptr, Type, Decoder);
        // If no stream was created, the decoder's memory still belongs to this method. For a raw
        // file the pointer is null.
        if (Stream == INDEX_NONE)
            appFree(Decoder);
        return Stream;
    }

    FFileStream* Service;
};

FSamples DecodeAtOnce(const std::filesystem::path& File)
{
    OggVorbis_File Decoder;
    EXPECT_EQ(ov_fopen(File.c_str(), &Decoder), 0);
    FSamples Result(ov_pcm_total(&Decoder, -1));
    // ov_read may deliver less than it is asked for, and it counts bytes, hence the loop and the
    // division by 2. The size from ov_pcm_total is per channel, so this suits mono sounds.
    for (size_t Done = 0; Done < Result.size();)
        Done += ov_read(&Decoder, reinterpret_cast<char*>(&Result[Done]), INT(Result.size() - Done) * 2, 0, 2,
                        1, nullptr) /
                2;
    ov_clear(&Decoder);
    return Result;
}

// Encodes ADPCM blocks without prediction and with a scale of 1, so that the samples equal their 4-bit codes.
std::vector<BYTE> EncodePlain(const FSamples& Samples)
{
    std::vector<BYTE> Result;
    for (size_t i = 0; i < Samples.size(); i += 2)
    {
        // A block is a header byte and 14 bytes of two samples each: 28 samples in 15 bytes.
        if (i % 28 == 0)
            Result.push_back(0x0C);
        // The earlier sample goes into the high four bits: -8 and -3 become 0x8D.
        Result.push_back(BYTE(Samples[i] << 4 | (Samples[i + 1] & 15)));
    }
    return Result;
}

TLazyArray<BYTE> ToArray(const std::vector<BYTE>& Bytes)
{
    TLazyArray<BYTE> Result(INT(Bytes.size()));
    appMemcpy(Result.GetData(), Bytes.data(), INT(Bytes.size()));
    return Result;
}
} // namespace

TEST_F(FStreamTest, ReadsRawFilesUpToTheirEnd)
{
    std::string Content;
    // The bytes repeat after 256, which doesn't divide the chunk size of 400, so a chunk from the
    // wrong place would differ.
    for (INT i = 0; i < 1000; i++)
        Content += char(i);
    WriteFile("Raw", Content);
    std::string Buffer(1200, '?');
    const FString Path = appFromHostPath((Scratch / "Raw").string());
    const INT Stream = Service->CreateStream(*Path, 400, 2, Buffer.data(), FILESTREAM_Raw, nullptr);
    // CreateStream itself has already loaded two chunks of 400 bytes. The third finds only 200
    // more and must leave the rest of the buffer alone.
    EXPECT_EQ(Buffer, Content.substr(0, 800) + std::string(400, '?'));
    EXPECT_TRUE(Service->IsStreamAlive(Stream));
    ReadChunk(Stream, &Buffer[800]);
    EXPECT_EQ(Buffer, Content + std::string(200, '?'));
    EXPECT_FALSE(Service->IsStreamAlive(Stream));
}

TEST_F(FStreamTest, DecodesVorbisFilesOnceAndInLoops)
{
    WriteFile("Tone.ogg", EncodeTone());
    const FSamples Tone = DecodeAtOnce(Scratch / "Tone.ogg");
    ASSERT_EQ(Tone.size(), 11025u);
    // Vorbis compression loses detail, so the samples only come near the original curve.
    for (INT i = 0; i < 11025; i += 100)
        ASSERT_NEAR(Tone[i], 16384 * std::sin(0.00001f * i * i), 1500) << i;

    // 6 chunks of 2048 samples are longer than the sound: silence follows, or the sound repeats
    for (const EFileStreamType Type : {FILESTREAM_Vorbis, FILESTREAM_VorbisLooping})
    {
        const INT Stream = OpenFile("Tone.ogg", Type);
        const FSamples Samples = ReadSamples(Stream, 2048, 6);
        FSamples Expected = Tone;
        Expected.insert(Expected.end(), Tone.begin(), Tone.end());
        // 12288 samples were read, so 1263 follow the 11025 of the tone.
        Expected.resize(Samples.size());
        if (Type == FILESTREAM_Vorbis)
            std::fill(Expected.begin() + Tone.size(), Expected.end(), 0);
        EXPECT_TRUE(Samples == Expected) << Type;
        EXPECT_EQ(Service->IsStreamAlive(Stream), Type == FILESTREAM_VorbisLooping);
        Service->DestroyStream(Stream, 1);
    }
}

TEST_F(FStreamTest, GoesOnAfterAGapInVorbisData)
{
    std::string File = EncodeTone();
    WriteFile("Tone.ogg", File);
    // Each Ogg page starts with "OggS". Erasing from one such mark up to the next removes a whole
    // page from the second half of the file.
    const size_t Page = File.find("OggS", File.size() / 2);
    File.erase(Page, File.find("OggS", Page + 4) - Page);
    WriteFile("Gap.ogg", File);

    const FSamples Tone = DecodeAtOnce(Scratch / "Tone.ogg");
    FSamples Samples = ReadSamples(OpenFile("Gap.ogg", FILESTREAM_Vorbis), 2048, 6);
    // Counts the samples up to the last one that isn't zero, which leaves out the silence after
    // the end: 5, 0, 7, 0, 0 would give 3.
    const size_t Length =
        Samples.rend() - std::find_if(Samples.rbegin(), Samples.rend(), [](SWORD s) { return s; });
    EXPECT_LT(Length, Tone.size());
    ASSERT_GT(Length, Tone.size() / 2);
    // The end of the tone must be intact, only earlier by the samples that the gap has cost.
    EXPECT_TRUE(std::equal(Tone.end() - 1000, Tone.end(), Samples.begin() + Length - 1000));
}

TEST_F(FStreamTest, DecodesAdpcmDataOnceAndInLoops)
{
    // Two ADPCM blocks hold 56 samples, of which the sound stream uses 45
    FSamples Values(56);
    // Runs through all 16 codes from -8 to 7. Because 45 isn't a multiple of 16, a restart shows:
    // sample 45 is -8 in a loop, while simply reading on would give -7.
    for (INT i = 0; i < 56; i++)
        Values[i] = SWORD(i * 5 % 16 - 8);
    for (const EFileStreamType Type : {FILESTREAM_Adpcm, FILESTREAM_AdpcmLooping})
    {
        TLazyArray<BYTE> Data = ToArray(EncodePlain(Values));
        // A chunk of 40 bytes holds 20 samples, so the sound ends or restarts in the middle of the
        // third chunk.
        const INT Stream = Service->CreateStream(&Data, 45, 40, 0, nullptr, Type);
        Data.Empty(); // Deletes the original data. The sound stream must play from a copy of its own.
        const FSamples Samples = ReadSamples(Stream, 20, 5);
        for (INT i = 0; i < 100; i++)
            ASSERT_EQ(Samples[i], i < 45 || Type == FILESTREAM_AdpcmLooping ? Values[i % 45] : 0) << i;
        Service->DestroyStream(Stream, 0);
    }
}

TEST_F(FStreamTest, PredictsAdpcmSamplesFromTheLastTwo)
{
    // Makes three ADPCM blocks. Each sample is the sum of a prediction, which is computed from the previous
    // samples, and a difference. The difference is a 4-bit number times the scale of the block.
    // - Block 1 predicts 0. Its scale is 4096, and its first two numbers are 7 and -1.
    // - Block 2 predicts 0, too. Its last sample is 1024.
    // - Block 3 predicts 15/16 of the previous sample. Its first difference is 1, all others are 0.
    std::vector<BYTE> Bytes(45);
    // The low four bits of a header say how far 4096 is shifted right to get the scale: 0x00 gives
    // 4096, 0x04 gives 256 and 0x0C gives 1. The high four bits choose the prediction.
    Bytes[0] = 0x00;
    Bytes[1] = 0x7F;
    Bytes[15] = 0x04;
    // The low half of this byte is sample 55, the last of block 2: 4 * 256 = 1024.
    Bytes[29] = 0x04;
    Bytes[30] = 0x1C;
    Bytes[31] = 0x10;
    TLazyArray<BYTE> Data = ToArray(Bytes);
    const FSamples Samples =
        ReadSamples(Service->CreateStream(&Data, 84, 168, 0, nullptr, FILESTREAM_Adpcm), 84, 1);
    EXPECT_THAT(FSamples(Samples.begin(), Samples.begin() + 3), testing::ElementsAre(28672, -4096, 0));
    // 1024 * 15/16 + 1 = 961, and 961 * 15/16 = 900.9, which becomes 900.
    EXPECT_THAT(FSamples(Samples.begin() + 55, Samples.begin() + 58), testing::ElementsAre(1024, 961, 900));
}

TEST_F(FStreamTest, EndsWhereThereIsNothingToPlay)
{
    TLazyArray<BYTE> Short = ToArray(EncodePlain(FSamples(28, 3)));
    TLazyArray<BYTE> Empty;
    const struct
    {
        TLazyArray<BYTE>& Data;
        INT SampleCount;
        // The first sample expected. A count beyond the end of the data still plays the 28 samples
        // that exist. A count of zero or less, or an empty array, gives silence.
        SWORD First;
    } Cases[] = {{Short, 1000000, 3}, {Short, 0, 0}, {Short, -5, 0}, {Empty, 100, 0}};
    for (const auto& Case : Cases)
    {
        const INT Stream =
            Service->CreateStream(&Case.Data, Case.SampleCount, 80, 0, nullptr, FILESTREAM_Adpcm);
        EXPECT_EQ(ReadSamples(Stream, 40, 1)[0], Case.First);
        EXPECT_FALSE(Service->IsStreamAlive(Stream));
        // The service has only two streams, so each case must give its stream back for the later
        // ones to get one.
        Service->DestroyStream(Stream, 0);
    }
    // A loop without data has nothing to go back to, so it must fall silent and end like the other
    // sounds.
    const INT Loop = Service->CreateStream(&Empty, 100, 80, 0, nullptr, FILESTREAM_AdpcmLooping);
    EXPECT_EQ(ReadSamples(Loop, 40, 1), FSamples(40));
    EXPECT_FALSE(Service->IsStreamAlive(Loop));
}

TEST_F(FStreamTest, RefusesWhatItCannotStreamAndStartsAgain)
{
    WriteFile("Text.ogg", "no music");
    WriteFile("Raw", "data");
    const std::string TooLong(300, 'x');
    // A name of 300 characters is longer than file systems usually permit. None of these failures
    // may use up a stream, as numbers 0 and 1 must still be free below.
    for (const char* Name : {"Missing", "Text.ogg", ".", TooLong.c_str()})
        EXPECT_EQ(OpenFile(Name, FILESTREAM_Vorbis), INDEX_NONE) << Name;
    EXPECT_EQ(OpenFile("Raw", FILESTREAM_Adpcm), INDEX_NONE);

    EXPECT_EQ(OpenFile("Raw", FILESTREAM_Raw), 0);
    EXPECT_EQ(OpenFile("Raw", FILESTREAM_Raw), 1);
    EXPECT_EQ(OpenFile("Raw", FILESTREAM_Raw), INDEX_NONE);

    FFileStream::Destroy();
    // Init must come before StartThread, as in the constructor, and Service must be set to the new
    // object.
    Service = FFileStream::Init(1);
    FFileStream::StartThread();
    std::string Buffer(4, '?');
    ReadChunk(OpenFile("Raw", FILESTREAM_Raw, 4), Buffer.data());
    EXPECT_EQ(Buffer, "data");
}

TEST_F(FStreamTest, TheThreadSleepsWhileNothingIsPlayed)
{
    WriteFile("Raw", "data");
    std::string Buffer(4, '?');
    ReadChunk(OpenFile("Raw", FILESTREAM_Raw, 4), Buffer.data());
    appSleep(0.1f);
    const auto CountWakeUps = []
    {
        rusage Usage;
        getrusage(RUSAGE_SELF, &Usage);
        // Counts how often the threads of the whole process gave up the processor to wait. A
        // thread that polled every 10 ms would add about 50 in half a second, well over the limit
        // of 20.
        return Usage.ru_nvcsw;
    };
    const auto Before = CountWakeUps();
    appSleep(0.5f);
    EXPECT_LT(CountWakeUps() - Before, 20);
}

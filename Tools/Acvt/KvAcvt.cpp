// acvt: compresses a recorded sound to 4-bit ADPCM blocks, the format in which the engine streams long
// sounds. The engine runs this program with the following command line when it imports such a sound:
//
//     acvt -rvqa_blk -raw IN -=OUT
//
// The options -rvqa_blk and -raw are accepted, but have no effect. The name of the output file, OUT, follows
// "-=" without a space.
//
// IN is a WAVE file with 8-bit or 16-bit samples; several channels are mixed into one. OUT contains blocks of
// 15 bytes without a file header: a byte with the prediction filter and the shift, then 28 samples of 4 bits.

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <new>
#include <string>
#include <vector>

#include "../KvReplaceFile.h"

using FBytes = std::vector<uint8_t>;
using FSamples = std::vector<int16_t>;

// ---- Reading WAVE files ------------------------------------------------------------------------------------

static uint32_t ReadNumber(const uint8_t* Cursor, int ByteCount)
{
    uint32_t Result = 0;
    for (int i = 0; i < ByteCount; i++)
        Result |= uint32_t(Cursor[i]) << (8 * i);
    return Result;
}

struct FChunk
{
    const uint8_t* Body = nullptr;
    size_t Size = 0; // size of the chunk's data in bytes; less than its header says if the file is cut off
};

static FChunk FindChunk(const FBytes& File, const char* Id)
{
    for (uint64_t Pos = 12; Pos + 8 <= File.size();)
    {
        const uint8_t* Header = File.data() + Pos;
        const uint64_t Size = ReadNumber(Header + 4, 4);
        Pos += 8;
        if (std::memcmp(Header, Id, 4) == 0)
            return {Header + 8, size_t(std::min<uint64_t>(Size, File.size() - Pos))};
        Pos += Size + Size % 2;
    }
    return {};
}

// Returns the file's samples, or none if their format isn't supported.
static FSamples ReadWave(const FBytes& File)
{
    const FChunk Format = FindChunk(File, "fmt "), Data = FindChunk(File, "data");
    if (Format.Size < 16 || !Data.Body)
        return {};
    const uint32_t Kind = ReadNumber(Format.Body, 2), Channels = ReadNumber(Format.Body + 2, 2);
    const uint32_t Bits = ReadNumber(Format.Body + 14, 2);
    if ((Kind != 1 && Kind != 0xFFFE) || !Channels ||
        (Bits != 8 && Bits != 16)) // the format must be PCM or "extensible", with 8 or 16 bits
        return {};

    const uint32_t SampleBytes = Bits / 8;
    FSamples Samples(Data.Size / (SampleBytes * Channels));
    const uint8_t* Cursor = Data.Body;
    for (int16_t& Sample : Samples)
    {
        int64_t Sum = 0;
        for (uint32_t Channel = 0; Channel < Channels; Channel++, Cursor += SampleBytes)
            Sum += Bits == 8 ? (*Cursor - 128) * 256 : int16_t(ReadNumber(Cursor, 2));
        Sample = int16_t(Sum / int64_t(Channels));
    }
    return Samples;
}

static bool ReadFile(const char* Name, FBytes& Bytes)
{
    FILE* File = std::fopen(Name, "rb");
    if (!File)
        return false;
    uint8_t Buffer[1 << 16];
    while (const size_t Count = std::fread(Buffer, 1, sizeof(Buffer), File))
        Bytes.insert(Bytes.end(), Buffer, Buffer + Count);
    const bool IsComplete = !std::ferror(File);
    std::fclose(File);
    return IsComplete;
}

// ---- ADPCM compression -------------------------------------------------------------------------------------

static constexpr int BlockSamples = 28;
static constexpr int BlockBytes = 15;

// The last two samples as the decoder will reconstruct them
struct FHistory
{
    int Last = 0, BeforeLast = 0;
};

struct FBlock
{
    uint8_t Bytes[BlockBytes];
    FHistory History; // the decoder's state after the block
    int64_t Error;    // sum of the squared differences from the original samples
};

// Encodes a block of 28 sound samples with one prediction filter and one shift. The caller tries all
// combinations and uses the one with the smallest error. Limit is the smallest error so far. When this
// attempt reaches it, the function stops early, as the attempt can't win any more.
static FBlock PackBlock(const int16_t* Samples, FHistory History, int Filter, int Shift, int64_t Limit)
{
    static constexpr struct
    {
        int K1, K2; // filter coefficients for the last two samples, in 1/256
    } Filters[4] = {{0, 0}, {240, 0}, {460, -208}, {392, -220}};

    FBlock Block = {{uint8_t(Filter << 4 | Shift)}, History, 0};
    const int Step = 1 << (20 - Shift);
    for (int i = 0; i < BlockSamples && Block.Error < Limit; i++)
    {
        FHistory& Past = Block.History;
        const int Predicted = Filters[Filter].K1 * Past.Last + Filters[Filter].K2 * Past.BeforeLast;
        // Adds half a unit (128), because the decoder rounds down.
        const int Missing = Samples[i] * 256 + 128 - Predicted;
        const int Value = std::clamp((Missing + (Missing < 0 ? -Step : Step) / 2) / Step, -8, 7);
        const int Decoded = std::clamp((Value * Step + Predicted) >> 8, -32768, 32767);

        Past = {Decoded, Past.Last};
        const int64_t Difference = Decoded - Samples[i];
        Block.Error += Difference * Difference;
        Block.Bytes[1 + i / 2] |= uint8_t((Value & 15) << (i % 2 ? 0 : 4));
    }
    return Block;
}

static FBytes Pack(FSamples Samples)
{
    Samples.resize((Samples.size() + BlockSamples - 1) / BlockSamples * BlockSamples);
    FBytes Result;
    FHistory History;
    for (size_t First = 0; First < Samples.size(); First += BlockSamples)
    {
        FBlock Best = {{}, {}, INT64_MAX};
        for (int Filter = 0; Filter < 4; Filter++)
            for (int Shift = 0; Shift <= 12; Shift++)
                if (const FBlock Block = PackBlock(&Samples[First], History, Filter, Shift, Best.Error);
                    Block.Error < Best.Error)
                    Best = Block;
        Result.insert(Result.end(), std::begin(Best.Bytes), std::end(Best.Bytes));
        History = Best.History;
    }
    return Result;
}

// ---- Command line and file conversion ----------------------------------------------------------------------

static int Fail(const char* Text, const char* Name)
{
    std::fprintf(stderr, "acvt: %s %s\n", Name, Text);
    return 1;
}

static int Convert(const char* Source, const char* Dest)
{
    std::error_code Error;
    if (std::filesystem::equivalent(Source, Dest, Error))
        return Fail("would be overwritten: name another file for the result", Source);
    FBytes File;
    if (!ReadFile(Source, File))
        return Fail("can't be read", Source);
    FSamples Samples = ReadWave(File);
    if (Samples.empty())
        return Fail("holds no samples of 8 or 16 bits", Source);

    const FBytes Packed = Pack(std::move(Samples));
    const std::string_view Content(reinterpret_cast<const char*>(Packed.data()), Packed.size());
    return ReplaceFile(Dest, Content) ? 0 : Fail("can't be written", Dest);
}

int main(int ArgCount, char** Args)
{
    const char *Source = nullptr, *Dest = nullptr;
    bool IsKnown = true;
    for (int i = 1; i < ArgCount; i++)
        if (std::strncmp(Args[i], "-=", 2) == 0)
            Dest = Args[i] + 2;
        else if (Args[i][0] != '-' && !Source)
            Source = Args[i];
        else
            IsKnown &= std::strcmp(Args[i], "-raw") == 0 || std::strcmp(Args[i], "-rvqa_blk") == 0;
    if (!IsKnown || !Source || !Dest)
    {
        std::fputs("usage:  acvt -rvqa_blk -raw IN -=OUT\n", stderr);
        return 1;
    }
    try
    {
        return Convert(Source, Dest);
    }
    catch (const std::bad_alloc&)
    {
        return Fail("is too large", Source);
    }
}

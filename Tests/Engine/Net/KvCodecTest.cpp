#include "KvHostedFixture.h"
#include "Net/KvCodec.h"

// Runs an operation of a codec. Returns the resulting bytes, or "refused" if it fails.
static std::string RunCodec(FCodec& Codec, auto Operation, std::string_view Text,
                            FCodecProgress* Progress = nullptr)
{
    TArray<BYTE> Input(INT(Text.size())), Output;
    std::ranges::copy(Text, Input.begin());
    FBufferReader Reader(Input);
    FByteArrayWriter Writer(Output);
    if (!(Codec.*Operation)(Reader, Writer, Progress))
        return "refused";
    return std::string(Output.begin(), Output.end());
}

template<class TCodec>
static std::string Encode(std::string_view Text)
{
    TCodec Codec;
    return RunCodec(Codec, &FCodec::Encode, Text);
}

template<class TCodec>
static std::string Decode(std::string_view Text)
{
    TCodec Codec;
    return RunCodec(Codec, &FCodec::Decode, Text);
}

// A string literal that may hold zero bytes
static std::string operator""_b(const char* Text, size_t Length)
{
    return std::string(Text, Length);
}

class FCodecTest : public FHostedTest
{
};

TEST_F(FCodecTest, FormatsAreExact)
{
    const std::string A300(300, 'a');
    EXPECT_EQ(Encode<FCodecRLE>("aaaabbbbb"), "aaaabbbbb\5");
    EXPECT_EQ(Encode<FCodecRLE>(A300), "aaaaa\xFF"
                                       "aaaaa\x2D");
    EXPECT_EQ(Encode<FCodecRLE>("\0\0\0\0\0\0x"_b), "\0\0\0\0\0\6x"_b);
    EXPECT_EQ(Decode<FCodecRLE>("aaaaa\2b"), "aaaaab");
    EXPECT_EQ(Encode<FCodecMTF>("bbab\0"_b), "b\0b\1\2"_b);
    // In sorted order, the suffixes of "ababa" start at 0, 2, 4, 1, 3 and 5. The end of the text sorts after
    // all letters.
    EXPECT_EQ(Encode<FCodecBWT>("ababa"), "\5\0\0\0\3\0\0\0\0\0\0\0abbaaa"_b);
    EXPECT_EQ(Encode<FCodecHuffman>(""), "\0\0\0\0\0\0"_b);
    // The Huffman codec's output for the bytes 1, 1 and 0 has three parts. Bits fill each byte from its
    // lowest bit on.
    // - the number of bytes, as a 32-bit number
    // - the tree: a 1 for the inner node, then a 0 and the byte for each of the two leaves
    // - the codes of the three bytes: 0, 0 and 1
    EXPECT_EQ(Encode<FCodecHuffman>("\1\1\0"_b), "\3\0\0\0\5\0\x20"_b);
}

TEST_F(FCodecTest, ChainsGiveBackWhatTheyGot)
{
    std::string Noise(3000, 0), Page;
    for (size_t i = 0; i < Noise.size(); i++)
        Noise[i] = char(i * i * 2654435761u >> 13);
    for (int i = 0; i < 12000; i++) // enough data for two blocks of the codec
        Page += "Light " + std::to_string(i / 3) + " of the castle\n";
    const std::string Inputs[] = {"", "x", std::string(2000, 0), Noise, Page};
    for (const INT Kind : {DOWNLOAD_Sorted, DOWNLOAD_SortedTwice})
        for (const std::string& Input : Inputs)
        {
            FCodecFull Codec;
            ASSERT_TRUE(Codec.AddDownloadCodecs(Kind));
            const std::string Encoded = RunCodec(Codec, &FCodec::Encode, Input);
            EXPECT_TRUE(RunCodec(Codec, &FCodec::Decode, Encoded) == Input) << Kind << ", " << Input.size();
            if (Input == Page)
            {
                EXPECT_LT(Encoded.size(), Input.size() / 5);
            }
        }
    FCodecFull Codec;
    EXPECT_FALSE(Codec.AddDownloadCodecs(1));
}

TEST_F(FCodecTest, DamagedInputIsRefused)
{
    const std::string Block = "\5\0\0\0\3\0\0\0\0\0\0\0abbaaa"_b;
    const auto Change = [&](int Position, char Value)
    {
        std::string Result = Block;
        Result[Position] = Value;
        return Result;
    };
    EXPECT_EQ(Decode<FCodecBWT>(Block), "ababa");
    for (const std::string& Damaged :
         {Change(0, 6), Change(0, 0), Change(3, -1), Change(4, 6), Change(7, -1), Change(8, 6), Block + "x"})
        EXPECT_EQ(Decode<FCodecBWT>(Damaged), "refused");
    EXPECT_EQ(Decode<FCodecRLE>("aaaaa"), "refused");
    EXPECT_EQ(Decode<FCodecRLE>("aaaaa\1"), "refused");
    EXPECT_EQ(Decode<FCodecHuffman>("\3\0\0"_b), "refused");
    EXPECT_EQ(Decode<FCodecHuffman>("\xFF\xFF\xFF\xFF\0\0"_b), "refused");
    EXPECT_EQ(Decode<FCodecHuffman>("\x30\0\0\0\5\0\x20"_b), "refused") << "more bytes than codes";
    EXPECT_EQ(Decode<FCodecHuffman>("\1\0\0\0"_b + std::string(500, -1)), "refused") << "a tree without end";
}

// Codecs limit the size of their output, as six damaged bytes can claim to decode to 2 GB.
TEST_F(FCodecTest, DecodedSizesAreBounded)
{
    FCodecFull Codec;
    Codec.AddCodec(new FCodecHuffman);
    Codec.MaxDecodedSize = 100000;
    EXPECT_EQ(RunCodec(Codec, &FCodec::Decode, "\x50\xC3\0\0\0\0"_b).size(), 50000u);
    EXPECT_EQ(RunCodec(Codec, &FCodec::Decode, "\xFF\xFF\xFF\x7F\0\0"_b), "refused");
}

TEST_F(FCodecTest, ProgressCoversTheWholeChainAndStopsIt)
{
    struct FUser : FCodecProgress
    {
        UBOOL Progress(FLOAT Fraction) override
        {
            EXPECT_GE(Fraction, Last);
            Last = Fraction;
            return Fraction < CancelAt;
        }
        FLOAT Last = 0, CancelAt = 2;
    };
    FCodecFull Codec;
    Codec.AddDownloadCodecs(DOWNLOAD_Sorted);
    const std::string Encoded = RunCodec(Codec, &FCodec::Encode, "Some text");
    FUser Patient, Impatient;
    EXPECT_EQ(RunCodec(Codec, &FCodec::Decode, Encoded, &Patient), "Some text");
    EXPECT_EQ(Patient.Last, 1);
    Impatient.CancelAt = 0.3f;
    EXPECT_EQ(RunCodec(Codec, &FCodec::Decode, Encoded, &Impatient), "refused");
    EXPECT_LT(Impatient.Last, 0.32f);
}

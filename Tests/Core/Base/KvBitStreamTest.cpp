/*
 * Checks the bit stream writer and reader and the function that copies runs of bits, mostly by
 * comparing exact bits and then reading them back. Bits count from the lowest one of each byte, so
 * bit i is found in byte i >> 3 at position i & 7. Readers get the number of bits that the writer
 * holds, not of bytes, so that AtEnd shows whether exactly the written bits were used. The later
 * tests go beyond the limits of both classes, and check what is left of the data, the position and
 * the error flag.
 */
#include <random>

#include "KvCoreTest.h"

using testing::ElementsAre;

class FBitStreamTest : public FCoreTest
{
protected:
    static std::vector<BYTE> BytesOf(FBitWriter& Writer)
    {
        // The last byte may be partly filled: a writer that holds 10 bits gives two bytes here.
        return {Writer.GetData(), Writer.GetData() + Writer.GetNumBytes()};
    }
    static std::string BitsOf(FBitWriter& Writer)
    {
        std::string Bits;
        // Lists the bits in the order of writing, the lowest first, so the number 3 written below
        // 8 appears as 110, not 011.
        for (INT i = 0; i < Writer.GetNumBits(); i++)
            Bits += Writer.GetData()[i >> 3] >> (i & 7) & 1 ? '1' : '0';
        return Bits;
    }
};

TEST_F(FBitStreamTest, CopiesAnyRunAndTouchesNothingElse)
{
    // The fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 Random(1);
    for (INT Round = 0; Round < 20000; Round++)
    {
        // buffer size in bytes; long copies must also reach the loop that copies 16 bytes at once
        constexpr INT Size = 40;
        BYTE Src[Size], Dest[Size], Expected[Size];
        for (INT i = 0; i < Size; i++)
        {
            Src[i] = BYTE(Random());
            // Both buffers start with the same random bytes. Bits outside the copied run must keep
            // these values, so comparing the whole buffers also finds writes next to the run.
            Dest[i] = Expected[i] = BYTE(Random());
        }
        // Count is at most 319, and both offsets are limited so that offset + Count never exceeds
        // the 320 bits of a buffer. Count may be 0, and then Dest must stay as it is.
        const INT Count = Random() % (Size * 8), From = Random() % (Size * 8 - Count + 1),
                  To = Random() % (Size * 8 - Count + 1);
        for (INT i = 0; i < Count; i++)
        {
            // Plain reference copy, one bit at a time: it clears the target bit, then puts the
            // source bit in its place. For To + i = 10, this is bit 2 of byte 1.
            const INT Bit = Src[(From + i) >> 3] >> ((From + i) & 7) & 1;
            BYTE& Byte = Expected[(To + i) >> 3];
            Byte = BYTE((Byte & ~(1 << ((To + i) & 7))) | Bit << ((To + i) & 7));
        }
        appCopyBits(Dest, To, Src, From, Count);
        ASSERT_EQ(std::memcmp(Dest, Expected, Size), 0) << Count << " bits from " << From << " to " << To;
    }
}

TEST_F(FBitStreamTest, BoundedNumbersLeaveOutNeedlessBits)
{
    // Writing stops as soon as a further 1 bit would reach the bound. For 1 below 5, the bits 1
    // and 0 are enough, as adding 4 would give 5. For 4 below 5, all three bits are needed. Bounds
    // of 0 and 1 take no bits, and read as 0. The value 5 isn't below 4: its bit for 4 is lost,
    // and 1 comes back.
    const struct
    {
        DWORD Value, Bound;
        const char* Bits;
        DWORD Read;
    } Cases[] = {
        {3, 8, "110", 3},
        {4, 5, "001", 4},
        {1, 5, "10", 1},
        {7, 1, "", 0},
        {7, 0, "", 0},
        {5, 4, "10", 1},
        {0xFFFFFFFE, 0xFFFFFFFF, "01111111111111111111111111111111", 0xFFFFFFFE},
    };
    for (const auto& [Value, Bound, Bits, Read] : Cases)
    {
        // Room for 32 bits, which the last case fills completely.
        FBitWriter Writer(32);
        Writer.WriteInt(Value, Bound);
        EXPECT_EQ(BitsOf(Writer), Bits) << Value << " below " << Bound;
        FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
        EXPECT_EQ(Reader.ReadInt(Bound), Read) << Value << " below " << Bound;
        // The reader gets only the bound, so it must leave out the same bits as the writer to stop
        // exactly at the end.
        EXPECT_TRUE(Reader.AtEnd() && !Reader.IsError());
    }
}

TEST_F(FBitStreamTest, FullWriterRefusesWithoutHarm)
{
    FBitWriter Writer(10);
    BYTE Bytes[2] = {0xFF, 0xFF};
    Writer.SerializeBits(Bytes, 8);
    // Only 2 of the 10 bits are free. The three bits are refused as a whole, rather than cut to
    // two.
    Writer.SerializeBits(Bytes, 3);
    EXPECT_TRUE(Writer.IsError());
    EXPECT_EQ(Writer.GetNumBits(), 8);
    Writer.Serialize(Bytes, 0x20000000); // refused: the number of bits doesn't fit into 32 bits
    Writer.WriteInt(1, 5);               // refused: a number below 5 may need 3 bits, but only 2 are free
    EXPECT_EQ(Writer.GetNumBits(), 8);
    // The error flag doesn't block later writes. These two bits fill the writer exactly, and
    // appear as 0x03 in the second byte, but they don't clear the flag.
    Writer.SerializeBits(Bytes, 2);
    EXPECT_THAT(BytesOf(Writer), ElementsAre(0xFF, 0x03));
    EXPECT_TRUE(Writer.IsError());
}

TEST_F(FBitStreamTest, MarkTakesBackWhatFollowed)
{
    FBitWriter Writer(40);
    // Four bits in front move the following bytes by half a byte: 0x12 and 0x34 are spread over
    // 0x20, 0x41 and 0x03.
    for (INT i = 0; i < 4; i++)
        Writer.WriteBit(0);
    BYTE Bytes[2] = {0x12, 0x34};
    Writer.Serialize(Bytes, 2);
    EXPECT_THAT(BytesOf(Writer), ElementsAre(0x20, 0x41, 0x03));

    const FBitWriterMark Mark(Writer);
    Writer.Serialize(Bytes, 2);
    // The mark was set at 20 bits. The first call after it reaches 36, and this one would need 52
    // of 40, so it sets the error flag.
    Writer.Serialize(Bytes, 2);
    EXPECT_TRUE(Writer.IsError());
    Mark.Pop(Writer);
    EXPECT_FALSE(Writer.IsError());
    EXPECT_EQ(Writer.GetNumBits(), 20);
    // Looks at the whole buffer, beyond GetNumBytes: Pop must also clear the bits that it takes
    // back, not just lower their count.
    EXPECT_THAT(std::vector<BYTE>(Writer.GetData(), Writer.GetData() + 5),
                ElementsAre(0x20, 0x41, 0x03, 0, 0));
}

TEST_F(FBitStreamTest, CarriesWhatArchivesCarry)
{
    FString Text = TEXT("Az\u263A");
    FTime Time(1.5);
    TArray<_WORD> Numbers(2);
    Numbers(0) = 0x1234;
    Numbers(1) = 0xFFFF;
    INT Index = -300;

    FBitWriter Writer(1000);
    Writer.WriteBit(1);
    Writer << Text << Time << Numbers << AR_INDEX(Index);
    // The bytes that any other archive would write for these values. The bit stream must contain the same
    // bytes, but shifted by one bit, because a single bit was written before them.
    const BYTE Plain[] = {0x84, 0x41, 0, 0x7A, 0,    0x3A, 0x26, 0,    0,    0,    0,    0x40,
                          0,    0,    0, 0xF0, 0x07, 0x02, 0x34, 0x12, 0xFF, 0xFF, 0xEC, 0x04};
    BYTE Written[sizeof(Plain)];
    FBitReader Bytes(Writer.GetData(), Writer.GetNumBits());
    EXPECT_EQ(Bytes.ReadBit(), 1);
    Bytes.Serialize(Written, sizeof(Written));
    EXPECT_THAT(Written, testing::ElementsAreArray(Plain));
    EXPECT_TRUE(Bytes.AtEnd() && !Bytes.IsError());

    FString TextBack;
    FTime TimeBack;
    TArray<_WORD> NumbersBack;
    INT IndexBack = 0;
    FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
    Reader.ReadBit();
    // The order must be that of writing, as the stream holds nothing that tells the values apart.
    Reader << TextBack << TimeBack << NumbersBack << AR_INDEX(IndexBack);
    EXPECT_TRUE(Reader.AtEnd() && !Reader.IsError());
    EXPECT_EQ(TextBack, Text);
    EXPECT_EQ(TimeBack, Time);
    EXPECT_THAT(ItemsOf(NumbersBack), ElementsAre(0x1234, 0xFFFF));
    EXPECT_EQ(IndexBack, -300);
}

TEST_F(FBitStreamTest, LongTextsTakeTwoBytesACharacterOnlyIfOneNeedsThem)
{
    FString Text;
    for (INT i = 1; i < 256; i++)
        Text += FString::Chr(TCHAR(i));
    for (const INT CharSize : {1, 2})
    {
        FBitWriter Writer(8000);
        Writer << Text;
        constexpr INT LengthSize = 2;
        // Checks the low byte of each character, which equals i in both forms.
        for (INT i = 1; i < 256; i++)
            ASSERT_EQ(Writer.GetData()[LengthSize + (i - 1) * CharSize], i);
        // The length includes the terminating zero. The first round takes 2 + 256 bytes, the
        // second one 2 + 257 * 2 = 516.
        EXPECT_EQ(Writer.GetNumBytes(), LengthSize + (Text.Len() + 1) * CharSize);

        FString Back;
        FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
        Reader << Back;
        EXPECT_EQ(appToUtf8(*Back), appToUtf8(*Text));
        // A single character above 255 makes the next round store the whole text with two bytes a
        // character.
        Text += TEXT("\u263A");
    }
}

TEST_F(FBitStreamTest, ReaderNeverPassesItsEnd)
{
    const BYTE Bytes[] = {0xAB, 0xFF};
    FBitReader Reader(Bytes, 12);
    BYTE Dest[2] = {0x55, 0x55};
    Reader.SerializeBits(Dest, 13);
    EXPECT_TRUE(Reader.IsError());
    EXPECT_THAT(Dest, ElementsAre(0x55, 0x55));
    // The refused call has not moved the position, so all 12 bits are still there. The unused
    // upper half of the second byte becomes 0, instead of keeping its part of 0x55.
    Reader.SerializeBits(Dest, 12);
    EXPECT_THAT(Dest, ElementsAre(0xAB, 0x0F));
    // At the end, ReadBit returns 0 but still counts the bit, so the position goes from 12 to 13.
    EXPECT_EQ(Reader.ReadBit(), 0);
    EXPECT_EQ(Reader.GetPosBits(), 13);
}

TEST_F(FBitStreamTest, SetDataTakesTheNextBitsOrNone)
{
    const BYTE Bytes[] = {0xAB, 0xCD};
    FBitReader Source(Bytes, 16), Part;
    // Takes 3 bits, so that the next 10 start within a byte and end at bit 13.
    Source.ReadInt(8);
    Part.SetData(Source, 10);
    EXPECT_EQ(Part.ReadInt(1024), 0xCDABu >> 3 & 1023);
    EXPECT_EQ(Source.GetPosBits(), 13);

    // Only 3 bits are left. The source gets the error flag, while Part becomes empty and stays
    // without an error.
    Part.SetData(Source, 0x7FFFFFFF);
    EXPECT_TRUE(Source.IsError());
    EXPECT_FALSE(Part.IsError());
    EXPECT_EQ(Part.GetNumBits(), 0);
}

TEST_F(FBitStreamTest, DamagedCountsEndWithTheErrorFlag)
{
    // Damaged lengths (2147483647 and -2147483648) of a string, then of an array
    const BYTE Cases[][8] = {{0x7F, 0xFF, 0xFF, 0xFF, 0x0F, 'a', 'b', 'c'},
                             {0xC0, 0x80, 0x80, 0x80, 0x10, 'a', 'b', 'c'}};
    for (const auto& Bytes : Cases)
    {
        FString Text;
        FBitReader TextReader(Bytes, 64);
        TextReader << Text;
        EXPECT_TRUE(TextReader.IsError());
        // Only three bytes follow the damaged length, so the number must not lead to a huge
        // allocation before the data runs out.
        EXPECT_LT(Text.GetCharArray().Capacity(), 100000);

        TArray<BYTE> Numbers;
        FBitReader ArrayReader(Bytes, 64);
        ArrayReader << Numbers;
        EXPECT_TRUE(ArrayReader.IsError());
        EXPECT_LT(Numbers.Capacity(), 100000);
    }
}

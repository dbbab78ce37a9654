/*
 * Pins the exact bytes in which basic values are saved, and checks that loading these bytes gives
 * the values back. Saved and Loaded do the conversion through hexadecimal text, so a table row can
 * hold a value beside its bytes and serve both directions. Further cases feed in bytes that saving
 * would not produce, such as damaged counts, and some drive the reader and writer directly to
 * check their bounds and positions.
 */
#include <iomanip>
#include <sstream>

#include "KvCoreTest.h"

using testing::ElementsAre;

class FArchiveTest : public FCoreTest
{
protected:
    // Saves a value and returns its bytes as hexadecimal numbers.
    template<class T>
    static std::string Saved(T Value)
    {
        std::ostringstream Text;
        // The width applies to one output only, so it is set again for each byte. Without the cast
        // to INT, the stream would print the byte as a character.
        for (const BYTE Byte : ToBytes(Value))
            Text << std::hex << std::setw(2) << std::setfill('0') << INT(Byte) << ' ';
        std::string Result = Text.str();
        return Result.substr(0, Result.size() ? Result.size() - 1 : 0);
    }

    // Loads a value from hexadecimal bytes. Sets Error if the archive refused the bytes as damaged.
    template<class T>
    static T Loaded(const std::string& Hex, UBOOL& Error)
    {
        TArray<BYTE> Bytes;
        std::istringstream Text(Hex);
        // Reads into an INT because a BYTE would take a single character instead of a number.
        for (INT Byte; Text >> std::hex >> Byte;)
            Bytes.AddItem(BYTE(Byte));
        FBufferReader Reader(Bytes);
        T Value{};
        Reader << Value;
        Error = Reader.IsError();
        // Bytes left over also fail the test, so a load that stops too early is noticed even if
        // its value is right.
        EXPECT_TRUE(Error || Reader.AtEnd()) << Hex;
        return Value;
    }
    template<class T>
    static T Loaded(const std::string& Hex)
    {
        UBOOL Error = 0;
        const T Value = Loaded<T>(Hex, Error);
        EXPECT_FALSE(Error) << Hex;
        return Value;
    }
};

static TArray<INT> Numbers(std::initializer_list<INT> Items)
{
    TArray<INT> Result;
    for (const INT Item : Items)
        Result.AddItem(Item);
    return Result;
}

TEST_F(FArchiveTest, CompactIndices)
{
    // The first byte holds the sign (0x80), a flag that more follows (0x40) and the low six bits.
    // Later bytes hold seven bits each, with 0x80 as the flag. So 300 is 44 + 4 * 64: 0x2c with
    // the flag gives 6c, then 04. The cases lie on both sides of the values where another byte is
    // needed.
    const std::pair<INT, const char*> Cases[] = {
        {0, "00"},
        {63, "3f"},
        {-1, "81"},
        {64, "40 01"},
        {-64, "c0 01"},
        {300, "6c 04"},
        {8191, "7f 7f"},
        {8192, "40 80 01"},
        {0xFFFFF, "7f ff 7f"},
        {0x100000, "40 80 80 01"},
        {0x7FFFFFF, "7f ff ff 7f"},
        {0x8000000, "40 80 80 80 01"},
        {MAXINT, "7f ff ff ff 0f"},
        {MININT, "c0 80 80 80 10"},
    };
    for (const auto& [Value, Hex] : Cases)
    {
        EXPECT_EQ(Saved(FCompactIndex{Value}), Hex);
        EXPECT_EQ(Loaded<FCompactIndex>(Hex).Value, Value);
    }
    EXPECT_EQ(Loaded<FCompactIndex>("40 00").Value, 0) << "longer than need be";

    // Counts the serialised bytes. This archive neither loads nor saves, so compact indices count as plain
    // INTs.
    class FCountingArchive : public FArchive
    {
    public:
        void Serialize(void* V, INT Length) override { Bytes += Length; }
        INT Bytes = 0;
    } Counting;
    // The compact form of 5 would take one byte, so a count of 4 shows that the plain INT was
    // written.
    INT Value = 5;
    Counting << AR_INDEX(Value);
    EXPECT_EQ(Counting.Bytes, 4);
}

TEST_F(FArchiveTest, Strings)
{
    // The count includes the terminator. A positive one means one byte per character, a negative
    // one two bytes: 83 is -3, for the two characters and the terminator.
    const std::pair<const TCHAR*, const char*> Cases[] = {
        {TEXT(""), "00"},
        {TEXT("Az"), "03 41 7a 00"},
        {TEXT("\u00E9"), "02 e9 00"},
        {TEXT("a\u263A"), "83 61 00 3a 26 00 00"},
    };
    for (const auto& [Text, Hex] : Cases)
    {
        EXPECT_EQ(Saved(FString(Text)), Hex);
        EXPECT_EQ(appStrcmp(*Loaded<FString>(Hex), Text), 0) << Hex;
    }
    // This text is longer than the buffer in which strings are converted.
    const FString Long(5000, *FString::Printf(TEXT("%5000i"), 7));
    EXPECT_EQ(Loaded<FString>(Saved(Long)), Long);

    EXPECT_EQ(Loaded<FString>("01 00").GetCharArray().Num(), 0) << "a terminator alone";
    // The last character loaded gives way to the terminator, so B is lost.
    EXPECT_EQ(Loaded<FString>("02 41 42"), TEXT("A")) << "without a terminator";
}

TEST_F(FArchiveTest, NameEntries)
{
    FNameEntry Entry{};
    appStrcpy(Entry.Name, TEXT("Az"));
    Entry.Flags = 0x70010;
    EXPECT_EQ(Saved(Entry), "03 41 7a 00 10 00 07 00");
    const FNameEntry Back = Loaded<FNameEntry>("82 3a 26 00 00 10 00 07 00");
    EXPECT_EQ(FString(Back.Name), TEXT("\u263A"));
    EXPECT_EQ(Back.Flags, 0x70010u);
}

TEST_F(FArchiveTest, Arrays)
{
    EXPECT_EQ(Saved(Numbers({1, -2})), "02 01 00 00 00 fe ff ff ff");
    TArray<FString> Texts;
    Texts.AddItem(TEXT("a"));
    Texts.AddItem(TEXT(""));
    EXPECT_EQ(Saved(Texts), "02 02 61 00 00");

    EXPECT_THAT(ItemsOf(Loaded<TArray<INT>>("02 01 00 00 00 fe ff ff ff")), ElementsAre(1, -2));
    const TArray<FString> Back = Loaded<TArray<FString>>("02 02 61 00 00");
    EXPECT_THAT(ItemsOf(Back), ElementsAre(FString(TEXT("a")), FString()));
    // Loading reserves just the number of items that the count names.
    EXPECT_EQ(Back.Capacity(), 2);
}

TEST_F(FArchiveTest, TimesKeepSinglePrecision)
{
    // Sign and exponent lie where a double has them, but exponent bias and fraction are those of a
    // float. For 1.5, the exponent 0x7f gives f0 07 at the end and the fraction 0x400000 gives 00
    // 00 40 at the start. All three values fit a float exactly, so they come back unchanged.
    const std::pair<DOUBLE, const char*> Cases[] = {
        {0.0, "00 00 00 00 00 00 00 00"},
        {1.5, "00 00 40 00 00 00 f0 07"},
        {-1000.25, "00 10 7a 00 00 00 80 88"},
    };
    for (const auto& [Seconds, Hex] : Cases)
    {
        EXPECT_EQ(Saved(FTime(Seconds)), Hex) << Seconds;
        EXPECT_EQ(Loaded<FTime>(Hex).GetDouble(), Seconds);
    }

    FTime Time(1.0 / 3.0);
    ToBytes(Time);
    EXPECT_EQ(Time.GetDouble(), DOUBLE(1.f / 3.f)) << "saving rounds the time in memory";
}

TEST_F(FArchiveTest, DamagedCountsAreRefused)
{
    UBOOL Error = 0;
    // Damaged lengths: 2147483647, -2147483648, and one more than the data that follows. The first loop loads
    // strings, the second one arrays.
    for (const char* Hex : {"7f ff ff ff 0f 61 62", "c0 80 80 80 10 61 62", "03 61 62", "82 61 62 63"})
    {
        EXPECT_EQ(Loaded<FString>(Hex, Error).Len(), 0) << Hex;
        EXPECT_TRUE(Error) << Hex;
    }
    // The last case promises two INTs, which take 8 bytes, but only 7 follow.
    for (const char* Hex : {"7f ff ff ff 0f 01 00 00 00", "81 01 00 00 00", "02 01 00 00 00 02 00 00"})
    {
        EXPECT_EQ(Loaded<TArray<INT>>(Hex, Error).Num(), 0) << Hex;
        EXPECT_TRUE(Error) << Hex;
    }
}

TEST_F(FArchiveTest, PartialBytesAreCleared)
{
    TArray<BYTE> Bytes;
    Bytes.AddItem(0xFF);
    Bytes.AddItem(0xFF);
    BYTE Dest[2] = {};
    // Twelve bits are one whole byte and the low four bits of the next, so the second 0xFF becomes
    // 0x0F.
    FBufferReader(Bytes).SerializeBits(Dest, 12);
    EXPECT_THAT(Dest, ElementsAre(0xFF, 0x0F));
    FBufferReader(Bytes).SerializeBits(Dest, 16);
    EXPECT_THAT(Dest, ElementsAre(0xFF, 0xFF));
}

TEST_F(FArchiveTest, BufferReaderStaysInsideItsBytes)
{
    TArray<BYTE> Bytes;
    Bytes.AddZeroed(10);
    FBufferReader Reader(Bytes);
    BYTE Data[11];
    Reader.Serialize(Data, 9);
    // Nine of ten bytes are read, so two more would pass the end. The check comes before the
    // position moves, which therefore stays at 9.
    EXPECT_THAT(Fatal([&] { Reader.Serialize(Data, 2); }),
                testing::StartsWith("Assertion failed: Pos+Num<=Bytes.Num() [File:..\\Inc\\KvTemplate.h]"));
    EXPECT_EQ(Reader.Tell(), 9);
    Reader.Seek(10);
    EXPECT_TRUE(Reader.AtEnd());
    EXPECT_THAT(Fatal([&] { Reader.Seek(11); }), testing::HasSubstr("InPos<=Bytes.Num()"));
}

TEST_F(FArchiveTest, ByteArrayWriterOverwritesAndGrows)
{
    TArray<BYTE> Bytes;
    FByteArrayWriter Writer(Bytes);
    DWORD First = 0x04030201, Second = 0x14131211;
    Writer << First;
    // The second value covers the bytes 2 to 5: it replaces 3 and 4, and its other two bytes
    // lengthen the array to six.
    Writer.Seek(2);
    Writer << Second;
    EXPECT_THAT(ItemsOf(Bytes), ElementsAre(1, 2, 0x11, 0x12, 0x13, 0x14));
    EXPECT_EQ(Writer.Tell(), 6);
}

// Measures names, strings, streams and checksums, compared with the standard library.

#include <benchmark/benchmark.h>
#include <numeric>
#include <sstream>
#include <unordered_map>
#include <vector>
#include "Core.h"

// Measures looking up one of ten thousand names

static std::vector<std::u16string> MakeNames()
{
    std::vector<std::u16string> Names;
    // Two of three names start with Actor, the others with TextureName: i = 0, 1, 2, 3 give
    // TextureName0, Actor1, Actor2, TextureName3. The number keeps all names distinct.
    for (INT i = 0; i < 10000; i++)
        Names.push_back(*FString::Printf(TEXT("%s%i"), i % 3 ? TEXT("Actor") : TEXT("TextureName"), i));
    return Names;
}

// All names are added before the timed loop, so NAMEFIND_Find looks up only names that exist. A
// miss would take a different path and distort the result.
static void FindName(benchmark::State& State)
{
    const std::vector<std::u16string> Names = MakeNames();
    for (const std::u16string& Name : Names)
        FName(Name.c_str());
    // Stepping by 7919 visits the names in a scattered order: 0, 7919, 5838, 3757 and so on. As
    // 7919 and 10000 have no common factor, each name comes up once in 10000 turns.
    size_t Turn = 0;
    for (auto _ : State)
        benchmark::DoNotOptimize(FName(Names[Turn++ * 7919 % Names.size()].c_str(), NAMEFIND_Find));
}
BENCHMARK(FindName);

static void FindNamePlain(benchmark::State& State)
{
    const std::vector<std::u16string> Names = MakeNames();
    std::unordered_map<std::u16string, INT> Table;
    for (const std::u16string& Name : Names)
        Table.emplace(Name, INT(Table.size()));
    // Passing c_str() to find makes a temporary string for each lookup. That cost belongs to the
    // comparison, because FName also starts from a plain character pointer.
    size_t Turn = 0;
    for (auto _ : State)
        benchmark::DoNotOptimize(Table.find(Names[Turn++ * 7919 % Names.size()].c_str()));
}
BENCHMARK(FindNamePlain);

// Measures concatenating a hundred strings

template<class T>
static void AppendText(benchmark::State& State)
{
    for (auto _ : State)
    {
        // A new string for each iteration includes the cost of growing from empty to 1200
        // characters, as the added text has 12.
        T Text;
        for (INT i = 0; i < 100; i++)
            Text += TEXT("a few words ");
        benchmark::DoNotOptimize(Text);
    }
}
BENCHMARK(AppendText<FString>)->Name("AppendText");
BENCHMARK(AppendText<std::u16string>)->Name("AppendTextPlain");

// Measures serialising records of an int, a float and a string, and reading them back

struct FRecord
{
    INT Number = 5;
    FLOAT Real = 0.5f;
    FString Text = TEXT("Some text");
    // One operator serves both directions, as the archive decides whether the fields are written
    // or read. That is why Record can't be const.
    friend FArchive& operator<<(FArchive& Ar, FRecord& Record)
    {
        return Ar << Record.Number << Record.Real << Record.Text;
    }
};
static constexpr INT RecordCount = 1000;

static void StreamRecords(benchmark::State& State)
{
    TArray<FRecord> Records(RecordCount), Back;
    for (auto _ : State)
    {
        // Starting with an empty array in each iteration keeps the records of earlier iterations
        // out of what the reader sees.
        TArray<BYTE> Bytes;
        FByteArrayWriter Writer(Bytes);
        Writer << Records;
        FBufferReader Reader(Bytes);
        Reader << Back;
        benchmark::DoNotOptimize(Back.GetData());
    }
    State.SetItemsProcessed(State.iterations() * RecordCount);
}
BENCHMARK(StreamRecords);

struct FPlainRecord
{
    INT Number = 5;
    FLOAT Real = 0.5f;
    std::string Text = "Some text";
};

static void StreamRecordsPlain(benchmark::State& State)
{
    const std::vector<FPlainRecord> Records(RecordCount);
    std::vector<FPlainRecord> Back;
    for (auto _ : State)
    {
        std::stringstream Stream;
        const auto Write = [&](const auto& Value)
        { Stream.write(reinterpret_cast<const char*>(&Value), sizeof(Value)); };
        // Values are copied as raw bytes, so reading must use the same types in the same order as
        // writing. The length, for example, is a size_t on both sides.
        const auto Read = [&](auto& Value) { Stream.read(reinterpret_cast<char*>(&Value), sizeof(Value)); };
        for (const FPlainRecord& Record : Records)
        {
            Write(Record.Number);
            Write(Record.Real);
            Write(Record.Text.size());
            Stream.write(Record.Text.data(), Record.Text.size());
        }
        Back.assign(RecordCount, {});
        for (FPlainRecord& Record : Back)
        {
            Read(Record.Number);
            Read(Record.Real);
            // The length comes before the characters, so that the string can be resized before its
            // bytes are read into it.
            size_t Length = 0;
            Read(Length);
            Record.Text.resize(Length);
            Stream.read(Record.Text.data(), Length);
        }
        benchmark::DoNotOptimize(Back.data());
    }
    State.SetItemsProcessed(State.iterations() * RecordCount);
}
BENCHMARK(StreamRecordsPlain);

// Measures computing the checksum of a megabyte

static void Checksum(benchmark::State& State)
{
    const std::vector<BYTE> Bytes(1 << 20, 0x55);
    for (auto _ : State)
        benchmark::DoNotOptimize(appMemCrc(Bytes.data(), INT(Bytes.size())));
    State.SetBytesProcessed(State.iterations() * Bytes.size());
}
BENCHMARK(Checksum);

static void ChecksumPlain(benchmark::State& State)
{
    const std::vector<BYTE> Bytes(1 << 20, 0x55);
    const std::vector<DWORD> Table(GCRCTable, GCRCTable + 256);
    // The top byte of the sum, combined with the next byte, selects the table entry. The sum
    // starts with all bits set, so the first byte 0x55 gives 0xFF ^ 0x55 = 170. The index can't
    // exceed 255.
    for (auto _ : State)
        benchmark::DoNotOptimize(std::accumulate(Bytes.begin(), Bytes.end(), ~DWORD(0),
                                                 [&](DWORD Sum, BYTE Byte)
                                                 { return Sum << 8 ^ Table[Sum >> 24 ^ Byte]; }));
    State.SetBytesProcessed(State.iterations() * Bytes.size());
}
BENCHMARK(ChecksumPlain);

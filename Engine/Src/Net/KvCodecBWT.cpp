// The Burrows-Wheeler transform: sorts all suffixes of a block, and writes the byte in front of each suffix.
// The end of the block counts as greater than every byte.
//
// A transformed block of N bytes consists of:
// - the number N
// - the rank (index in the sorted order) of the suffix that starts at position 1
// - the rank of the suffix that starts at position 0, which is the whole block
// - N + 1 bytes: for each suffix in sorted order, the byte in front of it. The whole block has no such byte,
//   so the value there is ignored.

#include <algorithm>

#include "Engine.h"
#include "KvCodecStreams.h"

static constexpr INT MAX_BUFFER_SIZE = 0x40000;
static constexpr INT END_OF_BLOCK = 256;

// ---- Sorting -----------------------------------------------------------------------------------------------

// Sorts all suffixes of a block by prefix doubling. Suffixes with equal prefixes form a group, identified by
// its first rank. Each round sorts a group by the groups of the suffixes that follow the prefixes, which
// doubles the compared length. So even a repetitive block needs only a few rounds.
class FPositionSorter
{
public:
    FPositionSorter(const BYTE* Block, INT Num) : Order(Num + 1), Groups(Num + 1)
    {
        TArray<FEntry> Entries;
        for (INT i = 0; i <= Num; i++)
            Entries.AddItem({i < Num ? Block[i] : END_OF_BLOCK, i});
        SortGroup(0, Entries);
        for (INT Length = 1; HasGroups; Length *= 2)
            SortGroups(Length);
    }

    TArray<INT> Order;  // for each rank in the sorted order, the position in the block
    TArray<INT> Groups; // for each position, its group; after the sorting, this is the position's rank

private:
    struct FEntry
    {
        INT Key, Position;
    };

    void SortGroups(INT Length)
    {
        HasGroups = 0;
        TArray<FEntry> Entries;
        for (INT First = 0, End; First < Order.Num(); First = End)
        {
            for (End = First + 1; End < Order.Num() && Groups(Order(End)) == First;)
                End++;
            if (End - First == 1)
                continue;
            Entries.Empty(End - First);
            for (INT i = First; i < End; i++)
                Entries.AddItem({Groups(Order(i) + Length), Order(i)});
            SortGroup(First, Entries);
        }
    }
    void SortGroup(INT First, TArray<FEntry>& Entries)
    {
        std::ranges::sort(Entries, {}, &FEntry::Key);
        INT Group = 0;
        for (INT i = 0; i < Entries.Num(); i++)
        {
            if (Entries(i).Key != Entries(Group).Key)
                Group = i;
            else if (i > Group)
                HasGroups = 1;
            Order(First + i) = Entries(i).Position;
            Groups(Entries(i).Position) = First + Group;
        }
    }

    UBOOL HasGroups = 0;
};

UBOOL FCodecBWT::Encode(FArchive& In, FArchive& Out, FCodecProgress*)
{
    guard(FCodecBWT::Encode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    for (INT Start = 0; Start < Input.Num(); Start += MAX_BUFFER_SIZE)
    {
        const BYTE* Block = &Input(Start);
        INT Num = Min(Input.Num() - Start, MAX_BUFFER_SIZE);
        FPositionSorter Sorter(Block, Num);
        Out << Num << Sorter.Groups(1) << Sorter.Groups(0);
        FByteSink Sink(Out);
        for (const INT Position : Sorter.Order)
            Sink.Put(Block[Max(Position - 1, 0)]);
        if (!Sink.Flush())
            return 0;
    }
    return 1;
    unguard;
}

// ---- The way back ------------------------------------------------------------------------------------------

// A transformed block. Bytes[First] is the first byte of the original block. Bytes[Last] stands for the end
// of the block, and its value is ignored.
struct FSortedBlock
{
    INT Num, First, Last;
    const BYTE* Bytes;

    // Returns, for each suffix of the block, the suffix that starts one byte later: for "nana", this is
    // "ana". A suffix is identified by its rank, which is its index in the sorted order. Bytes[i] is the byte
    // in front of suffix i. Together they form a longer suffix, and suffix i is the one that starts one byte
    // later. The longer suffixes are sorted by their first byte, Bytes[i]. If it is equal, the rest decides,
    // which is suffix i. So the result contains all i, sorted by Bytes[i] and then by i.
    TArray<INT> GetNextPlaces() const
    {
        const auto GetSymbol = [&](INT Position)
        { return Position == Last ? END_OF_BLOCK : Bytes[Position]; };
        INT Starts[END_OF_BLOCK + 2] = {};
        for (INT i = 0; i <= Num; i++)
            Starts[GetSymbol(i) + 1]++;
        for (INT i = 0; i < END_OF_BLOCK; i++)
            Starts[i + 1] += Starts[i];
        TArray<INT> Next(Num + 1);
        for (INT i = 0; i <= Num; i++)
            Next(Starts[GetSymbol(i)]++) = i;
        return Next;
    }
};

UBOOL FCodecBWT::Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecBWT::Decode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input))
        return 0;
    FBufferReader Reader(Input);
    FByteSink Sink(Out);
    while (!Reader.AtEnd())
    {
        FSortedBlock Block;
        if (Input.Num() - Reader.Tell() < 3 * INT(sizeof(INT)))
            return 0;
        Reader << Block.Num << Block.First << Block.Last;
        const INT Start = Reader.Tell();
        if (Block.Num < 1 || Block.Num > MAX_BUFFER_SIZE || Block.Num >= Input.Num() - Start ||
            Block.First < 0 || Block.First > Block.Num || Block.Last < 0 || Block.Last > Block.Num)
            return 0;
        Block.Bytes = &Input(Start);
        const TArray<INT> Next = Block.GetNextPlaces();
        for (INT i = 0, Place = Block.First; i < Block.Num; i++, Place = Next(Place))
            if (!Sink.Put(Block.Bytes[Place]))
                return 0;
        Reader.Seek(Start + Block.Num + 1);
        if (!Report(Progress, Reader.Tell(), Input.Num()))
            return 0;
    }
    return Sink.Flush();
    unguard;
}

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

// ---- Suffix sorting and encoding ---------------------------------------------------------------------------

// Sorts all suffixes of a block by prefix doubling. The first round sorts them by their first byte. Suffixes
// that are equal so far form a group. Each later round sorts the suffixes within every group, and doubles the
// number of compared bytes: 2, 4, 8 and so on. For example, the round for 8 bytes must compare the bytes 5 to
// 8 of two suffixes. These are the first 4 bytes of the two suffixes that start 4 bytes later, and the
// previous round has already sorted those. So it is enough to compare the numbers of their groups. Even a
// block with many repetitions needs only a few rounds.
class FSuffixSorter
{
public:
    FSuffixSorter(const BYTE* Block, INT Num) : Order(Num + 1), Groups(Num + 1)
    {
        TArray<FEntry> Entries;
        for (INT i = 0; i <= Num; i++)
            Entries.AddItem({i < Num ? Block[i] : END_OF_BLOCK, i});
        SortGroup(0, Entries);
        for (INT Length = 1; HasGroups; Length *= 2)
            SortGroups(Length);
    }

    TArray<INT> Order; // for each rank in the sorted order, the position where its suffix starts
    // For each position in the block, the number of the group to which the suffix that starts there belongs.
    //
    // A group consists of suffixes that are equal in all bytes compared so far. Each round of the sorting
    // compares more bytes, and so divides the groups further. In the end, each suffix has a group of its own.
    //
    // The number of a group is the rank of its first suffix in the sorted order. So in the end, this array
    // contains the rank of each suffix.
    TArray<INT> Groups;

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
        FSuffixSorter Sorter(Block, Num);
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

// ---- Decoding ----------------------------------------------------------------------------------------------

// A transformed block. Bytes[First] is the first byte of the original block. Bytes[Last] stands for the end
// of the block, and its value is ignored.
struct FSortedBlock
{
    INT Num, First, Last;
    const BYTE* Bytes;

    // Returns, for the rank of each suffix, the rank of the suffix that starts one byte later. Decode follows
    // these links from byte to byte. The rank of a suffix is its index in the sorted order. Example for the
    // block "nana":
    //   rank  suffix  byte in front of it
    //   0     ana     n
    //   1     a       n
    //   2     nana    (none)
    //   3     na      a
    //   4     (end)   a
    // The suffixes aren't stored, only the bytes in front of them: Bytes contains these in the order of the
    // ranks. The function combines each byte with its rank, and sorts these pairs: a3, a4, n0, n1. Each pair
    // stands for a suffix. For example, a3 is an "a" in front of the suffix with rank 3, "na", and so stands
    // for "ana". The sorted pairs stand for ana, a, nana and na, which are the suffixes with the ranks 0 to
    // 3. The number in each pair is the rank of the suffix that starts one byte later. So the result begins
    // with 3, 4, 0 and 1.
    TArray<INT> GetNextRanks() const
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
        const TArray<INT> Next = Block.GetNextRanks();
        for (INT i = 0, Rank = Block.First; i < Block.Num; i++, Rank = Next(Rank))
            if (!Sink.Put(Block.Bytes[Rank]))
                return 0;
        Reader.Seek(Start + Block.Num + 1);
        if (!Report(Progress, Reader.Tell(), Input.Num()))
            return 0;
    }
    return Sink.Flush();
    unguard;
}

// Huffman coding: frequent bytes get short codes.
//
// The stream contains the number of bytes, the tree, and the codes. In the tree, a 1 is an inner node,
// followed by both branches, and a 0 is a leaf, followed by its byte.

#include <algorithm>

#include "Engine.h"
#include "KvCodecStreams.h"

struct FHuffmanNode
{
    BYTE Byte = 0;
    INT Branches[2] = {INDEX_NONE, INDEX_NONE}; // indices of the node's two branches; INDEX_NONE for a leaf
    INT Count = 0;

    UBOOL IsInnerNode() const { return Branches[0] != INDEX_NONE; }
};

static constexpr INT MaxNodes = 2 * 256 - 1;

// ---- Encoding ----------------------------------------------------------------------------------------------

struct FHuffmanCode
{
    BYTE Bits[32] = {};
    INT Length = 0;

    FHuffmanCode operator+(BYTE Bit) const
    {
        FHuffmanCode Result = *this;
        Result.Bits[Length / 8] |= Bit << (Length % 8);
        Result.Length++;
        return Result;
    }
};

class FHuffmanEncoder
{
public:
    explicit FHuffmanEncoder(const TArray<BYTE>& InInput) : Input(InInput)
    {
        for (INT i = 0; i < 256; i++)
            Nodes(Nodes.AddItem({})).Byte = BYTE(i);
        for (const BYTE Byte : Input)
            Nodes(Byte).Count++;
        BuildTree();
        MakeCodes(Root, {});
    }

    UBOOL Write(FArchive& Out)
    {
        if (NumBits > MAXINT)
            return 0;
        FBitWriter Writer{INT(NumBits)};
        WriteTree(Writer, Root);
        for (const BYTE Byte : Input)
            Writer.SerializeBits(Codes[Byte].Bits, Codes[Byte].Length);
        checktext(!Writer.IsError(), "!Writer.IsError()");
        checktext(Writer.GetNumBits() == NumBits, "Writer.GetNumBits()==BitCount");
        INT Count = Input.Num();
        Out << Count;
        Out.Serialize(Writer.GetData(), Writer.GetNumBytes());
        return !Out.IsError();
    }

private:
    // Builds the Huffman tree from a list of nodes, which begins with one node for each byte value. Removes
    // the last two nodes from the list and joins them in a new node. Inserts the new node in front of the
    // first node that has a lower count. Repeats this until one node is left. The list starts in the order of
    // the byte values, not of their counts. So the codes can be longer than necessary, but they are valid:
    // the decoder reads the tree from the stream, and accepts any tree.
    void BuildTree()
    {
        TArray<INT> List;
        for (INT i = 0; i < 256; i++)
            List.AddItem(i);
        while (List.Num() > 1 && !Nodes(List.Last()).Count)
            List.Remove(List.Num() - 1);
        while (List.Num() > 1)
        {
            FHuffmanNode Joined;
            for (INT& Branch : Joined.Branches)
            {
                Branch = List.Last();
                Joined.Count += Nodes(Branch).Count;
                List.Remove(List.Num() - 1);
            }
            const auto IsRarer = [&](INT Node) { return Nodes(Node).Count < Joined.Count; };
            const INT Position = INT(std::ranges::find_if(List, IsRarer) - List.begin());
            List.Insert(Position);
            List(Position) = Nodes.AddItem(Joined);
        }
        Root = List(0);
    }
    void MakeCodes(INT Index, const FHuffmanCode& Code)
    {
        const FHuffmanNode& Node = Nodes(Index);
        NumBits += Node.IsInnerNode() ? 1 : 9 + SQWORD(Node.Count) * Code.Length;
        if (Node.IsInnerNode())
            for (const BYTE Bit : {0, 1})
                MakeCodes(Node.Branches[Bit], Code + Bit);
        else
            Codes[Node.Byte] = Code;
    }
    void WriteTree(FBitWriter& Writer, INT Index)
    {
        FHuffmanNode& Node = Nodes(Index);
        Writer.WriteBit(Node.IsInnerNode());
        if (Node.IsInnerNode())
            for (const INT Branch : Node.Branches)
                WriteTree(Writer, Branch);
        else
            Writer << Node.Byte;
    }

    const TArray<BYTE>& Input;
    TArray<FHuffmanNode> Nodes;
    INT Root = 0;
    FHuffmanCode Codes[256];
    SQWORD NumBits = 0; // number of bits for the Huffman tree and for the codes of the whole input
};

UBOOL FCodecHuffman::Encode(FArchive& In, FArchive& Out, FCodecProgress*)
{
    guard(FCodecHuffman::Encode);
    TArray<BYTE> Input;
    return ReadRest(In, Input) && FHuffmanEncoder(Input).Write(Out);
    unguard;
}

// ---- Decoding ----------------------------------------------------------------------------------------------

// Reads a node of the Huffman tree with its branches. Returns the node's index, or INDEX_NONE if the tree is
// damaged.
static INT ReadTree(FBitReader& Reader, TArray<FHuffmanNode>& Nodes)
{
    if (Nodes.Num() == MaxNodes)
        return INDEX_NONE;
    const INT Index = Nodes.AddItem({});
    if (Reader.ReadBit())
        for (const INT i : {0, 1})
        {
            const INT Branch = ReadTree(Reader, Nodes);
            if (Branch == INDEX_NONE)
                return INDEX_NONE;
            Nodes(Index).Branches[i] = Branch;
        }
    else
        Reader << Nodes(Index).Byte;
    return Reader.IsError() ? INDEX_NONE : Index;
}

UBOOL FCodecHuffman::Decode(FArchive& In, FArchive& Out, FCodecProgress* Progress)
{
    guard(FCodecHuffman::Decode);
    TArray<BYTE> Input;
    if (!ReadRest(In, Input) || Input.Num() < INT(sizeof(INT)) || Input.Num() > MAXINT / 8)
        return 0;
    INT Count;
    appMemcpy(&Count, Input.GetData(), sizeof(Count));
    FBitReader Reader(Input.GetData() + sizeof(INT), (Input.Num() - INT(sizeof(INT))) * 8);
    TArray<FHuffmanNode> Nodes;
    const INT Root = ReadTree(Reader, Nodes);
    if (Count < 0 || Root == INDEX_NONE)
        return 0;

    FByteSink Sink(Out);
    for (INT i = 0; i < Count; i++)
    {
        if (Reader.AtEnd())
            return 0;
        INT Node = Root;
        while (Nodes(Node).IsInnerNode())
            Node = Nodes(Node).Branches[Reader.ReadBit()];
        if (Reader.IsError() || !Sink.Put(Nodes(Node).Byte) || !Report(Progress, i + 1, Count))
            return 0;
    }
    return Sink.Flush();
    unguard;
}

#include "KvNeighbours.h"
#include <algorithm>
#include <unordered_map>

struct FEdge
{
    INT iSurf;
    FVector From, To;
};

static std::vector<FEdge> GetEdges(const UModel* Model)
{
    std::vector<FEdge> Edges;
    for (const FBspNode& Node : Model->Nodes)
        for (INT i = 0; i < Node.NumVertices && Model->Surfs(Node.iSurf).Actor; i++)
            Edges.push_back({Node.iSurf, Model->GetCorner(Node, i), Model->GetCorner(Node, i + 1)});
    return Edges;
}

// Finds the part of an edge that lies on another edge. Returns 0 if there is none.
static UBOOL FindShared(const FEdge& Edge, const FEdge& Other, FVector& From, FVector& To)
{
    constexpr FLOAT Least = 0.5f, Slack = 0.1f;
    const FVector Offset = Edge.To - Edge.From;
    const FLOAT Length = Offset.Size();
    if (Length < Least)
        return 0;
    const FVector Along = Offset / Length;
    const FLOAT A = (Other.From - Edge.From) | Along, B = (Other.To - Edge.From) | Along;
    const FLOAT Low = Max(Min(A, B), 0.f), High = Min(Max(A, B), Length);
    const auto IsOff = [&](const FVector& Point, FLOAT At)
    { return (Point - Edge.From - Along * At).SizeSquared() > Slack * Slack; };
    if (High - Low < Least || IsOff(Other.From, A) || IsOff(Other.To, B))
        return 0;
    From = Edge.From + Along * Low;
    To = Edge.From + Along * High;
    return 1;
}

// A spatial grid of edges. Only edges in the same cell are compared, as comparing all of them takes too long
// in large levels.
class FEdgeCells
{
public:
    explicit FEdgeCells(const std::vector<FEdge>& Edges)
    {
        for (size_t i = 0; i < Edges.size(); i++)
            ForEachCell(Edges[i], [&](QWORD Cell) { Cells[Cell].push_back(INT(i)); });
    }

    // Calls Visit for every two edges that lie in the same cell of the spatial grid. If two edges have
    // several cells in common, calls Visit once for each of these cells.
    template<class T>
    void ForEachPair(const T& Visit) const
    {
        for (const auto& [Cell, Items] : Cells)
            for (size_t i = 0; i < Items.size(); i++)
                for (size_t k = i + 1; k < Items.size(); k++)
                    Visit(Items[i], Items[k]);
    }

private:
    static constexpr FLOAT CellSize = 128, Slack = 0.5f;

    // Calls Visit for each cell of the spatial grid through which an edge passes. A box around a long
    // diagonal edge would contain far too many cells. So the edge is split into pieces that are no longer
    // than a cell, and only the cells that touch the bounding box of a piece are visited.
    template<class T>
    static void ForEachCell(const FEdge& Edge, const T& Visit)
    {
        constexpr FLOAT MaxDistance = 1 << 20; // of a damaged map's points from the origin
        if (!(Edge.From.Size() < MaxDistance && Edge.To.Size() < MaxDistance))
            return;
        const FVector Offset = Edge.To - Edge.From;
        const INT NumPieces = INT(Offset.Size() / CellSize) + 1;
        std::vector<QWORD> Passed;
        for (INT Piece = 0; Piece < NumPieces; Piece++)
        {
            const FVector A = Edge.From + Offset * (FLOAT(Piece) / NumPieces),
                          B = Edge.From + Offset * (FLOAT(Piece + 1) / NumPieces);
            INT Low[3], High[3];
            for (INT i = 0; i < 3; i++)
            {
                Low[i] = INT(std::floor((Min(A.Component(i), B.Component(i)) - Slack) / CellSize));
                High[i] = INT(std::floor((Max(A.Component(i), B.Component(i)) + Slack) / CellSize));
            }
            for (INT X = Low[0]; X <= High[0]; X++)
                for (INT Y = Low[1]; Y <= High[1]; Y++)
                    for (INT Z = Low[2]; Z <= High[2]; Z++)
                        Passed.push_back(QWORD(X & 0xFFFFF) << 40 | QWORD(Y & 0xFFFFF) << 20 |
                                         QWORD(Z & 0xFFFFF));
        }
        std::sort(Passed.begin(), Passed.end());
        Passed.erase(std::unique(Passed.begin(), Passed.end()), Passed.end());
        for (const QWORD Cell : Passed)
            Visit(Cell);
    }

    std::unordered_map<QWORD, std::vector<INT>> Cells;
};

std::vector<std::vector<FNeighbour>> FindNeighbours(const UModel* Model)
{
    guard(FindNeighbours);
    std::vector<std::vector<FNeighbour>> Result(Model->Surfs.Num());
    const std::vector<FEdge> Edges = GetEdges(Model);
    const auto Add = [&](INT iSurf, const FNeighbour& New)
    {
        for (FNeighbour& Known : Result[iSurf])
            if (Known.iSurf == New.iSurf)
            {
                if ((New.To - New.From).SizeSquared() > (Known.To - Known.From).SizeSquared())
                    Known = New;
                return;
            }
        Result[iSurf].push_back(New);
    };
    FEdgeCells(Edges).ForEachPair(
        [&](INT i, INT k)
        {
            const INT A = Edges[i].iSurf, B = Edges[k].iSurf;
            FVector From, To;
            if (A == B || !FindShared(Edges[i], Edges[k], From, To))
                return;
            Add(A, {B, From, To});
            Add(B, {A, From, To});
        });
    // Sorts the neighbours of each surface by their index. The search has found them in the arbitrary order
    // of a hash table.
    for (std::vector<FNeighbour>& Neighbours : Result)
        std::sort(Neighbours.begin(), Neighbours.end(),
                  [](const FNeighbour& A, const FNeighbour& B) { return A.iSurf < B.iSurf; });
    return Result;
    unguard;
}

// Divides two-dimensional outlines into triangles.

#include <algorithm>
#include <array>
#include <cmath>
#include "KvShape2D.h"

void FShape::Tesselate(const FVector& Origin)
{
    guard(FShape::Tesselate);
    TessVertices.clear();
    SubTriangles.clear();
    Edges.clear();
    TreeNodes.assign(1, {});
    DelaunayQueue.clear();
    MakeRing();
    const INT Num = INT(TessVertices.size());
    if (Num < 3)
        TessVertices.clear();
    else
    {
        Grid.Make(TessVertices);
        for (INT i = 0; i < Num; i++)
            AddEdge(i, (i + 1) % Num);
        FillTree();
        for (INT i = 0; i < Num; i++)
            QueueDelaunayEdge(i);
    }
    while (!DelaunayQueue.empty())
    {
        const FDelaunayQueueEntry Entry = DelaunayQueue.front();
        DelaunayQueue.erase(DelaunayQueue.begin());
        const INT A = Edges[Entry.Edge].V0, B = Edges[Entry.Edge].V1;
        if (Edges[Entry.Edge].HasLeftTriangle)
            continue;
        AddSubTriangle(A, B, Entry.Apex);
        Edges[Entry.Edge].HasLeftTriangle = 1;
        CloseEdge(Entry.Apex, B);
        CloseEdge(A, Entry.Apex);
    }
    for (FTessVertex& Vertex : TessVertices)
        Vertex.Position -= Origin;
    unguard;
}

// ---- Collecting outline points -----------------------------------------------------------------------------

// Collects the points of the outline. Begins with the first side and goes backwards: after each side comes
// the one that ends where this side starts.
void FShape::MakeRing()
{
    std::vector<BYTE> IsUsed(Segments.size());
    const auto Add = [this](const FVector& Point)
    {
        // Skips repeated points: corners may have been dragged onto each other.
        if (TessVertices.empty() || TessVertices.back().Position != Point)
            TessVertices.push_back({Point, {}});
    };
    std::vector<FVector> Points;
    for (size_t i = 0; i < Segments.size();)
    {
        const FSegment& Segment = Segments[i];
        IsUsed[i] = 1;
        if (Segment.SegType == SEGTYPE_Bezier)
        {
            Segment.GetCurvePoints(Points);
            for (size_t k = Points.size() - 1; k > 0; k--)
                Add(Points[k]);
        }
        else
            Add(Segment.Vertex[1]);
        const FVector& Point = Segment.Vertex[0];
        for (i = 0; i < Segments.size() && (IsUsed[i] || FVector(Segments[i].Vertex[1]) != Point); i++)
            ;
    }
    while (TessVertices.size() > 1 && TessVertices.back().Position == TessVertices[0].Position)
        TessVertices.pop_back();

    // Reverses the outline if it is clockwise. This happens when corners are dragged past each other.
    DOUBLE Area = 0;
    for (size_t i = 0, Last = TessVertices.size() - 1; i < TessVertices.size(); Last = i++)
    {
        const FVector &A = TessVertices[Last].Position, &B = TessVertices[i].Position;
        Area += DOUBLE(A.X) * B.Y - DOUBLE(B.X) * A.Y;
    }
    if (Area < 0)
        std::reverse(TessVertices.begin() + 1, TessVertices.end());
}

// ---- Grid for finding nearby edges -------------------------------------------------------------------------

void FShape::FEdgeGrid::Make(const std::vector<FTessVertex>& Vertices)
{
    constexpr INT MaxSize = 64;
    FBox Box(0);
    for (const FTessVertex& Vertex : Vertices)
        Box += Vertex.Position;
    Size = Clamp(INT(std::sqrt(DOUBLE(Vertices.size()))), 1, MaxSize);
    Cells.assign(Size * Size, {});
    for (INT Axis = 0; Axis < 2; Axis++)
    {
        Corner[Axis] = (&Box.Min.X)[Axis];
        CellSize[Axis] = Max((&Box.Max.X)[Axis] - Corner[Axis], 1.0) / Size;
    }
}

INT FShape::FEdgeGrid::GetCell(DOUBLE Position, INT Axis) const
{
    return Clamp(INT((Position - Corner[Axis]) / CellSize[Axis]), 0, Size - 1);
}

// Calls Visit for each grid cell along a line, row by row, until Visit returns true.
template<class T>
UBOOL FShape::FEdgeGrid::VisitCells(const FVector& Start, const FVector& End, const T& Visit) const
{
    // The grid divides the drawing into cells, and each cell lists the edges in it. To find the edges that
    // cross a line, only the cells along the line are searched. Due to rounding, the test for crossing also
    // accepts edges that merely come very close to the line. Such an edge can be in a neighbouring cell. So
    // all cells within this distance of the line are searched, too.
    constexpr DOUBLE Near = 0.05;
    const DOUBLE DeltaX = DOUBLE(End.X) - Start.X, DeltaY = DOUBLE(End.Y) - Start.Y;
    const INT LastRow = GetCell(Max(Start.Y, End.Y) + Near, 1);
    for (INT Row = GetCell(Min(Start.Y, End.Y) - Near, 1); Row <= LastRow; Row++)
    {
        const auto GetX = [&](DOUBLE Y) // X of the line at this Y, limited to the line's ends
        { return Start.X + DeltaX * Clamp((Y - Start.Y) / DeltaY, 0.0, 1.0); };
        const DOUBLE Top = Corner[1] + Row * CellSize[1];
        const DOUBLE X0 = DeltaY ? GetX(Top - Near) : Start.X,
                     X1 = DeltaY ? GetX(Top + CellSize[1] + Near) : End.X;
        const INT Last = GetCell(Max(X0, X1) + Near, 0);
        for (INT Column = GetCell(Min(X0, X1) - Near, 0); Column <= Last; Column++)
            if (Visit(Row * Size + Column))
                return 1;
    }
    return 0;
}

void FShape::FEdgeGrid::Add(const FVector& Start, const FVector& End, INT Edge)
{
    VisitCells(Start, End,
               [&](INT Cell)
               {
                   Cells[Cell].push_back(Edge);
                   return false;
               });
}

template<class T>
UBOOL FShape::FEdgeGrid::IsAnyNear(const FVector& Start, const FVector& End, const T& Test) const
{
    return VisitCells(Start, End, [&](INT Cell) { return std::ranges::any_of(Cells[Cell], Test); });
}

// ---- Edges and triangles -----------------------------------------------------------------------------------

INT FShape::AddEdge(INT A, INT B)
{
    const INT Edge = INT(Edges.size());
    Edges.push_back({A, B});
    Grid.Add(TessVertices[A].Position, TessVertices[B].Position, Edge);
    for (const INT Vertex : {A, B})
        TessVertices[Vertex].Edges.push_back(Edge);
    return Edge;
}

INT FShape::FindEdge(INT A, INT B) const
{
    for (const INT Edge : TessVertices[A].Edges)
        if (Edges[Edge].V0 == B || Edges[Edge].V1 == B)
            return Edge;
    return INDEX_NONE;
}

// Updates an edge after a triangle was added. An existing edge now has a triangle to its left. A new edge has
// this triangle to its right, and still needs one to its left.
void FShape::CloseEdge(INT From, INT To)
{
    if (const INT Edge = FindEdge(From, To); Edge != INDEX_NONE)
        Edges[Edge].HasLeftTriangle = 1;
    else
        QueueDelaunayEdge(AddEdge(From, To));
}

void FShape::AddSubTriangle(INT A, INT B, INT C)
{
    const auto Sorted = [](std::array<INT, 3> Corners)
    {
        std::sort(Corners.begin(), Corners.end());
        return Corners;
    };
    const auto New = Sorted({A, B, C});
    // Doesn't add the triangle ABC if it exists already. It can exist only if there are edges from C to both
    // A and B. Otherwise, the search through the old triangles isn't necessary.
    if (FindEdge(C, A) != INDEX_NONE && FindEdge(C, B) != INDEX_NONE)
        for (const FSubTriangle& Old : SubTriangles)
            if (Sorted({Old.A, Old.B, Old.C}) == New)
                return;
    SubTriangles.push_back({A, B, C});
}

// Returns on which side of the line from A to B the point P lies: 2 left, -2 right. If P is on the line,
// returns 0 before A, -1 between A and B, and 1 at B or beyond.
INT FShape::Orientation(const FVector& A, const FVector& B, const FVector& P)
{
    constexpr DOUBLE OnLine = 1e-6;
    const FVector ToB = B - A, ToP = P - A;
    const DOUBLE Cross = DOUBLE(ToB.X) * ToP.Y - DOUBLE(ToB.Y) * ToP.X;
    if (std::fabs(Cross) >= OnLine)
        return Cross > 0 ? 2 : -2;
    return (ToB | ToP) < 0 ? 0 : ToB.SizeSquared() > ToP.SizeSquared() ? -1 : 1;
}

// Whether the line from one vertex to another crosses or touches an edge
UBOOL FShape::TestEdgeIntersection(INT i, INT j) const
{
    const FVector &P = TessVertices[i].Position, &Q = TessVertices[j].Position;
    const auto Overlap = [](FLOAT A, FLOAT B, FLOAT C, FLOAT D)
    { return Max(A, B) >= Min(C, D) && Max(C, D) >= Min(A, B); };
    return Grid.IsAnyNear(P, Q,
                          [&](INT Index)
                          {
                              const FTessEdge& Edge = Edges[Index];
                              if (Edge.V0 == i || Edge.V0 == j || Edge.V1 == i || Edge.V1 == j)
                                  return false;
                              const FVector &A = TessVertices[Edge.V0].Position,
                                            &B = TessVertices[Edge.V1].Position;
                              return Overlap(A.X, B.X, P.X, Q.X) && Overlap(A.Y, B.Y, P.Y, Q.Y) &&
                                     Orientation(P, A, B) * Orientation(Q, A, B) <= 0 &&
                                     Orientation(A, Q, P) * Orientation(B, Q, P) <= 0;
                          });
}

// ---- Search for a triangle's third corner ------------------------------------------------------------------

// The order in which vertices are added to the k-d tree. It is shuffled, because the vertices of an outline
// are often sorted, which would turn the tree into a list.
static constexpr std::array<BYTE, 256> Shuffled = []
{
    std::array<BYTE, 256> Order = {32,  197, 150, 24,  44,  194, 137, 215,
                                   188, 253, 177, 202, 100, 165, 225, 234};
    bool IsTaken[256] = {};
    INT Num = 16;
    for (INT i = 0; i < Num; i++)
        IsTaken[Order[i]] = true;
    for (INT i = 0; i < 256; i++)
        if (const INT Next = (i * 167 + 91) % 256; !IsTaken[Next])
            Order[Num++] = BYTE(Next);
    return Order;
}();

void FShape::FillTree()
{
    const INT Num = INT(TessVertices.size());
    for (INT i = 0; i < Align(Num, 256); i++)
        if (const INT Vertex = (i & ~255) | Shuffled[i & 255]; Vertex < Num)
            AddTreeNode(Vertex);
}

void FShape::AddTreeNode(INT Vertex)
{
    const FVector& Point = TessVertices[Vertex].Position;
    INT* Link = nullptr;
    INT Axis = 0;
    for (INT Node = 0; Node != INDEX_NONE; Node = *Link, Axis = !Axis)
    {
        const INT Other = TreeNodes[Node].VertexIndex;
        const UBOOL IsBelow =
            Other != INDEX_NONE && (&TessVertices[Other].Position.X)[Axis] > (&Point.X)[Axis];
        Link = &TreeNodes[Node].Child[!IsBelow];
    }
    *Link = INT(TreeNodes.size());
    TreeNodes.push_back({Vertex});
}

// Finds the best third corner (apex) for a new triangle on an edge. This is the vertex from which the edge
// appears at the largest angle. The new triangle must not cross existing edges. All vertices with a larger
// angle than the best one so far lie inside the circle through that vertex and the ends of the edge. So the
// search skips those parts of the k-d tree that lie outside of the square around this circle.
struct FShape::FApexSearch
{
    FShape& Shape;
    const INT Edge;
    const INT V0 = Shape.Edges[Edge].V0, V1 = Shape.Edges[Edge].V1;
    const FVector A = Shape.TessVertices[V0].Position, B = Shape.TessVertices[V1].Position;
    FDelaunayQueueEntry Best{Edge, INDEX_NONE, 2.0};
    DOUBLE Min[2] = {-1e21, -1e21}, Max[2] = {1e21, 1e21};

    void Visit(INT Node, INT Axis)
    {
        for (; Node != INDEX_NONE; Axis = !Axis)
        {
            const FTreeNode& Here = Shape.TreeNodes[Node];
            Node = Here.Child[1];
            if (Here.VertexIndex == INDEX_NONE)
                continue;
            Try(Here.VertexIndex);
            const FLOAT Position = (&Shape.TessVertices[Here.VertexIndex].Position.X)[Axis];
            if (Position > Min[Axis])
                Visit(Here.Child[0], !Axis);
            if (Position > Max[Axis])
                return;
        }
    }

    void Try(INT Vertex)
    {
        const FVector& P = Shape.TessVertices[Vertex].Position;
        if (P.X < Min[0] || P.X > Max[0] || P.Y < Min[1] || P.Y > Max[1] || Vertex == V0 || Vertex == V1 ||
            Orientation(A, B, P) != 2)
            return;
        const auto GetDistanceSquared = [](const FVector& X, const FVector& Y)
        {
            const FVector Offset = X - Y;
            return DOUBLE(Offset.X) * Offset.X + DOUBLE(Offset.Y) * Offset.Y + DOUBLE(Offset.Z) * Offset.Z;
        };
        const DOUBLE ToA = GetDistanceSquared(P, A), ToB = GetDistanceSquared(P, B),
                     Value = (ToA + ToB - GetDistanceSquared(A, B)) / std::sqrt(ToA * ToB);
        if (Value >= Best.Value || !IsFree(Vertex, V1) || !IsFree(V0, Vertex))
            return;
        Best.Apex = Vertex;
        Best.Value = Value;

        const DOUBLE UX = B.X - A.X, UY = B.Y - A.Y, WX = P.X - A.X, WY = P.Y - A.Y;
        const DOUBLE U = (A.X + B.X) * UX + (A.Y + B.Y) * UY, W = (P.X + A.X) * WX + (P.Y + A.Y) * WY;
        const DOUBLE D = 2 * (UX * (B.Y - P.Y) - UY * (B.X - P.X));
        const DOUBLE Centre[] = {(UY * W - WY * U) / D, (WX * U - UX * W) / D};
        const DOUBLE Half = 1.01 * std::hypot(A.X - Centre[0], A.Y - Centre[1]);
        for (INT Axis = 0; Axis < 2; Axis++)
        {
            Min[Axis] = Centre[Axis] - Half;
            Max[Axis] = Centre[Axis] + Half;
        }
    }

    // Whether the edge exists already, or can be added without crossing another one
    UBOOL IsFree(INT i, INT j) const
    {
        return Shape.FindEdge(i, j) != INDEX_NONE || !Shape.TestEdgeIntersection(i, j);
    }
};

void FShape::QueueDelaunayEdge(INT Edge)
{
    FApexSearch Search{*this, Edge};
    Search.Visit(0, 0);
    if (Search.Best.Apex == INDEX_NONE)
        return;
    const auto IsBefore = [](const FDelaunayQueueEntry& X, const FDelaunayQueueEntry& Y)
    { return X.Value < Y.Value; };
    DelaunayQueue.insert(std::upper_bound(DelaunayQueue.begin(), DelaunayQueue.end(), Search.Best, IsBefore),
                         Search.Best);
}

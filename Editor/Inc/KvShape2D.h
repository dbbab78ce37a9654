#pragma once
// Outlines drawn in a plane, and the brushes that are made of them. X goes to the right, Y up.

#include <vector>
#include "Core.h"

#ifndef EDITOR_API
#define EDITOR_API KV_EXPORT
#endif

// ---- Parts of an outline -----------------------------------------------------------------------------------

enum ESegmentType : INT
{
    SEGTYPE_Linear = 0,
    SEGTYPE_Bezier = 1,
};

// A corner, a control point, a shape's handle or the origin. While it is dragged, its place is the drag position on the grid.
struct EDITOR_API FShapeVertex : FVector
{
    FShapeVertex() : FVector(0, 0, 0) {}
    FShapeVertex(FLOAT InX, FLOAT InY, FLOAT InZ) : FVector(InX, InY, InZ) {}
    FShapeVertex(const FShapeVertex&) = default;
    FShapeVertex& operator=(const FShapeVertex& Other); // not the drag position
    FShapeVertex& operator=(const FVector& Place);      // the place alone

    void Select(UBOOL bSelect);
    void Drag(FLOAT X, FLOAT Y); // onto the grid

    FLOAT DragX = 0, DragY = 0;
    UBOOL bSelected = 0;
};

// A side: a straight line, or a cubic curve with two control points
struct EDITOR_API FSegment
{
    static constexpr INT MaxDetail = 1000;

    FSegment() = default;
    FSegment(const FShapeVertex& Start, const FShapeVertex& End);

    FShapeVertex Vertex[2];
    FShapeVertex ControlPoint[2];
    INT SegType = SEGTYPE_Linear;
    INT DetailLevel = 10; // points between the ends of a curve

    INT GetDetail() const
    {
        return Clamp(DetailLevel, 0, MaxDetail);
    }                         // any number can be typed, or stand in a file
    INT GetNumPoints() const; // that this side adds to the outline's ring
    void SetSegType(INT NewType);
    void GetOneThird(); // puts the control points onto the straight line
    FVector GetHalfwayPoint() const;
    UBOOL IsSel() const; // by its start and its control points
    void GetCurvePoints(std::vector<FVector>& Points) const;
    void Curve(DOUBLE T, FVector& Place) const;
    static void CurveBlendingFunction(DOUBLE T, DOUBLE (&Weights)[4]);
};

// ---- Outlines ----------------------------------------------------------------------------------------------

// A closed outline. Each corner stands in two sides, with the same place and flag; the order of the sides means nothing.
//
// Tesselate makes its ring of points, counter-clockwise, and cuts it into triangles: each edge looks for the point on its left
// that sees it under the largest angle, and the edges with the largest ones come first.
class EDITOR_API FShape
{
public:
    FShapeVertex Handle; // moves all of it
    std::vector<FSegment> Segments;

    void ComputeHandlePosition();

    struct FTessVertex
    {
        FVector Position; // from the origin
        std::vector<INT> Edges;
    };
    struct FSubTriangle
    {
        INT A, B, C; // ring vertices, counter-clockwise
    };
    std::vector<FTessVertex> TessVertices;
    std::vector<FSubTriangle> SubTriangles;

    void Tesselate(const FVector& Origin);

private:
    struct FTessEdge
    {
        INT V0, V1;
        UBOOL bHasLeft = 0; // the triangle on its left stands
    };
    struct FTreeNode
    {
        INT VertexIndex = INDEX_NONE;
        INT Child[2] = {INDEX_NONE, INDEX_NONE}; // below the vertex on the node's axis; at it or above
    };
    struct FDelaunayQueueEntry
    {
        INT Edge, Apex;
        DOUBLE Value; // twice the cosine of the angle at the apex
    };
    struct FApexSearch;

    // A grid over the ring. Each cell lists the edges that pass it or come near to it, so that a line is compared only with the
    // edges of its own cells.
    class FEdgeGrid
    {
    public:
        void Make(const std::vector<FTessVertex>& Vertices);
        void Add(const FVector& Start, const FVector& End, INT Edge);
        template<class T>
        UBOOL FindNear(const FVector& Start, const FVector& End,
                       const T& Test) const; // whether it holds for an edge

    private:
        template<class T>
        UBOOL VisitCells(const FVector& Start, const FVector& End, const T& Visit) const;
        INT GetCell(DOUBLE Place, INT Axis) const;

        INT Size = 1; // cells along each axis
        DOUBLE Corner[2] = {}, CellSize[2] = {1, 1};
        std::vector<std::vector<INT>> Cells;
    };

    void WalkRing();
    void FillTree();
    void AddTreeNode(INT Vertex);
    INT AddEdge(INT A, INT B);
    INT FindEdge(INT A, INT B) const;
    void CloseEdge(INT From, INT To);
    void AddSubTriangle(INT A, INT B, INT C);
    void QueueDelaunayEdge(INT Edge);
    UBOOL TestEdgeIntersection(INT i, INT j) const;
    static INT Orientation(const FVector& A, const FVector& B, const FVector& P);

    std::vector<FTessEdge> Edges;
    FEdgeGrid Grid;
    std::vector<FTreeNode> TreeNodes;
    std::vector<FDelaunayQueueEntry> DelaunayQueue; // smallest value first
};

// ---- Drawings ----------------------------------------------------------------------------------------------

// What the shape editor edits: shapes, and the origin about which they turn.
class EDITOR_API FShapeDrawing
{
public:
    FShapeDrawing() { New(); }

    FShapeVertex Origin;
    std::vector<FShape> Shapes;

    // Settings of all drawings, for a run of the program
    static INT GridSize;
    static INT DefaultSegmentDetail;

    // Selecting. Places are pixels from the middle of the view, downwards, at a zoom.
    UBOOL ProcessHits(INT X, INT Y, FLOAT Zoom, UBOOL bTestOnly, UBOOL bKeepSelection);
    void DeselectAllVerts();
    void BeginDrag();                    // all points start from where they are
    void DragSelected(FLOAT X, FLOAT Y); // in units of the drawing

    // Changing
    void New();
    void InsertNewShape();
    void SplitSides();
    void Delete();
    void RotateShape(INT Degrees);
    void Flip(UBOOL bHorizontal);
    void ScaleShapes(FLOAT Factor);
    void ChangeSegmentTypes(INT Type);
    void SetSegmentDetail(INT Detail);
    void ComputeHandlePositions(UBOOL bAll);

    // Files. Null, or why it can't be done; then nothing has changed.
    const TCHAR* WriteShapeFile(const TCHAR* Filename) const;
    const TCHAR* ReadShapeFile(const TCHAR* Filename);

    // Brushes, as the text "BRUSH SET" with their polygons. A drawing that would make more faces than a brush can have is refused
    // with a thrown message.
    FString MakeSheet() const;
    FString MakeExtrusion(INT Depth) const;
    FString MakePyramid(INT Depth) const;
    FString MakeBevel(INT Depth, INT CapHeight) const;
    FString MakeRevolution(INT SidesPer360, INT SidesUse) const;
    UBOOL IsBesideOrigin() const; // wholly on one side of it: else nothing can turn about it

private:
    template<class T>
    void ForEachPoint(const T& Do);
    // How often AddPolygons writes the triangles of an outline, and how often its sides
    struct FRepeats
    {
        INT Triangles, Sides;
    };
    template<class T>
    FString MakeBrush(const FRepeats& Repeats, const T& AddPolygons) const;
};

#pragma once
// Two-dimensional outlines, and the brushes that are made from them. X points to the right, Y up.

#include <vector>
#include "Core.h"

#ifndef EDITOR_API
#define EDITOR_API KV_EXPORT
#endif

// ---- Points and sides of outlines --------------------------------------------------------------------------

enum ESegmentType : INT
{
    SEGTYPE_Linear = 0,
    SEGTYPE_Bezier = 1,
};

// A point that can be dragged: a corner, a control point, a shape's handle or the drawing's origin. During a
// drag, DragX and DragY hold the exact position, and the point itself is snapped to the grid.
struct EDITOR_API FShapeVertex : FVector
{
    FShapeVertex() : FVector(0, 0, 0) {}
    FShapeVertex(FLOAT InX, FLOAT InY, FLOAT InZ) : FVector(InX, InY, InZ) {}
    FShapeVertex(const FShapeVertex&) = default;
    FShapeVertex& operator=(const FShapeVertex& Other); // copies a vertex, except its drag position
    FShapeVertex& operator=(const FVector& Point);      // copies the position; the vertex keeps other data

    void Select(UBOOL bSelect);
    void Drag(FLOAT X, FLOAT Y); // adds X and Y to the drag position, and snaps the result to the grid

    FLOAT DragX = 0, DragY = 0;
    UBOOL bSelected = 0;
};

// A side of an outline: a straight line, or a cubic curve with two control points
struct EDITOR_API FSegment
{
    static constexpr INT MaxDetail = 1000;

    FSegment() = default;
    FSegment(const FShapeVertex& Start, const FShapeVertex& End);

    FShapeVertex Vertex[2];
    FShapeVertex ControlPoint[2];
    INT SegType = SEGTYPE_Linear;
    INT DetailLevel = 10; // number of points that approximate a curve, without its ends

    INT GetDetail() const
    {
        return Clamp(DetailLevel, 0, MaxDetail);
    }                         // limits DetailLevel, which users and files may set to any value
    INT GetNumPoints() const; // number of points that this side adds to the tessellated outline
    void SetSegType(INT NewType);
    void GetOneThird(); // straightens the curve: puts the control points at one and two thirds of the line
    FVector GetHalfwayPoint() const;
    UBOOL IsSel() const; // whether the start or a control point of this side is selected
    void GetCurvePoints(std::vector<FVector>& Points) const;
    void Curve(DOUBLE T, FVector& Point) const;
    static void CurveBlendingFunction(DOUBLE T, DOUBLE (&Weights)[4]);
};

// ---- Outlines ----------------------------------------------------------------------------------------------

// An outline, which should be closed. Each corner is stored in two sides, with the same position and selection
// flag. The sides may be in any order.
//
// The function Tesselate divides the outline into triangles. It begins with the outline's edges, in
// counter-clockwise order. For each edge, it looks for a third corner to the left of the edge. It chooses the
// vertex from which the edge appears at the largest angle, which avoids long, thin triangles. The triangles
// with the largest angles are added first.
class EDITOR_API FShape
{
public:
    FShapeVertex Handle; // point that moves the whole shape when dragged
    std::vector<FSegment> Segments;

    void ComputeHandlePosition();

    struct FTessVertex
    {
        FVector Position; // location of the vertex relative to the drawing's origin
        std::vector<INT> Edges;
    };
    struct FSubTriangle
    {
        INT A, B, C; // the triangle's corners, counter-clockwise: indices in TessVertices
    };
    std::vector<FTessVertex> TessVertices;
    std::vector<FSubTriangle> SubTriangles;

    void Tesselate(const FVector& Origin);

private:
    struct FTessEdge
    {
        INT V0, V1;
        UBOOL HasLeftTriangle = 0; // whether the triangle on the edge's left side exists already
    };
    struct FTreeNode
    {
        INT VertexIndex = INDEX_NONE;
        // The node's two subtrees in the k-d tree, as indices in TreeNodes. Child[0] leads to the vertices
        // with a smaller coordinate than this node's vertex, and Child[1] to all others. The levels of the
        // tree compare X and Y in turn.
        INT Child[2] = {INDEX_NONE, INDEX_NONE};
    };
    struct FDelaunayQueueEntry
    {
        INT Edge, Apex;
        // Twice the cosine of the new triangle's angle at its third corner, Apex. The larger the angle, the
        // smaller this value. Triangles with small values are added first. The factor 2 saves a division, and
        // doesn't change the order.
        DOUBLE Value;
    };
    struct FApexSearch;

    // A grid over the outline, to find nearby edges quickly. Each cell lists the edges that pass through it
    // or close by. So a line is compared only with the edges in the cells through which it passes. The
    // function IsAnyNear calls Test for these edges. It returns whether Test was true for any of them.
    class FEdgeGrid
    {
    public:
        void Make(const std::vector<FTessVertex>& Vertices);
        void Add(const FVector& Start, const FVector& End, INT Edge);
        template<class T>
        UBOOL IsAnyNear(const FVector& Start, const FVector& End, const T& Test) const;

    private:
        template<class T>
        UBOOL VisitCells(const FVector& Start, const FVector& End, const T& Visit) const;
        INT GetCell(DOUBLE Position, INT Axis) const;

        INT Size = 1; // number of the grid's cells along each axis
        DOUBLE Corner[2] = {}, CellSize[2] = {1, 1};
        std::vector<std::vector<INT>> Cells;
    };

    void MakeRing();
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
    // Queue of the edges that still need a triangle: a heap with the smallest Value first.
    std::vector<FDelaunayQueueEntry> DelaunayQueue;
};

// ---- Shape editor drawings ---------------------------------------------------------------------------------

// The document of the shape editor: shapes, and the origin around which they rotate.
class EDITOR_API FShapeDrawing
{
public:
    FShapeDrawing() { New(); }

    FShapeVertex Origin;
    std::vector<FShape> Shapes;

    // Settings of the shape editor, shared by all drawings; they are not saved
    static INT GridSize;
    static INT DefaultSegmentDetail;

    // Functions for selecting points. X and Y are pixels from the centre of the view, with Y pointing down.
    // Zoom is pixels per unit of the drawing.
    UBOOL ProcessHits(INT X, INT Y, FLOAT Zoom, UBOOL IsTestOnly, UBOOL KeepsSelection);
    void DeselectAllVerts();
    void BeginDrag();                    // sets each point's drag position to its current position
    void DragSelected(FLOAT X, FLOAT Y); // moves the selected points; X and Y are in units of the drawing

    // Functions that change the drawing
    void New();
    void InsertNewShape();
    void SplitSides();
    void Delete();
    void RotateShape(INT Degrees);
    void Flip(UBOOL IsHorizontal);
    void ScaleShapes(FLOAT Factor);
    void ChangeSegmentTypes(INT Type);
    void SetSegmentDetail(INT Detail);
    void ComputeHandlePositions(UBOOL IncludesSelected);

    // Functions that save and load shape files. They return null, or the reason for a failure. A failure
    // changes nothing.
    const TCHAR* WriteShapeFile(const TCHAR* Filename) const;
    const TCHAR* ReadShapeFile(const TCHAR* Filename);

    // These functions make a brush from the drawing. They return the text of a "BRUSH SET" command with the
    // brush's polygons, and throw a message if the brush would have too many faces.
    FString MakeSheet() const;
    FString MakeExtrusion(INT Depth) const;
    FString MakePyramid(INT Depth) const;
    FString MakeBevel(INT Depth, INT CapHeight) const;
    FString MakeRevolution(INT SidesPer360, INT SidesUse) const;
    // Returns whether all corners of the drawing are left of the origin, or all are right of it.
    // MakeRevolution requires this, because it rotates the drawing about the vertical line through the
    // origin.
    UBOOL IsBesideOrigin() const;

private:
    template<class T>
    void ForEachPoint(const T& Visit);
    // Tells how many faces a brush gets for each triangle and for each edge of the outline. For example, an
    // extruded outline has each triangle twice, at its front and at its back, and each edge once. MakeBrush
    // uses these numbers to check that the brush won't have too many faces.
    struct FFaceCounts
    {
        INT PerTriangle, PerEdge;
    };
    template<class T>
    FString MakeBrush(const FFaceCounts& FaceCounts, const T& AddPolygons) const;
};

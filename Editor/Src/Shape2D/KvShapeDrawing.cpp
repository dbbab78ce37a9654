// Edits a drawing of the shape editor: selects and drags its points, and changes its shapes.

#include <cmath>
#include "KvShape2D.h"

INT FShapeDrawing::GridSize = 16;
INT FShapeDrawing::DefaultSegmentDetail = 5;

void FShape::ComputeHandlePosition()
{
    Handle = FShapeVertex();
    FVector Sum(0, 0, 0);
    for (const FSegment& Segment : Segments)
        Sum += Segment.Vertex[0];
    if (!Segments.empty())
        Handle = Sum * (1.f / Segments.size());
}

void FShapeDrawing::ComputeHandlePositions(UBOOL IncludesSelected)
{
    for (FShape& Shape : Shapes)
        if (IncludesSelected || !Shape.Handle.bSelected)
            Shape.ComputeHandlePosition();
}

// Calls Visit for the corners and control points of all sides
template<class T>
void FShapeDrawing::ForEachPoint(const T& Visit)
{
    for (FShape& Shape : Shapes)
        for (FSegment& Segment : Shape.Segments)
            for (INT k = 0; k < 2; k++)
            {
                Visit(Segment.Vertex[k]);
                Visit(Segment.ControlPoint[k]);
            }
}

// ---- Selecting and dragging --------------------------------------------------------------------------------

void FShapeDrawing::DeselectAllVerts()
{
    ForEachPoint([](FShapeVertex& Point) { Point.bSelected = 0; });
    for (FShape& Shape : Shapes)
        Shape.Handle.bSelected = 0;
    Origin.bSelected = 0;
}

// Toggles the selection of the point at this position. If IsTestOnly is set, toggles nothing, and returns
// whether there is a point. Unless KeepsSelection is set, deselects all points first. The origin takes
// precedence over the handles of shapes, and handles over corners and control points. If several corners and
// control points are at this position, toggles all of them.
UBOOL FShapeDrawing::ProcessHits(INT X, INT Y, FLOAT Zoom, UBOOL IsTestOnly, UBOOL KeepsSelection)
{
    guard(FShapeDrawing::ProcessHits);
    constexpr FLOAT Reach = 4;
    if (!KeepsSelection)
        DeselectAllVerts();
    const auto IsHit = [&](const FShapeVertex& Point)
    { return std::hypot(X - Point.X * Zoom, Y + Point.Y * Zoom) <= Reach; };
    const auto Toggle = [&](FShapeVertex& Point)
    {
        if (!IsTestOnly)
            Point.Select(!Point.bSelected);
    };
    if (IsHit(Origin))
    {
        Toggle(Origin);
        return 1;
    }
    for (FShape& Shape : Shapes)
        if (IsHit(Shape.Handle))
        {
            Toggle(Shape.Handle);
            return 1;
        }
    UBOOL WasFound = 0;
    ForEachPoint(
        [&](FShapeVertex& Point)
        {
            if (!IsHit(Point))
                return;
            WasFound = 1;
            Toggle(Point);
        });
    return WasFound && IsTestOnly;
    unguard;
}

void FShapeDrawing::BeginDrag()
{
    const auto Begin = [](FShapeVertex& Point)
    {
        Point.DragX = Point.X;
        Point.DragY = Point.Y;
    };
    ForEachPoint(Begin);
    for (FShape& Shape : Shapes)
        Begin(Shape.Handle);
    Begin(Origin);
}

// Moves the selected points. A selected handle moves its whole shape.
void FShapeDrawing::DragSelected(FLOAT X, FLOAT Y)
{
    guard(FShapeDrawing::DragSelected);
    if (Origin.bSelected)
        Origin.Drag(X, Y);
    for (FShape& Shape : Shapes)
    {
        const UBOOL MovesAll = Shape.Handle.bSelected;
        if (MovesAll)
        {
            Shape.Handle.DragX += X;
            Shape.Handle.DragY += Y;
            Shape.Handle = FVector(Shape.Handle.DragX, Shape.Handle.DragY, Shape.Handle.Z);
        }
        for (FSegment& Segment : Shape.Segments)
            for (INT k = 0; k < 2; k++)
            {
                if (MovesAll || Segment.Vertex[k].bSelected)
                    Segment.Vertex[k].Drag(X, Y);
                if (Segment.SegType == SEGTYPE_Bezier && (MovesAll || Segment.ControlPoint[k].bSelected))
                    Segment.ControlPoint[k].Drag(X, Y);
            }
    }
    ComputeHandlePositions(0);
    unguard;
}

// ---- Inserting and deleting shapes and sides ---------------------------------------------------------------

void FShapeDrawing::New()
{
    Origin = FVector(0, 0, Origin.Z);
    Shapes.clear();
    InsertNewShape();
}

void FShapeDrawing::InsertNewShape()
{
    constexpr FLOAT Half = 128;
    const FShapeVertex Corners[] = {{-Half, -Half, 0}, {-Half, Half, 0}, {Half, Half, 0}, {Half, -Half, 0}};
    FShape& Shape = Shapes.emplace_back();
    for (INT i = 0; i < 4; i++)
        Shape.Segments.emplace_back(Corners[i], Corners[(i + 1) % 4]);
    ComputeHandlePositions(0);
}

// Splits the selected sides in the middle. Each corner is stored twice, in the two sides that meet there.
// Both copies must have the same selection flag: otherwise the next drag would move only one of them and open
// the outline. So the flag is copied together with the corner. The old corners keep their flags, and the new
// ones aren't selected.
void FShapeDrawing::SplitSides()
{
    guard(FShapeDrawing::SplitSides);
    for (FShape& Shape : Shapes)
        for (size_t i = 0; i < Shape.Segments.size(); i++)
        {
            if (!Shape.Segments[i].IsSel())
                continue;
            const FVector Middle = Shape.Segments[i].GetHalfwayPoint();
            const FShapeVertex NewCorner(Middle.X, Middle.Y, Middle.Z);
            Shape.Segments.push_back(FSegment(NewCorner, Shape.Segments[i].Vertex[1]));
            Shape.Segments[i].Vertex[1] = NewCorner;
        }
    ComputeHandlePositions(0);
    unguard;
}

// Deletes the selected sides of a shape. The two neighbours of a deleted side then meet at its middle. At
// least three sides remain.
static void DeleteSides(FShape& Shape)
{
    std::vector<FSegment>& Segments = Shape.Segments;
    for (size_t i = 0; i < Segments.size() && Segments.size() > 3; i++)
    {
        if (!Segments[i].IsSel())
            continue;
        const FVector Middle = Segments[i].GetHalfwayPoint();
        const FShapeVertex Start = Segments[i].Vertex[0], End = Segments[i].Vertex[1],
                           NewCorner(Middle.X, Middle.Y, Middle.Z);
        Segments.erase(Segments.begin() + i);
        // The deleted side led from Start to End. Its two neighbours must now meet at NewCorner. Move takes
        // one end of a neighbour there. Old is the corner that the neighbour had in common with the deleted
        // side. The neighbour begins (k = 0) or ends (k = 1) at this corner. Only the first side that matches
        // is changed, because another corner of the shape can be at the same position, and must stay there.
        const auto Move = [&](INT k, const FShapeVertex& Old)
        {
            for (FSegment& Segment : Segments)
                if (FShapeVertex& Vertex = Segment.Vertex[k];
                    FVector(Vertex) == Old && Vertex.bSelected == Old.bSelected)
                {
                    Vertex = NewCorner;
                    return;
                }
        };
        Move(0, End);
        Move(1, Start);
    }
}

void FShapeDrawing::Delete()
{
    guard(FShapeDrawing::Delete);
    std::erase_if(Shapes, [](const FShape& Shape) { return Shape.Handle.bSelected; });
    for (FShape& Shape : Shapes)
        DeleteSides(Shape);
    ComputeHandlePositions(0);
    unguard;
}

// ---- Rotating, mirroring and scaling -----------------------------------------------------------------------

void FShapeDrawing::RotateShape(INT Degrees)
{
    guard(FShapeDrawing::RotateShape);
    const INT Angle = INT(Degrees * 182.04445);
    const FLOAT Sin = GMath.SinTab(Angle), Cos = GMath.CosTab(Angle), Grid = FLOAT(GridSize);
    ForEachPoint(
        [&](FShapeVertex& Point)
        {
            const FVector Offset = Point - Origin;
            const FVector Turned(Offset.X * Cos - Offset.Y * Sin, Offset.X * Sin + Offset.Y * Cos, Offset.Z);
            Point = (Origin + Turned).GridSnap(FVector(Grid, Grid, Grid));
        });
    ComputeHandlePositions(1);
    unguard;
}

// Mirrors all shapes from left to right, or from top to bottom if IsHorizontal is 0. The mirror axis passes
// through the drawing's origin. Mirroring turns a clockwise outline into a counter-clockwise one. So the two
// ends of each side are exchanged, which restores the old direction.
void FShapeDrawing::Flip(UBOOL IsHorizontal)
{
    guard(FShapeDrawing::Flip);
    ForEachPoint(
        [&](FShapeVertex& Point)
        {
            if (IsHorizontal)
                Point.X = 2 * Origin.X - Point.X;
            else
                Point.Y = 2 * Origin.Y - Point.Y;
        });
    for (FShape& Shape : Shapes)
        for (FSegment& Segment : Shape.Segments)
        {
            std::swap(Segment.Vertex[0], Segment.Vertex[1]);
            std::swap(Segment.ControlPoint[0], Segment.ControlPoint[1]);
        }
    ComputeHandlePositions(1);
    unguard;
}

void FShapeDrawing::ScaleShapes(FLOAT Factor)
{
    ForEachPoint(
        [=](FShapeVertex& Point)
        {
            Point.X *= Factor;
            Point.Y *= Factor;
        });
    ComputeHandlePositions(1);
}

// ---- Side types and curve detail ---------------------------------------------------------------------------

void FShapeDrawing::ChangeSegmentTypes(INT Type)
{
    for (FShape& Shape : Shapes)
        for (FSegment& Segment : Shape.Segments)
            if (Segment.IsSel())
                Segment.SetSegType(Type);
}

void FShapeDrawing::SetSegmentDetail(INT Detail)
{
    DefaultSegmentDetail = Detail;
    for (FShape& Shape : Shapes)
        for (FSegment& Segment : Shape.Segments)
            if (Segment.IsSel())
                Segment.DetailLevel = Detail;
}

// Makes brushes from a drawing of the shape editor, as the text of a "BRUSH SET" command. In a brush, Y
// points in the opposite direction, and all positions are relative to the drawing's origin.

#include <string>
#include "KvEditorEngine.h"
#include "KvShape2D.h"

namespace
{
class FBrushText
{
public:
    void Add(std::initializer_list<FVector> Corners, INT Flags = 0)
    {
        Print(TEXT("Begin Polygon Flags=%i\n"), Flags);
        for (const FVector& Corner : Corners)
            Print(TEXT("Vertex   %1.1f, %1.1f, %1.1f\n"), Corner.X, Corner.Y, Corner.Z);
        Text += TEXT("End Polygon\n");
    }

    std::u16string Text = TEXT("BRUSH SET\n\n");

private:
    template<class... T>
    void Print(const TCHAR* Format, const T&... Args)
    {
        TCHAR Line[256];
        appSprintf(Line, Format, Args...);
        Text += Line;
    }
};

// The triangles of a tessellated shape, and the edges of its outline
struct FShapeFaces
{
    const FShape& Shape;

    template<class T>
    void ForEachTriangle(const T& Visit) const
    {
        for (const FShape::FSubTriangle& Triangle : Shape.SubTriangles)
            Visit(At(Triangle.A), At(Triangle.B), At(Triangle.C));
    }
    template<class T>
    void ForEachEdge(const T& Visit) const // calls Visit(start, end) for each edge of the outline
    {
        for (INT i = 0, Num = INT(Shape.TessVertices.size()); i < Num; i++)
            Visit(At(i ? i - 1 : Num - 1), At(i));
    }
    const FVector& At(INT i) const { return Shape.TessVertices[i].Position; }
};

FVector AtHeight(const FVector& V, FLOAT Z)
{
    return FVector(V.X, V.Y, Z);
}
} // namespace

template<class T>
FString FShapeDrawing::MakeBrush(const FFaceCounts& FaceCounts, const T& AddPolygons) const
{
    guard(FShapeDrawing::MakeBrush);
    SQWORD NumFaces = 0;
    for (const FShape& Shape : Shapes)
    {
        SQWORD NumPoints = 0;
        for (const FSegment& Segment : Shape.Segments)
            NumPoints += Segment.GetNumPoints();
        NumFaces += FaceCounts.PerTriangle * Max(NumPoints - 2, SQWORD(0)) + FaceCounts.PerEdge * NumPoints;
    }
    UEditorEngine::CheckBrushFaces(NumFaces);
    FShapeDrawing Mirrored = *this;
    Mirrored.Flip(0);
    FBrushText Text;
    for (FShape& Shape : Mirrored.Shapes)
    {
        Shape.Tesselate(Origin);
        AddPolygons(Text, FShapeFaces{Shape});
    }
    return FString(Text.Text.c_str());
    unguard;
}

FString FShapeDrawing::MakeSheet() const
{
    return MakeBrush({.PerTriangle = 1, .PerEdge = 0},
                     [](FBrushText& Text, const FShapeFaces& Faces)
                     {
                         constexpr INT NotSolid = 8;
                         Faces.ForEachTriangle(
                             [&](const FVector& A, const FVector& B, const FVector& C) {
                                 Text.Add({B, A, C}, NotSolid);
                             });
                     });
}

// ---- Extrusions, pyramids and bevels -----------------------------------------------------------------------

FString FShapeDrawing::MakeExtrusion(INT Depth) const
{
    const FLOAT Half = Depth / 2.f;
    return MakeBrush(
        {.PerTriangle = 2, .PerEdge = 1},
        [=](FBrushText& Text, const FShapeFaces& Faces)
        {
            Faces.ForEachTriangle(
                [&](const FVector& A, const FVector& B, const FVector& C)
                {
                    Text.Add({AtHeight(A, Half), AtHeight(B, Half), AtHeight(C, Half)});
                    Text.Add({AtHeight(B, -Half), AtHeight(A, -Half), AtHeight(C, -Half)});
                });
            Faces.ForEachEdge(
                [&](const FVector& P, const FVector& Q) {
                    Text.Add({AtHeight(Q, Half), AtHeight(P, Half), AtHeight(P, -Half), AtHeight(Q, -Half)});
                });
        });
}

FString FShapeDrawing::MakePyramid(INT Depth) const
{
    const FVector Apex(0, 0, FLOAT(Depth));
    return MakeBrush(
        {.PerTriangle = 1, .PerEdge = 1},
        [=](FBrushText& Text, const FShapeFaces& Faces)
        {
            Faces.ForEachTriangle(
                [&](const FVector& A, const FVector& B, const FVector& C) {
                    Text.Add({B, A, C});
                });
            Faces.ForEachEdge([&](const FVector& P, const FVector& Q) { Text.Add({P, Q, Apex}); });
        });
}

FString FShapeDrawing::MakeBevel(INT Depth, INT CapHeight) const
{
    const FLOAT Scale = FLOAT(1 - DOUBLE(CapHeight) / Depth);
    const auto OnCap = [=](const FVector& V) { return FVector(V.X * Scale, V.Y * Scale, FLOAT(CapHeight)); };
    return MakeBrush({.PerTriangle = 2, .PerEdge = 1},
                     [=](FBrushText& Text, const FShapeFaces& Faces)
                     {
                         Faces.ForEachTriangle(
                             [&](const FVector& A, const FVector& B, const FVector& C)
                             {
                                 Text.Add({B, A, C});
                                 Text.Add({OnCap(A), OnCap(B), OnCap(C)});
                             });
                         Faces.ForEachEdge(
                             [&](const FVector& P, const FVector& Q) {
                                 Text.Add({P, Q, OnCap(Q), OnCap(P)});
                             });
                     });
}

// ---- Solids of revolution ----------------------------------------------------------------------------------

// Finds out on which sides of the origin the shapes have corners. Checks only corners: curves may still
// extend to the other side.
static void FindSides(const FShapeDrawing& Drawing, UBOOL& HasLeft, UBOOL& HasRight)
{
    HasLeft = HasRight = 0;
    for (const FShape& Shape : Drawing.Shapes)
        for (const FSegment& Segment : Shape.Segments)
            for (const FShapeVertex& Vertex : Segment.Vertex)
            {
                HasLeft |= Vertex.X < Drawing.Origin.X;
                HasRight |= Vertex.X > Drawing.Origin.X;
            }
}

UBOOL FShapeDrawing::IsBesideOrigin() const
{
    UBOOL HasLeft, HasRight;
    FindSides(*this, HasLeft, HasRight);
    return !(HasLeft && HasRight);
}

FString FShapeDrawing::MakeRevolution(INT SidesPer360, INT SidesUse) const
{
    UBOOL HasLeft, IsRightOfOrigin;
    // The shape is rotated about the vertical line through the origin. A shape to the right of this line
    // moves in the opposite direction from a shape to the left. With the same vertex order, its faces would
    // therefore point inwards. So IsRightOfOrigin, which is set for shapes on the right, reverses the vertex
    // order.
    FindSides(*this, HasLeft, IsRightOfOrigin);
    const auto Turn = [=](const FVector& V, INT Step)
    {
        // The last step of a full turn uses exactly the first angle, so that both ends of the shape meet.
        const INT Angle = Step == SidesPer360 ? 0 : INT(Step * (65536.0 / SidesPer360));
        const FLOAT Sin = GMath.SinTab(Angle), Cos = GMath.CosTab(Angle);
        return FVector(V.X * Cos + V.Z * Sin, V.Y, V.Z * Cos - V.X * Sin);
    };
    return MakeBrush(
        {.PerTriangle = SidesUse == SidesPer360 ? 0 : 2, .PerEdge = Max(SidesUse, 0)},
        [=](FBrushText& Text, const FShapeFaces& Faces)
        {
            if (SidesUse != SidesPer360)
                Faces.ForEachTriangle(
                    [&](const FVector& First, const FVector& Second, const FVector& C)
                    {
                        const FVector &A = IsRightOfOrigin ? Second : First,
                                      &B = IsRightOfOrigin ? First : Second;
                        Text.Add({A, B, C});
                        Text.Add({Turn(B, SidesUse), Turn(A, SidesUse), Turn(C, SidesUse)});
                    });
            for (INT Step = 0; Step < SidesUse; Step++)
                Faces.ForEachEdge(
                    [&](const FVector& Start, const FVector& End)
                    {
                        const FVector &P = IsRightOfOrigin ? End : Start, &Q = IsRightOfOrigin ? Start : End;
                        Text.Add({Turn(Q, Step), Turn(P, Step), Turn(P, Step + 1), Turn(Q, Step + 1)});
                    });
        });
}

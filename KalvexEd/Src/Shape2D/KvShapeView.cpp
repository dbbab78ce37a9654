// Draws the shape editor's view.

#include "KvShapeEditor.h"

// ---- View coordinates --------------------------------------------------------------------------------------

FWindowPoint W2DShapeEditor::GetCentre()
{
    const FWindowRect Rect = GetClientRect();
    return {Rect.XL / 2 + Pan.X, Rect.YL / 2 + Pan.Y};
}

FWindowPoint W2DShapeEditor::ToView(const FVector& Point)
{
    const FWindowPoint Centre = GetCentre();
    return {INT(Point.X * Zoom + Centre.X), INT(Centre.Y - Point.Y * Zoom)};
}

// ---- Drawing -----------------------------------------------------------------------------------------------

void W2DShapeEditor::OnPaint()
{
    guard(W2DShapeEditor::OnPaint);
    FPainter Painter(*this);
    DrawView(Painter);
    unguard;
}

void W2DShapeEditor::DrawView(FPainter& Painter)
{
    const FWindowRect Rect = GetClientRect();
    Painter.Fill({0, 0, Rect.XL, Rect.YL}, MakeColor(255, 255, 255));
    DrawGrid(Painter);
    DrawPicture(Painter);
    DrawMarker(Painter, Drawing.Origin,
               Drawing.Origin.bSelected ? MakeColor(255, 0, 0) : MakeColor(0, 255, 0),
               Drawing.Origin.bSelected ? 4 : 2);
    DrawSegments(Painter);
    DrawMarkers(Painter);
}

void W2DShapeEditor::DrawGrid(FPainter& Painter)
{
    // LeastStep is the smallest distance between grid lines, in pixels. Large is the distance between the
    // darker lines, in units.
    constexpr INT LeastStep = 8, Large = 128;
    const FWindowRect Rect = GetClientRect();
    const INT Step = Max(INT(INT(FShapeDrawing::GridSize * Zoom) * Min(Zoom, 1.f)), LeastStep);
    const FWindowPoint Centre = GetCentre();
    const auto ForEachLine = [&](INT Middle, INT Size, const auto& Draw)
    {
        for (INT i = Middle % Step; i < Size; i += Step)
        {
            const INT Distance = i - Middle;
            if (!Distance)
                Draw(i, MakeColor(225, 225, 225), 3);
            else
                Draw(i, Distance % INT(Large * Zoom) ? MakeColor(235, 235, 235) : MakeColor(215, 215, 215),
                     1);
        }
    };
    ForEachLine(Centre.Y, Rect.YL,
                [&](INT Y, DWORD Color, INT Width) { Painter.DrawLine(0, Y, Rect.XL, Y, Color, Width); });
    ForEachLine(Centre.X, Rect.XL,
                [&](INT X, DWORD Color, INT Width) { Painter.DrawLine(X, 0, X, Rect.YL, Color, Width); });
}

void W2DShapeEditor::DrawPicture(FPainter& Painter)
{
    if (!Picture)
        return;
    const FWindowPoint Centre = GetCentre();
    const FLOAT Width = Picture.GetWidth() * Zoom, Height = Picture.GetHeight() * Zoom;
    Painter.DrawBitmap({INT(Centre.X - Width / 2), INT(Centre.Y - Height / 2), INT(Width), INT(Height)},
                       Picture);
}

void W2DShapeEditor::DrawSegments(FPainter& Painter)
{
    constexpr DWORD LineColor = MakeColor(128, 128, 128), ArmColor = MakeColor(0, 0, 255);
    std::vector<FVector> Points;
    for (const FShape& Shape : Drawing.Shapes)
        for (const FSegment& Segment : Shape.Segments)
        {
            if (Segment.SegType == SEGTYPE_Bezier)
                Segment.GetCurvePoints(Points);
            else
                Points.assign({Segment.Vertex[0], Segment.Vertex[1]});
            std::vector<FWindowPoint> Line;
            for (const FVector& Point : Points)
                Line.push_back(ToView(Point));
            Painter.DrawPolyline(Line, LineColor, Segment.IsSel() ? 3 : 1);
            for (INT k = 0; k < 2 && Segment.SegType == SEGTYPE_Bezier; k++)
            {
                const FWindowPoint Arm[] = {ToView(Segment.Vertex[k]), ToView(Segment.ControlPoint[k])};
                Painter.DrawPolyline(Arm, ArmColor, Segment.ControlPoint[k].bSelected ? 2 : 1);
            }
        }
}

void W2DShapeEditor::DrawMarkers(FPainter& Painter)
{
    const auto Draw = [&](const FShapeVertex& Point, DWORD Color)
    { DrawMarker(Painter, Point, Color, Point.bSelected ? 3 : 1); };
    for (const FShape& Shape : Drawing.Shapes)
        Draw(Shape.Handle, MakeColor(255, 128, 0));
    for (const FShape& Shape : Drawing.Shapes)
        for (const FSegment& Segment : Shape.Segments)
            for (INT k = 0; k < 2; k++)
            {
                Draw(Segment.Vertex[k], MakeColor(Segment.Vertex[k].bSelected ? 255 : 0, 0, 0));
                if (Segment.SegType == SEGTYPE_Bezier)
                    Draw(Segment.ControlPoint[k], MakeColor(0, 0, 255));
            }
}

void W2DShapeEditor::DrawMarker(FPainter& Painter, const FVector& Point, DWORD Color, INT Width)
{
    constexpr INT Half = 4;
    const FWindowPoint Middle = ToView(Point);
    const FWindowRect Rect{Middle.X - Half, Middle.Y - Half, 2 * Half, 2 * Half};
    Painter.Fill(Rect, MakeColor(255, 255, 255));
    Painter.DrawBox(Rect, Color, Width);
}

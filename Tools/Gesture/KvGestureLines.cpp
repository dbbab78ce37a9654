/*
 * Scales coordinates to the range from 0 to 1, turns scaled points into grid cells, and converts
 * stored points back to lines in pixels. A GestureExtent needs all coordinates of a drawing before
 * its Normalise gives final results.
 */
#include "KvGestureLines.h"

void GesturePointList::Add(GesturePoint Point)
{
    if (Num() < MaxPoints)
        Points.push_back(Point);
}

void GestureExtent::Add(int Value)
{
    Min = std::min(Min, Value);
    Max = std::max(Max, Value);
}

float GestureExtent::Normalise(int Value) const
{
    // Also covers an extent without values, as Min then starts above Max. With a single value
    // inside the area, the division below would be by zero.
    if (IsFlat())
        return 0;
    return static_cast<float>(Value - Low()) / static_cast<float>(High() - Low());
}

static int GridStep(double Value)
{
    return (Value > 0.33) + (Value > 0.66);
}

char GestureGridCell(GesturePoint Point)
{
    // The point (0.5, 0.7) gives '1' + 3 * 2 + 1, which is '8'.
    return static_cast<char>('1' + 3 * GridStep(Point.Y) + GridStep(Point.X));
}

GestureCells CellSequence(std::span<const GesturePoint> Points)
{
    GestureCells Cells;
    for (const GesturePoint& Point : Points)
    {
        const char Cell = GestureGridCell(Point);
        // Drops only repeats in a row, so a cell can occur again later.
        if (Cells.empty() || Cells.back() != Cell)
            Cells += Cell;
    }
    return Cells;
}

// Limits coordinates to the integers that a float represents exactly, so that extreme values from a file
// can't overflow when the drawing is mirrored or moved.
static int ToPixel(float Value)
{
    constexpr float Limit = 1 << 24;
    return static_cast<int>(std::clamp(Value * GestureArea, -Limit, Limit));
}

std::vector<GestureLine> GestureLines(const GesturePointList& Points)
{
    std::vector<GestureLine> Lines;
    for (int i = 1; i < Points.Num(); i++)
        Lines.push_back(
            {ToPixel(Points[i - 1].X), ToPixel(Points[i - 1].Y), ToPixel(Points[i].X), ToPixel(Points[i].Y)});
    return Lines;
}

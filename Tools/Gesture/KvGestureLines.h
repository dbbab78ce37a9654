#pragma once

#include <algorithm>
#include <limits>
#include <span>
#include <string>
#include <vector>

// Types and functions for mouse gestures, which the programs GestureDraw and GestureTest share. A gesture is
// drawn as lines in a square area. A template stores its points with coordinates from 0 to 1, and the cells
// of a 3 x 3 grid that it crosses.

constexpr int GestureArea = 300;

struct GestureLine
{
    int X1, Y1, X2, Y2;
};

struct GesturePoint
{
    float X, Y;
};

// The points of a gesture template, which is a gesture stored in a file. The list contains at most MaxPoints
// points, and ignores any further ones.
class GesturePointList
{
public:
    static constexpr int MaxPoints = 127;

    void Add(GesturePoint Point);

    int Num() const { return static_cast<int>(Points.size()); }
    const GesturePoint& operator[](int Index) const { return Points[Index]; }
    auto begin() const { return Points.begin(); }
    auto end() const { return Points.end(); }

private:
    std::vector<GesturePoint> Points;
};

// The range from the smallest to the largest coordinate of a drawing on one axis. It is used to scale the
// drawing to coordinates from 0 to 1. If the whole drawing is beyond an edge of the drawing area, the range
// also includes the space up to this edge. Existing templates are scaled in this way, and new ones must match
// them.
class GestureExtent
{
public:
    void Add(int Value);

    int Low() const { return std::min(Min, GestureArea); }
    int High() const { return std::max(Max, 0); }
    bool IsFlat() const { return Min >= Max; }

    // Converts a coordinate from this range to 0 ... 1. Returns 0 if the range contains a single value.
    float Normalise(int Value) const;

private:
    int Min = std::numeric_limits<int>::max();
    int Max = std::numeric_limits<int>::min();
};

// The cells that a gesture enters, in order, as digits from '1' (top left) to '9'.
using GestureCells = std::string;

char GestureGridCell(GesturePoint Point);
GestureCells CellSequence(std::span<const GesturePoint> Points);

// Returns the lines that connect the points of a gesture template, in coordinates of the drawing area.
std::vector<GestureLine> GestureLines(const GesturePointList& Points);

#pragma once

#include <algorithm>
#include <limits>
#include <span>
#include <string>
#include <vector>

// Mouse gestures as both gesture tools see them: lines in a square drawing area, the same points
// normalised to the unit square, and the cells of a 3x3 grid that they pass through.

constexpr int GestureArea = 300;

struct GestureLine
{
    int X1, Y1, X2, Y2;
};

struct GesturePoint
{
    float X, Y;
};

// The points of a template. It is bounded: points past the last slot are dropped.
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

// The range that coordinates cover on one axis. One that lies wholly outside the drawing area reaches
// to the area's edge: stored templates were scaled that way.
class GestureExtent
{
public:
    void Add(int Value);

    int Low() const { return std::min(Min, GestureArea); }
    int High() const { return std::max(Max, 0); }
    bool IsFlat() const { return Min >= Max; }

    // From 0 at the lower end to 1 at the upper one; 0 when all values were the same.
    float Normalise(int Value) const;

private:
    int Min = std::numeric_limits<int>::max();
    int Max = std::numeric_limits<int>::min();
};

// Cells in the order in which a gesture enters them, a digit from '1' (top left) to '9' for each.
using GestureCells = std::string;

char GestureGridCell(GesturePoint Point);
GestureCells CellSequence(std::span<const GesturePoint> Points);

// The drawing that a template's points stand for.
std::vector<GestureLine> GestureLines(const GesturePointList& Points);

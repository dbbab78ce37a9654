#pragma once

#include "KvGestureLines.h"

// How the cells of a drawn stroke compare with those that a template asks for.
struct GestureScore
{
    int Errors;
    int CorrectSpots;
    double Percentage;
};

// The cells to pass at a complexity level: 1 there, 2 there and back, 3 there, back and there again.
GestureCells ExpectedCells(const GestureCells& Template, int Level);

GestureScore CompareCells(const GestureCells& Drawn, const GestureCells& Expected);

// The comparison as it is shown to the user.
std::string DescribeScore(const GestureCells& Drawn, const GestureCells& Expected);

#pragma once

#include "KvGestureLines.h"

// The result of comparing a stroke's cells with a template's.
struct GestureScore
{
    int Errors;
    int CorrectSpots;
    double Percentage;
};

// Returns the expected cells for a complexity level: 1 is the gesture, 2 is the gesture and back, 3 is the
// gesture, back, and the gesture again.
GestureCells ExpectedCells(const GestureCells& Template, int Level);

GestureScore CompareCells(const GestureCells& Drawn, const GestureCells& Expected);

// Compares the cells of a stroke with those of a template. Returns the result as text for the user.
std::string DescribeScore(const GestureCells& Drawn, const GestureCells& Expected);

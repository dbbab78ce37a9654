#pragma once

#include "KvGestureLines.h"

// Tells how well a drawn stroke matches a template, in the gesture tools: the game compares in KvGesture.cpp.
// The drawing area is divided into a grid of 3 x 3 cells. If the stroke crosses exactly the cells that the
// template expects, in the same order, Percentage is 100.
struct GestureScore
{
    int Errors;
    int CorrectSpots;
    double Percentage;
};

// Returns the cells of the 3 x 3 grid that a stroke should cross, in order. At complexity level 1, the user
// draws the template's gesture once. At level 2, he then draws it backwards. At level 3, he draws it a third
// time, forwards again. For the template "123", the results are "123", "12321" and "1232123".
GestureCells ExpectedCells(const GestureCells& Template, int Level);

GestureScore CompareCells(const GestureCells& Drawn, const GestureCells& Expected);

// Compares the cells of the 3 x 3 grid that a stroke has crossed with the expected ones. Returns the result
// as text for the user.
std::string DescribeScore(const GestureCells& Drawn, const GestureCells& Expected);

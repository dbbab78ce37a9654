#pragma once
// Where a view stands in the level frame: as a share of it, and in pixels.

#include "Window.h"

struct FViewportPlace
{
    // Right and Bottom are width and height.
    FLOAT PctLeft = 0, PctTop = 0, PctRight = 0.5f, PctBottom = 0.5f;
    FLOAT Left = 0, Top = 0, Right = 320, Bottom = 200;

    void MeasureShares(const FWindowRect& Rect, const FWindowRect& Area);
    void SetPixels(const FWindowRect& Rect);
    FWindowRect GetFixed(const FWindowRect& Area) const;
    FWindowRect GetFloating(const FWindowRect& Area) const; // where its title can be reached

    void Read(const TCHAR* Section); // what the settings lack stays
    void Write(const TCHAR* Section) const;
};

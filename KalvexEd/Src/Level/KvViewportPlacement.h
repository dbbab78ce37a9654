#pragma once
// The position of a view in the level frame, for fixed views as fractions of the frame, for floating views in
// pixels.

#include "Window.h"

struct FViewportPlacement
{
    // The view's position as fractions of the frame (Pct...) and in pixels. PctRight and Right are widths,
    // PctBottom and Bottom are heights.
    FLOAT PctLeft = 0, PctTop = 0, PctRight = 0.5f, PctBottom = 0.5f;
    FLOAT Left = 0, Top = 0, Right = 320, Bottom = 200;

    void SetFractions(const FWindowRect& Rect, const FWindowRect& Area);
    void SetPixels(const FWindowRect& Rect);
    FWindowRect GetFixedRect(const FWindowRect& Area) const;
    // the view's position, corrected so that the user can reach its title bar
    FWindowRect GetFloatingRect(const FWindowRect& Area) const;

    void Read(const TCHAR* Section); // reads the view's position; values missing in the settings don't change
    void Write(const TCHAR* Section) const;
};

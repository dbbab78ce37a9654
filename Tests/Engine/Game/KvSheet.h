#pragma once
// Small pictures of what a viewport shows, side by side in one file.

#include <vector>

#include <gtest/gtest.h>

#include "Engine.h"

class FPictureSheet
{
public:
    FPictureSheet(INT InColumns, INT InSizeX, INT InSizeY)
        : Columns(InColumns)
        , SizeX(InSizeX)
        , SizeY(InSizeY)
    {
    }

    // The viewport has the pictures' size.
    void Add(UViewport* Viewport);
    UBOOL Save(const std::string& Name) const; // as 24-bit BMP

private:
    INT Columns, SizeX, SizeY;
    std::vector<std::vector<FColor>> Pictures;
};

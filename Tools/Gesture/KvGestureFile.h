#pragma once

#include "KvGestureLines.h"

#include <optional>
#include <string_view>

// The gesture template file (".vtg"), little-endian and without padding: "VTGF", a 16-bit count, the points
// as pairs of 32-bit floats, and 32 cells of 16 bits each. Unused cells are 0.

constexpr int MaxTemplateCells = 32;
constexpr int MaxTemplateFileSize = 4 + 2 + 65535 * 8 + MaxTemplateCells * 2;

std::string WriteGesture(const GesturePointList& Points, const GestureCells& Cells);

// Both functions read from the front of File, and remove what they have read. They return nothing if File is
// no gesture template or ends too early.
std::optional<GesturePointList> ReadGesturePoints(std::string_view& File);
std::optional<GestureCells> ReadGestureCells(std::string_view& File);

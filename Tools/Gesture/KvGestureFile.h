#pragma once

#include "KvGestureLines.h"

#include <optional>
#include <string_view>

// A gesture template file (".vtg") describes a gesture in two ways: by its points, and by the cells of a 3 x
// 3 grid that it crosses. The cells are numbered from 1 (top left) to 9. Numbers are little-endian, and there
// is no padding. The file contains:
// - the text "VTGF"
// - the number of points, in 16 bits
// - X and Y of each point, as 32-bit floats
// - 32 numbers of 16 bits: the crossed cells in order, then zeros

constexpr int MaxTemplateCells = 32;
constexpr int MaxTemplateFileSize = 4 + 2 + 65535 * 8 + MaxTemplateCells * 2;

std::string WriteGesture(const GesturePointList& Points, const GestureCells& Cells);

// Both functions read from the front of File, and remove what they have read. They return nothing if File is
// no gesture template or ends too early.
std::optional<GesturePointList> ReadGesturePoints(std::string_view& File);
std::optional<GestureCells> ReadGestureCells(std::string_view& File);

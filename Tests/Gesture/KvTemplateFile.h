#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A template file put together by hand: its count need not be that of the points that follow.
inline std::string TemplateFile(std::uint16_t Count, const std::vector<float>& Coordinates,
                                const std::vector<std::uint16_t>& Cells)
{
    std::string File = "VTGF";
    File.append(reinterpret_cast<const char*>(&Count), 2);
    File.append(reinterpret_cast<const char*>(Coordinates.data()), 4 * Coordinates.size());
    File.append(reinterpret_cast<const char*>(Cells.data()), 2 * Cells.size());
    return File;
}

// All 32 cells of a file, with those that are used in front.
inline std::vector<std::uint16_t> Padded(std::vector<std::uint16_t> Cells)
{
    Cells.resize(32);
    return Cells;
}

#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Makes a template file. Count may differ from the number of points that follow.
inline std::string TemplateFile(std::uint16_t Count, const std::vector<float>& Coordinates,
                                const std::vector<std::uint16_t>& Cells)
{
    std::string File = "VTGF";
    File.append(reinterpret_cast<const char*>(&Count), 2);
    File.append(reinterpret_cast<const char*>(Coordinates.data()), 4 * Coordinates.size());
    File.append(reinterpret_cast<const char*>(Cells.data()), 2 * Cells.size());
    return File;
}

// Returns the 32 cells of a file: these ones, then zeros.
inline std::vector<std::uint16_t> Padded(std::vector<std::uint16_t> Cells)
{
    Cells.resize(32);
    return Cells;
}

#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Makes the bytes of a gesture template file. For damaged files, Count may differ from the number of points.
inline std::string TemplateFile(std::uint16_t Count, const std::vector<float>& Coordinates,
                                const std::vector<std::uint16_t>& Cells)
{
    std::string File = "VTGF";
    File.append(reinterpret_cast<const char*>(&Count), 2);
    File.append(reinterpret_cast<const char*>(Coordinates.data()), 4 * Coordinates.size());
    File.append(reinterpret_cast<const char*>(Cells.data()), 2 * Cells.size());
    return File;
}

// Adds zeros to Cells up to 32, the number of grid cells that a gesture template file stores.
inline std::vector<std::uint16_t> Padded(std::vector<std::uint16_t> Cells)
{
    Cells.resize(32);
    return Cells;
}

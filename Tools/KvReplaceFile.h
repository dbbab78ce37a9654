#pragma once
// Writes the result files of the standalone tools.

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include <unistd.h>

// Writes a temporary file, and renames it over the old one when it is complete.
inline bool ReplaceFile(const std::string& Path, std::string_view Content)
{
    // Renaming would also replace a write-protected file, or a device such as /dev/null.
    std::error_code Error;
    if (std::filesystem::exists(Path, Error) &&
        (!std::filesystem::is_regular_file(Path, Error) || access(Path.c_str(), W_OK) != 0))
        return false;
    const std::string NewPath = Path + ".new";
    std::ofstream File(NewPath, std::ios::binary);
    File.write(Content.data(), std::streamsize(Content.size()));
    File.close();
    if (File && rename(NewPath.c_str(), Path.c_str()) == 0)
        return true;
    unlink(NewPath.c_str());
    return false;
}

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
    // Replaces the target of a symbolic link, and keeps the link.
    const std::filesystem::path Target = std::filesystem::canonical(Path, Error);
    const std::string OldPath = Error ? Path : Target.string();
    // The name contains the process id, as the user may have a file NAME.new.
    const std::string NewPath = OldPath + "." + std::to_string(getpid()) + ".tmp";
    std::ofstream File(NewPath, std::ios::binary);
    File.write(Content.data(), std::streamsize(Content.size()));
    File.close();
    if (File && rename(NewPath.c_str(), OldPath.c_str()) == 0)
        return true;
    unlink(NewPath.c_str());
    return false;
}

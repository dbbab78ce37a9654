#pragma once
// Copies the game's files, so that a test can change them. Programs that the test starts from the copy use
// only the files of the copy.

#include <filesystem>
#include "Core.h"

inline void UseGameCopy(const std::filesystem::path& Folder)
{
    const std::filesystem::path Tree =
        std::filesystem::path(appToHostPath(appBaseDir())).parent_path().parent_path();
    for (const char* Part : {"Maps", "Textures", "Sounds", "Music"})
        std::filesystem::copy(Tree / Part, Folder / Part);
    std::filesystem::create_directory(Folder / "System");
    for (const auto& File : std::filesystem::directory_iterator(Tree / "System"))
        if (!File.is_directory())
            std::filesystem::copy(File, Folder / "System");
    GFileManager->SetDefaultDirectory(*appFromHostPath((Folder / "System").string()));
}

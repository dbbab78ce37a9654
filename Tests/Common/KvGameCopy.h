#pragma once
// The game's files as the build has made them, without packages that a user has added or edited in the tree where he
// plays.

#include <filesystem>
#include "Core.h"

// Lets this process read the made files.
inline void UseMadeFiles()
{
    GFileManager->SetDefaultDirectory(*(FString(appBaseDir()) + TEXT("..\\..\\made\\System")));
}

// Copies the made files, so that a test can change them. Programs that the test starts from the copy use only the files
// of the copy.
inline void UseGameCopy(const std::filesystem::path& Folder)
{
    UseMadeFiles();
    for (const char* Part : {"Maps", "Textures", "Sounds", "Music", "System"})
        std::filesystem::copy(std::filesystem::path("..") / Part, Folder / Part);
    GFileManager->SetDefaultDirectory(*appFromHostPath((Folder / "System").string()));
}

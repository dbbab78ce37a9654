#pragma once

#include "FFileManagerWindows.h"
#include "KvScratchFolder.h"

// A scratch folder with real files. Sets up the core's file manager, and makes the scratch folder or its
// subfolder Current the current directory.
class FFilesFolder : protected FScratchFolder
{
protected:
    explicit FFilesFolder(const std::filesystem::path& Current = ".")
    {
        static FFileManagerWindows Files;
        GFileManager = &Files;
        std::filesystem::create_directories(Scratch / Current);
        std::filesystem::current_path(Scratch / Current);
    }
};

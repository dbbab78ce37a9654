#pragma once

#include "Host/FFileManagerWindows.h"
#include "KvScratchFolder.h"

// Gives a test a temporary folder for real files, and makes it the current directory. If the constructor gets
// the name of a subfolder, it creates this subfolder and makes it the current directory instead. Also sets up
// the core's file manager.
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

#pragma once
// Starts the core with real files: sets up the file manager, and makes the folder System in a scratch folder
// the current directory, as programs do.

#include "KvCoreTest.h"
#include "KvFilesFolder.h"
#include "KvSmallDisk.h"

class FFilesTest : public FCoreTest, protected FFilesFolder
{
protected:
    FFilesTest() : FFilesFolder("System") {}

    // Returns the names of all files and folders in the scratch folder.
    std::vector<std::string> ListFiles() const
    {
        std::vector<std::string> Result;
        for (const auto& Entry : std::filesystem::recursive_directory_iterator(Scratch))
            Result.push_back(Entry.path().lexically_relative(Scratch));
        std::sort(Result.begin(), Result.end());
        return Result;
    }
};

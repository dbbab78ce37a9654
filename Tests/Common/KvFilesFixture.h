#pragma once
// A core that works with real files: the file manager is in place, and the current directory is a scratch
// folder's System, as a program's is.

#include "KvCoreTest.h"
#include "KvFilesFolder.h"
#include "KvSmallDisk.h"

class FFilesTest : public FCoreTest, protected FFilesFolder
{
protected:
    FFilesTest() : FFilesFolder("System") {}

    // All files and folders in the scratch folder
    std::vector<std::string> Tree() const
    {
        std::vector<std::string> Result;
        for (const auto& Entry : std::filesystem::recursive_directory_iterator(Scratch))
            Result.push_back(Entry.path().lexically_relative(Scratch));
        std::sort(Result.begin(), Result.end());
        return Result;
    }
};

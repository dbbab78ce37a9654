#pragma once
// A core that works with real files: the file manager is in place, and the current directory is a scratch
// folder's System, as a program's is.

#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include "KvCoreTest.h"
#include "KvFilesFolder.h"

class FFilesTest : public FCoreTest, protected FFilesFolder
{
protected:
    FFilesTest() : FFilesFolder("System") {}

    // The scratch folder's entries, folders included
    std::vector<std::string> Tree() const
    {
        std::vector<std::string> Result;
        for (const auto& Entry : std::filesystem::recursive_directory_iterator(Scratch))
            Result.push_back(Entry.path().lexically_relative(Scratch));
        std::sort(Result.begin(), Result.end());
        return Result;
    }
};

// A disk of 64 KB, mounted for this process alone.
class FSmallDisk
{
public:
    static constexpr INT Size = 65536;

    explicit FSmallDisk(const std::filesystem::path& Path) : Path(Path)
    {
        std::filesystem::create_directory(Path);
        Mounted = unshare(CLONE_NEWNS) == 0 &&
                  mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                  mount("none", Path.c_str(), "tmpfs", 0, "size=64k") == 0;
    }
    ~FSmallDisk()
    {
        if (Mounted)
            umount2(Path.c_str(), MNT_DETACH);
    }
    FSmallDisk(const FSmallDisk&) = delete;
    FSmallDisk& operator=(const FSmallDisk&) = delete;

    // Takes all that is left, and gives it back.
    void Fill() const
    {
        std::ofstream Filler(Path / "Filler");
        while (Filler << std::string(4096, 'x') << std::flush)
            ;
    }
    void Clear() const { std::filesystem::remove(Path / "Filler"); }

    bool Mounted;

private:
    std::filesystem::path Path;
};

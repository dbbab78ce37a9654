#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include <sched.h>
#include <sys/mount.h>

// A file system of 64 KB, to test full disks. It is mounted for this process only.
class FSmallDisk
{
public:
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

    // Fills the disk, except for room for FilesLeft small files. Clear frees the space again.
    void Fill(int FilesLeft = 0) const
    {
        constexpr int Page = 4096;
        std::ofstream Filler(Path / "Filler");
        while (Filler << std::string(Page, 'x') << std::flush)
            ;
        Filler.close();
        std::filesystem::resize_file(Path / "Filler",
                                     std::filesystem::file_size(Path / "Filler") - FilesLeft * Page);
    }
    void Clear() const { std::filesystem::remove(Path / "Filler"); }

    bool Mounted;

private:
    std::filesystem::path Path;
};

#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>

#include <gtest/gtest.h>

// A temporary folder of one test. File names are relative to it.
class FScratchFolder
{
protected:
    FScratchFolder()
    {
        std::string Template = testing::TempDir() + "kv-test-XXXXXX";
        if (!mkdtemp(Template.data()))
            throw std::runtime_error("no scratch folder");
        Scratch = Template;
    }
    ~FScratchFolder() { std::filesystem::remove_all(Scratch); }

    void WriteFile(const std::filesystem::path& Name, const std::string& Content) const
    {
        std::filesystem::create_directories((Scratch / Name).parent_path());
        std::ofstream(Scratch / Name, std::ios::binary) << Content;
    }
    std::string ReadFile(const std::filesystem::path& Name) const
    {
        std::ifstream File(Scratch / Name, std::ios::binary);
        return File ? std::string(std::istreambuf_iterator<char>(File), {}) : "(no file)";
    }
    // Reads a package file and removes its GUID, which differs at each save.
    std::string ReadPackage(const std::filesystem::path& Name) const { return ReadFile(Name).erase(36, 16); }
    bool Exists(const std::filesystem::path& Name) const { return std::filesystem::exists(Scratch / Name); }

    std::filesystem::path Scratch;
};

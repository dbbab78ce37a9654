#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

// What a program left behind when it ended.
struct FProgramResult
{
    int ExitCode; // -1 when a signal ended it
    std::string Output;
    std::string Errors;
};

// Runs programs the way a person does, each test in a scratch folder of its own.
class FProgramTest : public testing::Test
{
protected:
    FProgramTest()
    {
        std::string Template = testing::TempDir() + "kv-program-XXXXXX";
        if (!mkdtemp(Template.data()))
            throw std::runtime_error("no scratch folder");
        Scratch = Template;
    }
    ~FProgramTest() override { std::filesystem::remove_all(Scratch); }

    // Files, named relative to the scratch folder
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
    bool Exists(const std::filesystem::path& Name) const { return std::filesystem::exists(Scratch / Name); }

    // Runs a program, found through PATH unless its name holds a '/', inside a folder of the scratch folder.
    FProgramResult Run(std::vector<std::string> Command, const std::filesystem::path& Folder = ".") const
    {
        std::vector<char*> Args;
        for (std::string& Arg : Command)
            Args.push_back(Arg.data());
        Args.push_back(nullptr);

        const pid_t Program = fork();
        if (Program == 0)
        {
            const int Output = creat((Scratch / "stdout").c_str(), 0600);
            const int Errors = creat((Scratch / "stderr").c_str(), 0600);
            if (dup2(Output, 1) == 1 && dup2(Errors, 2) == 2 && chdir((Scratch / Folder).c_str()) == 0)
                execvp(Args[0], Args.data());
            _exit(127);
        }
        int Status = 0;
        waitpid(Program, &Status, 0);
        return {WIFEXITED(Status) ? WEXITSTATUS(Status) : -1, ReadFile("stdout"), ReadFile("stderr")};
    }

    std::filesystem::path Scratch;
};

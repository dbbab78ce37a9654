#pragma once

#include <string>
#include <vector>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "KvScratchFolder.h"

// The exit code and output of a finished program.
struct FProgramResult
{
    int ExitCode; // -1 if a signal ended the program
    std::string Output;
    std::string Errors;
};

// Runs programs as a user would, each test in its own scratch folder.
class FProgramTest : public testing::Test, protected FScratchFolder
{
protected:
    // Runs a program, and waits for its end. Folder becomes the program's current folder. It is a path
    // relative to the test's scratch folder. If the program's name contains no '/', the folders in PATH are
    // searched for it.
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
};

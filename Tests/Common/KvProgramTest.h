#pragma once

#include <string>
#include <vector>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "KvScratchFolder.h"

// The exit code and the texts of a program that has ended.
struct FProgramResult
{
    int ExitCode; // -1 when a signal ended it
    std::string Output;
    std::string Errors;
};

// Runs programs the way a person does, each test in a scratch folder of its own.
class FProgramTest : public testing::Test, protected FScratchFolder
{
protected:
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
};

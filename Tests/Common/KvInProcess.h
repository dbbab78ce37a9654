#pragma once

#include <cstdio>
#include <cstring>
#include <functional>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

// Runs some code in a process of its own, which knows no object that is made later.
inline pid_t StartProcess(const std::function<void()>& Code)
{
    std::fflush(nullptr);
    const pid_t Process = fork();
    if (Process == 0)
    {
        Code();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    return Process;
}

// Waits for its end, and returns how it ended.
inline int StatusOf(pid_t Process)
{
    int Status = -1;
    waitpid(Process, &Status, 0);
    return Status;
}
inline int StatusOf(const std::function<void()>& Code)
{
    return StatusOf(StartProcess(Code));
}

// The same where the test can't go on after a failure
inline void InProcess(const std::function<void()>& Code)
{
    if (const int Status = StatusOf(Code); WIFSIGNALED(Status))
        throw std::runtime_error("the other process crashed: " + std::string(strsignal(WTERMSIG(Status))));
    else if (Status != 0)
        throw std::runtime_error("the other process failed");
}

#pragma once

#include <cstdio>
#include <cstring>
#include <functional>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

// Prepares a forked process for threads in the 32-bit emulator, QEMU 7. It treats a forked process as if no other
// thread could run: when its buffer of translated code is full, it clears the buffer without stopping the other
// threads, and they continue in the wrong code. Forking once more resets this state.
inline void PrepareForThreads()
{
    const pid_t Process = fork();
    if (Process == 0)
        _exit(0);
    waitpid(Process, nullptr, 0);
}

// Runs some code in a child process, which has its own copy of all objects.
inline pid_t StartProcess(const std::function<void()>& Code)
{
    std::fflush(nullptr);
    const pid_t Process = fork();
    if (Process == 0)
    {
        PrepareForThreads();
        Code();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    return Process;
}

// Waits until a process ends, and returns its wait status: 0 if no check has failed.
inline int GetExitStatus(pid_t Process)
{
    int Status = -1;
    waitpid(Process, &Status, 0);
    return Status;
}
inline int GetExitStatus(const std::function<void()>& Code)
{
    return GetExitStatus(StartProcess(Code));
}

// Runs some code in a child process, and throws if a check fails there: for steps that the rest of the test
// needs.
inline void RunInChildProcess(const std::function<void()>& Code)
{
    if (const int Status = GetExitStatus(Code); WIFSIGNALED(Status))
        throw std::runtime_error("the other process crashed: " + std::string(strsignal(WTERMSIG(Status))));
    else if (Status != 0)
        throw std::runtime_error("the other process failed");
}

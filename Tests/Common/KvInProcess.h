#pragma once

#include <cstdio>
#include <cstring>
#include <functional>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

// Prepares a forked process for threads. This avoids a fault in the emulator that runs 32-bit programs on
// some machines. During a fork, the emulator sets a flag which means that no other thread is running.
// Afterwards it clears the flag in the parent process, but not in the child process. If the child then starts
// threads, the emulator changes its translated code while they are running, and they crash.
//
// So the child process calls this function, which forks once more. In this second fork, the process is the
// parent, and the emulator clears its flag.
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
inline int GetWaitStatus(pid_t Process)
{
    int Status = -1;
    waitpid(Process, &Status, 0);
    return Status;
}
inline int GetWaitStatus(const std::function<void()>& Code)
{
    return GetWaitStatus(StartProcess(Code));
}

// Returns whether a process has ended. GetWaitStatus still returns its status afterwards.
inline bool HasEnded(pid_t Process)
{
    siginfo_t Info{};
    waitid(P_PID, id_t(Process), &Info, WEXITED | WNOHANG | WNOWAIT);
    return Info.si_pid != 0;
}

// Waits until a process has made Condition true. Returns false if the process ends without doing so.
inline bool WaitFor(pid_t Process, const std::function<bool()>& Condition)
{
    while (!HasEnded(Process))
    {
        if (Condition())
            return true;
        usleep(10000);
    }
    return Condition();
}

// Runs some code in a child process, and waits for its end. Throws an exception if a check fails there, which
// ends the whole test. Use this function if the rest of the test needs the results of the code, such as a
// file that it writes.
inline void RunInChildProcess(const std::function<void()>& Code)
{
    if (const int Status = GetWaitStatus(Code); WIFSIGNALED(Status))
        throw std::runtime_error("the other process crashed: " + std::string(strsignal(WTERMSIG(Status))));
    else if (Status != 0)
        throw std::runtime_error("the other process failed");
}

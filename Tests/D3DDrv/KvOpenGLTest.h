#pragma once
// OpenGL without a card: Mesa draws with the processor.

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "KvGlContext.h"

// Why nothing can be drawn on this machine; empty where it can. A driver that crashes does so in another process.
inline std::string WhyNoOpenGL()
{
    setenv("GALLIUM_DRIVER", "softpipe", 0); // it makes no code of its own, which emulators take badly
    const pid_t Child = fork();
    if (Child == 0)
    {
        std::string Error;
        _exit(FGlContext::Open(true, Error) ? 0 : 1);
    }
    int Status = 0;
    waitpid(Child, &Status, 0);
    return WIFSIGNALED(Status)   ? "OpenGL's driver crashes"
           : WEXITSTATUS(Status) ? "there is no OpenGL driver"
                                 : "";
}

#define SKIP_WITHOUT_OPENGL()                                                                                \
    if (const std::string Why = WhyNoOpenGL(); !Why.empty())                                                 \
    GTEST_SKIP() << Why

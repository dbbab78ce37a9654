#pragma once
// OpenGL without a graphics card: Mesa draws with the processor.

#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "KvGlContext.h"

// Returns why OpenGL can't draw on this machine, or an empty text if it can. Tries to draw in another
// process, as a driver may crash.
inline std::string WhyNoOpenGL()
{
    // Chooses a driver that generates no machine code, because emulators have trouble with generated code.
    setenv("GALLIUM_DRIVER", "softpipe", 0);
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

#pragma once
// The road that every program takes: start the core with the host's services, do the program's own part,
// report what went wrong, shut the core down.

#include <functional>
#include <string>
#include "FConfigCacheIni.h"
#include "FFeedbackContextWindows.h"
#include "FFileManagerWindows.h"
#include "FMallocWindows.h"
#include "FOutputDeviceErrorWindows.h"
#include "FOutputDeviceLogFile.h"

// The services, one of each in a program
#if KV_SYSTEM_MALLOC
using FProgramMalloc = FMallocSystem;
#else
using FProgramMalloc = FMallocWindows;
#endif
extern FProgramMalloc GProgramMalloc;
extern FOutputDeviceLogFile GProgramLog;
extern FOutputDeviceErrorWindows GProgramError;
extern FFeedbackContextWindows GProgramWarn;
extern FFileManagerWindows GProgramFileManager;

// The command line in the core's form, the program's name included. Files get their full path, as they are named from
// the current folder; addresses stay as typed, in quotes, so that nothing in them counts as a switch.
std::u16string GetCommandLine(INT ArgCount, ANSICHAR** Args);

struct FProgram
{
    std::u16string CommandLine;
    const TCHAR* Package = appPackage(); // names the system ini file
    FMalloc* Malloc = &GProgramMalloc;

    // Runs between the core's start and its end, inside the outer guard; returns the exit code. When
    // something has to follow the end of all objects, it calls appPreExit itself.
    std::function<INT()> Main;
};

// Returns the exit code: that of Main, or 1 after a fatal error. Flags such as GIsClient are set before.
INT RunProgram(const FProgram& Program);

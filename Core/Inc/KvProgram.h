#pragma once
// The main function of every program: starts the core with the host's services, runs the program's own part,
// reports errors, and shuts the core down.

#include <functional>
#include <string>
#include "FConfigCacheIni.h"
#include "FFeedbackContextWindows.h"
#include "FFileManagerWindows.h"
#include "FMallocWindows.h"
#include "FOutputDeviceErrorWindows.h"
#include "FOutputDeviceLogFile.h"

// The services that the program provides to the core. Each program has one object of each type.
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

// Returns the command line in the engine's form, the program's name included. File names become full paths,
// relative to the current folder. Network addresses stay as typed but are quoted, so that nothing in them
// counts as a switch.
std::u16string GetCommandLine(INT ArgCount, ANSICHAR** Args);

struct FProgram
{
    std::u16string CommandLine;
    const TCHAR* Package = appPackage(); // name of the system ini file
    FMalloc* Malloc = &GProgramMalloc;

    // The program's own part, which runs while the core is up and returns the exit code. If something must
    // happen after all objects were destroyed, Main calls appPreExit itself.
    std::function<INT()> Main;
};

// Returns Main's exit code, or 1 after a fatal error. Set flags such as GIsClient before the call.
INT RunProgram(const FProgram& Program);

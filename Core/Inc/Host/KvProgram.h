#pragma once
// Runs a program: starts the engine's core, calls the program's own code, reports errors, and shuts the core
// down. The main function of every program calls RunProgram for this.

#include <functional>
#include <string>
#include "Host/FConfigCacheIni.h"
#include "Host/FFeedbackContextWindows.h"
#include "Host/FFileManagerWindows.h"
#include "Host/FMallocWindows.h"
#include "Host/FOutputDeviceErrorWindows.h"
#include "Host/FOutputDeviceLogFile.h"

// The services that the program provides to the core: the memory allocator, the log, error reports, messages
// to the user, and access to files. Each program has one global object for each service.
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

    // The program's own code. RunProgram starts the core, calls Main, and returns its result as the exit
    // code. After Main, RunProgram calls appPreExit, which destroys all objects. If the program still has
    // something to do after the objects were destroyed, Main can call appPreExit itself. RunProgram then
    // doesn't call it again.
    std::function<INT()> Main;
};

// Returns Main's exit code, or 1 after a fatal error. Set flags such as GIsClient before the call.
INT RunProgram(const FProgram& Program);

#pragma once
// The running instance of a program: the one process that receives the command lines of all later starts.

#include "KvWindow.h"

enum EInstanceAnswer
{
    INSTANCE_First,    // this process is now the running instance
    INSTANCE_Accepted, // another process is, and has accepted the command line
    INSTANCE_NoAnswer, // another process is, but doesn't answer
};

// Makes this process the running instance of a program. If there is one already, sends it the command line instead.
// Can be called before the core starts, and needs no window.
WINDOW_API EInstanceAnswer BecomeRunningInstance(const TCHAR* Program, const TCHAR* CommandLine);

// Calls OnText with the command line of each later start, from now until StopListening. Until StartListening is called,
// later starts wait. If another process is the running instance, does nothing.
WINDOW_API void StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText);
WINDOW_API void StopListening(); // another process can then become the running instance

#pragma once
// If a program is started again while it runs, the new process passes its command line to the running one.

#include "KvWindow.h"

enum EInstanceAnswer
{
    INSTANCE_NotRunning, // no other process of the program is running
    INSTANCE_Accepted,
    INSTANCE_NoAnswer,
};

// Sends a command line to the running instance of a program. Can be called before the core starts, and needs
// no window.
WINDOW_API EInstanceAnswer SendToRunningInstance(const TCHAR* Program, const TCHAR* Text);

// Lets this process receive the command lines of all processes of the same program that are started later.
// These send them with SendToRunningInstance, and OnText is called with each of them. Returns 0 if another
// process receives the command lines already. To stop receiving them, call StopListening.
WINDOW_API UBOOL StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText);
WINDOW_API void StopListening();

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

// StartListening makes this process the one that receives command lines. Returns 0 if another process already
// receives them. StopListening ends this.
WINDOW_API UBOOL StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText);
WINDOW_API void StopListening();
